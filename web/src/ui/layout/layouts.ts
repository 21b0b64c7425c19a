/**
 * Ties each layout to the style name that marks it in the document, and converts between the two.
 * "sleek" goes with "tide", while "aura" has the same name on both sides.
 */
export type LayoutName = "sleek" | "aura";
export type LayoutStyle = "tide" | "aura";
export type ResolvedTheme = "dark" | "light";

export const LAYOUTS = [
  {
    layout: "sleek",
    style: "tide",
    label: "Sleek",
    tagline: "Dense, dark first",
    description:
      "Tight tables, tabular figures and a dock at the foot of the window. Built for scanning numbers.",
    preview: { dark: "/layouts/sleek-dark.png", light: "/layouts/sleek-light.png" },
    initialTheme: "dark",
  },
  {
    layout: "aura",
    style: "aura",
    label: "Aura",
    tagline: "Calm, light first",
    description:
      "A sidebar that names every place, white cards on warm paper and more room around each figure.",
    preview: { dark: "/layouts/aura-dark.png", light: "/layouts/aura-light.png" },
    initialTheme: "light",
  },
] as const;

export const isLayoutName = (value: unknown): value is LayoutName => value === "sleek" || value === "aura";
/**
 * Anything but "aura" gives "tide", even undefined, so callers can pass the layout of a record
 * that may be missing.
 */
export const styleOfLayout = (layout: unknown): LayoutStyle => (layout === "aura" ? "aura" : "tide");
export const layoutOfStyle = (style: unknown): LayoutName => (style === "aura" ? "aura" : "sleek");
