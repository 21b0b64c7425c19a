import { useState } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import {
  allowedChartSteps,
  type ChartStep,
  type Comparison,
  defaultChartStep,
  type ProfitPeriod,
} from "#ui/money/profit-period.ts";
import type { PeriodSelection } from "./profit-tabs.ts";

/**
 * If the period doesn't allow the selected chart granularity, both layouts use the default one. When the user switches
 * to a period that allows the selected granularity again, sleek restores it, while aura keeps the default.
 */
const LAYOUT_OPTIONS = byLayout({ keepsDefaultStep: false }, { keepsDefaultStep: true });

const getAllowedStep = (range: ProfitPeriod, selectedStep?: ChartStep) =>
  selectedStep && allowedChartSteps(range).includes(selectedStep) ? selectedStep : defaultChartStep(range);

export function usePeriodSelection() {
  const [range, setRangeState] = useState<ProfitPeriod>({ preset: "30d" });
  const [compare, setCompare] = useState<Comparison>("previous");
  const [selectedStep, setStep] = useState<ChartStep>();
  const selection: PeriodSelection = { range, compare, step: getAllowedStep(range, selectedStep) };

  function setRange(next: ProfitPeriod) {
    setRangeState(next);
    if (LAYOUT_OPTIONS.keepsDefaultStep) setStep(getAllowedStep(next, selection.step));
  }

  return { selection, setRange, setCompare, setStep };
}
