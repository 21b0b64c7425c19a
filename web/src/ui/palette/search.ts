import { clamp } from "#shared/arithmetic.ts";
import {
  compositeOver,
  contrastRatio,
  hexToOklch,
  type Oklch,
  oklchToHex,
  roundThousandths,
  shiftOklch,
  withAlpha,
} from "./color.ts";

/** The directions in which a color can change. */
export const LIGHTER = 1;
export const DARKER = -1;
export type Direction = typeof LIGHTER | typeof DARKER;

/** Changes a value in steps until it passes the test. After 400 steps, it gives up and returns the last value. */
export function stepUntil(start: number, test: (value: number) => boolean, step = 0.004): number {
  let value = start;
  for (let steps = 0; steps < 400 && !test(value); steps++) value += step;
  return value;
}

const hasContrast = (color: string, surfaces: readonly string[], target: number): boolean =>
  surfaces.every((surface) => contrastRatio(color, surface) >= target);

/**
 * Makes a color lighter or darker until it has enough contrast on all surfaces. With an `overlay`, that
 * includes the surfaces tinted by it.
 */
export function liftToContrast(
  start: Oklch,
  surfaces: readonly string[],
  target: number,
  direction: Direction,
  overlay?: (color: Oklch) => string,
): Oklch {
  let color = start;
  for (let steps = 0; steps < 240; steps++) {
    const hex = oklchToHex(color);
    const tint = overlay?.(color);
    const tinted = tint ? surfaces.map((surface) => compositeOver(tint, surface)) : [];
    if (hasContrast(hex, [...surfaces, ...tinted], target)) return color;
    const next = shiftOklch(color, 0.004 * direction);
    const [lightness] = next;
    if (lightness < 0 || lightness > 1) return color;
    color = next;
  }
  return color;
}

export function ensureContrast(
  color: string,
  surfaces: readonly string[],
  target: number,
  direction: Direction,
): string {
  if (hasContrast(color, surfaces, target)) return color;
  return oklchToHex(liftToContrast(hexToOklch(color), surfaces, target, direction));
}

/** Changes a color's lightness until it has enough contrast with the reference, which can be the same color. */
export function pushToContrast(
  color: string,
  reference: string,
  target: number,
  direction: Direction,
  offset = 0,
): string {
  const [start, chroma, hue] = hexToOklch(color);
  const toColor = (lightness: number) => oklchToHex([clamp(lightness, 0, 1), chroma, hue]);
  let lightness = start + direction * offset;
  for (let steps = 0; steps < 300 && contrastRatio(toColor(lightness), reference) < target; steps++)
    lightness += 0.002 * direction;
  return toColor(lightness);
}

export function alphaForContrast(
  color: Oklch,
  surfaces: readonly string[],
  target: number,
  start: number,
): string {
  const opacity = stepUntil(
    start,
    (value) => hasContrast(withAlpha(color, roundThousandths(value)), surfaces, target),
    0.005,
  );
  return withAlpha(color, Math.min(1, roundThousandths(opacity)));
}
