import { type ComponentProps, Fragment, useState } from "react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { NOTHING_POSTED_IN_PERIOD } from "#ui/money/money.ts";
import { useInCurrency } from "#ui/money/money-currency.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import {
  feeLinesOf,
  type HomeFeeLine,
  type HomeSalesSplit,
  type HomeSplitPart,
  salesSplitOf,
} from "../data/sales-split.ts";
import type { HomeDashboardData } from "../data/use-home-dashboard-data.ts";
import { HomePartsBar, HomeSwatch, HomeTile, TILE_ROW, type TileProps } from "../tile-kit.tsx";

const SALES_SPLIT_COLORS: Record<HomeSplitPart["key"], string> = {
  fees: "bg-info",
  cogs: "bg-ink-2/80",
  refunds: "bg-warning",
  ads: "bg-info/50",
  other: "bg-ink-3/55",
  profit: "bg-positive",
};

export function SalesSplitTile({ d }: TileProps) {
  const { moneyFig } = d;
  const split = salesSplitOf({
    revenue: moneyFig("revenue").value,
    fees: moneyFig("amazon_fees").value,
    cogs: moneyFig("cogs").value,
    refunds: moneyFig("refunds").value,
    ads: d.figure("advertising").value,
    profit: moneyFig("net_profit").value,
    cogsPartial: moneyFig("cogs").status === "partial",
  });
  return (
    <HomeTile
      tier="group"
      title="Where your sales went"
      description="Each cost as a share of sales, and what was left."
      action={d.posted && { href: "/profit-analytics?tab=breakdown", label: "Breakdown" }}
    >
      <Answered
        query={d.queries.business}
        thing="where your sales went"
        loading={<LoadingBlock className="h-56" />}
      >
        {({ fee_breakdown }) =>
          split ? (
            <SalesSplitList d={d} split={split} fees={feeLinesOf(fee_breakdown)} />
          ) : (
            <EmptySplitBar d={d} />
          )
        }
      </Answered>
    </HomeTile>
  );
}

interface RowProps extends ComponentProps<"li"> {
  color?: string;
  label: string;
  amount: string;
  share?: string;
  amountClass?: string;
}

const Row = ({ color, label, amount, share, amountClass, className, ...attributes }: RowProps) => (
  <li
    className={mergeClasses(
      TILE_ROW,
      "gap-2",
      !attributes["aria-label"] && "hover:bg-transparent",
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

function SalesSplitList({
  d,
  split,
  fees,
}: {
  d: HomeDashboardData;
  split: HomeSalesSplit;
  fees: HomeFeeLine[];
}) {
  const { money } = d;
  const { revenue, parts, base, loss, credits } = split;
  const [pointed, point] = useState<string>();
  const shareOf = (amount: number) => `${Math.round((amount / revenue) * 100)}%`;
  const advertising = d.figure("advertising");
  const noteRow = { color: "bg-track", amountClass: "text-ink-3" };
  const footnote = [
    parts.some(({ partial }) => partial) &&
      "* Some units sold have no buy cost, so cost of goods and profit are partial.",
    credits > 0 && `Credits such as reimbursements added ${money(credits)}.`,
  ].filter(Boolean);

  const partRow = ({ key, label, amount, partial }: HomeSplitPart) => (
    <Row
      tabIndex={0}
      aria-label={`${label}${partial ? " (partial)" : ""}: ${shareOf(amount)} of sales, ${money(amount)}`}
      onPointerEnter={() => point(key)}
      onPointerLeave={() => point(undefined)}
      onFocus={() => point(key)}
      onBlur={() => point(undefined)}
      color={SALES_SPLIT_COLORS[key]}
      label={`${key === "profit" ? "Left as net profit" : label}${partial ? "*" : ""}`}
      amount={`${key === "profit" ? "" : "−"}${money(amount)}`}
      amountClass={key === "profit" ? "font-semibold text-positive" : undefined}
      share={shareOf(amount)}
    />
  );
  const profit = parts.find(({ key }) => key === "profit");

  return (
    <>
      <HomePartsBar
        className="h-2.5"
        parts={parts.map(({ key, amount }) => ({
          key,
          value: amount,
          color: `${SALES_SPLIT_COLORS[key]} ${pointed && pointed !== key ? "opacity-30" : ""}`,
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
          <span className="flex-1">Sales</span> {money(revenue)}{" "}
          <span className="w-10 shrink-0 whitespace-nowrap text-right font-normal text-ink-3">100%</span>
        </p>
        <ul aria-label="Where your sales went" className="mt-1">
          {parts
            .filter((part) => part !== profit)
            .map((part) => (
              <Fragment key={part.key}>
                {partRow(part)}
                {part.key === "fees" &&
                  fees.length > 1 &&
                  fees.map(({ key, label, amount }) => (
                    <Row
                      key={key}
                      aria-hidden="true"
                      label={label}
                      amount={money(amount)}
                      share={shareOf(amount)}
                      className="py-0.5 pl-6 text-ink-3 text-meta"
                    />
                  ))}
              </Fragment>
            ))}
          {d.moneyFig("refunds").value === 0 && <Row {...noteRow} label="Refunds" amount="None" />}
          {advertising.value === null && (
            <Row
              {...noteRow}
              label="Advertising"
              amount="Not tracked"
              title={advertising.note ?? undefined}
            />
          )}
          <li aria-hidden="true" className="my-1 border-rule border-t" />
          {profit && partRow(profit)}
          {loss !== null && (
            <Row
              color="bg-negative"
              label="Net loss"
              amount={`−${money(loss)}`}
              amountClass="font-semibold text-negative"
              share={shareOf(loss)}
            />
          )}
        </ul>
        {footnote.length > 0 && <p className="mt-2 text-ink-3 text-meta">{footnote.join(" ")}</p>}
      </div>
    </>
  );
}

const GHOST_PARTS = [34, 26, 8, 10, 22].map((value) => ({ key: String(value), value, color: "bg-track" }));

function emptyText({ posted, hasBusiness }: HomeDashboardData): string {
  if (posted) return "Your cost breakdown appears once a sale is posted.";
  return hasBusiness
    ? `${NOTHING_POSTED_IN_PERIOD}. Amazon fees, cost of goods, refunds and profit show here as shares of each sales dollar.`
    : "Connect Amazon to see how fees, cost of goods and refunds split each sales dollar.";
}

const EmptySplitBar = ({ d }: TileProps) => (
  <>
    <HomePartsBar parts={GHOST_PARTS} className="h-4" />
    <p className="text-ink-2">{useInCurrency()(emptyText(d))}</p>
  </>
);
