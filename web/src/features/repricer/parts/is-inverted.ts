import { toNumberOrNull } from "#ui/format.ts";

/** Only where both read as numbers. */
export const isInverted = (min: unknown, max: unknown) =>
  (toNumberOrNull(min) ?? -Infinity) > (toNumberOrNull(max) ?? Infinity);
