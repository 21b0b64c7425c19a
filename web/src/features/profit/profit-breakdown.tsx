/*
 * Shows a profit result as a table of costs, with a price bar above it and break-even figures and
 * targets below. The table goes through the shared list of sections, and each section picks its
 * total and its lines out of the same result. Much of the logic separates an amount that is
 * unknown from one that is zero or doesn't apply, so that missing inputs don't look like real
 * figures. The break-even figures, targets, fee detail and warnings are also exported for use on
 * their own.
 */
import type { ReactNode } from "react";
import type { ProfitResult, TargetCheck } from "#core/api/records/profit.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { capitalize, formatCurrency, toNumberOrNull } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { MetricValue, signTone } from "#ui/money/metric.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel, PanelSubhead } from "#ui/page/panel.tsx";
import { NotEnoughData } from "#ui/status/states.tsx";
import { BREAKDOWN_SECTIONS, formatDeduction, lacksFees } from "./breakdown-sections.ts";
import { PriceRibbon } from "./price-ribbon.tsx";
import { missingInputsText, orderFeeDetail } from "./product-helpers.ts";
import { formatTargetValue, targetLabel } from "./targets.ts";

interface ProfitBreakdownProps {
  profit: ProfitResult;
  /** Whether to show the break-even figures and the targets below the breakdown. */
  showBreakEven?: boolean;
}

/** Shows how the sale price of one unit splits into costs and profit, line by line. */
export const ProfitBreakdown = ({ profit, showBreakEven = true }: ProfitBreakdownProps) => (
  <div className="grid gap-4">
    <BreakdownRibbon profit={profit} />
    {!profit.is_complete && (
      <NotEnoughData title="Profit is incomplete" missing={profit.missing_inputs}>
        Fill in the missing inputs to see net profit, ROI and break-even.
      </NotEnoughData>
    )}
    <table className="w-full text-copy">
      <caption className="sr-only">Per-unit profit breakdown</caption>
      <tbody>
        <BreakdownRow label="Sale price" className="font-medium text-ink">
          <MetricValue value={formatCurrency(profit.revenue)} />
        </BreakdownRow>
        {BREAKDOWN_SECTIONS.map((section) => (
          <SectionRows key={section.key} section={section} profit={profit} />
        ))}
        <BreakdownRow label="Total costs" className="border-rule border-t text-ink">
          {toNumberOrNull(profit.total_costs) === null ? (
            <UnknownValue />
          ) : (
            formatDeduction(profit.total_costs)
          )}
        </BreakdownRow>
        <BreakdownRow label="Net profit" className="font-semibold text-ink text-section">
          <MetricValue
            value={formatCurrency(profit.net_profit)}
            tone={signTone(profit.net_profit)}
            unknownReason={profit.missing_inputs.length > 0 && missingInputsText(profit.missing_inputs, true)}
          />
        </BreakdownRow>
      </tbody>
    </table>
    {showBreakEven && <BreakEvenFigures profit={profit} />}
  </div>
);

/**
 * One of the two layouts shows no bar at all, so the table has to be complete without it.
 */
const BreakdownRibbon = byLayout(
  (_: { profit: ProfitResult }): ReactNode => null,
  ({ profit }) => {
    // Turns zero, negative and missing amounts into null, so the bar leaves them out of its legend
    // as well. The profit is passed separately, so dropping an amount doesn't change it.
    const getIfPositive = (amount: ProfitResult["revenue"]) => (Number(amount) > 0 ? amount : null);
    // Without this check, `PriceRibbon` would replace an unknown profit with the price minus the
    // known costs, and show a profit that leaves out the missing ones.
    return (
      toNumberOrNull(profit.net_profit) !== null && (
        <PriceRibbon
          price={profit.revenue}
          cost={getIfPositive(profit.landed_cost)}
          fees={getIfPositive(profit.amazon_fees_total)}
          other={getIfPositive(profit.other_costs_total)}
          profit={profit.net_profit}
        />
      )
    );
  },
);

interface BreakdownRowProps {
  label: string;
  className?: string;
  children: ReactNode;
}

/**
 * The label cell inherits its font weight from the row, because browsers make header cells bold by
 * default. This lets `className` set the weight for the whole row.
 */
const BreakdownRow = ({ label, className, children }: BreakdownRowProps) => (
  <tr className={mergeClasses("text-ink-2", className)}>
    <th scope="row" className="py-1 pr-4 text-left align-baseline [font-weight:inherit]">
      {label}
    </th>
    <td className="py-1 text-right align-baseline">{children}</td>
  </tr>
);

interface SectionRowsProps {
  section: (typeof BREAKDOWN_SECTIONS)[number];
  profit: ProfitResult;
}

/**
 * Renders one cost section: a row with its total, a row for each line, and sometimes a note. A
 * section without lines still gets its total row, so the table keeps the same structure for every
 * product.
 */
