import { toNumberOrNull } from "#shared/format.ts";

/** Whether the minimum is above the maximum. Returns false unless both are numbers. */
export const isInverted = (min: unknown, max: unknown) =>
  (toNumberOrNull(min) ?? -Infinity) > (toNumberOrNull(max) ?? Infinity);
