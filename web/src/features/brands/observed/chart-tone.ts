import type { ENTITY_CHART_TONES } from "#features/sellers/entity-charts.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";

/** The color for the workspace's own observations. */
export const CHART_STYLE = byLayout<{ tone: keyof typeof ENTITY_CHART_TONES }>(
  { tone: "iris" },
  { tone: "azure" },
);
