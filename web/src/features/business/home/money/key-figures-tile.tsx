import { type ReactNode, useId } from "react";
import { DAY_MS } from "#shared/durations.ts";
import { countOf, formatInteger, formatPercent } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { useCountUp } from "#ui/hooks/use-motion.ts";
import { DeltaChip } from "#ui/money/change.tsx";
import { UnknownStat } from "#ui/money/metric.tsx";
import { NOTHING_POSTED } from "#ui/money/money.ts";
import { useInCurrency } from "#ui/money/money-currency.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ArrowLink } from "../../parts/arrow-link.tsx";
import { SplitFigure } from "../../parts/split-figure.tsx";
import { periodRangeLabel } from "../data/days.ts";
import { type HomeMetricFigure, postedDayChanges, wholePeriodChanges } from "../data/figures.ts";
import type { HomeDashboardData, HomePeriod } from "../data/use-home-dashboard-data.ts";
import { HomeEmptyNote, HomeTile, profitColor } from "../tile-kit.tsx";

const TITLE = "Net profit, revenue, units and margin";
const BAND =
  "grid grid-cols-3 gap-x-4 gap-y-2.5 @2xl:grid-cols-[minmax(min-content,1.3fr)_repeat(3,minmax(min-content,1fr))] @max-4xl:gap-x-3";
/** The minimum height leaves room for two-line notes, so the cards don't grow when their figures arrive. */
const CARD =
  "flex min-h-34 @max-5xl:sleek:min-h-38 flex-col gap-1 p-4 sm:p-4 first:@max-2xl:col-span-3 aura:min-h-40 @4xl:aura:py-5 @4xl:aura:pl-5 @4xl:aura:pr-3";

interface KeyFiguresProps {
  d: HomeDashboardData;
  setPeriod: (period: HomePeriod) => void;
}

export function HomeKeyFiguresTile({ d, setPeriod }: KeyFiguresProps) {
  const { data: overview, error, refetch } = d.queries.business;
  if (!overview) {
    return error ? (
      <HomeTile title={TITLE} data-testid="ov-today">
        <ErrorState error={error} thing="your profit figures" onRetry={refetch} />
      </HomeTile>
    ) : (
      <div aria-busy="true" className={BAND}>
        {[1, 2, 3, 4].map((card) => (
          <HomeKpiSkeleton key={card} />
        ))}
        <div className="h-lh text-label" />
      </div>
    );
  }
  if (!d.posted) {
    return (
      <HomeTile
        title={TITLE}
        description={`The figures that lead this screen, for the last ${d.words}.`}
        data-testid="ov-today"
      >
        <NothingPosted d={d} setPeriod={setPeriod} />
      </HomeTile>
    );
  }
  const days = periodRangeLabel(overview.start, overview.end);
  const range = days ? `, ${days}` : "";
  // Hide the changes until the days have loaded, because we don't know yet whether the whole periods can be compared.
  const isKnown = !d.queries.trend.isPending;
  return (
    <div data-testid="ov-band" className={BAND}>
      <Cards d={d} showsChanges={isKnown} />
      <p data-testid="ov-today" className="col-span-full flex items-center gap-2 text-ink-3 text-label">
        {d.demo && <Badge variant="caution">Sample data</Badge>}
        Last {d.words}
        {range}.{" "}
        {isKnown &&
          (d.partialPeriod
            ? "Changes compare the days posted so far with the same days before."
            : `Changes compare with the previous ${d.words}.`)}
      </p>
    </div>
  );
}

const HomeKpiSkeleton = () => (
  <Surface as="div" className={`${CARD} justify-between`}>
    <Skeleton className="h-3 w-20" />
    <Skeleton className="h-8 w-3/4" />
    <Skeleton className="h-3 w-1/2" />
  </Surface>
);

const noteOf = ({ status }: HomeMetricFigure, usual: string) =>
  status === "partial" ? "Partial: some units sold have no buy cost" : usual;

