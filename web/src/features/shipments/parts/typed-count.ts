import { toNumberOrNull } from "#shared/format.ts";

/** The whole part of a typed number, if that is 1 or more. */
export function typedCount(text: string): number | null {
  const count = Math.trunc(toNumberOrNull(text) ?? 0);
  return count >= 1 ? count : null;
}
