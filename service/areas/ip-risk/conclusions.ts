/** Draws conclusions from the events of an assessment. Never says that a pattern is a complaint. */
import type {
  IpRiskAlternative,
  IpRiskAssessment,
  IpRiskCategory,
  IpRiskConfidence,
  IpRiskEvent,
  IpRiskFinding,
  IpRiskIndicator,
  IpRiskStrength,
} from "#core/api/records/ip-risk.ts";
import { capitalize, formatCount } from "#shared/format.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { describeOutcome, isAmazonEntry, isPriceCut } from "./drop-events.ts";
import { getAdjacentPairs, type History, isGapBetween } from "./history.ts";
import { type Drop, MIN_COVERAGE } from "./patterns.ts";
import { filterTexts, formatDate, formatPercentage } from "./words.ts";

/**
 * What the functions below draw their conclusions from. All four fields must come from the same
 * analysis, or the headline, the findings and the indicators would describe different windows.
 */
export interface Evidence {
  history: History;
  category: IpRiskCategory;
  drops: readonly Drop[];
  events: readonly IpRiskEvent[];
}

const TOO_FEW_READINGS = "Keepa checked this listing too rarely to tell.";

/** Returns the drops that are findings, most serious first. */
const rankDropFindings = (drops: readonly Drop[]) =>
  drops
    .filter(({ isFinding }) => isFinding)
    .sort(
      (a, b) => Number(b.strength === "strong") - Number(a.strength === "strong") || b.after.at - a.after.at,
    );

/**
 * The text has no full stop, because callers continue the sentence. It reads like "6 of 9 sellers
 * left around" and the date.
 */
const describeDrop = ({ lost, before, after }: Drop) =>
  `${lost} of ${before.count} sellers left around ${formatDate(after.at)}`;

/**
 * Picks the text in a fixed order: too little data comes first, then the most serious drop, then a
 * text for a window without notable drops. With too little data, drops aren't mentioned at all,
 * but the complaints list still is, because it doesn't depend on readings.
 */
export function buildHeadline({ history: { product }, category, drops, events }: Evidence): string {
  // Either false or a clause without punctuation, so that it can stand alone or follow "and" or
  // "but".
  const listedText = isOnComplaintsList(product) && `${product.brand} is on the reported-complaints list`;
  if (category === "insufficient_data")
    return listedText ? `${TOO_FEW_READINGS} ${listedText}.` : TOO_FEW_READINGS;
  // Drops that aren't findings are ignored here. If no others exist, `worstDrop` is undefined.
  const [worstDrop] = rankDropFindings(drops);
  return worstDrop
    ? buildDropHeadline(worstDrop, category, listedText)
    : buildHeadlineWithoutDrop(events, listedText);
}

/**
 * The category decides the tone, not the strength of this drop. Only "moderate" gets the milder
 * text. "insufficient_data" can't get here, because `buildHeadline` returns earlier.
 */
function buildDropHeadline(drop: Drop, category: IpRiskCategory, listedText: string | false): string {
  const listedSuffix = listedText ? `, and ${listedText}` : "";
  return category === "moderate"
    ? `${describeDrop(drop)}${listedSuffix}. That can be an ordinary shortage or a brand acting against resellers; look closer before a large order.`
    : `${describeDrop(drop)}, all at once${listedSuffix}. A listing looks like this when a brand has resellers removed, though Keepa can't show the cause. Ask the brand before you buy.`;
}

function buildHeadlineWithoutDrop(events: readonly IpRiskEvent[], listedText: string | false): string {
  // Brief visits that aren't a finding don't count, so the window is still called normal.
  const isChurning = events.some(({ kind, finding }) => kind === "rapid_churn" && finding);
  const summary = isChurning
    ? "No group of sellers left in this window"
    : "Sellers came and went normally in this window";
  // This comes before the advice about churn. If the brand is listed and offers also churned, the
  // reader gets the warning about the brand.
  if (listedText)
    return `${summary}, but ${listedText}. Make sure you're allowed to resell it before you buy.`;
  return isChurning
    ? `${summary}, but offers kept appearing and vanishing within minutes. That is mostly harmless; look closer before a large order.`
    : `${summary}: nothing suggests that the brand had sellers removed.`;
}

/**
 * Coverage is a percentage. Exactly 95 is already "high". Below `MIN_COVERAGE` the level is "low",
 * and the trend of the seller count is "unknown" for the same reason.
 */
function getConfidenceLevel(coverage: number) {
  if (coverage < MIN_COVERAGE) return "low";
  return coverage < 95 ? "moderate" : "high";
}

const OFFER_COVERAGE = { low: "partial", moderate: "moderate", high: "good" } as const;

