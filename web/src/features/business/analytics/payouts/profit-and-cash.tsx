/*
 * Sets accrual profit and cash flow side by side for one statement. A line of facts and, if units
 * lack a buy cost, a warning come first, then the ribbon and two sections built from the same
 * section and line components. The lines take raw statement values and format them through the
 * currency context, which the view sets up around them. Notes on how the statement was built close
 * the view.
 */
import { Info } from "lucide-react";
import type { ReactNode } from "react";
import type { ProfitAndLoss } from "#core/api/records/business.ts";
import { PriceRibbon } from "#features/profit/price-ribbon.tsx";
import { formatCurrency, formatPercent, pluralize } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { MetricValue, signTone } from "#ui/money/metric.tsx";
import {
  formatDayRange,
  getVatNote,
  METRIC_DEFINITIONS,
  marketplaceDaysLabel,
  moneySourceLabel,
} from "#ui/money/money.ts";
import { CurrencyProvider, useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { COSTS_HREF } from "#ui/money/use-money-context.ts";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { FACTS_STYLE, FactItem } from "../as-of-line.tsx";
import { LedgerBadge } from "./ledger-badge.tsx";

/**
 * These definitions are spread into PnlLine and bring the label with them, so the wording of a
 * metric is kept in one place.
 */
const { revenue, amazon_fees, ad_spend, net_profit, cash_flow } = METRIC_DEFINITIONS;

/**
 * Missing amounts count as 0 and the sign is dropped, so "-12.50" becomes 12.5. Text that isn't a
 * number gives NaN.
 */
const toAbsolute = (amount: unknown) => Math.abs(Number(amount ?? 0));

/**
 * Only one of the two layouts draws the ribbon; the other renders nothing.
 */
const ProfitRibbon = byLayout<(props: { pnl: ProfitAndLoss }) => ReactNode>(
  () => null,
  ({ pnl }) => {
    // Written as a negated comparison so that NaN is turned away too, along with missing, zero and
    // negative revenue.
    if (!(Number(pnl.revenue) > 0)) return null;
    // Each amount loses its sign before the addition, so refunds of -30 and promotions of -5 give
    // 35. A sum of 0 is passed on as undefined, which leaves the segment unset.
    const otherCosts = toAbsolute(pnl.refunds) + toAbsolute(pnl.promotions);
    return (
      <PriceRibbon
        price={pnl.revenue}
        cost={toAbsolute(pnl.cogs)}
        fees={toAbsolute(pnl.amazon_fees)}
        other={otherCosts || undefined}
        profit={pnl.accrual_profit}
        currency={pnl.currency}
      />
    );
  },
);

/**
 * PnlLine has no currency prop, so lines must stay inside the CurrencyProvider. In the cash
 * section, "Net posted by Amazon" falls back to net_settlement_cash only if posted_net_movement is
 * null or undefined; a posted 0 is shown as it is. The deposits line follows the same rule:
 * payouts of 0 get a line, absent payouts get none. Notes serve as list keys, so two equal notes
 * in one statement would clash.
 */
export const ProfitAndCashView = ({ pnl }: { pnl: ProfitAndLoss }) => (
  <CurrencyProvider currency={pnl.currency}>
    <p className={FACTS_STYLE}>
      {formatDayRange(pnl.period_start, pnl.period_end)}
      <FactItem>{`${pnl.units_sold} sold, ${pnl.units_refunded} refunded`}</FactItem>
      <FactItem>{pnl.timezone && marketplaceDaysLabel(pnl.timezone)}</FactItem>
      <FactItem>
        <LedgerBadge ledger={pnl.ledger} />
      </FactItem>
    </p>
    {pnl.cogs_missing_units > 0 && (
      <Callout variant="caution" role="status">
        <p>
          <b className="font-semibold text-warning">{pnl.cogs_missing_units}</b>{" "}
          {pluralize(pnl.cogs_missing_units, "unit")} sold without a buy cost, so cost of goods is incomplete
          and profit looks higher than it is.{" "}
          <Link href={COSTS_HREF} className="font-medium underline underline-offset-3">
            Add buy costs in Inventory
          </Link>
          .
        </p>
      </Callout>
    )}
    <ProfitRibbon pnl={pnl} />
    <div className="grid items-start gap-x-12 gap-y-6 @2xl:grid-cols-2">
      <PnlSection
        id="accrual-heading"
        title="Net profit"
        description="Sales in this period minus Amazon's cut and what those units cost you."
        footer={
          <>
            Margin
            <span className="ml-auto text-right font-medium text-ink">
              <MetricValue value={formatPercent(pnl.margin_pct)} unknownReason="No revenue in this period" />
            </span>
          </>
        }
      >
        <PnlLine {...revenue} value={pnl.revenue} />
        <PnlLine label="Refunds" value={pnl.refunds} />
        <PnlLine {...amazon_fees} value={pnl.amazon_fees} />
        <PnlLine {...ad_spend} value={pnl.advertising} />
        <PnlLine label="Promotions" value={pnl.promotions} />
        <PnlLine label="Reimbursements" value={pnl.reimbursements} />
        <PnlLine label="Other" value={pnl.other} />
        <PnlLine
          label="Cost of goods sold"
          definition="From your buy costs, oldest batch first (FIFO). Units without a buy cost add nothing here."
          value={pnl.cogs}
        />
        <PnlLine {...net_profit} value={pnl.accrual_profit} strong />
      </PnlSection>
      <PnlSection
        id="cash-heading"
        title="Cash flow"
        description="What Amazon posted for you minus what you spent on stock. It can dip below zero in a profitable month when you buy ahead."
        footer={
          <>
            <Info aria-hidden="true" className="mt-0.5 size-3.5 shrink-0" />
            {getVatNote(pnl.currency) ?? (
              <>
                Excluded: marketplace-facilitator tax of{" "}
                {formatCurrency(pnl.tax_collected_excluded, pnl.currency) ?? "Unknown"}, which Amazon collects
                and remits for you. It is not your revenue.
              </>
            )}
          </>
        }
      >
        <PnlLine
          label="Net posted by Amazon"
          definition="Every settlement and transaction line dated in this period, added up. It is not a bank deposit."
          value={pnl.posted_net_movement ?? pnl.net_settlement_cash}
        />
        {pnl.payouts != null && (
          <PnlLine
            label="Paid out (settlement deposits)"
            definition="What Amazon deposited to your bank for settlements in this period."
            value={pnl.payouts}
          />
        )}
        <PnlLine
          label="Spent on stock"
          definition="Buy costs dated in this period."
          value={pnl.inventory_purchases}
        />
        <PnlLine {...cash_flow} value={pnl.cash_flow} strong />
      </PnlSection>
    </div>
    {pnl.notes.length > 0 && (
      <ul
        aria-label="How this P&L was built"
        data-testid="pnl-notes"
        className="list-disc pl-4 text-ink-3 text-label"
      >
        {pnl.notes.map((note) => (
          <li key={note}>{moneySourceLabel(note)}</li>
        ))}
      </ul>
    )}
  </CurrencyProvider>
);

/**
 * The id must be unique on the page, because it ties the section to its heading. The children are
 * placed inside a dl, so they should be PnlLine elements or other groups of dt and dd.
 */
interface PnlSectionProps {
  id: string;
  title: string;
  description: string;
  footer: ReactNode;
  children: ReactNode;
}

/**
 * The footer is kept outside the dl because it holds free content, not a term with its value.
 */
const PnlSection = ({ id, title, description, footer, children }: PnlSectionProps) => (
  <section aria-labelledby={id}>
    <h3 id={id} className="font-semibold text-subhead">
      {title}
    </h3>
    <p className="text-ink-3 text-label">{description}</p>
    <dl className="mt-2 text-copy">{children}</dl>
    <div className="flex gap-2 border-rule border-t pt-2 text-ink-3 text-label">{footer}</div>
  </section>
);

interface PnlLineProps {
  label: string;
  definition?: string;
  /**
   * Stays unknown because the raw value goes to the formatter, and for strong lines to signTone as
   * well.
   */
  value: unknown;
  strong?: boolean;
}

/**
 * The strong variant marks the result of a section: it gets a rule above, larger type and a colour
 * by sign. Ordinary lines stay neutral, so a negative fee or refund isn't coloured like a loss.
 * The wrapping div is allowed in a dl and keeps term and value on one row.
 */
function PnlLine({ label, definition, value, strong }: PnlLineProps) {
  const formatMoney = useMoneyFormatter();
  return (
    <div
      className={mergeClasses(
        "flex items-baseline justify-between gap-4 py-1",
        strong && "mt-1 border-line border-t py-2 font-semibold",
      )}
    >
      <dt className={strong ? undefined : "text-ink-2"}>
        <ExplainText why={definition}>{label}</ExplainText>
      </dt>
      <dd className={mergeClasses("text-right", strong && "text-section")}>
        <MetricValue
          value={formatMoney(value)}
          unknownReason="Not reported"
          tone={strong ? signTone(value) : "neutral"}
        />
      </dd>
    </div>
  );
}
