/*
 * Holds the dialogs for cancelling a plan, deleting a draft and naming a copy, all built on
 * StepConfirmDialog. They differ in how they end: cancelling closes after the runner's step,
 * deleting leaves the page once the draft is gone, and naming leads on to the copy.
 */
import { useState } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { isTemporaryError } from "#core/page/recovery.ts";
import { useAppNavigate } from "#core/page/router-hooks.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Input } from "#ui/controls/input.tsx";
import { ALL_SHIPMENTS, getPlanUrl } from "../parts/links.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { usePlanAutosave } from "../parts/use-plan-writes.ts";
import { useDeleteShipment } from "../parts/use-shipments.ts";
import { countPlannedUnits } from "../plan-stages.ts";
import { MAX_NAME_LENGTH } from "./shipment-title-editor.tsx";

interface PlanDialogProps {
  plan: ShipmentPlan;
  onClose(): void;
}

export function CancelPlanDialog({ plan, runner, onClose }: PlanDialogProps & { runner: AmazonStepRunner }) {
  // Shipments without a void deadline are dropped. One without a confirmation ID is listed simply
  // as "shipment".
  const voidWindows = plan.shipments.flatMap(({ confirmation_id, voidable_until }) =>
    voidable_until ? `${confirmation_id ?? "shipment"} until ${formatDateTime(voidable_until)}` : [],
  );
  // Pending while any step runs, not only the cancellation, so it can't be sent on top of another
  // step.
  return (
    <StepConfirmDialog
      danger
      title="Cancel this inbound plan at Amazon?"
      confirmLabel="Cancel the plan"
      pending={runner.pendingStep !== null}
      onConfirm={(close) => runner.run("cancel").then(close)}
      onClose={onClose}
    >
      <p>{plan.cancel_note}</p>
      {voidWindows.length > 0 && <p>Free void window: {voidWindows.join("; ")}</p>}
    </StepConfirmDialog>
  );
}

export function DeleteDraftDialog({ plan, onDeleted, onClose }: PlanDialogProps & { onDeleted(): void }) {
  const navigate = useAppNavigate();
  const remove = useDeleteShipment(plan.id);
  // Runs only after a successful deletion. If the request fails, the dialog stays open and the
  // user remains on the draft.
  function leavePage() {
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
      onConfirm={() => remove.run(undefined, { onSuccess: leavePage })}
      // Keep the dialog open while deleting. If it closed earlier, the page would still show the deleted draft.
      onClose={() => remove.pending || onClose()}
    >
      This deletes its {formatInteger(plan.items.length)} products (
      {formatInteger(countPlannedUnits(plan.items))} units), {formatInteger(plan.boxes.length)} boxes and
      their costs and dates. It can't be undone. Nothing was sent to Amazon.
    </StepConfirmDialog>
  );
}

/**
 * Lets the user name a copied plan, and then opens it, even if the service rejects the name. If an outage prevents the
 * renaming, the dialog stays open.
 */
export function NameCopyDialog({ copy, onClose }: { copy: ShipmentPlan; onClose(): void }) {
  const navigate = useAppNavigate();
  const [, update] = usePlanAutosave(copy);
  const [text, setText] = useState(copy.name);

  // The copy already exists at this point, so each way out of the dialog ends here, including
  // dismissing it without a new name.
  function openCopy() {
    onClose();
    navigate(getPlanUrl(copy.id));
  }
  function saveName() {
    const name = text.trim();
    // A blank or unchanged name needs no request: " Plan A " is trimmed to "Plan A", and if the
    // copy already has that name, it opens at once. After a temporary error the dialog stays open
    // for another try. With any other error the copy opens under its old name.
    if (name && name !== copy.name)
      update.run(
        { name },
        { onSuccess: openCopy, onError: (error) => isTemporaryError(error) || openCopy() },
      );
    else openCopy();
  }

  // The input isn't in a form, so Enter is handled by hand. It must check for a pending request
  // itself, or a second press would send the name twice.
  return (
    <StepConfirmDialog
      title="Name the copy"
      confirmLabel="Open the copy"
      pending={update.pending}
      onConfirm={saveName}
      onClose={openCopy}
    >
      <p>A new draft with the same products, boxes and settings. Give it a name you'll recognize.</p>
      <Input
        aria-label="Name of the copy"
        autoComplete="off"
        maxLength={MAX_NAME_LENGTH}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={({ key }) => key === "Enter" && !update.pending && saveName()}
      />
    </StepConfirmDialog>
  );
}