/**
 * The first reason has no condition, so the list is never empty. `buildFindings` relies on that:
 * it uses the first reason as a summary and the others as details. Keep the unconditional one on
 * top.
 */
export function getConfidence({ coverage, readings }: History, enrich: boolean): IpRiskConfidence {
  // Compares each reading with the next one, so a long pause counts as one gap, however many days
  // it lasts.
  const gaps = getAdjacentPairs(readings).filter(([a, b]) => isGapBetween(a, b)).length;
  const level = getConfidenceLevel(coverage);
  return {
    level,
    label: `${capitalize(level)} data confidence`,
    coverage_pct: coverage,
    offer_coverage: enrich ? OFFER_COVERAGE[level] : "none",
    reasons: filterTexts(
      `Keepa read the listing on ${formatCount(readings.length, "day")}, ${formatPercentage(coverage)} of the window.`,
      gaps > 0 && `The history has ${formatCount(gaps, "gap")} of a day or more.`,
      !enrich && "Offer records weren't read, so this shows how many sellers left, but not which ones.",
    ),
  };
}

/**
 * Each topic gets exactly one finding, even if there is nothing to report, so the result has the
 * same five keys every time. The nested functions share the lists prepared here.
 */
export function buildFindings(
  { history, category, drops, events }: Evidence,
  confidence: IpRiskConfidence,
): IpRiskAssessment["findings"] {
  const createFinding = (
    level: string,
    label: string,
    summary: string,
    details: string[] = [],
  ): IpRiskFinding => ({
    level,
    label,
    summary,
    details,
  });
  const lacksData = category === "insufficient_data";
  const rankedDrops = rankDropFindings(drops);
  const visitEvents = events.filter(({ kind }) => kind === "rapid_churn");
  const repeatedVisits = visitEvents.filter(({ finding }) => finding);
  // The drops are sorted with strong ones first, so checking the first one is enough. That signal
  // needs sufficient data, but the one from the complaints list doesn't.
  const signals = filterTexts(
    isOnComplaintsList(history.product) && `${history.product.brand} is on the reported-complaints list.`,
    !lacksData &&
      rankedDrops[0]?.strength === "strong" &&
      "Most sellers left at once, which can follow a complaint but can have other causes too.",
  );

  // Signals are checked before the lack of data. A listed brand with few readings is therefore
  // "unverified" instead of "insufficient_data".
  function createIpEvidenceFinding() {
    if (signals.length > 0)
      return createFinding(
        "unverified",
        "Unverified signals",
        "No complaint about this product is verified. These signals are worth checking.",
        signals,
      );
    if (lacksData) return createFinding("insufficient_data", "Insufficient data", TOO_FEW_READINGS);
    return createFinding(
      "none_identified",
      "None identified",
      "No signal was found. That doesn't prove that the brand never complains.",
    );
  }
  function createSellerExitFinding() {
    if (lacksData) return createFinding("insufficient_data", "Insufficient data", TOO_FEW_READINGS);
    if (!rankedDrops[0])
      return createFinding(
        "none",
        "No unusual exits",
        "No drop in the seller count was large enough and lasted long enough to count.",
      );
    // The most serious drop sets the level for the whole finding.
    const { strength } = rankedDrops[0];
    const summary = `${formatCount(rankedDrops.length, "drop")} in the seller count stood out in this window.`;
    // The summary counts all notable drops, but only the four most serious are described. With six
    // drops, it says six and lists four.
    return createFinding(
      strength,
      `${capitalize(strength)} anomaly`,
      summary,
      rankedDrops.slice(0, 4).map((drop) => `${describeDrop(drop)}. ${describeOutcome(drop)}`),
    );
  }
  function createRapidChurnFinding() {
    if (lacksData) return createFinding("not_measurable", "Not measurable", TOO_FEW_READINGS);
    if (repeatedVisits.length > 0) {
      // Takes the last four visits in the order of `events`. Event times are strings, so they are
      // parsed before `formatDate`, which gets numbers elsewhere.
      const details = repeatedVisits
        .slice(-4)
        .map(({ title, at }) => `${title}, up to ${formatDate(Date.parse(at))}.`);
      return createFinding(
        "repeated",
        "Repeated",
        "Offers kept appearing and vanishing within minutes.",
        details,
      );
    }
    // Visits that aren't findings are "isolated". Repeated ones were handled above.
    return visitEvents.length > 0
      ? createFinding(
          "isolated",
          "Isolated",
          "Now and then, an offer came and went within minutes, which is normal.",
        )
      : createFinding("none", "None seen", "No offer came and went within minutes.");
  }

  // The findings call the middle level "medium", while the confidence itself says "moderate". The
  // other two names are the same.
  const level = confidence.level === "moderate" ? "medium" : confidence.level;
  const [mainReason, ...otherReasons] = confidence.reasons;
  return {
    ip_evidence: createIpEvidenceFinding(),
    seller_exit: createSellerExitFinding(),
    rapid_churn: createRapidChurnFinding(),
    regating: createFinding("unknown", "Unknown", "Keepa doesn't record who is allowed to sell a product."),
    data_confidence: createFinding(level, capitalize(level), mainReason!, otherReasons),
  };
}

