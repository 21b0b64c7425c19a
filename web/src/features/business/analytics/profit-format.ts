/*
 * Turns raw profit figures and their changes into display text and colour tones. The unit of a
 * figure selects the formatter, and formatSigned adds the sign for both absolute and percentage
 * changes. The tone of a KPI depends on that text too, so a change shown as "±" is also coloured
 * neutral.
 */
import type { ProfitKpi } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger, formatPercent, toNumberOrNull } from "#shared/format.ts";
import { TONE_TEXT_CLASS } from "#ui/display/tone.tsx";

export type FigureKind = ProfitKpi["unit"];
type ChangeTone = "good" | "bad" | "neutral";

export const CHANGE_TONE_CLASS: Record<ChangeTone, string> = {
  good: TONE_TEXT_CLASS.pass,
  bad: TONE_TEXT_CLASS.fail,
  neutral: "text-ink-3",
};

export const KPI_STATUS_LABELS: Record<ProfitKpi["status"], string> = {
  complete: "Complete",
  partial: "Partial: some sold units have no buy cost",
  unknown: "Unknown",
};

/**
 * Any kind other than "money" and "pct" is formatted as a whole number.
 */
export function formatFigure(kind: FigureKind, value: unknown, currency?: string): string | null {
  if (kind === "money") return formatCurrency(value, currency);
  return kind === "pct" ? formatPercent(value) : formatInteger(value);
}

export const formatKpiValue = ({ unit, value }: Pick<ProfitKpi, "unit" | "value">, currency?: string) =>
  formatFigure(unit, value, currency);

/** Formats a change with its sign. A change that rounds to zero gets the sign "±". */
function formatSigned(value: unknown, formatAbsolute: (size: number) => string | null): string | null {
  const change = toNumberOrNull(value);
  if (change === null) return null;
  const absoluteText = formatAbsolute(Math.abs(change));
  // Compares the formatted texts, not the numbers, so the precision of each unit decides what
  // counts as zero. A change of −0.04 percentage points formats as "0.0 pts", the same as zero,
  // and becomes "±0.0 pts", while −0.06 becomes "−0.1 pts".
  if (absoluteText === formatAbsolute(0)) return `±${absoluteText}`;
  return `${change > 0 ? "+" : "−"}${absoluteText}`;
}

/** Formats the change in a figure. If the figure is a percentage, the change is in percentage points. */
export const formatKpiDelta = (
  { unit, delta_abs }: Pick<ProfitKpi, "unit" | "delta_abs">,
  currency?: string,
) =>
  formatSigned(delta_abs, (size) =>
    unit === "pct" ? `${size.toFixed(1)} pts` : formatFigure(unit, size, currency),
  );

/**
 * The currency can be left out, since just the sign is examined. A missing change has no text and
 * gives false.
 */
export const isRoundedToZero = (kpi: ProfitKpi) => Boolean(formatKpiDelta(kpi)?.startsWith("±"));

export const formatKpiDeltaPct = (percent: unknown) => formatSigned(percent, formatPercent);

export function changeTone(value: unknown, higherIsBetter = true): ChangeTone {
  const change = toNumberOrNull(value);
  // Covers both a missing change and an exact zero.
  if (!change) return "neutral";
  // Reads as (change > 0) === higherIsBetter. A fee that falls by 5 with higherIsBetter false
  // compares false with false, so it is "good".
  return change > 0 === higherIsBetter ? "good" : "bad";
}

export const kpiChangeTone = (kpi: ProfitKpi) =>
  isRoundedToZero(kpi) ? "neutral" : changeTone(kpi.delta_abs, kpi.higher_is_better ?? true);

/**
 * A null value counts as 0 and undefined as NaN, so neither is below zero.
 */
export const isBelowZero = (value: unknown) => Number(value) < 0;
