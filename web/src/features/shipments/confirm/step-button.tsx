import type { ComponentProps } from "react";
import type { AmazonStep, ShipmentPlan } from "#core/api/records/shipments.ts";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";

/** Whether and how a panel may send steps to Amazon. */
export interface Gate {
  runner: AmazonStepRunner;
  isClosed: boolean;
  /** Why this person can send none, here. */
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

/** Sends one step. */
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
    // The second half of a double click may land on a button of the next stage.
    onClick={({ detail }) => detail < 2 && runner.run(step, body)}
    {...attributes}
  />
);
