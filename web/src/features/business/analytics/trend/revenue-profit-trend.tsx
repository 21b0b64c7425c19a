import { byLayout } from "#ui/layout/by-layout.tsx";
import { AuraTrend } from "./aura-trend.tsx";
import { SleekTrend } from "./sleek-trend.tsx";

/** Sleek has a second chart for margin or units. Aura has a single chart with a choice of measures. */
export const RevenueProfitTrend = byLayout(SleekTrend, AuraTrend);
