/*
 * Draws the top of the shipment page: the title, stage, totals, step bar and the actions on the
 * plan. ShipmentHeader lays these out and passes its remaining props on to PlanActions, which
 * decides from the user's roles and the plan's state what is offered. PlanActions also owns the
 * dialogs that its buttons and menu open.
 */
import { Ban, Copy, Ellipsis, RefreshCw, Settings2, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { AmazonActionButton } from "../parts/amazon-action-button.tsx";
import { ALL_SHIPMENTS } from "../parts/links.ts";
import { ObservedAt, StageBadge } from "../parts/plan-parts.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { useCloneShipment } from "../parts/use-shipments.ts";
import { ShipmentSettingsSheet } from "../preferences/settings-sheet.tsx";
import { CancelPlanDialog, DeleteDraftDialog, NameCopyDialog } from "./plan-dialogs.tsx";
import { ShipmentTitleEditor } from "./shipment-title-editor.tsx";

/**
 * The runner comes from the page, which also shows its outcome in a banner, so a second runner
 * created here would leave that banner without a result.
 */
interface PlanActionsProps {
  plan: ShipmentPlan;
  runner: AmazonStepRunner;
  /** Called just before leaving the page. */
  onDeleted(): void;
}

/**
 * Renaming needs both the drafting role and a plan that originated here; a plan with the origin
 * "amazon" keeps a plain title even for users who may draft.
 */
export function ShipmentHeader({ steps, ...actionProps }: PlanActionsProps & { steps: ReactNode }) {
  const { plan } = actionProps;
  const { canDraft } = useShipmentRoles();
  return (
    <PageHeader
      back={ALL_SHIPMENTS}
      title={<ShipmentTitleEditor plan={plan} canRename={canDraft && plan.origin === "draft"} />}
      status={<StageBadge stage={plan.stage} className="text-copy" />}
      description={
        <>
          <span className="mr-3">
            {formatInteger(plan.items.length)} products · {formatInteger(plan.validation.planned_units)} units
            · {formatInteger(plan.boxes.length)} boxes
          </span>
          {plan.amazon_plan_id && <ObservedAt source="Amazon plan" at={plan.amazon_observed_at} />}
        </>
      }
      actions={<PlanActions {...actionProps} />}
      steps={steps}
      className="mb-4"
    />
  );
}

/**
 * Settings is offered to everyone, while the menu needs canDraft. Cancelling therefore takes both
 * roles: canSend sets canCancel, but its item sits inside that menu.
 */
function PlanActions({ plan, runner, onDeleted }: PlanActionsProps) {
  const { canDraft, canSend } = useShipmentRoles();
  // A finished clone puts the copy in clone.data, which opens the dialog that names it. Closing
  // that dialog calls reset, and this clears the data so that the dialog goes away.
  const clone = useCloneShipment();
  // A single value, so at most one of these three can be open at a time.
  const [openDialog, setOpenDialog] = useState<"settings" | "cancel" | "delete" | null>(null);
  const onClose = () => setOpenDialog(null);
  const canCancel = canSend && plan.cancellable;
  // Once a plan has an Amazon id it can't be deleted here, even if its stage is still "draft".
  const canDelete = canDraft && plan.stage === "draft" && !plan.amazon_plan_id;

  // Refresh status is disabled while any step of the runner is pending, but shows itself as
  // pending only for its own step. The settings sheet stays mounted and is told when to open,
  // whereas the cancel and delete dialogs are mounted on opening and so start afresh each time.
  // The separator appears only if an item follows it.
  return (
    <>
      {plan.amazon_plan_id && (
        <AmazonActionButton
          size="sm"
          pending={runner.pendingStep === "refresh"}
          disabled={!canDraft || runner.pendingStep !== null}
          onClick={() => runner.run("refresh")}
        >
          <RefreshCw aria-hidden="true" />
          Refresh status
        </AmazonActionButton>
      )}
      <Button variant="ghost" onClick={() => setOpenDialog("settings")}>
        <Settings2 aria-hidden="true" />
        Settings
      </Button>
      {canDraft && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button variant="ghost" size="icon" aria-label="More shipment actions" title="More">
              <Ellipsis aria-hidden="true" />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem disabled={clone.pending} onSelect={() => clone.run(plan.id)}>
              <Copy aria-hidden="true" />
              Clone
            </DropdownMenuItem>
            {(canCancel || canDelete) && <DropdownMenuSeparator />}
            {canCancel && (
              <DropdownMenuItem variant="destructive" onSelect={() => setOpenDialog("cancel")}>
                <Ban aria-hidden="true" />
                Cancel plan
              </DropdownMenuItem>
            )}
            {canDelete && (
              <DropdownMenuItem variant="destructive" onSelect={() => setOpenDialog("delete")}>
                <Trash2 aria-hidden="true" />
                Delete draft
              </DropdownMenuItem>
            )}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      <ShipmentSettingsSheet open={openDialog === "settings"} onClose={onClose} />
      {openDialog === "cancel" && <CancelPlanDialog plan={plan} runner={runner} onClose={onClose} />}
      {openDialog === "delete" && <DeleteDraftDialog plan={plan} onDeleted={onDeleted} onClose={onClose} />}
      {clone.data && <NameCopyDialog copy={clone.data} onClose={clone.reset} />}
    </>
  );
}
