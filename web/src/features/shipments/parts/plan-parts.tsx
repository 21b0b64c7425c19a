/*
 * Small display pieces for shipment plans: stage, data age, problems, stored price and check-in
 * progress. They render from their props and write nothing. For check-in, `ShipmentCheckIn`
 * handles cancelled shipments itself and passes the unit counts of all others to
 * `CheckInProgress`, which works out the bar, its color and the difference text.
 */
import type { ComponentProps } from "react";
import type { InboundShipment, ShipmentPlan, StoredOfferPrice } from "#core/api/records/shipments.ts";
import { formatCurrency, formatInteger } from "#shared/format.ts";
import { Age } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { ProgressBar } from "#ui/status/progress-bar.tsx";
import { isError } from "../box-checks.ts";
import { getPlanStage } from "../plan-stages.ts";

export function StageBadge({ stage, className }: { stage: string; className?: string }) {
  const { label, tone } = getPlanStage(stage);
  return (
    <StatusText tone={tone} data-stage={stage} className={className}>
      {label}
    </StatusText>
  );
}

export const ObservedAt = ({ at, source = "Amazon" }: { at: string | null; source?: string }) => (
  <span className="text-ink-3 text-label">
    {source} · <Age timestamp={at} fallback="not read yet" />
  </span>
);

/** A callout that screen readers don't announce as an alert. */
export const PlanNote = (attributes: ComponentProps<typeof Callout>) => (
  <Callout role="note" {...attributes} />
);

/** Lists the problems that don't belong to a single box. */
export function PlanProblems({ plan }: { plan: ShipmentPlan }) {
  // The loose comparison matches both null and undefined. Box 0, if there is one, still counts as
  // a box.
  const problems = plan.validation.issues.filter(({ box }) => box == null);
  if (problems.length === 0) return null;
  return (
    <ul aria-label="Other problems" className="grid gap-0.5 text-copy">
      {problems.map((issue) => (
        <li key={issue.message} className={isError(issue) ? "text-negative" : "text-warning"}>
          {issue.message}
        </li>
      ))}
    </ul>
  );
}

/** Shows the last stored price. It never asks Amazon for a new one. */
export function FeaturedOfferPrice({
  price,
  compact,
}: {
  price: StoredOfferPrice | null;
  compact?: boolean;
}) {
  // This hook has to run before the early return below, so that the order of hooks stays the same
  // when a price appears or disappears.
  const age = useAge(price?.observed_at);
  if (!price) return <UnknownValue why="No stored featured-offer price for this product" />;
  return (
    <span title={`${price.source_label}, ${age ?? "time unknown"}`} className="grid text-right tabular-nums">
      <span className="text-ink">{formatCurrency(price.amount, price.currency)}</span>
      {!compact && <span className="text-ink-3 text-label">{age ? `Buy Box · ${age}` : "Buy Box"}</span>}
    </span>
  );
}

interface CheckInProgressProps {
  shipped: number | null;
  received: number | null;
  closed?: boolean;
  className?: string;
}

export function CheckInProgress({ shipped, received, closed = false, className }: CheckInProgressProps) {
  // Covers null as well as 0, so the division below never has a zero divisor.
  if (!shipped)
    return <div className={mergeClasses("text-ink-3 text-label", className)}>Not checked in yet</div>;
  // An unknown count is treated as 0 for the bar, but the text uses `received` itself, so it can
  // show a dash instead.
  const receivedUnits = received ?? 0;
  const isComplete = receivedUnits === shipped;
  // Capped for the bar: 120 of 100 gives 100. Rounding can also give 100 too early, as with 996 of
  // 1,000, so `isComplete` compares the units instead.
  const percent = Math.min(100, Math.round((receivedUnits / shipped) * 100));
  let difference: string | undefined;
  // A surplus shows at any time, but a shortage only once the shipment is closed, because units
  // may still arrive before that. With 90 of 100 received, a closed shipment shows "10 short" and
  // an open one shows no difference.
  if (receivedUnits > shipped) difference = `${formatInteger(receivedUnits - shipped)} over`;
  else if (closed && receivedUnits < shipped) difference = `${formatInteger(shipped - receivedUnits)} short`;
  return (
    <div className={mergeClasses("grid gap-1", className)}>
      <ProgressBar
        value={percent}
        aria-label="Units received"
        aria-valuemax={shipped}
        aria-valuenow={receivedUnits}
        className={mergeClasses(difference && "*:bg-warning", isComplete && "*:bg-positive")}
      />
      <div className="text-ink-2 text-label tabular-nums">
        {formatInteger(received) ?? "—"} of {formatInteger(shipped)} received
        {difference && <span className="text-warning"> · {difference}</span>}
      </div>
    </div>
  );
}

export const ShipmentCheckIn = ({
  shipment,
  className,
}: {
  shipment: InboundShipment;
  className?: string;
}) =>
  shipment.status === "CANCELLED" ? (
    <div className={mergeClasses("text-ink-3 text-label", className)}>Cancelled</div>
  ) : (
    <CheckInProgress
      shipped={shipment.shipped_units}
      received={shipment.received_units}
      closed={shipment.status === "CLOSED"}
      className={className}
    />
  );
