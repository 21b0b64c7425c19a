import type { IpRiskEvent, IpRiskSensitivity } from "#core/api/records/ip-risk.ts";
import { DAY, iso, MINUTE } from "#service/kernel/clock.ts";
import { countOf } from "#shared/format.ts";
import { dropEvents } from "./drop-events.ts";
import type { Happening } from "./happening.ts";
import { endOfDay, type History, isGapBetween, pairsOf, tenth } from "./history.ts";
import { type Drop, findStockouts, findVisits, THRESHOLDS } from "./patterns.ts";
import { snippetsOf } from "./snippets.ts";

const MOST_EVENTS = 30;

/**
 * Returns the events in chronological order. If there are too many, it keeps findings first, then other patterns, then
 * the newest events.
 */
export function eventsOf(
  history: History,
  drops: readonly Drop[],
  sensitivity: IpRiskSensitivity,
  enrich: boolean,
) {
  const all = [
    ...drops.flatMap((drop) => dropEvents(history, drop, sensitivity, enrich)),
    ...visitEvents(history, sensitivity),
    ...contextEvents(history),
  ];
  const weightOf = ({ strength, finding, kind }: Happening) =>
    [strength === "strong", finding, kind].filter(Boolean).length;
  const snippetOf = snippetsOf(history, all);
  const events = all
    .toSorted((a, b) => weightOf(b) - weightOf(a) || b.at - a.at)
    .slice(0, MOST_EVENTS)
    .sort((a, b) => a.at - b.at)
    .map((happening): IpRiskEvent => {
      const { at, start = at, end = at, ...told } = happening;
      return {
        id: `${told.type}-${at}`,
        kind: "context",
        explanation: "",
        strength: "weak",
        finding: false,
        timing: null,
        why: [],
        supporting: [],
        counterevidence: [],
        values: {},
        alternatives: [],
        ...told,
        at: iso(at).replace(".000", ""),
        start: iso(start),
        end: iso(end),
        snippet: snippetOf(happening),
      };
    });
  return { events, unlisted: all.length - events.length };
}

const daysBetween = (start: number, end: number) => tenth((end - start) / DAY);

const visitEvents = (history: History, sensitivity: IpRiskSensitivity) =>
  findVisits(history, sensitivity).map(({ visits, finding }): Happening => {
    const blips = visits.flatMap(({ blip }) => blip ?? []);
    const [first, last] = [blips[0]!, blips.at(-1)!];
    const minutes = Math.max(...blips.map(({ start, end }) => (end - start) / MINUTE));
    const isOnce = blips.length === 1;
    return {
      type: isOnce ? "short_lived_entrant" : "oscillation",
      kind: "rapid_churn",
      title: isOnce
        ? "An offer came and went"
        : `Offers came and went ${blips.length === 2 ? "twice" : `${blips.length} times`}`,
      detail: `The seller count rose and fell straight back${isOnce ? "" : ", each time"} within ${countOf(minutes, "minute")}.`,
      start: first.start,
      at: last.start,
      end: last.end,
      strength: finding ? "moderate" : "weak",
      finding,
      why: [
        `At this sensitivity it takes ${THRESHOLDS[sensitivity].visits} short visits close together to count.`,
      ],
      counterevidence: ["A seller who tries out a listing or sells a single unit causes the same pattern."],
      values: isOnce
        ? { stay: countOf(minutes, "minute") }
        : { days: daysBetween(first.start, last.end), swings: blips.length },
      alternatives: ["repricing"],
    };
  });

function* contextEvents(history: History): Generator<Happening> {
  for (const { before, after, end } of findStockouts(history)) {
    yield {
      type: "stockout",
      title: "Nobody offered the product",
      detail: "All offers were gone for a short time, as in a shortage.",
      at: after.at,
      end,
      values: {
        before: before.count,
        after: 0,
        lasted: countOf(Math.max(1, Math.round((end - after.at) / DAY)), "day"),
      },
      alternatives: ["supply"],
    };
  }
  for (const [before, after] of pairsOf(history.readings)) {
    if (isGapBetween(before, after)) {
      yield {
        type: "coverage_gap",
        title: "Keepa didn't read the listing",
        detail: "Sellers may have come and gone during this time.",
        at: endOfDay(before),
        end: after.at,
        values: { days: daysBetween(endOfDay(before), after.at) },
        alternatives: ["data_gap"],
      };
    }
    if (before.hasAmazon !== after.hasAmazon && before.count > 0 && after.count > 0) {
      yield {
        type: after.hasAmazon ? "amazon_entry" : "amazon_exit",
        title: after.hasAmazon ? "Amazon's own offer appeared" : "Amazon's own offer ended",
        detail: "Other sellers often leave when Amazon sells, and return when it stops.",
        at: after.at,
        alternatives: ["amazon"],
      };
    }
    if (after.blip?.cause === "variations") {
      yield {
        type: "variation_change",
        title: "Other variations were included",
        detail:
          "For a few hours the listing also showed the offers of its other variations. No seller came or left.",
        at: after.blip.start,
        end: after.blip.end,
        values: { before: after.count, after: after.count + after.blip.added },
      };
    }
  }
}
