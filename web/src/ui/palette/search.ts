import { clamp } from "#shared/arithmetic.ts";
import {
  compositeOver,
  contrastRatio,
  hexToOklch,
  type Oklch,
  oklchToHex,
  roundThousandths,
  withAlpha,
} from "./colour.ts";

/** 1 is toward white, -1 toward black. */
export type Direction = 1 | -1;

/** Changes a value in steps until it passes the test. After 400 steps, it gives up and returns the last value. */
export function stepUntil(start: number, test: (value: number) => boolean, step = 0.004): number {
  let value = start;
  for (let steps = 0; steps < 400 && !test(value); steps++) value += step;
  return value;
}

const reaches = (colour: string, surfaces: readonly string[], target: number): boolean =>
  surfaces.every((surface) => contrastRatio(colour, surface) >= target);

/**
 * Makes a color lighter or darker until it has enough contrast on all surfaces. With an `overlay`, that
 * includes the surfaces tinted by it.
 */
export function liftToContrast(
  start: Oklch,
  surfaces: readonly string[],
  target: number,
  direction: Direction,
  overlay?: (colour: Oklch) => string,
): Oklch {
  let colour = start;
  for (let steps = 0; steps < 240; steps++) {
    const hex = oklchToHex(colour);
    const tint = overlay?.(colour);
    const tinted = tint ? surfaces.map((surface) => compositeOver(tint, surface)) : [];
    if (reaches(hex, [...surfaces, ...tinted], target)) return colour;
    const lightness = colour[0] + 0.004 * direction;
    if (lightness < 0 || lightness > 1) return colour;
    colour = [lightness, colour[1], colour[2]];
  }
  return colour;
}

export function ensureContrast(
  colour: string,
  surfaces: readonly string[],
  target: number,
  direction: Direction,
): string {
  if (reaches(colour, surfaces, target)) return colour;
  return oklchToHex(liftToContrast(hexToOklch(colour), surfaces, target, direction));
}

export function pushToContrast(
  colour: string,
  reference: string,
  target: number,
  direction: Direction,
  offset = 0,
): string {
  const [start, chroma, hue] = hexToOklch(colour);
  const at = (lightness: number) => oklchToHex([clamp(lightness, 0, 1), chroma, hue]);
  let lightness = start + direction * offset;
  for (let steps = 0; steps < 300 && contrastRatio(at(lightness), reference) < target; steps++)
    lightness += 0.002 * direction;
  return at(lightness);
}

export function alphaForContrast(
  ink: Oklch,
  surfaces: readonly string[],
  target: number,
  start: number,
): string {
  const opacity = stepUntil(
    start,
    (value) => reaches(withAlpha(ink, roundThousandths(value)), surfaces, target),
    0.005,
  );
  return withAlpha(ink, Math.min(1, roundThousandths(opacity)));
}
