import { contrastRatio, type Oklch, oklchToHex, shiftOklch } from "./color.ts";
import type { ThemeName } from "./schemes.ts";

const WHITE = "#ffffff";

interface FittedAccent {
  accent: Oklch;
  hover: string;
  /** The text color on the accent. */
  ink: string;
}

function hoverOf(accent: Oklch, theme: ThemeName): Oklch {
  if (theme === "dark") return shiftOklch(accent, accent[0] > 0.9 ? -0.06 : 0.05);
  return shiftOklch(accent, accent[0] < 0.12 ? 0.14 : -0.06);
}

/** Makes the accent lighter or darker until text is readable on it, even on hover. */
export function fitAccent(start: Oklch, darkInk: string, theme: ThemeName): FittedAccent {
  const inkOn = (color: string) =>
    contrastRatio(darkInk, color) >= contrastRatio(WHITE, color) ? darkInk : WHITE;
  let accent = start;
  for (let steps = 0; steps < 120; steps++) {
    const color = oklchToHex(accent);
    const ink = inkOn(color);
    const hover = oklchToHex(hoverOf(accent, theme));
    if (contrastRatio(ink, color) >= 4.5 && contrastRatio(ink, hover) >= 4.5) break;
    accent = shiftOklch(accent, ink === WHITE ? -0.004 : 0.004);
  }
  return { accent, hover: oklchToHex(hoverOf(accent, theme)), ink: inkOn(oklchToHex(accent)) };
}
