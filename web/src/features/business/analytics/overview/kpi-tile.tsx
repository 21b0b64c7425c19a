/*
 * Renders one KPI as a tile with its label, figure, change, comparison text and sparkline. The
 * formatted text of the value steers the tile: without it, the change is dropped and a reason
 * takes the place of the figure and the comparison. What differs between the two layouts is mostly
 * kept in a table of options, so the tile itself has a single structure. The status of the KPI is
 * handled separately, because a partial KPI can still have a figure.
 */
import type { ProfitKpi } from "#core/api/records/business-analytics.ts";
import { formatCount, toNumberOrNull } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { UnknownStat } from "#ui/money/metric.tsx";
import { metricDefinition, moneySourceLabel } from "#ui/money/money.ts";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { SplitFigure } from "../../parts/split-figure.tsx";
import { formatFigure, formatKpiValue, isBelowZero, KPI_STATUS_LABELS } from "../profit-format.ts";
import { ProfitKpiChange } from "./kpi-change.tsx";
import { ProfitSparkline } from "./sparkline.tsx";

/**
 * Used by the second layout only. A key that isn't listed gets "text-chart-1" there.
 */
const SPARK_COLORS: Partial<Record<string, string>> = {
  net_profit: "text-chart-3",
  gross_profit: "text-chart-3",
  margin_pct: "text-chart-3",
  roi_pct: "text-chart-3",
  refunds: "text-chart-4",
  refund_rate_pct: "text-chart-4",
};

interface TileLayoutOptions {
  describeComparison(kpi: ProfitKpi, previous: string | null): string | null;
  getSparklineProps(kpi: ProfitKpi): { label: string; className: string };
  /**
   * Whether partial figures are marked with a badge below them. Otherwise, they get a note, and a mark next to their
   * label.
   */
  hasBadge: boolean;
  getTitle(kpi: ProfitKpi): string | undefined;
}

const LAYOUT_OPTIONS = byLayout<TileLayoutOptions>(
  {
    // An unknown status wins over any previous value. Otherwise, a missing previous value is
    // passed through as null, which leaves the paragraph empty.
    describeComparison: ({ previous_status }, previous) =>
      previous_status === "unknown" ? "Nothing to compare with" : previous && `vs ${previous}`,
    // Only a net profit below zero gets the negative color. The current value decides this, not
    // the points of the line.
    getSparklineProps: ({ key, label, value }) => ({
      label: `${label} by day`,
      className: key === "net_profit" && isBelowZero(value) ? "text-negative" : "text-chart-1",
    }),
    hasBadge: true,
    getTitle: ({ source, note }) => `Source: ${moneySourceLabel(source)}${note ? `. ${note}` : ""}`,
  },
  {
    // Without a `previous_status`, there is no text at all. With one, a missing previous value is
    // named as unknown.
    describeComparison: ({ previous_status }, previous) =>
      previous_status && (previous ? `Comparison ${previous}` : "Comparison: unknown"),
    getSparklineProps: ({ key, label }) => ({
      label: `${label} over the period`,
      className: SPARK_COLORS[key] ?? "text-chart-1",
    }),
    hasBadge: false,
    getTitle: () => undefined,
  },
);

/** Net profit is the most prominent figure. */
const isHero = ({ key }: ProfitKpi) => key === "net_profit";

interface KpiTileProps {
  kpi: ProfitKpi;
  currency?: string;
  /**
   * Appears only in the text of the badge, so it has no effect in the layout without one.
   */
  missingCostUnits: number;
  /**
   * Makes the figure smaller and leaves out the comparison text and the sparkline.
   */
  compact?: boolean;
}

