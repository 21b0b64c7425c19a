import type { ReactNode } from "react";
import type { Provenance } from "#core/api/records/common.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { EligibilityBadge } from "#features/eligibility/eligibility-badge.tsx";
import { PriceRibbon } from "#features/profit/price-ribbon.tsx";
import {
  limitingTargetText,
  maxCostState,
  maxCostTargetHint,
  missingInputsText,
  provenanceNoteText,
  SALE_PRICE_BASIS_LABELS,
} from "#features/profit/product-helpers.ts";
import { formatCurrency, formatInteger, formatPercent, toNumberOrNull, yesNo } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { TONE_TEXT_CLASS, toneOf } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MetricValue, signTone } from "#ui/money/metric.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { NoMaxCostMark } from "#ui/product/max-cost.tsx";
import { DataStatusBadge } from "#ui/product/provenance.tsx";
import { riskSummary } from "./comparison.ts";

interface CompareRow {
  label: string;
  /** Whether to emphasize the row, and to scroll it into view when the user changes a cost. */
  decisive?: true;
  /** `noProfit` is the reason to show if the profit is unknown. */
  cell(analysis: ProductAnalysis, noProfit: string): ReactNode;
  provenance?(analysis: ProductAnalysis): Provenance | undefined;
}

const LARGE = "font-semibold font-title text-stat lining-nums tracking-tight";

const figure = (value: ReactNode, unknownReason: string | null, signOf?: unknown) => (
  <MetricValue value={value} unknownReason={unknownReason} tone={signTone(signOf)} />
);

export const COMPARE_ROWS: readonly CompareRow[] = [
  {
    label: "Eligibility",
    cell: ({ eligibility }) => <EligibilityBadge status={eligibility.status} className="text-copy" />,
    provenance: ({ eligibility }) => eligibility.provenance,
  },
  {
    label: "Sales rank",
    cell: ({ bsr }) => figure(bsr.value == null ? null : `#${formatInteger(bsr.value)}`, "No rank reported"),
    provenance: ({ bsr }) => bsr.provenance,
  },
  {
    label: "Sales per month",
    cell: ({ sales_estimate: sales }) =>
      figure(formatInteger(sales.monthly_units), provenanceNoteText(sales.provenance.note, "")),
    provenance: ({ sales_estimate }) => sales_estimate.provenance,
  },
  {
    label: "Featured offer price",
    cell: ({ offers, offers_error }) =>
      figure(formatCurrency(offers?.featured_offer_price), offers_error ?? "No offer data"),
    provenance: ({ offers }) => offers?.provenance,
  },
  {
    label: "New offers",
    cell: ({ offers }) => figure(formatInteger(offers?.new_offer_count), "No offer data"),
  },
  {
    label: "Amazon sells on listing",
    cell: ({ offers }) => figure(yesNo(offers?.amazon_is_seller), "Not reported"),
  },
  {
    label: "Amazon fees",
    cell: ({ profit, fees_error, fulfillment }) => (
      <>
        {figure(formatCurrency(profit.amazon_fees_total), fees_error ?? "Fees unavailable")}
        {fulfillment === "FBM" && <span className="ml-2 text-ink-3 text-label">FBM</span>}
      </>
    ),
    provenance: ({ fees }) => fees?.provenance,
  },
  { label: "Max cost", decisive: true, cell: (analysis) => <MaxCost {...analysis} /> },
  {
    label: "Profit per unit",
    decisive: true,
    cell(analysis, noProfit) {
      const { profit } = analysis;
      const amount = formatCurrency(profit.net_profit);
      return (
        <>
          {figure(amount && <span className={LARGE}>{amount}</span>, noProfit, profit.net_profit)}
          {amount && <OtherPrice {...analysis} />}
          {amount && <Ribbon profit={profit} />}
        </>
      );
    },
  },
  {
    label: "ROI",
    cell: ({ profit }, noProfit) => figure(formatPercent(profit.roi_pct), noProfit, profit.roi_pct),
  },
  { label: "Margin", cell: ({ profit }, noProfit) => figure(formatPercent(profit.margin_pct), noProfit) },
  {
    label: "Opportunity score",
    cell: ({ opportunity: { score, missing } }) =>
      figure(
        score == null ? null : `${Math.round(score)} / 100`,
        `Missing ${missing.join(", ").replaceAll("_", " ")}`,
      ),
  },
  { label: "Risks", cell: ({ risk_flags }) => <RiskFlagCounts flags={risk_flags} /> },
];

export const CompareCell = ({
  row,
  analysis,
  hasCost,
}: {
  row: CompareRow;
  analysis: ProductAnalysis;
  hasCost: boolean;
}) => (
  <>
    {row.cell(analysis, missingInputsText(analysis.profit.missing_inputs, hasCost))}
    <DataStatusBadge provenance={row.provenance?.(analysis)} compact className="ml-2" />
  </>
);

/** Shows the price that the profit is based on, if it isn't the featured offer's price in the row above. */
function OtherPrice({ quick_info: { sale_price, sale_price_basis }, offers }: ProductAnalysis) {
  if (toNumberOrNull(sale_price) === toNumberOrNull(offers?.featured_offer_price)) return null;
  const basis = SALE_PRICE_BASIS_LABELS[sale_price_basis ?? ""];
  return (
    <p className="text-ink-3 text-label">
      At {formatCurrency(sale_price)}
      {basis && ` (${basis})`}
    </p>
  );
}

function MaxCost({ profit, settings_used: targets }: ProductAnalysis) {
  const state = maxCostState(profit, targets);
  if (state.kind === "unknown") return figure(null, state.reason);
  if (state.kind === "none") return <NoMaxCostMark d={state} line />;
  const { tone, hint } = maxCostTargetHint(profit);
  return (
    <>
      <p className={`${LARGE} ${TONE_TEXT_CLASS[toneOf(tone)]}`}>{state.value}</p>
      <p className="text-ink-3 text-label">
        {limitingTargetText(profit.max_cost_binding_constraint, targets)}
      </p>
      <p className={`text-label ${tone === "down" ? "text-negative" : "text-positive"}`}>{hint}</p>
    </>
  );
}

const aboveZero = (amount: unknown) => ((toNumberOrNull(amount) ?? 0) > 0 ? amount : null);

const Ribbon = byLayout<(props: Pick<ProductAnalysis, "profit">) => ReactNode>(
  () => null,
  ({ profit }) => (
    <PriceRibbon
      compact
      showLegend={false}
      className="mt-1.5 max-w-48"
      price={aboveZero(profit.revenue)}
      cost={aboveZero(profit.landed_cost)}
      fees={aboveZero(profit.amazon_fees_total)}
      other={aboveZero(profit.other_costs_total)}
      profit={profit.net_profit}
    />
  ),
);

const SEVERITY_BADGES = { critical: "down", warning: "caution", info: "neutral" } as const;

function RiskFlagCounts({ flags }: { flags: ProductAnalysis["risk_flags"] }) {
  const { counts, messages } = riskSummary(flags);
  if (counts.length === 0) return "None";
  return (
    <ExplainText
      why={messages.join("\n")}
      tooltipClassName="whitespace-pre-line"
      className="inline-flex flex-wrap gap-x-2 no-underline"
    >
      {counts.map(({ severity, count }) => (
        <Badge key={severity} variant={SEVERITY_BADGES[severity]}>
          {count} {severity}
        </Badge>
      ))}
    </ExplainText>
  );
}
