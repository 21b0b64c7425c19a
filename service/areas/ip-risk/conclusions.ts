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
import { capitalize, countOf } from "#shared/format.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { isAmazonEntry, isPriceCut, outcomeOf } from "./drop-events.ts";
import { type History, isGapBetween, pairsOf } from "./history.ts";
import { type Drop, LEAST_COVERAGE } from "./patterns.ts";
import { dateText, percentText, those } from "./words.ts";

export interface Evidence {
  history: History;
  category: IpRiskCategory;
  drops: readonly Drop[];
  events: readonly IpRiskEvent[];
}

const TOO_THIN = "Keepa checked this listing too rarely to tell.";

/** Returns the drops that are findings, most serious first. */
const gravest = (drops: readonly Drop[]) =>
  drops
    .filter(({ finding }) => finding)
    .sort(
      (a, b) => Number(b.strength === "strong") - Number(a.strength === "strong") || b.after.at - a.after.at,
    );

const dropText = ({ lost, before, after }: Drop) =>
  `${lost} of ${before.count} sellers left around ${dateText(after.at)}`;

export function headlineOf({ history: { product }, category, drops, events }: Evidence): string {
  const [worst] = gravest(drops);
  const isListed = isOnComplaintsList(product);
  const listed = `${product.brand} is on the reported-complaints list`;
  if (category === "insufficient_data") return `${TOO_THIN}${isListed ? ` ${listed}.` : ""}`;
  if (!worst) {
    const isChurning = events.some(({ kind, finding }) => kind === "rapid_churn" && finding);
    const calm = isChurning
      ? "No group of sellers left in this window"
      : "Sellers came and went normally in this window";
    if (isListed) return `${calm}, but ${listed}. Make sure you're allowed to resell it before you buy.`;
    return isChurning
      ? `${calm}, but offers kept appearing and vanishing within minutes. That is mostly harmless; look closer before a large order.`
      : `${calm}: nothing suggests that the brand had sellers removed.`;
  }
  const andListed = isListed ? `, and ${listed}` : "";
  return category === "moderate"
    ? `${dropText(worst)}${andListed}. That can be an ordinary shortage or a brand acting against resellers; look closer before a large order.`
    : `${dropText(worst)}, all at once${andListed}. A listing looks like this when a brand has resellers removed, though Keepa can't show the cause. Ask the brand before you buy.`;
}

export function confidenceOf({ coverage, readings }: History, enrich: boolean): IpRiskConfidence {
  const gaps = pairsOf(readings).filter(([a, b]) => isGapBetween(a, b)).length;
  const level = coverage < LEAST_COVERAGE ? "low" : coverage < 95 ? "moderate" : "high";
  return {
    level,
    label: `${capitalize(level)} data confidence`,
    coverage_pct: coverage,
    offer_coverage: enrich
      ? ({ low: "partial", moderate: "moderate", high: "good" } as const)[level]
      : "none",
    reasons: those(
      `Keepa read the listing on ${countOf(readings.length, "day")}, ${percentText(coverage)} of the window.`,
      gaps > 0 && `The history has ${countOf(gaps, "gap")} of a day or more.`,
      !enrich && "Offer records weren't read, so this shows how many sellers left, but not which ones.",
    ),
  };
}

