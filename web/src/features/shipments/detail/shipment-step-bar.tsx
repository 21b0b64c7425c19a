/*
 * Draws the numbered buttons that switch between the steps of a shipment and mark the finished
 * ones. It keeps no state: the page passes in the current step and handles the selection.
 */
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { CARD_STYLE } from "#ui/page/surface.tsx";
import { isStepDone, SHIPMENT_STEPS, type ShipmentStep } from "../plan-stages.ts";

interface ShipmentStepBarProps {
  plan: ShipmentPlan;
  current: ShipmentStep;
  onSelect(step: ShipmentStep): void;
}

/** Narrow windows have no room for hints, so only screen readers get them. */
const HINT_CLASS = "@max-4xl/main:sr-only";

/**
 * No button is disabled, so steps can be opened in any order. A step counts as done based on the
 * stage, on whether the plan has items and on whether validation found no errors, but the current
 * step never says so. aria-current also drives the highlight through the aria-[current] classes,
 * so it has to be absent, not "false", on the other steps.
 */
export const ShipmentStepBar = ({ plan, current, onSelect }: ShipmentStepBarProps) => (
  <nav aria-label="Shipment steps" className={`grid grid-cols-[1.1fr_1.17fr_0.95fr] gap-1 p-1 ${CARD_STYLE}`}>
    {SHIPMENT_STEPS.map(({ id, label, hint }, index) => (
      <button
        key={id}
        type="button"
        title={hint}
        aria-current={id === current ? "step" : undefined}
        onClick={() => onSelect(id)}
        className="group flex items-start gap-2.5 rounded-card px-3 py-2 text-left outline-focus transition-colors hover:bg-hover focus-visible:outline-2 aria-[current]:bg-well"
      >
        <span className="grid size-5 shrink-0 place-items-center rounded-pill font-semibold text-ink-2 text-meta inset-ring inset-ring-line-2 group-aria-[current]:bg-accent group-aria-[current]:text-on-accent group-aria-[current]:inset-ring-0">
          {index + 1}
        </span>
        <span className="grid min-w-0 items-baseline gap-x-2 @max-4xl/main:flex">
          <span className="font-medium text-copy text-ink">{label}</span>
          <span className="text-ink-2 text-label">
            {id !== current &&
              isStepDone(id, plan.stage, plan.items.length > 0, plan.validation.errors.length === 0) && (
                <>
                  <StatusText tone="pass">Done</StatusText>
                  <span className={HINT_CLASS}> · </span>
                </>
              )}
            <span className={HINT_CLASS}>{hint}</span>
          </span>
        </span>
      </button>
    ))}
  </nav>
);
