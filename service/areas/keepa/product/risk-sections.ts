/*
 * Turns a product's recent Keepa days into four risk sections: IP complaints, private label,
 * seller competition and Buy Box. `getRiskSections` loads the days once and hands them to the
 * checks, which each return a finding with a tone, a label, an explanation and metrics.
 * `createSection` then wraps each finding in the fields that the sections share. The complaints
 * check is the exception, as it uses brand lists instead of the days.
 */
import type { RiskAnalysisSection, SectionKey } from "#core/api/records/research.ts";
import { isOnComplaintsList } from "#service/areas/ip-risk/complaints.ts";
import { US_MARKETPLACE } from "#service/kernel/samples.ts";
import { getChangePct } from "#service/kernel/statistics.ts";
import { getSellerId } from "#service/shop/offers.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Product } from "#service/world/world.ts";
import { type Day, getBuyBoxShares, getLastDays, type MarketContext } from "../days.ts";
import { getSeriesValues, SERIES } from "../series.ts";

type RiskFinding = Pick<RiskAnalysisSection, "label" | "tone" | "explanation" | "metrics">;

/**
 * Metrics come last and default to an empty object, because the complaints check has none to
 * report.
 */
const createFinding = (
  tone: RiskFinding["tone"],
  label: string,
  explanation: string,
  metrics: RiskFinding["metrics"] = {},
): RiskFinding => ({ tone, label, explanation, metrics });

/**
 * The user's own list is checked first, so it decides the wording even if other sellers have
 * reported the brand too.
 */
function checkComplaints(product: Product, complainingBrands: readonly string[]): RiskFinding {
  const { brand } = product;
  // Entries are trimmed and compared without regard to case, but the whole name must match: " acme
  // " matches Acme, while "Acme Tools" doesn't.
  if (complainingBrands.some((it) => it.trim().toLowerCase() === brand.toLowerCase())) {
    return createFinding("bad", "On your own list", `You listed ${brand} as a brand that files complaints.`);
  }
  return isOnComplaintsList(product)
    ? createFinding(
        "bad",
        "Complaints reported",
        `Other sellers reported complaints by ${brand}; such reports aren't verified.`,
      )
    : createFinding(
        "info",
        "None reported",
        `No seller has reported a complaint by ${brand}, but a brand can start filing complaints at any time.`,
      );
}

function checkPrivateLabel(days: readonly Day[], ownSellerId: string): RiskFinding {
  // Collects every seller seen on any day of the period, each once. A seller who left long ago
  // still counts as having offered it.
  const sellerIds = new Set(days.flatMap(({ offers }) => offers.map(({ seller }) => seller.id)));
  const amazon_seen = sellerIds.has(AMAZON.id);
  // Amazon and the user's own shop are left out, so that the user's own offer can't make a
  // brand-only listing look widely sold.
  const competitorCount = [...sellerIds].filter((id) => id !== AMAZON.id && id !== ownSellerId).length;
  const metrics = { third_party_sellers: competitorCount, amazon_seen };
  // With the user, the brand and one more seller the count is 2, which still warns. A third
  // competitor, or Amazon on any single day, changes the finding to "Sold by several".
  return competitorCount <= 2 && !amazon_seen
    ? createFinding(
        "warn",
        "Private label possible",
        "Hardly anyone has offered it. The brand may be its only seller and object to resellers.",
        metrics,
      )
    : createFinding(
        "info",
        "Sold by several",
        "Several sellers have offered it, so it probably isn't a private label.",
        metrics,
      );
}

/**
 * Compares the latest number of offers with the highest in the period. It needs at least one day,
 * or there is no peak and no current count.
 */
function checkSellerCount(days: readonly Day[]): RiskFinding {
  const counts = getSeriesValues(SERIES.COUNT_NEW, days);
  const [peak, current] = [Math.max(...counts), counts.at(-1)!];
  // The peak includes the current count, so the change is never a rise and its absolute value is
  // the decline. The check for a peak above 0 avoids a division by zero.
  const metrics = { peak, current, decline_pct: peak > 0 ? Math.abs(getChangePct(peak, current)) : 0 };
  // Small listings are exempt, since losing two of three sellers means little. A fall from 10
  // offers to 4 is exactly 60% and warns; a fall from 4 to 0 doesn't.
  if (peak >= 5 && metrics.decline_pct >= 60) {
    return createFinding(
      "warn",
      "Many sellers left",
      "Most offers are gone. Find out why before you take their place.",
      metrics,
    );
  }
  return current >= 20
    ? createFinding("info", "Crowded", "Many sellers share its sales.", metrics)
    : createFinding("info", "Nothing unusual", "The number of offers is near its usual level.", metrics);
}

/**
 * The order of the checks matters: Amazon first, then the user's own shop, then any other dominant
 * seller. Without the earlier checks, both would end up under "One seller holds it".
 */
function checkBuyBox(days: readonly Day[], ownSellerId: string): RiskFinding {
  const shares = getBuyBoxShares(days);
  const amazon_pct = shares.find(({ seller_id }) => seller_id === AMAZON.id)?.share_pct ?? 0;
  // Treats the first share as the largest, so it depends on the order in which `getBuyBoxShares`
  // returns them. If there are no shares, the percentages fall back to 0.
  const [topSeller] = shares;
  const metrics = { winners: shares.length, top_pct: topSeller?.share_pct ?? 0, amazon_pct };
  if (amazon_pct >= 50)
    return createFinding(
      "bad",
      "Amazon holds it",
      "Amazon had the Buy Box most of the time. Little is left for others.",
      metrics,
    );
  if (metrics.top_pct >= 80 && topSeller?.seller_id === ownSellerId)
    return createFinding("info", "You hold it", "You had the Buy Box nearly all the time.", metrics);
  return metrics.top_pct >= 80
    ? createFinding(
        "warn",
        "One seller holds it",
        "One seller had the Buy Box nearly all the time. It may be hard to win.",
        metrics,
      )
    : createFinding("info", "Shared", "The Buy Box changes hands.", metrics);
}

/**
 * Analyzes a listing's risks from its Keepa history. `complainingBrands` are brands that the user has listed as filing
 * complaints.
 */
export function getRiskSections(
  context: MarketContext,
  product: Product,
  period: number,
  complainingBrands: readonly string[],
) {
  const days = getLastDays(context, product, period);
  const ownSellerId = getSellerId(context.workspace);
  // Only sections based on Keepa's history have a period and can carry a note about thin data. For
  // a period of 90 days the note appears with 44 readings or fewer, but not with 45.
  const createSection = (key: SectionKey, title: string, finding: RiskFinding): RiskAnalysisSection => ({
    key,
    title,
    ...finding,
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
  // The status and metrics of `ip` must follow the spread, because they replace the values from
  // `createSection`. The status depends only on the reported complaints, not on the user's own
  // list.
  return {
    ip: {
      ...createSection("ip", "IP complaints", checkComplaints(product, complainingBrands)),
      status: isOnComplaintsList(product) ? "reported_here" : "ok",
      metrics: { current_marketplace: US_MARKETPLACE.country },
    },
    private_label: createSection("private_label", "Private label", checkPrivateLabel(days, ownSellerId)),
    seller_competition: createSection("seller_competition", "Seller competition", checkSellerCount(days)),
    featured_offer: createSection("featured_offer", "Buy Box", checkBuyBox(days, ownSellerId)),
  };
}
