import { toNumberOrNull } from "#shared/format.ts";

/** Returns false unless both are numbers. */
export const isInverted = (min: unknown, max: unknown) =>
  (toNumberOrNull(min) ?? -Infinity) > (toNumberOrNull(max) ?? Infinity);
