import { toNumberOrNull } from "#shared/format.ts";

/** Rounded as the service's own percentages are: what is shown is rounded once more, and would differ from them. */
export const percentOf = (part: number, whole: number) => Math.round((part / whole) * 10_000) / 100;

/** In percent of the size of what was, so a smaller loss is a rise. Nothing changes against nothing. */
export function pctChange(current: unknown, previous: unknown): number | null {
  const [now, before] = [toNumberOrNull(current), toNumberOrNull(previous)];
  return now === null || !before ? null : percentOf(now - before, Math.abs(before));
}
