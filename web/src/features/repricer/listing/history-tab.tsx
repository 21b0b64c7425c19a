/*
 * Shows how the price of one listing moved and why: a chart of stored observations above a log of
 * repricing decisions. The chart turns one array of observations into three series, one per price
 * field, and needs at least two observations. The log lists the decisions in the order received
 * and treats the first as the newest. That decision alone can get a button for sending its price,
 * whose state comes from the submit command owned by the parent.
 */
import { useMemo } from "react";
import type {
  PriceHistoryPoint,
  RepricerDecision,
  RepricerListingDetail,
} from "#core/api/records/repricer.ts";
import { formatInteger, toNumberOrNull } from "#shared/format.ts";
import { CHART_COLORS } from "#ui/chart/chart-style.tsx";
import { type ChartSeries, TimeSeriesChart } from "#ui/chart/time-series-chart.tsx";
import { Button } from "#ui/controls/button.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { type PlainColumn, PlainTable } from "#ui/table/plain-table.tsx";
import { Amount } from "../parts/amount.tsx";
import { DecisionStatusBadge } from "../parts/badges.tsx";
import { useRepricerRole } from "../parts/requests.ts";
import { getTriggerLabel, repricerLabel } from "../parts/vocabulary.ts";
import { canSendPrice } from "./can-send-price.ts";
import type { ListingCommands } from "./use-listing-commands.ts";

type SubmitCommand = ListingCommands["submit"];

export const HistoryTab = ({ detail, submit }: { detail: RepricerListingDetail; submit: SubmitCommand }) => (
  <div className="grid gap-4">
    <Panel
      title="Price history"
      description="Your price, the Buy Box and the lowest competitor, from stored observations (30 days)."
    >
      <PriceHistoryChart history={detail.price_history} currency={detail.settings.currency} />
    </Panel>
    <Panel
      title="Activity log"
      description="Every evaluation and price change, with trigger, prices, reason and latency."
      flush
    >
      <DecisionLog decisions={detail.activity} submit={submit} />
    </Panel>
  </div>
);

/**
 * Each tuple holds the series key, its label and the field to read from an observation. "as const"
 * keeps the field names as literal types, so point[field] type-checks in the chart.
 */
const PRICE_SERIES = [
  ["you", "Your price", "our_price"],
  ["buybox", "Buy Box", "buy_box_price"],
  ["lowest", "Lowest competitor", "lowest_price"],
] as const;

function PriceHistoryChart({ history, currency }: { history: PriceHistoryPoint[]; currency?: string }) {
  // The hook must stay above the early return, because React needs the same hooks in the same
  // order on each render. Observations without an amount are dropped per series, so the series can
  // differ in length: three observations with one null buy_box_price give three points for "you"
  // and two for "buybox". An amount of 0 stays, because the filter removes null only.
  const series = useMemo(
    () =>
      PRICE_SERIES.map(
        ([key, label, field]): ChartSeries => ({
          key,
          label,
          color: key === "buybox" ? CHART_COLORS.revenue : undefined,
          unit: "dollars",
          points: history
            .map((point) => [point.at, toNumberOrNull(point[field])] as const)
            .filter(([, amount]) => amount !== null),
        }),
      ),
    [history],
  );
  // Counts observations, not usable amounts. Two observations are enough to draw the chart even if
  // one of the series ends up empty.
  if (history.length < 2)
    return (
      <EmptyState title="Not enough history yet">
        Every competitor event adds a point (your price, the Buy Box and the lowest competitor). 30 days are
        kept here.
      </EmptyState>
    );
  return (
    <TimeSeriesChart
      series={series}
      currency={currency}
      height={256}
      ariaLabel={`Price history: ${history.length} observations over the last 30 days.`}
    />
  );
}

const COLUMNS: PlainColumn<RepricerDecision>[] = [
  { header: "When", cell: (it) => <RelativeTime timestamp={it.created_at} /> },
  { header: "Trigger", cell: (it) => getTriggerLabel(it.trigger) },
  { header: "From", numeric: true, cell: (it) => <Amount value={it.old_price} /> },
  {
    header: "To",
    numeric: true,
    className: "font-medium text-ink",
    // A null new_price means that the decision left the price as it was, so the cell says so
    // instead of showing an unknown amount.
    cell: (it) => (it.new_price === null ? "Keep" : <Amount value={it.new_price} />),
  },
  {
    header: "Why",
    className: "w-full min-w-44 whitespace-normal",
    // The full stop belongs to the explanation, so a reason without one ends cleanly. A label
    // "Below min" with the explanation "Raised" would read "Below min. Raised". An error gets its
    // own line and doesn't replace the reason.
    cell: ({ reason_code, explanation, error }) => (
      <div className="py-1">
        {repricerLabel(reason_code)}
        {explanation && <span className="text-ink-2">. {explanation}</span>}
        {error && <p className="text-negative">{error}</p>}
      </div>
    ),
  },
  { header: "Status", cell: (it) => <DecisionStatusBadge status={it.status} /> },
  {
    header: "Latency",
    numeric: true,
    className: "text-ink-3",
    // A null latency makes the expression false, which React renders as nothing. A measured 0
    // still shows as "0 ms".
    cell: (it) => it.latency_ms !== null && `${formatInteger(it.latency_ms)} ms`,
  },
];

function DecisionLog({ decisions, submit }: { decisions: RepricerDecision[]; submit: SubmitCommand }) {
  const { canWrite } = useRepricerRole();
  const [newestDecision] = decisions;
  if (!newestDecision)
    return (
      <EmptyState title="No decisions yet">Every evaluation is logged here, with its reason.</EmptyState>
    );
  // Track the submission separately. Until the log is refetched, a decision that was just sent still has the status
  // "computed".
  const submission = submit.getState(newestDecision.id);
  // Built during render because its cells need the newest decision and the current state of its
  // submission. The other columns depend on the row alone and stay outside the component.
  const submitColumn: PlainColumn<RepricerDecision> = {
    header: "Command",
    sticky: "end",
    hideHeader: true,
    // Compares by object identity, which works because newestDecision comes from the same array
    // that is passed as rows. Copying or mapping the rows first would make the button disappear.
    // Once a submission exists the button stays disabled, unless it failed: then the user can try
    // again. canSendPrice runs at click time and must return a truthy value before anything is
    // sent.
    cell: (decision) =>
      decision === newestDecision && (
        <Button
          variant="primary"
          size="xs"
          loading={submission?.status === "pending"}
          disabled={submission !== undefined && submission.status !== "error"}
          onClick={() => canSendPrice() && submit.run(newestDecision.id)}
        >
          Submit price
        </Button>
      ),
  };
  // The column needs write access, a newest decision still at "computed" and a price to send. A
  // decision to keep the price has a null new_price and so offers no button.
  const canSubmit = canWrite && newestDecision.status === "computed" && newestDecision.new_price !== null;
  return (
    <PlainTable
      caption="Repricing activity, newest first"
      columns={canSubmit ? [...COLUMNS, submitColumn] : COLUMNS}
      rows={decisions}
    />
  );
}
