import { toNumberOrNull } from "#ui/format.ts";

/**
 * In percent of the size of what was, so a smaller loss is a rise. Nothing changes against nothing. Rounded as the
 * service's own changes are: what is shown is rounded once more, and would differ from them.
 */
export function pctChange(current: unknown, previous: unknown): number | null {
  const [now, before] = [toNumberOrNull(current), toNumberOrNull(previous)];
  return now === null || !before ? null : Math.round(((now - before) / Math.abs(before)) * 10_000) / 100;
}