export function ProfitKpiTile({ kpi, currency, missingCostUnits, compact = false }: KpiTileProps) {
  const { key, note, spark } = kpi;
  // An empty result means that there's no figure to show. The branches below test this text rather
  // than `kpi.status`.
  const text = formatKpiValue(kpi, currency);
  const isPartial = kpi.status === "partial";
  // `||` rather than `??`, so that an empty note also falls back to the general reason.
  const reason = note || "Not reported";
  // In the layout without a badge, the note of a partial KPI gets its own paragraph only if
  // there's a figure. Without a figure, the same note is already given as the reason. The
  // sparkline needs at least two entries in `spark`, and entries that aren't numbers become null,
  // which it draws as gaps.
  return (
    <div
      data-testid={`kpi-${key}`}
      data-status={kpi.status}
      data-hero={isHero(kpi) || undefined}
      title={LAYOUT_OPTIONS.getTitle(kpi)}
      className="flex min-w-0 flex-col gap-1"
    >
      <div className="flex flex-wrap items-baseline gap-x-2">
        <ProfitKpiLabel kpi={kpi} />
        {isPartial && !LAYOUT_OPTIONS.hasBadge && (
          <StatusText tone="warn" title={KPI_STATUS_LABELS[kpi.status]} className="text-meta">
            Partial
          </StatusText>
        )}
      </div>
      <div className={compact ? "text-section" : "flex h-9 items-end text-stat aura:h-11"}>
        {text ? <KpiFigure kpi={kpi} text={text} compact={compact} /> : <UnknownStat reason={reason} />}
      </div>
      {text && <ProfitKpiChange kpi={kpi} currency={currency} compact={compact} />}
      {!compact && (
        <p title={text ? undefined : reason} className="text-ink-3 text-label">
          {text
            ? LAYOUT_OPTIONS.describeComparison(kpi, formatFigure(kpi.unit, kpi.previous, currency))
            : reason}
        </p>
      )}
      {isPartial && LAYOUT_OPTIONS.hasBadge && (
        <Badge
          variant="caution"
          title={note ?? undefined}
          className="h-auto min-h-5 max-w-full whitespace-normal"
        >
          Partial{missingCostUnits > 0 && `: ${formatCount(missingCostUnits, "unit")} without a buy cost`}
        </Badge>
      )}
      {isPartial && !LAYOUT_OPTIONS.hasBadge && text && note && (
        <p className="text-meta text-warning">{note}</p>
      )}
      {!compact && spark && spark.length > 1 && (
        <div className="mt-auto pt-2">
          <ProfitSparkline values={spark.map(toNumberOrNull)} {...LAYOUT_OPTIONS.getSparklineProps(kpi)} />
        </div>
      )}
    </div>
  );
}

function KpiFigure({ kpi, text, compact }: { kpi: ProfitKpi; text: string; compact: boolean }) {
  // Only net and gross profit turn negative in tone. Other KPIs below zero, such as a margin, stay
  // neutral.
  const isProfit = isHero(kpi) || kpi.key === "gross_profit";
  const tone = isProfit && isBelowZero(kpi.value) ? "negative" : "neutral";
  // Compact comes first, so that even net profit loses its hero size there.
  if (compact)
    return <SplitFigure text={text} size="inline" tone={tone} className="font-semibold text-section" />;
  return isHero(kpi) ? (
    <SplitFigure text={text} size="hero" tone={tone} className="aura:text-grand" />
  ) : (
    <SplitFigure text={text} size="primary" tone={tone} className="aura:text-headline" />
  );
}

const SourceLine = byLayout(
  ({ name }: { name: string }) => <span className="block">Source: {name}</span>,
  ({ name }) => (
    <span className="block">
      <b className="block font-semibold">Source</b> {name}
    </span>
  ),
);

/**
 * The explanation combines the definition, the source and the note. A key without a definition
 * still gets the source line, and an absent note adds nothing.
 */
const ProfitKpiLabel = ({ kpi: { key, label, source, note } }: { kpi: ProfitKpi }) => (
  <ExplainText
    className={LABEL_STYLE}
    why={
      <span className="grid gap-1.5">
        {metricDefinition(key)?.definition}
        <SourceLine name={moneySourceLabel(source)} />
        {note}
      </span>
    }
  >
    {label}
  </ExplainText>
);
