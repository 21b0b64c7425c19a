import { useState } from "react";
import { byLayout } from "#ui/layout/by-layout.tsx";
import {
  allowedChartSteps,
  type ChartStep,
  type Comparison,
  defaultChartStep,
  type ProfitPeriod,
} from "#ui/money/profit-period.ts";
import type { ProfitChoice } from "./profit-tabs.ts";

/**
 * If the period doesn't allow the selected chart granularity, both layouts use the default one. When the user switches
 * to a period that allows the selected granularity again, sleek restores it, while aura keeps the default.
 */
const STEP = byLayout({ sticks: false }, { sticks: true });

const stepFor = (range: ProfitPeriod, wanted?: ChartStep) =>
  wanted && allowedChartSteps(range).includes(wanted) ? wanted : defaultChartStep(range);

export function useProfitChoice() {
  const [range, keepRange] = useState<ProfitPeriod>({ preset: "30d" });
  const [compare, setCompare] = useState<Comparison>("previous");
  const [wanted, setStep] = useState<ChartStep>();
  const choice: ProfitChoice = { range, compare, step: stepFor(range, wanted) };

  function setRange(next: ProfitPeriod) {
    keepRange(next);
    if (STEP.sticks) setStep(stepFor(next, choice.step));
  }

  return { choice, setRange, setCompare, setStep };
}
