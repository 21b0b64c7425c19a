/*
 * Breaks the period's revenue into costs and what was left, as a bar and a matching list.
 * SalesSplitTile passes the money figures to salesSplitOf; a result leads to SalesSplitList, and
 * none leads to a placeholder bar with a message. The bar and the rows share the colors in
 * SALES_SPLIT_COLORS and a highlighted key held by SalesSplitList: a row sets the key, and the bar
 * fades its other parts. Shares are percentages of revenue throughout.
 */
import { type ComponentProps, Fragment, useState } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import {
  feeLinesOf,
  type HomeFeeLine,
  type HomeSalesSplit,
  type HomeSplitPart,
  salesSplitOf,
} from "../data/sales-split.ts";
import type { HomeDashboardData } from "../data/use-home-dashboard-data.ts";
import { HomePartsBar, HomeSwatch, HomeTile, TILE_ROW_STYLE, type TileProps } from "../tile-kit.tsx";

/**
 * Typed by the part keys, so adding a key to HomeSplitPart fails to compile until it has a color
 * here.
 */
const SALES_SPLIT_COLORS: Record<HomeSplitPart["key"], string> = {
  fees: "bg-info",
  cogs: "bg-ink-2/80",
  refunds: "bg-warning",
  ads: "bg-info/50",
  other: "bg-ink-3/55",
  profit: "bg-positive",
};

export function SalesSplitTile({ dashboard }: TileProps) {
  const { moneyFig } = dashboard;
  // The figures are passed as bare values, which drops their status. That is why the partial cost
  // of goods has to be handed over as a separate flag.
  const split = salesSplitOf({
    revenue: moneyFig("revenue").value,
    fees: moneyFig("amazon_fees").value,
    cogs: moneyFig("cogs").value,
    refunds: moneyFig("refunds").value,
    ads: dashboard.getFigure("advertising").value,
    profit: moneyFig("net_profit").value,
    isCogsPartial: moneyFig("cogs").status === "partial",
  });
  return (
    <HomeTile
      tier="group"
      title="Where your sales went"
      description="Each cost as a share of sales, and what was left."
      link={dashboard.hasPostings && { href: "/profit-analytics?tab=breakdown", label: "Breakdown" }}
    >
      <QueryContent
        query={dashboard.queries.business}
        dataName="where your sales went"
        loading={<LoadingBlock className="h-56" />}
      >
        {({ fee_breakdown }) =>
          split ? (
            <SalesSplitList dashboard={dashboard} split={split} fees={feeLinesOf(fee_breakdown)} />
          ) : (
            <EmptySplitBar dashboard={dashboard} />
          )
        }
      </QueryContent>
    </HomeTile>
  );
}

/**
 * Extends the list item's own props, so callers can add focus, pointer handlers, a title or ARIA
 * attributes without each being declared here.
 */
interface SplitRowProps extends ComponentProps<"li"> {
  color?: string;
  label: string;
  amount: string;
  share?: string;
  amountClass?: string;
}

/**
 * tabIndex is read from the remaining attributes and not pulled out, because it must still reach
 * the element. className is pulled out so that it merges with the row style instead of replacing
 * it. A row without a color has no swatch, and one without a share has no percentage column.
 */
const SplitRow = ({ color, label, amount, share, amountClass, className, ...attributes }: SplitRowProps) => (
  <li
    className={mergeClasses(
      TILE_ROW_STYLE,
      "gap-2",
      // Only focusable rows react to the pointer.
      attributes.tabIndex === undefined && "hover:bg-transparent",
      className,
    )}
    {...attributes}
  >
    {color && <HomeSwatch color={color} />}
    <span className="min-w-0 flex-1 truncate">{label}</span>
    <span className={amountClass}>{amount}</span>
    {share && <span className="w-10 shrink-0 whitespace-nowrap text-right text-ink-3">{share}</span>}
  </li>
);

interface SplitPartRowProps {
  part: HomeSplitPart;
  amount: string;
  share: string;
  /**
   * Undefined clears the highlight and returns the whole bar to full strength.
   */
  setHighlightedKey: (key: string | undefined) => void;
}

/** Highlights its part of the bar while the row has the focus or the pointer. */
function SplitPartRow({ part, amount, share, setHighlightedKey }: SplitPartRowProps) {
  // The asterisk for a partial amount is visual shorthand, so the accessible label says
  // "(partial)" instead. Costs are displayed with a minus and profit without one: fees of 300 on
  // revenue of 1,000 show as a negative amount with a share of 30%.
  const { key, label, isPartial } = part;
  const isProfit = key === "profit";
  const displayedLabel = isProfit ? "Left as net profit" : label;
  return (
    <SplitRow
      tabIndex={0}
      aria-label={`${label}${isPartial ? " (partial)" : ""}: ${share} of sales, ${amount}`}
      onPointerEnter={() => setHighlightedKey(key)}
      onPointerLeave={() => setHighlightedKey(undefined)}
      onFocus={() => setHighlightedKey(key)}
      onBlur={() => setHighlightedKey(undefined)}
      color={SALES_SPLIT_COLORS[key]}
      label={isPartial ? `${displayedLabel}*` : displayedLabel}
      amount={isProfit ? amount : `−${amount}`}
      amountClass={isProfit ? "font-semibold text-positive" : undefined}
      share={share}
    />
  );
}

/**
 * The asterisk note appears under the same condition that puts an asterisk on a row. With no notes
 * the result is an empty string, which the list uses to leave out the paragraph.
 */
