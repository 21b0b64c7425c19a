import { useState } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { mayPass } from "#core/page/recovery.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { ALL_SHIPMENTS, planHref } from "../parts/links.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { usePlanChoices } from "../parts/use-plan-writes.ts";
import { useDeleteShipment } from "../parts/use-shipments.ts";
import { plannedUnits } from "../plan-stages.ts";
import { LONGEST_NAME } from "./shipment-title-editor.tsx";

interface PlanDialogProps {
  plan: ShipmentPlan;
  onClose(): void;
}

export function CancelPlanDialog({ plan, runner, onClose }: PlanDialogProps & { runner: AmazonStepRunner }) {
  const windows = plan.shipments.flatMap(({ confirmation_id, voidable_until }) =>
    voidable_until ? `${confirmation_id ?? "shipment"} until ${formatDateTime(voidable_until)}` : [],
  );
  return (
    <StepConfirmDialog
      danger
      title="Cancel this inbound plan at Amazon?"
      confirmLabel="Cancel the plan"
      pending={runner.pending !== null}
      onConfirm={(close) => runner.run("cancel").then(close)}
      onClose={onClose}
    >
      <p>{plan.cancel_note}</p>
      {windows.length > 0 && <p>Free void window: {windows.join("; ")}</p>}
    </StepConfirmDialog>
  );
}

export function DeleteDraftDialog({ plan, onDeleted, onClose }: PlanDialogProps & { onDeleted(): void }) {
  const navigate = useAppNavigate();
  const remove = useDeleteShipment(plan.id);
  function leave() {
    onDeleted();
    onClose();
    navigate(ALL_SHIPMENTS.href);
  }
  return (
    <StepConfirmDialog
      danger
      title={`Delete the draft “${plan.name}”?`}
      confirmLabel="Delete the draft"
      pending={remove.pending}
      onConfirm={() => remove.run(undefined, { onSuccess: leave })}
      // Keep the dialog open while deleting. If it closed earlier, the page would still show the deleted draft.
      onClose={() => remove.pending || onClose()}
    >
      This deletes its {formatInteger(plan.items.length)} products ({formatInteger(plannedUnits(plan.items))}{" "}
      units), {formatInteger(plan.boxes.length)} boxes and their costs and dates. It can't be undone. Nothing
      was sent to Amazon.
    </StepConfirmDialog>
  );
}

/**
 * Lets the user name a copied plan, and then opens it, even if the service rejects the name. If an outage prevents the
 * renaming, the dialog stays open.
 */
export function NameCopyDialog({ copy, onClose }: { copy: ShipmentPlan; onClose(): void }) {
  const navigate = useAppNavigate();
  const [, update] = usePlanChoices(copy);
  const [text, setText] = useState(copy.name);

  function open() {
    onClose();
    navigate(planHref(copy.id));
  }
  function confirm() {
    const name = text.trim();
    if (name && name !== copy.name)
      update.run({ name }, { onSuccess: open, onError: (error) => mayPass(error) || open() });
    else open();
  }

  return (
    <StepConfirmDialog
      title="Name the copy"
      confirmLabel="Open the copy"
      pending={update.pending}
      onConfirm={confirm}
      onClose={open}
    >
      <p>A new draft with the same products, boxes and settings. Give it a name you'll recognize.</p>
      <Input
        aria-label="Name of the copy"
        autoComplete="off"
        maxLength={LONGEST_NAME}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={({ key }) => key === "Enter" && !update.pending && confirm()}
      />
    </StepConfirmDialog>
  );
}
