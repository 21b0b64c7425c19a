import type { ENTITY_CHART_TONES } from "#features/sellers/entity-charts.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";

/** The colour of what the workspace observed itself. */
export const CHART = byLayout<{ tone: keyof typeof ENTITY_CHART_TONES }>({ tone: "iris" }, { tone: "azure" });
