/*
 * Converts colors between CSS strings, sRGB bytes and Oklch, and measures their contrast. Strings
 * enter through parseColour, and leave as opaque hex or as rgb() with an opacity, both of which it
 * can read again. Schemes are planned in Oklch, where lightness can change without the hue, but
 * contrast is measured on the rounded strings, so a check sees the color that is really used.
 */
import { clamp } from "#shared/arithmetic.ts";

/** Lightness from 0 to 1, chroma, and hue in degrees. */
export type Oklch = readonly [lightness: number, chroma: number, hue: number];

interface Rgb {
  r: number;
  g: number;
  b: number;
  a: number;
}

const HEX_PATTERN = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i;
/**
 * The opacity is required and the channels must be integers, which is the form that withAlpha
 * writes.
 */
const RGB_PATTERN = /^rgb\((\d+) (\d+) (\d+) \/ ([\d.]+)\)$/;

export function parseColour(value: string): Rgb {
  const hex = HEX_PATTERN.exec(value);
  if (hex) {
    const [r, g, b] = hex.slice(1).map((byte) => Number.parseInt(byte, 16)) as [number, number, number];
    return { r, g, b, a: 1 };
  }
  const rgb = RGB_PATTERN.exec(value);
  if (!rgb) throw new Error(`not a colour: ${value}`);
  const [r, g, b, a] = rgb.slice(1).map(Number) as [number, number, number, number];
  return { r, g, b, a };
}

/**
 * Expects integers from 0 to 255. The padding keeps two digits for small bytes: 10 becomes 0a.
 */
const toHex = (bytes: readonly number[]): string =>
  `#${bytes.map((byte) => byte.toString(16).padStart(2, "0")).join("")}`;

const toLinear = (byte: number): number => {
  const value = byte / 255;
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
};

/**
 * The clamp absorbs the small overshoot that isInGamut tolerates, so the byte can't leave the
 * range from 0 to 255.
 */
const toSrgb = (value: number): number => {
  const clipped = clamp(value, 0, 1);
  const encoded = clipped <= 0.0031308 ? clipped * 12.92 : 1.055 * clipped ** (1 / 2.4) - 0.055;
  return Math.round(encoded * 255);
};

function oklchToLinear([lightness, chroma, hue]: Oklch): [number, number, number] {
  const a = chroma * Math.cos((hue * Math.PI) / 180);
  const b = chroma * Math.sin((hue * Math.PI) / 180);
  const l = (lightness + 0.3963377774 * a + 0.2158037573 * b) ** 3;
  const m = (lightness - 0.1055613458 * a - 0.0638541728 * b) ** 3;
  const s = (lightness - 0.0894841775 * a - 1.291485548 * b) ** 3;
  return [
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s,
  ];
}

/**
 * The tolerance keeps floating-point error from rejecting colors on the edge of the gamut, such as
 * pure white.
 */
const isInGamut = (linear: readonly number[]): boolean =>
  linear.every((channel) => channel >= -1e-6 && channel <= 1 + 1e-6);

/**
 * Converts a color to sRGB values. If it is outside the sRGB gamut, reduces its chroma, but keeps its lightness and
 * hue.
 */
export function oklchToRgb([lightness, chroma, hue]: Oklch): [number, number, number] {
  // Callers add to lightness without clamping, so values past either end become plain white or
  // black here.
  if (lightness >= 1) return [255, 255, 255];
  if (lightness <= 0) return [0, 0, 0];
  let linear = oklchToLinear([lightness, chroma, hue]);
  if (!isInGamut(linear)) {
    // Bisects the chroma. Zero chroma is a gray, which is in the gamut at this lightness, so
    // inside holds a usable value at each step, even if no other chroma fits.
    let inside = 0;
    let outside = chroma;
    for (let step = 0; step < 24; step++) {
      const middle = (inside + outside) / 2;
      if (isInGamut(oklchToLinear([lightness, middle, hue]))) inside = middle;
      else outside = middle;
    }
    linear = oklchToLinear([lightness, inside, hue]);
  }
  return linear.map(toSrgb) as [number, number, number];
}

export const oklchToHex = (color: Oklch): string => toHex(oklchToRgb(color));

/** Ignores the opacity. */
export function hexToOklch(color: string): Oklch {
  const { r, g, b } = parseColour(color);
  const [red, green, blue] = [toLinear(r), toLinear(g), toLinear(b)];
  const l = Math.cbrt(0.4122214708 * red + 0.5363325363 * green + 0.0514459929 * blue);
  const m = Math.cbrt(0.2119034982 * red + 0.6806995451 * green + 0.1073969566 * blue);
  const s = Math.cbrt(0.0883024619 * red + 0.2817188376 * green + 0.6299787005 * blue);
  const lightness = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s;
  const x = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const y = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  // Moves the negative half of the atan2 range up, so -90 degrees becomes 270. For grays, x and y
  // are close to 0 and the hue has no meaning.
  return [lightness, Math.hypot(x, y), ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360];
}

/**
 * Strips floating-point noise from stepped opacities, so 0.30000000000000004 is written as 0.3.
 */
export const roundThousandths = (value: number): number => Math.round(value * 1000) / 1000;

export const withAlpha = (color: Oklch, opacity: number): string =>
  `rgb(${oklchToRgb(color).join(" ")} / ${opacity})`;

/**
 * Doesn't limit the lightness; oklchToRgb handles values outside 0 to 1.
 */
export const shiftOklch = ([lightness, chroma, hue]: Oklch, change: number, factor = 1): Oklch => [
  lightness + change,
  chroma * factor,
  hue,
];

export function compositeOver(foreground: string, background: string): string {
  return blend(parseColour(foreground), parseColour(background));
}

/** Ignores the color's own opacity. */
export function mixOver(color: string, background: string, opacity: number): string {
  return blend({ ...parseColour(color), a: opacity }, parseColour(background));
}

/**
 * Treats the background as opaque and returns an opaque color. White at 0.1 over #121212 gives 255
 * * 0.1 + 18 * 0.9 = 41.7 per channel, which rounds to 42, or #2a2a2a.
 */
function blend(foreground: Rgb, background: Rgb): string {
  const blendChannel = (name: "r" | "g" | "b") =>
    Math.round(foreground[name] * foreground.a + background[name] * (1 - foreground.a));
  return toHex([blendChannel("r"), blendChannel("g"), blendChannel("b")]);
}

function getLuminance(color: string): number {
  const { r, g, b } = parseColour(color);
  return 0.2126 * toLinear(r) + 0.7152 * toLinear(g) + 0.0722 * toLinear(b);
}

/** Returns a ratio from 1 to 21. */
export function contrastRatio(foreground: string, background: string): number {
  // A translucent foreground has no luminance of its own, so it is painted on the background
  // first. The background must be opaque, because its opacity is dropped.
  const a = getLuminance(compositeOver(foreground, background));
  const b = getLuminance(background);
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}
