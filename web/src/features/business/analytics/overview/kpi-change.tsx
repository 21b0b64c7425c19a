/*
 * Shows how a KPI moved against the comparison period, as small chips colored by the tone of that
 * KPI. Both layouts build on one chip, which picks the color and decides about the arrow, while
 * the layouts decide which texts appear. One layout shows the absolute and the percentage change,
 * the other shows the percentage and uses the absolute amount as a fallback. If neither text is
 * available, nothing is rendered.
 */
import { ArrowDown, ArrowUp } from "lucide-react";
import type { ComponentProps } from "react";
import type { ProfitKpi } from "#core/api/records/business-analytics.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import {
  CHANGE_TONE_CLASS,
  formatKpiDelta,
  formatKpiDeltaPct,
  isRoundedToZero,
  kpiChangeTone,
} from "../profit-format.ts";

interface ChangeProps {
  kpi: ProfitKpi;
  currency?: string;
  compact: boolean;
}

interface ChangeChipProps extends ComponentProps<"span"> {
  kpi: ProfitKpi;
  /** The arrow points up if this is positive, and down if it's negative. Without it, there is no arrow. */
  arrowValue?: unknown;
}

/** The arrow shows the direction of the change, and the color shows whether it's good. */
function ChangeChip({ kpi, arrowValue, children, ...attributes }: ChangeChipProps) {
  const tone = kpiChangeTone(kpi);
  const change = toNumberOrNull(arrowValue);
  // Null and 0 both fail the first check. The second drops the arrow for a change that rounds to
  // zero, so that no direction is shown beside a zero figure.
  const hasArrow = Boolean(change) && !isRoundedToZero(kpi);
  // A null change counts as 0 and selects ArrowDown here, which stays unseen because `hasArrow` is
  // false then.
  const Arrow = Number(change) > 0 ? ArrowUp : ArrowDown;
  return (
    <span
      data-tone={tone}
      title="Change against the comparison period"
      className={`inline-flex items-baseline gap-0.5 font-medium text-label ${CHANGE_TONE_CLASS[tone]}`}
      {...attributes}
    >
      {hasArrow && <Arrow aria-hidden="true" className="size-3 shrink-0 translate-y-0.5" />}
      {children}
    </span>
  );
}

function SleekChange({ kpi, currency, compact }: ChangeProps) {
  const absolute = formatKpiDelta(kpi, currency);
  const percent = formatKpiDeltaPct(kpi.delta_pct);
  if (!absolute && !percent) return null;
  const id = `kpi-${kpi.key}-delta`;
  // Joins both texts in one chip, with the percentage in brackets. A missing part is filtered out,
  // so it leaves no stray space.
  if (compact) {
    return (
      <ChangeChip kpi={kpi} arrowValue={kpi.delta_abs} data-testid={id}>
        {[absolute, percent && `(${percent})`].filter(Boolean).join(" ")}
      </ChangeChip>
    );
  }
  // Only the percentage chip gets the arrow. Without a percentage, the absolute chip stands alone
  // and has none.
  return (
    <div className="flex flex-wrap gap-x-2.5">
      {percent && (
        <ChangeChip kpi={kpi} arrowValue={kpi.delta_abs} data-testid={`${id}-pct`}>
          {percent}
        </ChangeChip>
      )}
      {absolute && (
        <ChangeChip kpi={kpi} data-testid={id}>
          {absolute}
        </ChangeChip>
      )}
    </div>
  );
}

/**
 * Says in words what the color shows, for screen readers. The leading space separates it from the
 * figure before it.
 */
const TONE_TEXTS = { good: " (better)", bad: " (worse)", neutral: "" };

/**
 * The title is passed even if it's undefined. It then replaces the chip's default title, so the
 * chip has no tooltip.
 */
function AuraChange({ kpi, currency }: ChangeProps) {
  const absolute = formatKpiDelta(kpi, currency);
  const text = formatKpiDeltaPct(kpi.delta_pct) ?? absolute;
  if (!text) return null;
  return (
    <ChangeChip
      kpi={kpi}
      arrowValue={kpi.delta_pct ?? kpi.delta_abs}
      data-testid={`delta-${kpi.key}`}
      title={absolute ? `${absolute} against the comparison period` : undefined}
    >
      {text}
      <span className="sr-only">{TONE_TEXTS[kpiChangeTone(kpi)]} against the comparison period</span>
    </ChangeChip>
  );
}

export const ProfitKpiChange = byLayout(SleekChange, AuraChange);
