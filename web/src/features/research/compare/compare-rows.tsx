/*
 * Defines the rows of the comparison table as data, so the table can render any product in any row
 * the same way. Each row turns a product's analysis into a cell, and some also name the provenance
 * of their figure. CompareCell is the entry point: it works out why a profit might be unknown,
 * passes that to the row and puts the data status next to the result. Figures go through one
 * helper, so a missing value shows a reason instead of an empty cell.
 */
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
import { summarizeRisks } from "./comparison.ts";

/**
 * The label is also the React key of the table row, so labels must be unique.
 */
interface CompareRow {
  label: string;
  /** Whether to emphasize the row, and to scroll it into view when the user changes a cost. */
  isDecisive?: true;
  /** `unknownProfitReason` is the reason to show if the profit is unknown. */
  cell(analysis: ProductAnalysis, unknownProfitReason: string): ReactNode;
  /**
   * Leave it out for figures that have no single source, such as ROI. CompareCell then passes
   * undefined to the status badge.
   */
  getProvenance?(analysis: ProductAnalysis): Provenance | undefined;
}

/**
 * Shared by the max cost and the profit per unit, so the two decisive figures look alike.
 */
const LARGE_FIGURE_STYLE = "font-semibold font-title text-stat lining-nums tracking-tight";

/**
 * Pass a null value to show unknownReason. signedValue is the raw number behind the formatted text
 * and sets the tone by its sign; rows that leave it out, such as “Margin”, get the tone for
 * undefined.
 */
const renderFigure = (value: ReactNode, unknownReason: string | null, signedValue?: unknown) => (
  <MetricValue value={value} unknownReason={unknownReason} tone={signTone(signedValue)} />
);

/**
 * The array order is the display order. The table scrolls to the first row marked as decisive, so
 * “Max cost” has to stay directly above “Profit per unit” for both to come into view together.
 */
