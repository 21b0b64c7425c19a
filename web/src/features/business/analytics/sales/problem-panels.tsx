/*
 * Shows two lists of products that need attention: those losing money and those sold without a buy
 * cost. Both panels work the same way. An empty list leads to EmptyListMessage, which tells good
 * news apart from a period with no postings, and a filled one goes through ProblemList, which
 * shows the first rows and a toggle for the rest. The row components differ by layout in where
 * they put units, revenue and notes.
 */
import type { ReactNode } from "react";
import type { ProfitMissingCost, ProfitSales } from "#core/api/records/business-analytics.ts";
import { formatCurrency, formatInteger, joinWithDots } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { inventoryCostsHref } from "../profit-tabs.ts";
import { SALES_LIST_STYLE, SalesRow } from "./sales-row.tsx";

/**
 * These sentences follow the green success text, so they are seen only when a list is empty
 * although something was posted.
 */
const TEXTS = byLayout(
  {
    noLoss: "Every product with a known buy cost made a profit in this period.",
    allCosted: "Profit in this period is complete.",
  },
  {
    noLoss: "Products with unknown buy costs are listed only when they lose money even before their cost.",
    allCosted: "Profit, margin and ROI are complete for this period.",
  },
);

interface EmptyListMessageProps {
  sales: ProfitSales;
  successText: string;
  detail: string;
  /** The text to show if the list is empty because nothing has been posted for the period. */
  notPostedText: string;
}

function EmptyListMessage({ sales, successText, detail, notPostedText }: EmptyListMessageProps) {
  const { ledger } = sales.provenance;
  // An empty list is good news only if there was something to check. A missing ledger or "none"
  // means there were no postings, and claiming success then would mislead.
  const hasPostings = Boolean(ledger) && ledger !== "none";
  return hasPostings ? (
    <p className="text-copy text-ink-2">
      <StatusText tone="pass">{successText}</StatusText> {detail}
    </p>
  ) : (
    <EmptyState title={NOTHING_POSTED_IN_PERIOD}>{notPostedText}</EmptyState>
  );
}

const INITIAL_ROW_COUNT = 10;

interface ProblemListProps<Row> {
  label: string;
  testId: string;
  rows: readonly Row[];
  /**
   * The result goes straight into the list, so the returned element must carry its own key.
   */
  children: (row: Row) => ReactNode;
}

/**
 * Generic over the row type, so both panels can share it while their render functions stay fully
 * typed.
 */
function ProblemList<Row>({ label, testId, rows, children }: ProblemListProps<Row>) {
  const { visibleRows, toggleButton } = useFirstRows(rows, INITIAL_ROW_COUNT, "mt-3 px-0");
  return (
    <>
      <ul aria-label={label} data-testid={testId} className={SALES_LIST_STYLE}>
        {visibleRows.map(children)}
      </ul>
      {toggleButton}
    </>
  );
}

/**
 * Each entry holds the product row and the "certain" flag. Both are spread into LosingProduct, and
 * the currency is added from the provenance because the entries are typed without it.
 */
export const LosingProductsPanel = ({ sales }: { sales: ProfitSales }) => (
  <Panel
    title="Losing money"
    titleId="pa-sales-losing"
    description="Negative net profit, or a loss on fees and refunds alone, before any cost of goods."
  >
    {sales.losing.length === 0 ? (
      <EmptyListMessage
        sales={sales}
        successText="No product lost money."
        detail={TEXTS.noLoss}
        notPostedText="Amazon posted no sales, so there is nothing to judge."
      />
    ) : (
      <ProblemList label="Products losing money" testId="losing" rows={sales.losing}>
        {(loss) => <LosingProduct key={loss.row.key} {...loss} currency={sales.provenance.currency} />}
      </ProblemList>
    )}
  </Panel>
);

type LosingProductProps = ProfitSales["losing"][number] & { currency?: string };

const CERTAIN_LOSS_NOTE = "Loses money on fees and refunds alone, before any cost of goods";

/**
 * Holds what the two layouts have in common. If the net profit is unknown, the amount is the
 * profit before cost of goods: with null and −12, it shows −12. Units that can't be formatted read
 * "Unknown units".
 */
const getLossProps = ({ row, currency }: LosingProductProps) => ({
  rowProps: { testId: "loser", image: row.image_url, name: row.title ?? row.label },
  units: `${formatInteger(row.units) ?? "Unknown"} units`,
  amount: (
    <span className="font-medium text-negative">
      {formatCurrency(row.net_profit ?? row.profit_before_cogs, currency)}
    </span>
  ),
});

