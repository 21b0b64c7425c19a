import { byLayout } from "#ui/layout/by-layout.tsx";
import { AuraTrend } from "./aura-trend.tsx";
import { SleekTrend } from "./sleek-trend.tsx";

/** Sleek has margin or units in a second chart; aura has one chart and a choice of measure. */
export const RevenueProfitTrend = byLayout(SleekTrend, AuraTrend);
