/*
 * Reduces the stockouts and data gaps of a snippet to the few that a small chart can show. Bands
 * are clipped to the period, sorted so that mergeable ones are neighbors, merged, and then ranked
 * by their distance to the focus.
 */
import type { IpRiskSnippet } from "#core/api/records/ip-risk.ts";
import { DAY_MS } from "#shared/durations.ts";
import { parseIpRiskTime } from "../wording/times.ts";

interface Band {
  kind: "stockout" | "gap";
  label: string;
  from: number;
  to: number;
  count: number;
}

const BAND_PLURALS = { stockout: "stockouts", gap: "data gaps" };
const MAX_BANDS = 2;

/** Merges stockouts and gaps that are close together. Keeps the ones nearest to the focus, and counts the rest. */
export function pickSnippetBands(
  snippet: Pick<IpRiskSnippet, "bands">,
  from: number,
  to: number,
  focus: number,
) {
  // Builds new objects, so the merging below can change them without touching the snippet. A band
  // outside the period ends up with `from` after `to` and is dropped. Sorting by kind first lets
  // the loop compare each band with just the previous one.
  const clippedBands = snippet.bands
    .filter(({ kind }) => kind !== "flag")
    .map(
      (band): Band => ({
        kind: band.kind === "stockout" ? "stockout" : "gap",
        label: band.label,
        from: Math.max(from, parseIpRiskTime(band.from)),
        to: Math.min(to, parseIpRiskTime(band.to)),
        count: 1,
      }),
    )
    .filter((band) => band.to >= band.from)
    .sort((a, b) => a.kind.localeCompare(b.kind) || a.from - b.from);

  // 2% of the period, but at least a day: 1 day for a 20-day period, 2 days for 100 days.
  const mergeGap = Math.max(DAY_MS, 0.02 * (to - from));
  const mergedBands: Band[] = [];
  for (const band of clippedBands) {
    const last = mergedBands.at(-1);
    if (last?.kind === band.kind && band.from - last.to <= mergeGap) {
      // The earlier band may end later, if it contains this one.
      last.to = Math.max(last.to, band.to);
      last.count += 1;
      last.label = `${last.count} ${BAND_PLURALS[last.kind]}`;
    } else mergedBands.push(band);
  }

  // 0 if the focus is inside the band, otherwise the time to its nearer edge.
  const getDistance = (band: Band) => Math.max(0, band.from - focus, focus - band.to);
  mergedBands.sort((a, b) => getDistance(a) - getDistance(b));
  // The visible bands go back into time order. Hidden ones aren't summed by label here;
  // `buildSnippetGeometry` does that.
  return {
    visibleBands: mergedBands.slice(0, MAX_BANDS).sort((a, b) => a.from - b.from),
    hiddenBands: mergedBands
      .slice(MAX_BANDS)
      .map(({ kind, count }) => ({ label: BAND_PLURALS[kind], count })),
  };
}