/**
 * The text under the amount depends on which figure is shown. With a known net profit it gives the
 * units. Otherwise it says "before costs", so that the fallback amount isn't taken for the final
 * loss.
 */
function SleekLosingProduct(loss: LosingProductProps) {
  const { row, certain } = loss;
  const { rowProps, units, amount } = getLossProps(loss);
  // The detail is an element instead of plain text here, so that the badge can sit beside the SKU
  // and ASIN and wrap with them.
  const detail = (
    <span className="wrap-anywhere flex flex-wrap items-center gap-x-2">
      {joinWithDots(row.sku, row.asin)}
      {certain && (
        <Badge variant="down" title={CERTAIN_LOSS_NOTE}>
          Loss before costs
        </Badge>
      )}
    </span>
  );
  return (
    <SalesRow {...rowProps} detail={detail}>
      {amount}
      <span className="text-ink-3 text-meta">{row.net_profit == null ? "before costs" : units}</span>
    </SalesRow>
  );
}

/**
 * Units and revenue are part of the detail line in this layout, which leaves the end of the row
 * for the amount and the "Certain loss" mark.
 */
function AuraLosingProduct(loss: LosingProductProps) {
  const { row, certain, currency } = loss;
  const { rowProps, units, amount } = getLossProps(loss);
  return (
    <SalesRow
      {...rowProps}
      detail={joinWithDots(
        row.sku,
        row.asin,
        units,
        `${formatCurrency(row.revenue, currency) ?? "Unknown"} revenue`,
      )}
    >
      {amount}
      {certain && (
        <StatusText tone="fail" title={CERTAIN_LOSS_NOTE} className="text-meta">
          Certain loss
        </StatusText>
      )}
    </SalesRow>
  );
}

const LosingProduct = byLayout(SleekLosingProduct, AuraLosingProduct);

/**
 * The list is keyed by SKU, so the data must hold one entry per SKU. Each row links to the place
 * where the missing cost can be added.
 */
export const MissingCostsPanel = ({ sales }: { sales: ProfitSales }) => (
  <Panel
    title="Missing buy costs"
    titleId="pa-sales-missing"
    description="Sold in this period without a buy cost: their profit is unknown until you add one. A buy cost only covers sales from its date on."
  >
    {sales.missing_costs.length === 0 ? (
      <EmptyListMessage
        sales={sales}
        successText="Every unit sold has a buy cost."
        detail={TEXTS.allCosted}
        notPostedText="No units were sold in a posted sale in this period."
      />
    ) : (
      <ProblemList label="Products sold without a cost" testId="missing-costs" rows={sales.missing_costs}>
        {(item) => <MissingCostRow key={item.sku} item={item} currency={sales.provenance.currency} />}
      </ProblemList>
    )}
  </Panel>
);

/**
 * Added when has_any_lot is set. It tells a product whose recorded costs no longer cover its sales
 * from one that never had a cost.
 */
const COSTS_USED_UP = "earlier buy costs used up";

/**
 * Decides whether revenue stands at the end of the row or within the detail line. MissingCostRow
 * uses this one flag instead of having a component for each layout.
 */
const LAYOUT_OPTIONS = byLayout({ showsRevenueAtEnd: true }, { showsRevenueAtEnd: false });

function MissingCostRow({ item, currency }: { item: ProfitMissingCost; currency?: string }) {
  const { sku, asin, has_any_lot } = item;
  const { showsRevenueAtEnd } = LAYOUT_OPTIONS;
  // With 3 units missing a cost out of 8 sold, this reads "3 of 8 units without a buy cost".
  const units = `${formatInteger(item.units_missing_cost)} of ${formatInteger(item.units_sold)} units without a buy cost`;
  const revenue = formatCurrency(item.revenue, currency);
  // Revenue appears in exactly one place: the first form leaves it out because the row shows it at
  // the end, and the second includes it. The note on used-up costs is put in brackets after the
  // units in the first form and is a separate item in the second.
  const detail = showsRevenueAtEnd
    ? joinWithDots(sku, asin, has_any_lot ? `${units} (${COSTS_USED_UP})` : units)
    : joinWithDots(sku, asin, units, revenue, has_any_lot && COSTS_USED_UP);
  return (
    <SalesRow testId="missing-cost" image={item.image_url} name={item.title ?? sku} detail={detail}>
      {showsRevenueAtEnd && <span className="font-medium">{revenue}</span>}
      <LinkButton href={inventoryCostsHref(sku)} variant={showsRevenueAtEnd ? "link" : "quiet"} size="xs">
        Add buy cost
      </LinkButton>
    </SalesRow>
  );
}
