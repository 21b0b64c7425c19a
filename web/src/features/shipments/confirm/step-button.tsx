import type { ComponentProps } from "react";
import type { AmazonStep, ShipmentPlan } from "#core/api/records/shipments.ts";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";

/** How a panel sends steps to Amazon, and whether it can. */
export interface StepControls {
  runner: AmazonStepRunner;
  isDisabled: boolean;
  /** Why the user can't send steps here. */
  disabledReason?: string;
}

export interface StagePanelProps {
  plan: ShipmentPlan;
  stepControls: StepControls;
}

interface StepButtonProps extends ComponentProps<typeof AmazonActionButton> {
  stepControls: StepControls;
  step: AmazonStep;
  body?: object;
}

export const StepButton = ({
  stepControls: { runner, isDisabled, disabledReason },
  step,
  body,
  disabled,
  ...attributes
}: StepButtonProps) => (
  <AmazonActionButton
    pending={runner.pendingStep === step}
    disabled={isDisabled || disabled}
    title={disabledReason}
    // Ignore the second click of a double-click, because it may land on a button of the next stage.
    onClick={({ detail }) => detail < 2 && runner.run(step, body)}
    {...attributes}
  />
);