export const COMPARE_ROWS: readonly CompareRow[] = [
  {
    label: "Eligibility",
    cell: ({ eligibility }) => <EligibilityBadge status={eligibility.status} className="text-copy" />,
    getProvenance: ({ eligibility }) => eligibility.provenance,
  },
  {
    label: "Sales rank",
    // The null check comes before the template string, which would otherwise turn a missing rank
    // into text and hide the reason. A rank of 0 would still be shown, because only null and
    // undefined count as missing.
    cell: ({ bsr }) =>
      renderFigure(bsr.value == null ? null : `#${formatInteger(bsr.value)}`, "No rank reported"),
    getProvenance: ({ bsr }) => bsr.provenance,
  },
  {
    label: "Sales per month",
    cell: ({ sales_estimate: sales }) =>
      renderFigure(formatInteger(sales.monthly_units), provenanceNoteText(sales.provenance.note, "")),
    getProvenance: ({ sales_estimate }) => sales_estimate.provenance,
  },
  {
    label: "Featured offer price",
    // Offers can be missing as a whole, hence the optional chaining. The error of the offers
    // request is the better explanation, so it goes before the general text.
    cell: ({ offers, offers_error }) =>
      renderFigure(formatCurrency(offers?.featured_offer_price), offers_error ?? "No offer data"),
    getProvenance: ({ offers }) => offers?.provenance,
  },
  {
    label: "New offers",
    cell: ({ offers }) => renderFigure(formatInteger(offers?.new_offer_count), "No offer data"),
  },
  {
    label: "Amazon sells on listing",
    cell: ({ offers }) => renderFigure(yesNo(offers?.amazon_is_seller), "Not reported"),
  },
  {
    label: "Amazon fees",
    // The total comes from the profit calculation, while the provenance comes from the fees
    // record, which may be missing. The FBM mark appears even if the fees are unknown.
    cell: ({ profit, fees_error, fulfillment }) => (
      <>
        {renderFigure(formatCurrency(profit.amazon_fees_total), fees_error ?? "Fees unavailable")}
        {fulfillment === "FBM" && <span className="ml-2 text-ink-3 text-label">FBM</span>}
      </>
    ),
    getProvenance: ({ fees }) => fees?.provenance,
  },
  { label: "Max cost", isDecisive: true, cell: (analysis) => <MaxCost {...analysis} /> },
  {
    label: "Profit per unit",
    isDecisive: true,
    // The amount guards all three parts. If it is null, the figure shows the reason, and neither
    // the sale price note nor the ribbon appears, since both explain a profit that isn't there.
    cell(analysis, unknownProfitReason) {
      const { profit } = analysis;
      const amount = formatCurrency(profit.net_profit);
      return (
        <>
          {renderFigure(
            amount && <span className={LARGE_FIGURE_STYLE}>{amount}</span>,
            unknownProfitReason,
            profit.net_profit,
          )}
          {amount && <SalePriceNote {...analysis} />}
          {amount && <CompactPriceRibbon profit={profit} />}
        </>
      );
    },
  },
  {
    label: "ROI",
    cell: ({ profit }, unknownProfitReason) =>
      renderFigure(formatPercent(profit.roi_pct), unknownProfitReason, profit.roi_pct),
  },
  {
    label: "Margin",
    cell: ({ profit }, unknownProfitReason) =>
      renderFigure(formatPercent(profit.margin_pct), unknownProfitReason),
  },
  {
    label: "Opportunity score",
    // The missing inputs are codes with underscores: [“sales_rank”, “net_profit”] would become
    // “Missing sales rank, net profit”. A score of 72.6 is shown as “73 / 100”, and a score of 0
    // counts as known.
    cell: ({ opportunity: { score, missing } }) =>
      renderFigure(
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
  /**
   * Says whether the cost field has text, not whether the cost is valid. It influences the reason
   * shown for an unknown profit.
   */
  hasCost: boolean;
}) => (
  <>
    {row.cell(analysis, missingInputsText(analysis.profit.missing_inputs, hasCost))}
    <DataStatusBadge provenance={row.getProvenance?.(analysis)} compact className="ml-2" />
  </>
);

/** Shows the price that the profit is based on, if it isn't the featured offer's price in the row above. */
function SalePriceNote({ quick_info: { sale_price, sale_price_basis }, offers }: ProductAnalysis) {
  // Compares numbers rather than the raw amounts, so a different notation of the same price
  // doesn't produce a note. If both prices are unknown, they are equal too and nothing is shown.
  if (toNumberOrNull(sale_price) === toNumberOrNull(offers?.featured_offer_price)) return null;
  // A basis without a label leaves out the parentheses, and the price stands alone.
  const basis = SALE_PRICE_BASIS_LABELS[sale_price_basis ?? ""];
  return (
    <p className="text-ink-3 text-label">
      At {formatCurrency(sale_price)}
      {basis && ` (${basis})`}
    </p>
  );
}

function MaxCost({ profit, settings_used: targets }: ProductAnalysis) {
  // The unknown and none cases must return first: only the remaining kind has a value to print.
  // Unknown means that the max cost can't be told and gives a reason; none has its own mark.
  const state = maxCostState(profit, targets);
  if (state.kind === "unknown") return renderFigure(null, state.reason);
  if (state.kind === "none") return <NoMaxCostMark d={state} line />;
  // The hint depends on the tone: “down” colors it as negative, and any other tone as positive.
  const { tone, hint } = maxCostTargetHint(profit);
  return (
    <>
      <p className={`${LARGE_FIGURE_STYLE} ${TONE_TEXT_CLASS[toneOf(tone)]}`}>{state.value}</p>
      <p className="text-ink-3 text-label">
        {limitingTargetText(profit.max_cost_binding_constraint, targets)}
      </p>
      <p className={`text-label ${tone === "down" ? "text-negative" : "text-positive"}`}>{hint}</p>
    </>
  );
}

/**
 * Returns the amount itself, not the parsed number, so 12.5 stays 12.5, while 0, negative and
 * unreadable amounts become null.
 */
const toPositiveOrNull = (amount: unknown) => ((toNumberOrNull(amount) ?? 0) > 0 ? amount : null);

/**
 * One of the two layouts gets no ribbon. The profit is passed as it is, because a loss is a
 * meaningful negative value, whereas price, cost, fees and other costs count only if they are
 * positive.
 */
const CompactPriceRibbon = byLayout<(props: Pick<ProductAnalysis, "profit">) => ReactNode>(
  () => null,
  ({ profit }) => (
    <PriceRibbon
      compact
      showLegend={false}
      className="mt-1.5 max-w-48"
      price={toPositiveOrNull(profit.revenue)}
      cost={toPositiveOrNull(profit.landed_cost)}
      fees={toPositiveOrNull(profit.amazon_fees_total)}
      other={toPositiveOrNull(profit.other_costs_total)}
      profit={profit.net_profit}
    />
  ),
);

/**
 * Must cover each severity that summarizeRisks can return, because the badge looks up its variant
 * here.
 */
const VARIANT_BY_SEVERITY = { critical: "down", warning: "caution", info: "neutral" } as const;

function RiskFlagCounts({ flags }: { flags: ProductAnalysis["risk_flags"] }) {
  // The badges show counts per severity, and the tooltip lists the messages one per line, which is
  // why its class preserves line breaks.
  const { counts, messages } = summarizeRisks(flags);
  if (counts.length === 0) return "None";
  return (
    <ExplainText
      why={messages.join("\n")}
      tooltipClassName="whitespace-pre-line"
      className="inline-flex flex-wrap gap-x-2 no-underline"
    >
      {counts.map(({ severity, count }) => (
        <Badge key={severity} variant={VARIANT_BY_SEVERITY[severity]}>
          {count} {severity}
        </Badge>
      ))}
    </ExplainText>
  );
}
