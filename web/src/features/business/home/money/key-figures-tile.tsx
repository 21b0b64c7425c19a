/*
 * Turns the dashboard's business query into one of four views: an error with a retry, skeleton
 * cards, a note that nothing was posted, or four cards above a line that names the period. Values
 * come from moneyFig, while changes come from one of two helpers picked by partialPeriod, and both
 * meet in HomeKpiCard. A null value means unknown and is drawn that way, while zero counts as a
 * real figure. setPeriod passes through to the empty note, whose button asks for the 30-day
 * period.
 */
import { type ReactNode, useId } from "react";
import { DAY_MS } from "#shared/durations.ts";
import { formatCount, formatInteger, formatPercent, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";
import { useCountUp } from "#ui/hooks/use-motion.ts";
import { DeltaChip } from "#ui/money/change.tsx";
import { UnknownStat } from "#ui/money/metric.tsx";
import { NOTHING_POSTED } from "#ui/money/money.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { ArrowLink } from "../../parts/arrow-link.tsx";
import { SplitFigure } from "../../parts/split-figure.tsx";
import { periodRangeLabel } from "../data/days.ts";
import { getPeriodChanges, getPostedDayChanges, type HomeMetricFigure } from "../data/figures.ts";
import type { HomeDashboardData, HomePeriod } from "../data/use-home-dashboard-data.ts";
import { getProfitColor, HomeEmptyNote, HomeTile } from "../tile-kit.tsx";

const TITLE = "Net profit, revenue, units and margin";
const GRID_STYLE =
  "grid grid-cols-3 gap-x-4 gap-y-2.5 @2xl:grid-cols-[minmax(min-content,1.3fr)_repeat(3,minmax(min-content,1fr))] @max-4xl:gap-x-3";
/** The minimum height leaves room for two-line notes, so the cards don't grow when their figures arrive. */
const CARD_STYLE =
  "flex min-h-34 @max-5xl:sleek:min-h-38 flex-col gap-1 p-4 sm:p-4 first:@max-2xl:col-span-3 aura:min-h-40 @4xl:aura:py-5 @4xl:aura:pl-5 @4xl:aura:pr-3";

interface KeyFiguresProps {
  dashboard: HomeDashboardData;
  setPeriod: (period: HomePeriod) => void;
}

export function HomeKeyFiguresTile({ dashboard, setPeriod }: KeyFiguresProps) {
  const { data: overview, error, refetch } = dashboard.queries.business;
  // Data is tested before the error, so figures that are already loaded stay on screen when a
  // later fetch fails. The error view needs both a failure and no data at all.
  if (!overview) {
    // The skeleton uses the same grid and card style as the loaded band. Its empty last div holds
    // the height of the period line, so the content below doesn't move when that line appears.
    return error ? (
      <HomeTile title={TITLE} data-testid="ov-today">
        <ErrorState error={error} dataName="your profit figures" onRetry={refetch} />
      </HomeTile>
    ) : (
      <div aria-busy="true" className={GRID_STYLE}>
        {[1, 2, 3, 4].map((card) => (
          <HomeKpiSkeleton key={card} />
        ))}
        <div className="h-lh text-label" />
      </div>
    );
  }
  if (!dashboard.hasPostings) {
    return (
      <HomeTile
        title={TITLE}
        description={`The figures that lead this screen, for the last ${dashboard.periodLabel}.`}
        data-testid="ov-today"
      >
        <NothingPostedNote dashboard={dashboard} setPeriod={setPeriod} />
      </HomeTile>
    );
  }
  const dateRange = periodRangeLabel(overview.start, overview.end);
  // The comma belongs to the suffix, so it goes away together with a missing range. With a period
  // label of "30 days" and no range, the line reads "Last 30 days."
  const rangeSuffix = dateRange ? `, ${dateRange}` : "";
  // Hide the changes until the days have loaded, because we don't know yet whether the whole periods can be compared.
  const canShowChanges = !dashboard.queries.trend.isPending;
  return (
    <div data-testid="ov-band" className={GRID_STYLE}>
      <KeyFigureCards dashboard={dashboard} canShowChanges={canShowChanges} />
      <p data-testid="ov-today" className="col-span-full flex items-center gap-2 text-ink-3 text-label">
        {dashboard.demo && <Badge variant="caution">Sample data</Badge>}
        Last {dashboard.periodLabel}
        {rangeSuffix}.{" "}
        {canShowChanges &&
          (dashboard.partialPeriod
            ? "Changes compare the days posted so far with the same days before."
            : `Changes compare with the previous ${dashboard.periodLabel}.`)}
      </p>
    </div>
  );
}

const HomeKpiSkeleton = () => (
  <Surface as="div" className={`${CARD_STYLE} justify-between`}>
    <Skeleton className="h-3 w-20" />
    <Skeleton className="h-8 w-3/4" />
    <Skeleton className="h-3 w-1/2" />
  </Surface>
);

/**
 * A partial figure swaps its usual explanation for the reason it is incomplete. Net profit and
 * margin go through here because both depend on buy costs; revenue doesn't, and units use their
 * note for the orders.
 */
const getFigureNote = ({ status }: HomeMetricFigure, defaultNote: string) =>
  status === "partial" ? "Partial: some units sold have no buy cost" : defaultNote;

/**
 * Null is tested explicitly, so zero orders still counts as a known number and gets formatted. An
 * unknown average passes false in place of text, which keeps null away from formatMoney.
 */
function describeOrders({ moneyFig, formatMoney }: HomeDashboardData): string {
  const orders = moneyFig("orders").value;
  const averageOrder = moneyFig("aov").value;
  if (orders === null) return "Orders not in the posted figures";
  return joinWithDots(
    formatCount(orders, "order"),
    averageOrder !== null && `average order ${formatMoney(averageOrder)}`,
  );
}

function KeyFigureCards({
  dashboard,
  canShowChanges,
}: {
  dashboard: HomeDashboardData;
  canShowChanges: boolean;
}) {
  const { formatMoney, periodLabel, moneyFig } = dashboard;
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  const netProfit = moneyFig("net_profit");
  const margin = moneyFig("margin");
  // The test on partialPeriod must match the one that picks the sentence under the cards, or the
  // text would describe another comparison than the one shown. For whole periods, passing
  // undefined holds the changes back until the trend query is no longer pending.
  const changes = dashboard.partialPeriod
    ? getPostedDayChanges(dashboard.currentDays, dashboard.previousDays, netProfit)
    : getPeriodChanges(canShowChanges ? dashboard.queries.business.data : undefined);
  // Both are null when there is nothing to compare, and the cards then get false as their detail,
  // which React renders as nothing. A net amount of zero or more gets a plus sign here; for a
  // negative one no sign is added, so it has to come from formatMoney. Margin is already a
  // percentage, so its change goes into the detail as points and the card gets no delta.
  const { netAmount, marginPoints } = changes;
  return (
    <>
      <HomeKpiCard
        hero
        label="Net profit"
        hint={`Revenue minus Amazon fees, refunds, advertising and the cost of the units sold, for the last ${periodLabel}.`}
        value={netProfit.value}
        format={formatMoney}
        delta={changes.net}
        detail={netAmount !== null && `${netAmount >= 0 ? "+" : ""}${formatMoney(netAmount)}`}
        note={getFigureNote(netProfit, "After Amazon fees, refunds and your costs")}
      />
      <HomeKpiCard
        label="Revenue"
        hint={`Product sales Amazon posted in the last ${periodLabel} (settlements or transactions), before fees.`}
        value={moneyFig("revenue").value}
        format={formatMoney}
        delta={changes.revenue}
        note="Posted sales, before fees and refunds"
      />
      <HomeKpiCard
        label="Units sold"
        hint="Units in orders with a posted sale in the period. Orders counts those orders; the average order is revenue per order."
        value={moneyFig("units").value}
        format={formatInteger}
        delta={changes.units}
        note={describeOrders(dashboard)}
      />
      <HomeKpiCard
        label="Margin"
        hint={formatCurrencyLabel(
          "Net profit as a share of revenue: how much of each sales dollar you kept.",
        )}
        value={margin.value}
        format={formatPercent}
        detail={marginPoints !== null && <PointsChange points={marginPoints} />}
        note={getFigureNote(margin, "Net profit as a share of revenue")}
      />
    </>
  );
}

/** A change of exactly zero is shown as a gain. Any other change that rounds to zero has no sign and no color. */
function PointsChange({ points }: { points: number }) {
  // The sign is stripped before rounding because the markup below adds its own. A change of -1.26
  // becomes "1.3" and is shown as "−1.3 pts". Testing the rounded text, not the number, ties the
  // neutral case to what the reader sees: 0.04 gives "0.0" and is neutral, while 0.06 gives "0.1"
  // and gets a plus.
  const absolutePoints = Math.abs(points).toFixed(1);
  if (points !== 0 && absolutePoints === "0.0") {
    return <span className="font-medium text-ink-3">{absolutePoints} pts</span>;
  }
  return (
    <span className={`font-medium ${getProfitColor(points)}`}>
      {points < 0 ? "−" : "+"}
      {absolutePoints} pts
    </span>
  );
}

interface HomeKpiCardProps {
  label: string;
  hint: string;
  /**
   * Null stands for a figure that isn't known. Don't replace it with 0, which would be shown as a
   * real amount.
   */
  value: number | null;
  /**
   * May return null, in which case the card shows empty text instead of a number.
   */
  format: (value: number) => string | null;
  delta?: number | null;
  /**
   * Accepts false as well as elements, so callers can write a condition followed by && without a
   * fallback.
   */
  detail?: ReactNode;
  note: string;
  hero?: boolean;
}

function HomeFigureNumber({ value, format, hero }: Pick<HomeKpiCardProps, "value" | "format" | "hero">) {
  // The hook runs before the null check because React needs the same hooks in the same order on
  // each render. The tone below is taken from the final value, not the animated one, so a loss has
  // its color from the start of the count.
  const animatedValue = useCountUp(value);
  return value === null || animatedValue === null ? (
    <UnknownStat reason="Not in the posted figures for this period" />
  ) : (
    <SplitFigure
      text={format(animatedValue) ?? ""}
      size={hero ? "hero" : "primary"}
      tone={value < 0 ? "negative" : "neutral"}
      className={hero ? "@max-4xl:text-display" : "@max-4xl:text-headline @4xl:text-display"}
    />
  );
}

/**
 * The number sits in a row of fixed height and the change row keeps at least one line, even when
 * both the delta and the detail are absent. This keeps the notes of neighboring cards aligned.
 */
function HomeKpiCard({ label, hint, value, format, delta, detail, note, hero }: HomeKpiCardProps) {
  // Gives the group an accessible name from its visible label, with an id that stays unique among
  // the four cards.
  const id = useId();
  return (
    <Surface
      as="div"
      role="group"
      aria-labelledby={id}
      data-ov-kpi={label}
      data-hero={hero}
      className={CARD_STYLE}
    >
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
        {detail}
      </div>
      <p className="mt-1 max-w-88 text-ink-3 text-meta">{note}</p>
    </Surface>
  );
}

function formatDaysAgo(days: number): string {
  // Covers negative counts too, which arise when the last posted day is later than the day it is
  // measured against.
  if (days <= 0) return "today";
  return days === 1 ? "yesterday" : `${days} days ago`;
}

/**
 * Counts back from the end of the loaded period, or from the current time when no end is known.
 * Rounding absorbs part days, so a gap of 2.4 days reads "2 days ago". The result ends in a space
 * because more text follows it directly in the note, and it is empty when no day was ever posted.
 */
function lastPostedSentence({ lastPostedDay, queries }: HomeDashboardData): string {
  if (!lastPostedDay) return "";
  const periodEnd = queries.business.data?.end;
  const endTime = periodEnd ? Date.parse(periodEnd) : Date.now();
  const daysAgo = Math.round((endTime - Date.parse(lastPostedDay.date)) / DAY_MS);
  return `Last posted day: ${lastPostedDay.label}, ${formatDaysAgo(daysAgo)}. `;
}

function NothingPostedNote({ dashboard, setPeriod }: KeyFiguresProps) {
  // Comes first because another period can't help before an account is connected.
  if (!dashboard.hasBusiness) {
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
  // The 30-day button is left out when that period is already selected, and the hint about a
  // longer period is left out at 90 days.
  return (
    <HomeEmptyNote
      title={NOTHING_POSTED}
      action={
        <>
          {dashboard.period !== "30d" && (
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
      {lastPostedSentence(dashboard)}
      {dashboard.demo ? "Nothing was posted in the sample data" : "Amazon hasn't posted sales or fees"} for
      the last {dashboard.periodLabel}, so there is no profit, revenue or margin to show.
      {dashboard.period !== "90d" && " A longer period shows the figures."}
    </HomeEmptyNote>
  );
}