function SectionRows({ section, profit }: SectionRowsProps) {
  const { key, label } = section;
  // The section names the field of the profit that holds its total, so a new section needs a
  // matching field in `ProfitResult`.
  const total = profit[section.total];
  const lines = profit.lines.filter(({ group }) => group === key);
  // The cost price belongs to the landed cost, so only that section asks for it.
  const needsCost = key === "landed_cost" && profit.missing_inputs.includes("acquisition_cost");
  const isEmpty = lines.length === 0;
  // Having no fee lines can mean that the fees are missing, so "None" is used only if no fee is
  // among the missing inputs.
  const emptyText = key === "amazon_fee" && lacksFees(profit.missing_inputs) ? "Unknown" : "None";
  // The request for a cost price comes before the empty text. If the section has lines and needs
  // no cost, this is false and the note row is left out.
  const note = needsCost
    ? `Cost price: enter it above to include it${isEmpty ? " (no freight or prep set)" : ""}`
    : isEmpty && emptyText;
  // If the total is unknown but there are lines, the total cell stays blank: `isEmpty &&
  // emptyText` is then false, which React doesn't render. With neither a total nor lines, the cell
  // shows the empty text.
  return (
    <>
      <BreakdownRow label={label} className="border-rule border-t font-medium text-ink">
        {toNumberOrNull(total) === null ? isEmpty && emptyText : formatDeduction(total)}
      </BreakdownRow>
      {lines.map((line) => (
        <BreakdownRow key={line.key} label={line.label} className="text-label [&>th]:pl-3">
          {formatDeduction(line.amount)}
        </BreakdownRow>
      ))}
      {note && (
        <tr>
          <td colSpan={2} className="py-1 pl-3 text-ink-3 text-label">
            {note}
          </td>
        </tr>
      )}
    </>
  );
}

interface BreakEvenFiguresProps {
  profit: ProfitResult;
  /**
   * Set this to false where the targets are already shown elsewhere or aren't wanted; the two
   * break-even figures stay.
   */
  showTargets?: boolean;
}

export const BreakEvenFigures = ({ profit, showTargets = true }: BreakEvenFiguresProps) => (
  <div className="grid gap-3">
    <StatGrid cols={2}>
      <StatCell label="Break-even price" size="sm">
        {formatCurrency(profit.breakeven_sale_price) ?? <UnknownValue />}
      </StatCell>
      <StatCell label="Break-even cost" size="sm">
        {formatCurrency(profit.breakeven_acquisition_cost) ?? <UnknownValue />}
      </StatCell>
    </StatGrid>
    {showTargets && (
      <div>
        <PanelSubhead>Your targets</PanelSubhead>
        <ProfitTargetsList checks={profit.target_checks} />
      </div>
    )}
  </div>
);

/**
 * A missing result has to be handled before the true or false check, or a target that couldn't be
 * tested would be shown as missed.
 */
export function targetCheckStatus(met: boolean | null | undefined): { tone: Tone; text: string } {
  if (met == null) return { tone: "unknown", text: "Unknown" };
  return met ? { tone: "pass", text: "Met" } : { tone: "fail", text: "Missed" };
}

/**
 * Lists each target with its actual value, its status and the minimum it needs. The target is also
 * the React key, so it must not occur twice in `checks`. For a required ROI of 30 without an
 * actual value, the row says "Unknown" and "need 30%".
 */
export const ProfitTargetsList = ({ checks }: { checks: readonly TargetCheck[] }) =>
  checks.length === 0 ? (
    <p className="text-copy text-ink-3">No targets set. Add them in Settings.</p>
  ) : (
    <KeyValueList aria-label="Your targets">
      {checks.map(({ target, met, required, actual }) => {
        const { tone, text } = targetCheckStatus(met);
        return (
          <KeyValueRow
            key={target}
            label={capitalize(targetLabel(target))}
            detail={`need ${formatTargetValue(target, required) ?? required}`}
          >
            {formatTargetValue(target, actual)}
            <StatusText tone={tone}>{text}</StatusText>
          </KeyValueRow>
        );
      })}
    </KeyValueList>
  );

/** The fees as itemized by Amazon. */
export function AmazonFeeDetail({ fees }: Pick<ProductAnalysis, "fees">) {
  // Missing fees and an empty list both give no rows, and then the whole panel is left out. Parts
  // come right after the fee they belong to, and are indented below.
  const rows = orderFeeDetail(fees?.components);
  if (rows.length === 0) return null;
  // This is the price that Amazon's quote was made for, which can differ from the current sale
  // price.
  const price = formatCurrency(fees?.price);
  return (
    <Panel
      title="Amazon fee detail"
      description="Amazon's own itemisation of its fee estimate."
      actions={price && <span className="text-ink-3 text-label">at {price}</span>}
    >
      <KeyValueList>
        {rows.map(([fee, isPart]) => (
          <KeyValueRow
            key={fee.fee_type}
            label={fee.label}
            className={isPart ? "min-h-8 pl-3 text-label" : undefined}
          >
            {formatCurrency(fee.amount) ?? <UnknownValue />}
          </KeyValueRow>
        ))}
      </KeyValueList>
    </Panel>
  );
}

/**
 * Each warning's text is its React key, so the texts should be distinct. An empty list gives
 * false, which renders nothing.
 */
export const ProfitWarnings = ({ warnings }: { warnings: readonly string[] }) =>
  warnings.length > 0 && (
    <ul aria-label="Warnings about these figures" className="grid gap-1 text-label not-first:mt-3">
      {warnings.map((warning) => (
        <StatusText key={warning} as="li" tone="warn">
          {warning}
        </StatusText>
      ))}
    </ul>
  );
