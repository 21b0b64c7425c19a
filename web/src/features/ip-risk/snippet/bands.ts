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

const PLURALS = { stockout: "stockouts", gap: "data gaps" };
const MOST_BANDS = 2;

/** Merges stockouts and gaps that are close together. Keeps the ones nearest to the focus, and counts the rest. */
export function pickSnippetBands(
  snippet: Pick<IpRiskSnippet, "bands">,
  from: number,
  to: number,
  focus: number,
) {
  const clipped = snippet.bands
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

  const mergeGap = Math.max(DAY_MS, 0.02 * (to - from));
  const merged: Band[] = [];
  for (const band of clipped) {
    const last = merged.at(-1);
    if (last?.kind === band.kind && band.from - last.to <= mergeGap) {
      last.to = Math.max(last.to, band.to);
      last.count += 1;
      last.label = `${last.count} ${PLURALS[last.kind]}`;
    } else merged.push(band);
  }

  const distanceOf = (band: Band) => Math.max(0, band.from - focus, focus - band.to);
  merged.sort((a, b) => distanceOf(a) - distanceOf(b));
  return {
    kept: merged.slice(0, MOST_BANDS).sort((a, b) => a.from - b.from),
    extra: merged.slice(MOST_BANDS).map(({ kind, count }) => ({ label: PLURALS[kind], count })),
  };
}
