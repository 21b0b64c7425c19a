import type { RiskAnalysisSection, SectionKey } from "#core/api/records/research.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { US } from "#service/kernel/samples.ts";
import { changePct } from "#service/kernel/statistics.ts";
import { sellerIdOf } from "#service/shop/offers.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product } from "#service/world/world.ts";
import { buyBoxShares, type Day, lastDays, type Reader } from "../days.ts";
import { SERIES, valuesOf } from "../series.ts";

type Reading = Pick<RiskAnalysisSection, "label" | "tone" | "explanation" | "metrics">;

const reading = (
  tone: Reading["tone"],
  label: string,
  explanation: string,
  metrics: Reading["metrics"] = {},
): Reading => ({ tone, label, explanation, metrics });

function complaints(product: Product, ownBrands: readonly string[]): Reading {
  const { brand } = product;
  if (ownBrands.some((it) => it.trim().toLowerCase() === brand.toLowerCase())) {
    return reading("bad", "On your own list", `You listed ${brand} as a brand that files complaints.`);
  }
  return isOnComplaintsList(product)
    ? reading(
        "bad",
        "Complaints reported",
        `Other sellers reported complaints by ${brand}; such reports aren't verified.`,
      )
    : reading(
        "info",
        "None reported",
        `No seller has reported a complaint by ${brand}, but a brand can start filing complaints at any time.`,
      );
}

function privateLabel(days: readonly Day[], ownId: string): Reading {
  const sellers = new Set(days.flatMap(({ offers }) => offers.map(({ seller }) => seller.id)));
  sellers.delete(ownId);
  const amazon_seen = sellers.delete(AMAZON.id);
  const metrics = { third_party_sellers: sellers.size, amazon_seen };
  return sellers.size <= 2 && !amazon_seen
    ? reading(
        "warn",
        "Private label possible",
        "Hardly anyone has offered it. The brand may be its only seller and object to resellers.",
        metrics,
      )
    : reading(
        "info",
        "Sold by several",
        "Several sellers have offered it, so it probably isn't a private label.",
        metrics,
      );
}

function sellerCount(days: readonly Day[]): Reading {
  const counts = valuesOf(SERIES.COUNT_NEW, days);
  const [peak, current] = [Math.max(...counts), counts.at(-1)!];
  const metrics = { peak, current, decline_pct: peak > 0 ? Math.abs(changePct(peak, current)) : 0 };
  if (peak >= 5 && metrics.decline_pct >= 60) {
    return reading(
      "warn",
      "Many sellers left",
      "Most offers are gone. Find out why before you take their place.",
      metrics,
    );
  }
  return current >= 20
    ? reading("info", "Crowded", "Many sellers share its sales.", metrics)
    : reading("info", "Nothing unusual", "The number of offers is near its usual level.", metrics);
}

function buyBox(days: readonly Day[], ownId: string): Reading {
  const shares = buyBoxShares(days);
  const amazon_pct = shares.find(({ seller_id }) => seller_id === AMAZON.id)?.share_pct ?? 0;
  const metrics = { winners: shares.length, top_pct: shares[0]?.share_pct ?? 0, amazon_pct };
  if (amazon_pct >= 50)
    return reading(
      "bad",
      "Amazon holds it",
      "Amazon had the Buy Box most of the time. Little is left for others.",
      metrics,
    );
  if (metrics.top_pct >= 80 && shares[0]!.seller_id === ownId)
    return reading("info", "You hold it", "You had the Buy Box nearly all the time.", metrics);
  return metrics.top_pct >= 80
    ? reading(
        "warn",
        "One seller holds it",
        "One seller had the Buy Box nearly all the time. It may be hard to win.",
        metrics,
      )
    : reading("info", "Shared", "The Buy Box changes hands.", metrics);
}

/**
 * Analyzes a listing's risks from its Keepa history. `ownBrands` are brands that the user has listed as filing
 * complaints.
 */
export function riskSectionsOf(
  reader: Reader,
  product: Product,
  period: number,
  ownBrands: readonly string[],
) {
  const days = lastDays(reader, product, period);
  const ownId = sellerIdOf(reader.workspace);
  const section = (key: SectionKey, title: string, found: Reading): RiskAnalysisSection => ({
    key,
    title,
    ...found,
    status: "ok",
    source: "keepa",
    source_label: key === "ip" ? "Reported-complaints list" : "Keepa offer history",
    period_days: key === "ip" ? null : period,
    indicators: [],
    evidence: [],
    limitations:
      key !== "ip" && days.length < period / 2
        ? [`Keepa read this product on only ${days.length} of ${period} days.`]
        : [],
    links: [],
  });
  return {
    ip: {
      ...section("ip", "IP complaints", complaints(product, ownBrands)),
      status: isOnComplaintsList(product) ? "reported_here" : "ok",
      metrics: { current_marketplace: US.country },
    },
    private_label: section("private_label", "Private label", privateLabel(days, ownId)),
    seller_competition: section("seller_competition", "Seller competition", sellerCount(days)),
    featured_offer: section("featured_offer", "Buy Box", buyBox(days, ownId)),
  };
}