export function findingsOf(
  { history, category, drops, events }: Evidence,
  confidence: IpRiskConfidence,
): IpRiskAssessment["findings"] {
  const row = (level: string, label: string, summary: string, details: string[] = []): IpRiskFinding => ({
    level,
    label,
    summary,
    details,
  });
  const isThin = category === "insufficient_data";
  const counted = gravest(drops);
  const visits = events.filter(({ kind }) => kind === "rapid_churn");
  const repeats = visits.filter(({ finding }) => finding);
  const signals = those(
    isOnComplaintsList(history.product) && `${history.product.brand} is on the reported-complaints list.`,
    !isThin &&
      counted[0]?.strength === "strong" &&
      "Most sellers left at once, which can follow a complaint but can have other causes too.",
  );

  function ipEvidence() {
    if (signals.length > 0)
      return row(
        "unverified",
        "Unverified signals",
        "No complaint about this product is verified. These signals are worth checking.",
        signals,
      );
    if (isThin) return row("insufficient_data", "Insufficient data", TOO_THIN);
    return row(
      "none_identified",
      "None identified",
      "No signal was found. That doesn't prove that the brand never complains.",
    );
  }
  function sellerExit() {
    if (isThin) return row("insufficient_data", "Insufficient data", TOO_THIN);
    if (!counted[0])
      return row(
        "none",
        "No unusual exits",
        "No drop in the seller count was large enough and lasted long enough to count.",
      );
    const { strength } = counted[0];
    const summary = `${countOf(counted.length, "drop")} in the seller count stood out in this window.`;
    return row(
      strength,
      `${capitalize(strength)} anomaly`,
      summary,
      counted.slice(0, 4).map((drop) => `${dropText(drop)}. ${outcomeOf(drop)}`),
    );
  }
  function rapidChurn() {
    if (isThin) return row("not_measurable", "Not measurable", TOO_THIN);
    if (repeats.length > 0) {
      const details = repeats
        .slice(-4)
        .map(({ title, at }) => `${title}, up to ${dateText(Date.parse(at))}.`);
      return row("repeated", "Repeated", "Offers kept appearing and vanishing within minutes.", details);
    }
    return visits.length > 0
      ? row("isolated", "Isolated", "Now and then, an offer came and went within minutes, which is normal.")
      : row("none", "None seen", "No offer came and went within minutes.");
  }

  const level = confidence.level === "moderate" ? "medium" : confidence.level;
  return {
    ip_evidence: ipEvidence(),
    seller_exit: sellerExit(),
    rapid_churn: rapidChurn(),
    regating: row("unknown", "Unknown", "Keepa doesn't record who is allowed to sell a product."),
    data_confidence: row(level, capitalize(level), confidence.reasons[0]!, confidence.reasons.slice(1)),
  };
}

const pointsOf = (strength: IpRiskStrength = "weak") => ({ weak: 5, moderate: 20, strong: 45 })[strength];

/** Sorts the indicators by strength. Events at the same time are one episode, so only the first one adds points. */
export function indicatorsOf({ events }: Evidence): IpRiskIndicator[] {
  const telling = events
    .filter(({ kind, type }) => kind !== "context" || type === "buy_box_shift")
    .sort((a, b) => pointsOf(b.strength) - pointsOf(a.strength));
  return telling.map(({ id, at, title, detail, strength, values }, i) => {
    const counted = telling.findIndex((other) => other.at === at) === i;
    return {
      key: id,
      group: at,
      title,
      detail,
      counted,
      points: counted ? pointsOf(strength) : 0,
      strength,
      metrics: values,
      event_ids: [id],
    };
  });
}

export function alternativesOf({ history, category, drops, events }: Evidence): IpRiskAlternative[] {
  const has = (...types: IpRiskEvent["type"][]) => events.some(({ type }) => types.includes(type));
  const judged = (isLikely: boolean, isPossible: boolean) =>
    isLikely ? "likely" : isPossible ? "possible" : "unlikely";
  const isStrong = category === "high" || category === "elevated";
  return [
    {
      key: "brand_policy",
      title: "The brand changed who may sell",
      detail: "A new distributor or an approval requirement removes sellers without any complaint.",
      assessment: judged(false, drops.length > 0),
    },
    {
      key: "supply",
      title: "Sellers ran out of stock",
      detail: "Sellers who buy from one source run out together and come back together.",
      assessment: judged(has("stockout") && !isStrong, has("stockout") || drops.length > 0),
    },
    {
      key: "price",
      title: "The price was no longer profitable",
      detail: "When the Buy Box price falls, sellers with higher costs withdraw.",
      assessment: judged(drops.some(isPriceCut), false),
    },
    {
      key: "amazon",
      title: "Amazon competed",
      detail: "Few sellers stay on a listing where Amazon holds the Buy Box.",
      assessment: history.readings.some(({ hasAmazon }) => hasAmazon)
        ? judged(drops.some(isAmazonEntry), has("amazon_entry", "amazon_exit"))
        : "ruled_out",
    },
    {
      key: "repricing",
      title: "Offers were switched on and off",
      detail: "Repricers and sellers of single units open and close offers within minutes.",
      assessment: judged(has("short_lived_entrant"), has("oscillation")),
    },
    {
      key: "data_gap",
      title: "Keepa missed changes",
      detail: "After a pause in its readings, many small changes look like one large one.",
      assessment: has("coverage_gap") ? judged(category === "insufficient_data", true) : "ruled_out",
    },
  ];
}
