import { toNumberOrNull } from "#ui/format.ts";

/** In percent of the size of what was, so a smaller loss is a rise. Nothing changes against nothing. */
export function pctChange(current: unknown, previous: unknown): number | null {
  const [now, before] = [toNumberOrNull(current), toNumberOrNull(previous)];
  return now === null || !before ? null : ((now - before) / Math.abs(before)) * 100;
}
