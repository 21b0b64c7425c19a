/*
 * Sums up the plans of the list above the table: two counts by stage and two unit totals.
 * Everything is derived from the plans on each render, so the figures follow the filters and cover
 * only the plans that were loaded.
 */
import type { ShipmentSummary } from "#core/api/records/shipments.ts";
import { sum } from "#shared/arithmetic.ts";
import { formatInteger } from "#shared/format.ts";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";

/**
 * The headline count includes each plan whose stage isn't named here, so a new stage counts as in
 * progress unless it is added.
 */
const STAGES_NOT_IN_PROGRESS = ["draft", "cancelled", "shipped", "amazon"];

export function ShipmentTotals({ plans }: { plans: readonly ShipmentSummary[] }) {
  const renderCount = (isCounted: (stage: string) => boolean) => {
    const count = plans.filter(({ stage }) => isCounted(stage)).length;
    return <span className={count === 0 ? "text-ink-3" : undefined}>{formatInteger(count)}</span>;
  };
  const renderUnits = (field: "shipped_units" | "received_units") => {
    // Only null is dropped. A reading of 0 is kept, so a list with a single known 0 shows a total
    // of zero, not "No check-in read yet".
    const knownUnits = plans.map((plan) => plan[field]).filter((units) => units !== null);
    if (knownUnits.length === 0) return <UnknownValue why="No check-in read yet" />;
    return formatInteger(sum(knownUnits));
  };
  return (
    <SummaryBand label="Shipments in this list">
      <HeroMetric
        label="With Amazon, not shipped"
        value={renderCount((stage) => !STAGES_NOT_IN_PROGRESS.includes(stage))}
      />
      <Metric label="Drafts" value={renderCount((stage) => stage === "draft")} />
      <Metric label="Units shipped" detail="From check-in reads" value={renderUnits("shipped_units")} />
      <Metric label="Units received" detail="From check-in reads" value={renderUnits("received_units")} />
    </SummaryBand>
  );
}
