/*
 * Turns a product's reading history and its detected drops into the event list of an IP risk
 * check. Drops, short visits and context such as stockouts, unread days or Amazon's arrival first
 * become drafts with millisecond times. `buildEvents` then ranks the drafts, cuts the list to its
 * limit, and fills in defaults, ISO times and a chart snippet. The snippet builder receives the
 * full set of drafts, so it has to be created before the cut.
 */
import type { IpRiskEvent, IpRiskSensitivity } from "#core/api/records/ip-risk.ts";
import { DAY, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { formatCount } from "#shared/format.ts";
import { createDropEvents } from "./drop-events.ts";
import type { EventDraft } from "./event-draft.ts";
import { getAdjacentPairs, getEndOfDay, type History, isGapBetween, roundToTenth } from "./history.ts";
import { type Drop, findStockouts, findVisits, THRESHOLDS } from "./patterns.ts";
import { createSnippetBuilder } from "./snippets.ts";

const MAX_EVENTS = 30;

/**
 * Returns the events in chronological order. If there are too many, it keeps findings first, then other patterns, then
 * the newest events.
 */
export function buildEvents(
  history: History,
  drops: readonly Drop[],
  sensitivity: IpRiskSensitivity,
  enrich: boolean,
) {
  const allEvents = [
    ...drops.flatMap((drop) => createDropEvents(history, drop, sensitivity, enrich)),
    ...createVisitEvents(history, sensitivity),
    ...createContextEvents(history),
  ];
  const buildSnippet = createSnippetBuilder(history, allEvents);
  // `toSorted` leaves `allEvents` untouched for the count below, and `slice` makes a new array, so
  // the second sort can work in place. With 25 drafts that have a `kind` and 10 context drafts,
  // the 25 and the newest 5 context drafts stay, and 5 are unlisted.
  const events = allEvents
    .toSorted((a, b) => getPriority(b) - getPriority(a) || b.at - a.at)
    .slice(0, MAX_EVENTS)
    .sort((a, b) => a.at - b.at)
    .map((draft): IpRiskEvent => {
      // A draft with only `at` becomes a single moment. The defaults come before `...details`, so
      // whatever the draft sets wins, including its `kind`.
      const { at, start = at, end = at, ...details } = draft;
      return {
        id: `${details.type}-${at}`,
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
        ...details,
        at: toIsoString(at).replace(".000", ""),
        start: toIsoString(start),
        end: toIsoString(end),
        snippet: buildSnippet(draft),
      };
    });
  return { events, unlistedCount: allEvents.length - events.length };
}

/**
 * A strong event ranks first even if `finding` isn't set. Context drafts have no `kind` and get 0,
 * so they are the first to be cut.
 */
function getPriority({ strength, finding, kind }: EventDraft): number {
  if (strength === "strong") return 3;
  if (finding) return 2;
  return kind ? 1 : 0;
}

const getDaysBetween = (start: number, end: number) => roundToTenth((end - start) / DAY);

function createVisitTitle(visitCount: number): string {
  if (visitCount === 1) return "An offer came and went";
  return `Offers came and went ${visitCount === 2 ? "twice" : `${visitCount} times`}`;
}

const createVisitEvents = (history: History, sensitivity: IpRiskSensitivity) =>
  findVisits(history, sensitivity).map(({ visits, isFinding }): EventDraft => {
    // `findVisits` only groups readings that have a visit blip, and no group is empty. The filter
    // therefore just narrows the type, and the first and last blip exist.
    const blips = visits.map(({ blip }) => blip).filter((blip) => blip !== undefined);
    const [first, last] = [blips[0]!, blips.at(-1)!];
    // The longest stay is used so that "within" is true for the whole group: stays of 20 and 45
    // minutes give 45.
    const minutes = Math.max(...blips.map(({ start, end }) => (end - start) / MINUTE));
    const isSingle = blips.length === 1;
    // `at` is the start of the last visit, so a group is ranked and dated by its newest visit,
    // while `start` and `end` span the whole group.
    return {
      type: isSingle ? "short_lived_entrant" : "oscillation",
      kind: "rapid_churn",
      title: createVisitTitle(blips.length),
      detail: `The seller count rose and fell straight back${isSingle ? "" : ", each time"} within ${formatCount(minutes, "minute")}.`,
      start: first.start,
      at: last.start,
      end: last.end,
      strength: isFinding ? "moderate" : "weak",
      finding: isFinding,
      why: [
        `At this sensitivity it takes ${THRESHOLDS[sensitivity].visits} short visits close together to count.`,
      ],
      counterevidence: ["A seller who tries out a listing or sells a single unit causes the same pattern."],
      values: isSingle
        ? { stay: formatCount(minutes, "minute") }
        : { days: getDaysBetween(first.start, last.end), swings: blips.length },
      alternatives: ["repricing"],
    };
  });

function* createContextEvents(history: History): Generator<EventDraft> {
  // A stockout that is still going on ends at the current time. `before` leaves out Amazon, so it
  // can be 0 if Amazon was the only one selling. A stockout of five hours still counts as 1 day.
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
        lasted: formatCount(Math.max(1, Math.round((end - after.at) / DAY)), "day"),
      },
      alternatives: ["supply"],
    };
  }
  for (const [before, after] of getAdjacentPairs(history.readings)) {
    // A reading holds until its day ends, so the gap starts at the next midnight. Readings on day
    // 10 and at noon on day 13 give a gap of 2.5 days.
    if (isGapBetween(before, after)) {
      yield {
        type: "coverage_gap",
        title: "Keepa didn't read the listing",
        detail: "Sellers may have come and gone during this time.",
        at: getEndOfDay(before),
        end: after.at,
        values: { days: getDaysBetween(getEndOfDay(before), after.at) },
        alternatives: ["data_gap"],
      };
    }
    // `count` excludes Amazon. Requiring other sellers on both sides leaves out changes that are
    // part of the listing emptying or filling up.
    if (before.hasAmazon !== after.hasAmazon && before.count > 0 && after.count > 0) {
      yield {
        type: after.hasAmazon ? "amazon_entry" : "amazon_exit",
        title: after.hasAmazon ? "Amazon's own offer appeared" : "Amazon's own offer ended",
        detail: "Other sellers often leave when Amazon sells, and return when it stops.",
        at: after.at,
        alternatives: ["amazon"],
      };
    }
    // The reading's own count leaves out the blip, so the temporary level is that count plus
    // `added`.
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
