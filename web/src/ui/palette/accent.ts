/*
 * Fits an accent color to a theme by shifting it in small steps until its text color has enough
 * contrast on both the normal and the hover color. The text color is chosen again at each step, as
 * is the hover color, because both depend on the accent.
 */
import { contrastRatio, type Oklch, oklchToHex, shiftOklch } from "./color.ts";
import type { ThemeName } from "./schemes.ts";

const WHITE = "#ffffff";
const MIN_TEXT_CONTRAST = 4.5;

interface FittedAccent {
  accent: Oklch;
  hover: string;
  /** The text color on the accent. */
  textColor: string;
}

function getHoverColor(accent: Oklch, theme: ThemeName): Oklch {
  const [lightness] = accent;
  // Hover is lighter in the dark theme and darker in the light one, except near the end of the
  // range, where there is no room left and the direction turns around.
  if (theme === "dark") return shiftOklch(accent, lightness > 0.9 ? -0.06 : 0.05);
  return shiftOklch(accent, lightness < 0.12 ? 0.14 : -0.06);
}

/** Makes the accent lighter or darker until text is readable on it, even on hover. */
export function fitAccent(initialAccent: Oklch, darkTextColor: string, theme: ThemeName): FittedAccent {
  const getTextColor = (color: string) =>
    contrastRatio(darkTextColor, color) >= contrastRatio(WHITE, color) ? darkTextColor : WHITE;
  let accent = initialAccent;
  // Limits the total shift to 120 * 0.004 = 0.48. If the contrast is still too low then, the last
  // color is used.
  for (let steps = 0; steps < 120; steps++) {
    const color = oklchToHex(accent);
    const textColor = getTextColor(color);
    const hover = oklchToHex(getHoverColor(accent, theme));
    const minContrast = Math.min(contrastRatio(textColor, color), contrastRatio(textColor, hover));
    if (minContrast >= MIN_TEXT_CONTRAST) break;
    // White text needs a darker accent, and dark text a lighter one.
    accent = shiftOklch(accent, textColor === WHITE ? -0.004 : 0.004);
  }
  return {
    accent,
    hover: oklchToHex(getHoverColor(accent, theme)),
    textColor: getTextColor(oklchToHex(accent)),
  };
}
