import type { ComponentProps } from "react";
import type { AmazonStep, ShipmentPlan } from "#core/api/records/shipments.ts";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";

/** How a panel sends steps to Amazon, and whether it can. */
export interface Gate {
  runner: AmazonStepRunner;
  isClosed: boolean;
  /** Why the user can't send steps here. */
  reason?: string;
}

export interface StagePanelProps {
  plan: ShipmentPlan;
  gate: Gate;
}

interface StepButtonProps extends ComponentProps<typeof AmazonActionButton> {
  gate: Gate;
  step: AmazonStep;
  body?: object;
}

export const StepButton = ({
  gate: { runner, isClosed, reason },
  step,
  body,
  disabled,
  ...attributes
}: StepButtonProps) => (
  <AmazonActionButton
    pending={runner.pending === step}
    disabled={isClosed || disabled}
    title={reason}
    // Ignore the second click of a double-click, because it may land on a button of the next stage.
    onClick={({ detail }) => detail < 2 && runner.run(step, body)}
    {...attributes}
  />
);