function Cards({ d, showsChanges }: { d: HomeDashboardData; showsChanges: boolean }) {
  const { money, words, moneyFig } = d;
  const inCurrency = useInCurrency();
  const [net, margin] = [moneyFig("net_profit"), moneyFig("margin")];
  const [orders, aov] = [moneyFig("orders").value, moneyFig("aov").value];
  const changes = d.partialPeriod
    ? postedDayChanges(d.current, d.previous, net)
    : wholePeriodChanges(showsChanges ? d.queries.business.data : undefined);
  const { netAmount, marginPoints } = changes;
  return (
    <>
      <HomeKpiCard
        hero
        label="Net profit"
        hint={`Revenue minus Amazon fees, refunds, advertising and the cost of the units sold, for the last ${words}.`}
        value={net.value}
        format={money}
        delta={changes.net}
        sub={netAmount !== null && `${netAmount >= 0 ? "+" : ""}${money(netAmount)}`}
        note={noteOf(net, "After Amazon fees, refunds and your costs")}
      />
      <HomeKpiCard
        label="Revenue"
        hint={`Product sales Amazon posted in the last ${words} (settlements or transactions), before fees.`}
        value={moneyFig("revenue").value}
        format={money}
        delta={changes.revenue}
        note="Posted sales, before fees and refunds"
      />
      <HomeKpiCard
        label="Units sold"
        hint="Units in orders with a posted sale in the period. Orders counts those orders; the average order is revenue per order."
        value={moneyFig("units").value}
        format={formatInteger}
        delta={changes.units}
        note={
          orders === null
            ? "Orders not in the posted figures"
            : `${countOf(orders, "order")}${aov === null ? "" : ` · average order ${money(aov)}`}`
        }
      />
      <HomeKpiCard
        label="Margin"
        hint={inCurrency("Net profit as a share of revenue: how much of each sales dollar you kept.")}
        value={margin.value}
        format={formatPercent}
        sub={marginPoints !== null && <PointsChange points={marginPoints} />}
        note={noteOf(margin, "Net profit as a share of revenue")}
      />
    </>
  );
}

/** A change of exactly zero is shown as a gain. Any other change that rounds to zero has no sign and no color. */
function PointsChange({ points }: { points: number }) {
  const size = Math.abs(points).toFixed(1);
  const isNone = points !== 0 && size === "0.0";
  return (
    <span className={`font-medium ${isNone ? "text-ink-3" : profitColor(points)}`}>
      {isNone ? "" : points < 0 ? "−" : "+"}
      {size} pts
    </span>
  );
}

interface HomeKpiCardProps {
  label: string;
  hint: string;
  value: number | null;
  format: (value: number) => string | null;
  delta?: number | null;
  sub?: ReactNode;
  note: string;
  hero?: boolean;
}

function HomeFigureNumber({ value, format, hero }: Pick<HomeKpiCardProps, "value" | "format" | "hero">) {
  const shown = useCountUp(value);
  return value === null || shown === null ? (
    <UnknownStat reason="Not in the posted figures for this period" />
  ) : (
    <SplitFigure
      text={format(shown) ?? ""}
      size={hero ? "hero" : "primary"}
      tone={value < 0 ? "negative" : "neutral"}
      className={hero ? "@max-4xl:text-display" : "@max-4xl:text-headline @4xl:text-display"}
    />
  );
}

function HomeKpiCard({ label, hint, value, format, delta, sub, note, hero }: HomeKpiCardProps) {
  const id = useId();
  return (
    <Surface as="div" role="group" aria-labelledby={id} data-ov-kpi={label} data-hero={hero} className={CARD}>
      <div id={id}>
        <ExplainText why={hint} className={LABEL_STYLE}>
          {label}
        </ExplainText>
      </div>
      <div data-testid={hero && "ov-net-profit"} className="flex h-9 items-end text-stat @4xl:aura:h-11">
        <HomeFigureNumber value={value} format={format} hero={hero} />
      </div>
      <div className="flex min-h-lh flex-wrap items-baseline gap-x-2 text-ink-3 text-label">
        <DeltaChip delta={delta} />
        {sub}
      </div>
      <p className="mt-1 max-w-88 text-ink-3 text-meta">{note}</p>
    </Surface>
  );
}

function lastPostedSentence({ lastPostedDay: day, queries }: HomeDashboardData): string {
  if (!day) return "";
  const end = queries.business.data?.end;
  const ago = Math.max(0, Math.round(((end ? Date.parse(end) : Date.now()) - Date.parse(day.date)) / DAY_MS));
  return `Last posted day: ${day.label}, ${["today", "yesterday"][ago] ?? `${ago} days ago`}. `;
}

function NothingPosted({ d, setPeriod }: KeyFiguresProps) {
  if (!d.hasBusiness) {
    return (
      <HomeEmptyNote
        title="Unknown"
        action={
          <ArrowLink href="/integrations" className="-ml-2">
            Connect Amazon
          </ArrowLink>
        }
      >
        Connect your Amazon seller account to see revenue, profit and orders here, with your daily profit.
      </HomeEmptyNote>
    );
  }
  return (
    <HomeEmptyNote
      title={NOTHING_POSTED}
      action={
        <>
          {d.period !== "30d" && (
            <Button size="sm" variant="secondary" onClick={() => setPeriod("30d")}>
              Show the last 30 days
            </Button>
          )}
          <ArrowLink href="/profit-analytics" className="first:-ml-2">
            Profit Analytics
          </ArrowLink>
        </>
      }
    >
      {lastPostedSentence(d)}
      {d.demo ? "Nothing was posted in the sample data" : "Amazon hasn't posted sales or fees"} for the last{" "}
      {d.words}, so there is no profit, revenue or margin to show.
      {d.period !== "90d" && " A longer period shows the figures."}
    </HomeEmptyNote>
  );
}
