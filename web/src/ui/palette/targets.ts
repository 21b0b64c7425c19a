import type { ThemeName } from "./schemes.ts";

interface ContrastTargets {
  border: number;
  panelOnPage: number;
  raisedOnPanel: number;
  selectedRow: number;
  rowHover: number;
  selectedOverHovered: number;
}

/** The minimum contrast ratios. The light theme separates its layers with lines, so it only has a ratio for borders. */
export const CONTRAST_TARGETS = {
  dark: {
    border: 1.6,
    panelOnPage: 1.15,
    raisedOnPanel: 1.1,
    selectedRow: 1.35,
    rowHover: 1.12,
    selectedOverHovered: 1.15,
  },
  light: { border: 1.45 },
} satisfies { dark: ContrastTargets; light: Pick<ContrastTargets, "border"> };

/** The contrast of borders in a high-contrast palette, in the dark theme. */
const HIGH_CONTRAST_BORDER = 2;

export const getBorderTarget = (theme: ThemeName, isHighContrast = false): number =>
  theme === "dark" && isHighContrast ? HIGH_CONTRAST_BORDER : CONTRAST_TARGETS[theme].border;

/** Contrast ratios between the layers of the page. */
export const LAYER_TARGETS = {
  dark: {
    panelOnPage: 1.15,
    recessOnPanel: 1.06,
    floatingHeader: 1.06,
    floatingEdge: 1.4,
    panelEdge: 1.2,
    highContrastPanelEdge: 1.3,
    rule: 1.15,
    band: 1.05,
  },
  light: {
    panelOnPage: 1.08,
    recessOnPanel: 1.04,
    floatingHeader: 1.03,
    floatingEdge: 1.25,
    panelEdge: 1,
    highContrastPanelEdge: 1,
    rule: 1.12,
    band: 1.035,
  },
} as const;

export const SLEEK_SURFACE_TOKENS = [
  "t-abyss",
  "t-basin",
  "t-panel",
  "t-panel-2",
  "t-panel-fill",
  "t-tide",
  "t-lift",
] as const;

export const AURA_SURFACE_TOKENS = ["au-paper", "au-rail", "au-card", "au-raised", "au-well"] as const;
