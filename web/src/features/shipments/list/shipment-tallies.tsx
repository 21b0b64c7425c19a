/*
 * Shows counts by stage and unit sums for the plans it is given. Both helpers work on that list
 * alone, so the figures describe the listed plans and not a server total.
 */
import type { ShipmentSummary } from "#core/api/records/shipments.ts";
import { sum } from "#shared/arithmetic.ts";
import { formatInteger } from "#shared/format.ts";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";

/**
 * Any stage missing from this list counts as under way, including one added later.
 */
const NOT_UNDER_WAY = ["draft", "cancelled", "shipped", "amazon"];

export function ShipmentTallies({ plans }: { plans: readonly ShipmentSummary[] }) {
  const count = (counts: (stage: string) => boolean) => {
    const { length } = plans.filter(({ stage }) => counts(stage));
    return <span className={length === 0 ? "text-ink-3" : undefined}>{formatInteger(length)}</span>;
  };
  const units = (field: "shipped_units" | "received_units") => {
    // Null contributes nothing, but 0 stays. So 5, null and 0 become [5, 0] and show 5, while a
    // list of nulls shows the unknown value.
    const known = plans.flatMap((plan) => plan[field] ?? []);
    if (known.length === 0) return <UnknownValue why="No check-in read yet" />;
    return formatInteger(sum(known));
  };
  return (
    <SummaryBand label="Shipments in this list">
      <HeroMetric label="With Amazon, not shipped" value={count((stage) => !NOT_UNDER_WAY.includes(stage))} />
      <Metric label="Drafts" value={count((stage) => stage === "draft")} />
      <Metric label="Units shipped" detail="From check-in reads" value={units("shipped_units")} />
      <Metric label="Units received" detail="From check-in reads" value={units("received_units")} />
    </SummaryBand>
  );
}