/**
 * An event without a strength counts as weak and gets 5 points.
 */
const getStrengthPoints = (strength: IpRiskStrength = "weak") =>
  ({ weak: 5, moderate: 20, strong: 45 })[strength];

/** Sorts the indicators by strength. Events at the same time are one episode, so only the first one adds points. */
export function buildIndicators({ events }: Evidence): IpRiskIndicator[] {
  // `filter` creates a new array, so sorting it doesn't reorder the shared `events`. Sorting has
  // to come first, because it makes the strongest event of each episode the one that counts. Buy
  // Box shifts are kept even if they are only context.
  const relevantEvents = events
    .filter(({ kind, type }) => kind !== "context" || type === "buy_box_shift")
    .sort((a, b) => getStrengthPoints(b.strength) - getStrengthPoints(a.strength));
  return relevantEvents.map(({ id, at, title, detail, strength, values }, i) => {
    // Finds the first event with the same time. If a strong drop and a weak Buy Box shift share a
    // time, the drop adds 45 points and the shift is listed with 0, so the total is 45 instead of
    // 50.
    const isFirstOfEpisode = relevantEvents.findIndex((other) => other.at === at) === i;
    return {
      key: id,
      group: at,
      title,
      detail,
      counted: isFirstOfEpisode,
      points: isFirstOfEpisode ? getStrengthPoints(strength) : 0,
      strength,
      metrics: values,
      event_ids: [id],
    };
  });
}

/**
 * "likely" wins if both flags are set, and no flag means "unlikely". "ruled_out" never comes from
 * here; callers choose it when the history excludes an explanation.
 */
function getLikelihood({ isLikely = false, isPossible = false }): IpRiskAlternative["assessment"] {
  if (isLikely) return "likely";
  return isPossible ? "possible" : "unlikely";
}

/**
 * Lists every explanation in a fixed order, including the unlikely ones, so that the reader sees
 * what was considered.
 */
export function getAlternatives({ history, category, drops, events }: Evidence): IpRiskAlternative[] {
  // True if at least one event has one of the given types.
  const hasEvent = (...types: IpRiskEvent["type"][]) => events.some(({ type }) => types.includes(type));
  // In these categories, a shortage is at most "possible". With a "stockout" event, a "moderate"
  // product gets "likely" for supply, but a "high" one gets "possible".
  const isStrong = category === "high" || category === "elevated";
  return [
    {
      key: "brand_policy",
      title: "The brand changed who may sell",
      detail: "A new distributor or an approval requirement removes sellers without any complaint.",
      assessment: getLikelihood({ isPossible: drops.length > 0 }),
    },
    {
      key: "supply",
      title: "Sellers ran out of stock",
      detail: "Sellers who buy from one source run out together and come back together.",
      assessment: getLikelihood({
        isLikely: hasEvent("stockout") && !isStrong,
        isPossible: hasEvent("stockout") || drops.length > 0,
      }),
    },
    {
      key: "price",
      title: "The price was no longer profitable",
      detail: "When the Buy Box price falls, sellers with higher costs withdraw.",
      assessment: getLikelihood({ isLikely: drops.some(isPriceCut) }),
    },
    {
      key: "amazon",
      title: "Amazon competed",
      detail: "Few sellers stay on a listing where Amazon holds the Buy Box.",
      assessment: history.readings.some(({ hasAmazon }) => hasAmazon)
        ? getLikelihood({
            isLikely: drops.some(isAmazonEntry),
            isPossible: hasEvent("amazon_entry", "amazon_exit"),
          })
        : "ruled_out",
    },
    {
      key: "repricing",
      title: "Offers were switched on and off",
      detail: "Repricers and sellers of single units open and close offers within minutes.",
      assessment: getLikelihood({
        isLikely: hasEvent("short_lived_entrant"),
        isPossible: hasEvent("oscillation"),
      }),
    },
    {
      key: "data_gap",
      title: "Keepa missed changes",
      detail: "After a pause in its readings, many small changes look like one large one.",
      assessment: hasEvent("coverage_gap")
        ? getLikelihood({ isLikely: category === "insufficient_data", isPossible: true })
        : "ruled_out",
    },
  ];
}
