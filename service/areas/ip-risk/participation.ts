/** Lists who sold the product in the checked period, and who held the Buy Box. */

import type { IpRiskAssessment, IpRiskSeller } from "#core/api/records/ip-risk.ts";
import { iso } from "#service/kernel/clock.ts";
import { median } from "#service/kernel/statistics.ts";
import { AMAZON } from "#service/world/sellers.ts";
import type { Offer, Seller } from "#service/world/world.ts";
import { sum } from "#shared/arithmetic.ts";
import { type History, isGapBetween, pairsOf, share } from "./history.ts";
import type { Drop } from "./patterns.ts";

const SHORT_STAY_DAYS = 14;

export const sellerName = (seller: Seller) => (seller === AMAZON ? "Amazon" : (seller.name ?? seller.id));

const letters = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, "");

export function participationOf(
  { world, product, readings }: History,
  drops: readonly Drop[],
  ownId: string,
) {
  const offers = readings.map(({ at }) => world.offers(product, at));
  const holders = offers.map(([first]) => first?.seller.id);
  const seen = new Map<string, { offer: Offer; places: Set<number> }>();
  offers.forEach((ofDay, place) => {
    for (const offer of ofDay) {
      const places = seen.get(offer.seller.id)?.places ?? new Set<number>();
      seen.set(offer.seller.id, { offer, places: places.add(place) });
    }
  });
  const clearings = drops
    .filter(({ strength }) => strength === "strong")
    .map(({ after }) => readings.indexOf(after));

  function affiliationOf(seller: Seller, places: Set<number>): IpRiskSeller["affiliation"] {
    if (seller === AMAZON || seller.id === ownId) return "none";
    const firstWord = letters(seller.name?.split(" ")[0] ?? "");
    if (firstWord.length > 3 && letters(product.brand).startsWith(firstWord)) return "possible";
    return clearings.length > 0 && clearings.every((place) => places.has(place)) ? "unverified" : "none";
  }

  const sellers = [...seen.values()]
    .map(({ offer: { seller, fulfillment }, places }): IpRiskSeller => {
      const list = [...places];
      const [first, last] = [list[0]!, list.at(-1)!];
      const [wasThere, isThere] = [first === 0, last === readings.length - 1];
      const returns = pairsOf(list).filter(([a, b]) => b > a + 1).length;
      return {
        seller_id: seller.id,
        name: seller.name,
        is_amazon: seller === AMAZON,
        fba: fulfillment === "AMZ" ? null : fulfillment === "FBA",
        first_seen: iso(readings[first]!.at),
        last_seen: iso(readings[last]!.at),
        censoring: wasThere ? (isThere ? "both" : "left") : isThere ? "right" : null,
        observed_days: places.size,
        status: isThere ? "active" : "not_seen_recently",
        returned: returns > 0,
        gaps: pairsOf(readings.slice(first, last + 1)).filter(([a, b]) => isGapBetween(a, b)).length,
        entries: returns + Number(!wasThere),
        exits: returns + Number(!isThere),
        bb_share_pct: share(holders.filter((id) => id === seller.id).length, readings.length),
        affiliation: affiliationOf(seller, places),
      };
    })
    .sort((a, b) => (b.observed_days ?? 0) - (a.observed_days ?? 0));
  return { sellers, holders };
}

type Participation = ReturnType<typeof participationOf>;

export function lifecycleMetrics(sellers: readonly IpRiskSeller[]): IpRiskAssessment["lifecycle"]["metrics"] {
  const count = (holds: (seller: IpRiskSeller) => unknown) => sellers.filter(holds).length;
  return {
    distinct_sellers: sellers.length,
    short_lived: count(
      ({ censoring, observed_days }) => !censoring && (observed_days ?? 0) < SHORT_STAY_DAYS,
    ),
    returning: count(({ returned }) => returned),
    persistent: count(({ censoring, returned }) => censoring === "both" && !returned),
    median_observed_tenure_days: median(sellers.flatMap(({ observed_days }) => observed_days ?? [])),
    censored_share_pct: share(
      count(({ censoring }) => censoring),
      sellers.length,
    ),
  };
}

export function buyBoxOf({
  sellers,
  holders,
}: Participation): Omit<IpRiskAssessment["buy_box"], "coincides_with_drops"> {
  const winners = sellers
    .flatMap(({ seller_id, name, is_amazon, affiliation, bb_share_pct }) =>
      bb_share_pct ? { seller_id, name, is_amazon, affiliation, share_pct: bb_share_pct } : [],
    )
    .sort((a, b) => b.share_pct - a.share_pct);
  const held = holders.filter((id) => id !== undefined);
  return {
    available: winners.length > 0,
    winners,
    top_share_pct: winners[0]?.share_pct ?? null,
    hhi: Math.round(sum(winners.map(({ share_pct }) => share_pct ** 2))),
    changes: pairsOf(held).filter(([a, b]) => a !== b).length,
    amazon_share_pct: winners.find(({ is_amazon }) => is_amazon)?.share_pct ?? 0,
    no_winner_pct: share(holders.length - held.length, holders.length),
  };
}
