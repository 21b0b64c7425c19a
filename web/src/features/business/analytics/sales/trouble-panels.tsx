/*
 * Builds two panels from one sales answer: products that lost money and products sold without a
 * buy cost. An empty list goes to NothingListed, which decides between good news and "nothing
 * posted". A filled list goes to Troubles, which limits the rows at first and calls back for the
 * markup of each row. The rows differ by layout but end up in the shared SalesRow.
 */
import type { ReactNode } from "react";
import type { ProfitMissingCost, ProfitSales } from "#core/api/records/business-analytics.ts";
import { dotted, formatCurrency, formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { inventoryCostsHref } from "../profit-tabs.ts";
import { SALES_LIST, SalesRow } from "./sales-row.tsx";

/**
 * The first set is for Sleek and the second for Aura. They are used as the detail after the praise
 * when a list is empty.
 */
const WORDS = byLayout(
  {
    noLoss: "Every product with a known buy cost made a profit in this period.",
    allCosted: "Profit in this period is complete.",
  },
  {
    noLoss: "Products with unknown buy costs are listed only when they lose money even before their cost.",
    allCosted: "Profit, margin and ROI are complete for this period.",
  },
);

interface NothingListedProps {
  answer: ProfitSales;
  praise: string;
  detail: string;
  /** The text to show if the list is empty because nothing has been posted for the period. */
  unposted: string;
}

/**
 * An empty list is good news only if something was posted. A ledger value that is missing or
 * "none" therefore shows the empty state, and any other value shows the praise.
 */
const NothingListed = ({ answer: { provenance }, praise, detail, unposted }: NothingListedProps) =>
  provenance.ledger && provenance.ledger !== "none" ? (
    <p className="text-copy text-ink-2">
      <StatusText tone="pass">{praise}</StatusText> {detail}
    </p>
  ) : (
    <EmptyState title={NOTHING_POSTED_IN_PERIOD}>{unposted}</EmptyState>
  );

const FIRST_TROUBLES = 10;

interface TroublesProps<Row> {
  label: string;
  testId: string;
  rows: readonly Row[];
  children: (row: Row) => ReactNode;
}

/**
 * The callback is given straight to `map`, so it must return an element with its own key, and it
 * also receives the index and the array as extra arguments. The toggle is rendered after the list
 * because it isn't a list item.
 */
function Troubles<Row>({ label, testId, rows, children }: TroublesProps<Row>) {
  const { shown, toggle } = useFirstRows(rows, FIRST_TROUBLES, "mt-3 px-0");
  return (
    <>
      <ul aria-label={label} data-testid={testId} className={SALES_LIST}>
        {shown.map(children)}
      </ul>
      {toggle}
    </>
  );
}

export const LosingPanel = ({ answer }: { answer: ProfitSales }) => (
  <Panel
    title="Losing money"
    titleId="pa-sales-losing"
    description="Negative net profit, or a loss on fees and refunds alone, before any cost of goods."
  >
    {answer.losing.length === 0 ? (
      <NothingListed
        answer={answer}
        praise="No product lost money."
        detail={WORDS.noLoss}
        unposted="Amazon posted no sales, so there is nothing to judge."
      />
    ) : (
      <Troubles label="Products losing money" testId="losing" rows={answer.losing}>
        {(loss) => <Loser key={loss.row.key} {...loss} currency={answer.provenance.currency} />}
      </Troubles>
    )}
  </Panel>
);

/**
 * One entry of the `losing` list with the currency added, since the entry is spread into the props
 * and the currency comes from the provenance of the answer.
 */
type LoserProps = ProfitSales["losing"][number] & { currency?: string };

const BEFORE_COSTS = "Loses money on fees and refunds alone, before any cost of goods";

/**
 * Prepares what both layouts show. A null net profit falls back to the profit before cost of
 * goods: with `net_profit` null and `profit_before_cogs` at -12, the amount shown is -12. A net
 * profit of 0 is kept, because `??` replaces only null and undefined.
 */
const lossOf = ({ row, currency }: LoserProps) => ({
  marks: { testId: "loser", image: row.image_url, name: row.title ?? row.label },
  units: `${formatInteger(row.units) ?? "Unknown"} units`,
  amount: (
    <span className="font-medium text-negative">
      {formatCurrency(row.net_profit ?? row.profit_before_cogs, currency)}
    </span>
  ),
});

/**
 * The small text under the amount changes meaning with the data. It says "before costs" when net
 * profit is unknown, which tells the reader that the amount is the fallback from lossOf, and
 * otherwise it gives the units sold.
 */
function SleekLoser(loss: LoserProps) {
  const { row, certain } = loss;
  const { marks, units, amount } = lossOf(loss);
  const detail = (
    <span className="wrap-anywhere flex flex-wrap items-center gap-x-2">
      {dotted(row.sku, row.asin)}
      {certain && (
        <Badge variant="down" title={BEFORE_COSTS}>
          Loss before costs
        </Badge>
      )}
    </span>
  );
  return (
    <SalesRow {...marks} detail={detail}>
      {amount}
      <span className="text-ink-3 text-meta">{row.net_profit == null ? "before costs" : units}</span>
    </SalesRow>
  );
}

/**
 * Units and revenue go in the detail line here, which leaves the space under the amount for the
 * "Certain loss" mark.
 */
function AuraLoser(loss: LoserProps) {
  const { row, certain, currency } = loss;
  const { marks, units, amount } = lossOf(loss);
  return (
    <SalesRow
      {...marks}
      detail={dotted(
        row.sku,
        row.asin,
        units,
        `${formatCurrency(row.revenue, currency) ?? "Unknown"} revenue`,
      )}
    >
      {amount}
      {certain && (
        <StatusText tone="fail" title={BEFORE_COSTS} className="text-meta">
          Certain loss
        </StatusText>
      )}
    </SalesRow>
  );
}

/**
 * This constant must come after lossOf's users only in reading order: LosingPanel refers to it
 * earlier, but reads it when it renders, after the module has loaded.
 */
const Loser = byLayout(SleekLoser, AuraLoser);

export const MissingCostsPanel = ({ answer }: { answer: ProfitSales }) => (
  <Panel
    title="Missing buy costs"
    titleId="pa-sales-missing"
    description="Sold in this period without a buy cost: their profit is unknown until you add one."
  >
    {answer.missing_costs.length === 0 ? (
      <NothingListed
        answer={answer}
        praise="Every unit sold has a buy cost."
        detail={WORDS.allCosted}
        unposted="No units were sold in a posted sale in this period."
      />
    ) : (
      <Troubles label="Products sold without a cost" testId="missing-costs" rows={answer.missing_costs}>
        {(item) => <MissingCost key={item.sku} item={item} currency={answer.provenance.currency} />}
      </Troubles>
    )}
  </Panel>
);

const USED_UP = "earlier buy costs used up";

const MISSING = byLayout({ revenueAtEnd: true }, { revenueAtEnd: false });

/**
 * With 3 of 10 units uncosted and `has_any_lot` true, Sleek shows "3 of 10 units without a buy
 * cost (earlier buy costs used up)" as one part and puts the revenue at the end of the row. Aura
 * passes the count, the revenue and the used-up note as separate parts of the detail line.
 */
function MissingCost({ item, currency }: { item: ProfitMissingCost; currency?: string }) {
  const { sku, asin, has_any_lot } = item;
  const { revenueAtEnd } = MISSING;
  const units = `${formatInteger(item.units_missing_cost)} of ${formatInteger(item.units_sold)} units without a buy cost`;
  const revenue = formatCurrency(item.revenue, currency);
  // Revenue appears once per row: the Sleek branch leaves it out of the detail because the markup
  // below shows it beside the link.
  const detail = revenueAtEnd
    ? dotted(sku, asin, has_any_lot ? `${units} (${USED_UP})` : units)
    : dotted(sku, asin, units, revenue, has_any_lot && USED_UP);
  return (
    <SalesRow testId="missing-cost" image={item.image_url} name={item.title ?? sku} detail={detail}>
      {revenueAtEnd && <span className="font-medium">{revenue}</span>}
      <LinkButton href={inventoryCostsHref(sku)} variant={revenueAtEnd ? "link" : "quiet"} size="xs">
        Add buy cost
      </LinkButton>
    </SalesRow>
  );
}