function getSplitFootnote({ parts, credits }: HomeSalesSplit, formatMoney: (amount: number) => string) {
  const notes: string[] = [];
  if (parts.some(({ isPartial }) => isPartial))
    notes.push("* Some units sold have no buy cost, so cost of goods and profit are partial.");
  if (credits > 0) notes.push(`Credits such as reimbursements added ${formatMoney(credits)}.`);
  return notes.join(" ");
}

function SalesSplitList({
  dashboard,
  split,
  fees,
}: {
  dashboard: HomeDashboardData;
  split: HomeSalesSplit;
  fees: HomeFeeLine[];
}) {
  const { formatMoney } = dashboard;
  // The loss marker sits where revenue ends on the bar's scale, at revenue divided by base. With
  // revenue of 1,000 and a base of 1,250 it stands at 80%, and the stretch to its right is the
  // part that sales didn't cover.
  const { revenue, parts, base, loss } = split;
  const [highlightedKey, setHighlightedKey] = useState<string>();
  // Divides by revenue, not by base, so the percentages keep their meaning when there is a loss.
  // Revenue must not be zero here.
  const formatShare = (amount: number) => `${Math.round((amount / revenue) * 100)}%`;
  const advertising = dashboard.getFigure("advertising");
  // Shared by the two rows that have no part in the bar. Refunds of exactly zero are known and
  // read "None", while an advertising figure of null is unknown and reads "Not tracked".
  const mutedRowProps = { color: "bg-track", amountClass: "text-ink-3" };
  const footnote = getSplitFootnote(split, formatMoney);
  const getPartRowProps = (part: HomeSplitPart) => ({
    part,
    amount: formatMoney(part.amount),
    share: formatShare(part.amount),
    setHighlightedKey,
  });
  // Taken out of the list so that it can be drawn last, below the rule. The filter further down
  // compares by identity, which works because find returns the very object held in parts.
  const profit = parts.find(({ key }) => key === "profit");

  // Fee lines appear under the fees row only when there are at least two, since a single line
  // would repeat the total. They are hidden from assistive technology, which still gets the total
  // from the row above.
  return (
    <>
      <HomePartsBar
        className="h-2.5"
        parts={parts.map(({ key, amount }) => ({
          key,
          value: amount,
          color: `${SALES_SPLIT_COLORS[key]} ${highlightedKey && highlightedKey !== key ? "opacity-30" : ""}`,
        }))}
      >
        {loss !== null && (
          <span
            className="absolute -inset-y-1 w-0.5 bg-negative"
            style={{ left: `${(revenue / base) * 100}%` }}
          />
        )}
      </HomePartsBar>
      <div>
        <p className="flex gap-2 border-rule border-b pb-2 font-semibold">
          <span className="flex-1">Sales</span> {formatMoney(revenue)}{" "}
          <span className="w-10 shrink-0 whitespace-nowrap text-right font-normal text-ink-3">100%</span>
        </p>
        <ul aria-label="Where your sales went" className="mt-1">
          {parts
            .filter((part) => part !== profit)
            .map((part) => (
              <Fragment key={part.key}>
                <SplitPartRow {...getPartRowProps(part)} />
                {part.key === "fees" &&
                  fees.length > 1 &&
                  fees.map(({ key, label, amount }) => (
                    <SplitRow
                      key={key}
                      aria-hidden="true"
                      label={label}
                      amount={formatMoney(amount)}
                      share={formatShare(amount)}
                      className="py-0.5 pl-6 text-ink-3 text-meta"
                    />
                  ))}
              </Fragment>
            ))}
          {dashboard.moneyFig("refunds").value === 0 && (
            <SplitRow {...mutedRowProps} label="Refunds" amount="None" />
          )}
          {advertising.value === null && (
            <SplitRow
              {...mutedRowProps}
              label="Advertising"
              amount="Not tracked"
              title={advertising.note ?? undefined}
            />
          )}
          <li aria-hidden="true" className="my-1 border-rule border-t" />
          {profit && <SplitPartRow {...getPartRowProps(profit)} />}
          {loss !== null && (
            <SplitRow
              color="bg-negative"
              label="Net loss"
              amount={`−${formatMoney(loss)}`}
              amountClass="font-semibold text-negative"
              share={formatShare(loss)}
            />
          )}
        </ul>
        {footnote && <p className="mt-2 text-ink-3 text-meta">{footnote}</p>}
      </div>
    </>
  );
}

/**
 * The values add up to 100 and are all different. Keep them different, because each one also
 * serves as its part's key.
 */
const PLACEHOLDER_PARTS = [34, 26, 8, 10, 22].map((value) => ({
  key: String(value),
  value,
  color: "bg-track",
}));

/**
 * Postings are checked first: they can exist while there is still no split to show, and the other
 * two messages would then be wrong.
 */
function getEmptyMessage({ hasPostings, hasBusiness }: HomeDashboardData): string {
  if (hasPostings) return "Your cost breakdown appears once a sale is posted.";
  return hasBusiness
    ? `${NOTHING_POSTED_IN_PERIOD}. Amazon fees, cost of goods, refunds and profit show here as shares of each sales dollar.`
    : "Connect Amazon to see how fees, cost of goods and refunds split each sales dollar.";
}

/**
 * Two of the three messages speak of a sales dollar, so the text goes through the currency label
 * formatter before it is shown.
 */
function EmptySplitBar({ dashboard }: TileProps) {
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  return (
    <>
      <HomePartsBar parts={PLACEHOLDER_PARTS} className="h-4" />
      <p className="text-ink-2">{formatCurrencyLabel(getEmptyMessage(dashboard))}</p>
    </>
  );
}
