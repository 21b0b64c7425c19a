/*
 * Loads the plan named in the route and shows a skeleton, an error or the plan itself. PlanDetails
 * holds what must outlive a change of step, such as the box store, the tracking numbers and the
 * runners, and passes it to the step on show. Changes of step made on the page go through
 * selectStep, which sends box edits and then lets the step hook ask about other unsaved input.
 */
import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { useRouteParams } from "#core/page/router-hooks.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { useUnsentEdits } from "#core/session/unsent.ts";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { useBoxAutosave } from "../boxes/use-box-autosave.ts";
import { ConfirmStep } from "../confirm/confirm-step.tsx";
import { useConfirmRunner } from "../confirm/use-confirm-runner.ts";
import { useTrackingNumbers } from "../confirm/use-tracking-numbers.ts";
import { PackStep } from "../pack/pack-step.tsx";
import { ALL_SHIPMENTS } from "../parts/links.ts";
import { PlanNote } from "../parts/plan-parts.tsx";
import { useAmazonStep } from "../parts/use-amazon-step.ts";
import { useShipmentPlan } from "../parts/use-shipments.ts";
import type { ShipmentStep } from "../plan-stages.ts";
import { ProductsStep } from "../products/products-step.tsx";
import { OperationBanner } from "./operation-banner.tsx";
import { ShipmentHeader } from "./shipment-header.tsx";
import { ShipmentStepBar } from "./shipment-step-bar.tsx";
import { StepPanel } from "./step-panel.tsx";
import { ShipmentSummaryColumn } from "./summary-column.tsx";
import { useCreatedSkuReturn } from "./use-created-sku-return.ts";
import { useShipmentStep } from "./use-shipment-step.ts";

export function ShipmentDetailPage() {
  const { id = "" } = useRouteParams();
  const { data: plan, error, isLoading, refetch } = useShipmentPlan(id);
  const isNotFound = isApiError(error) && error.kind === "not_found";
  const unsentBoxes = useUnsentEdits("boxes");
  // Box edits kept for a plan that no longer exists have nowhere to go, so they are dropped. Other
  // errors, such as a failed connection, leave them alone because the plan may load later.
  useEffect(() => {
    if (isNotFound) unsentBoxes?.set(id, null);
  }, [isNotFound, unsentBoxes, id]);
  // A plan that is already loaded stays on screen when a later fetch fails, unless the error says
  // it is gone. The key remounts PlanDetails for another id, so one plan's local state never
  // carries over to the next.
  if (plan && !isNotFound) return <PlanDetails key={plan.id} plan={plan} />;
  return (
    <>
      <PageHeader title="Shipment" back={isNotFound ? undefined : ALL_SHIPMENTS} />
      <Surface as="div">
        {isLoading ? (
          <TableSkeleton rows={8} />
        ) : (
          <ErrorState
            error={error}
            dataName="this shipment"
            recordType="shipment"
            back={ALL_SHIPMENTS}
            onRetry={refetch}
          />
        )}
      </Surface>
    </>
  );
}

/**
 * The hooks are called here and not in the steps, because a step unmounts when another is selected
 * and would lose their state.
 */
function PlanDetails({ plan }: { plan: ShipmentPlan }) {
  const { store, abandon } = useBoxAutosave(plan);
  const tracking = useTrackingNumbers(plan);
  const runner = useAmazonStep(plan.id);
  useCreatedSkuReturn(plan);
  /** Tracks unsaved input that would be lost when the step changes. Boxes and tracking numbers are kept. */
  const unsavedStepInput = useClosingPart();
  // The callback is how the step hook asks whether input registered in unsavedStepInput may be
  // dropped. The steps reach the same object through ClosingPartContext.
  const [step, showStep] = useShipmentStep(plan.stage, () => confirmClose(unsavedStepInput));
  // Neither call is awaited. Box edits are flushed even if the user then decides to stay, which
  // does no harm because they are meant to be saved anyway.
  function selectStep(next: ShipmentStep) {
    void store.flush();
    void showStep(next);
  }
  // Shared by the Back button of the confirm step and by its runner, so both leave through the
  // same check.
  const returnToPacking = () => selectStep("pack");
  const confirmRunner = useConfirmRunner(plan.id, store, returnToPacking);

  // On the confirm step the panel's key includes the stage, for example "confirm draft", so a new
  // stage scrolls to the top like a new step does. On the other steps a new stage leaves the
  // scroll position and focus alone. The banner row hides itself when it has no children, so its
  // margin leaves no gap.
  return (
    <div className="@container">
      <ShipmentHeader
        plan={plan}
        runner={runner}
        onDeleted={abandon}
        steps={<ShipmentStepBar plan={plan} current={step} onSelect={selectStep} />}
      />
      <div className="mb-4 grid gap-3 empty:hidden">
        <OperationBanner plan={plan} outcome={runner.outcome} />
        {plan.origin === "amazon" && (
          <PlanNote variant="amazon">
            Someone created this plan in Seller Central, so it's read-only here. Refresh status reads its
            latest state.
          </PlanNote>
        )}
      </div>
      <div
        className={mergeClasses(
          "grid items-start gap-4",
          // The box grid needs more width, so the summary only moves beside it in wider windows.
          step === "pack"
            ? "@[100rem]:grid-cols-[minmax(0,1fr)_20rem]"
            : "@[66rem]:grid-cols-[minmax(0,1fr)_20rem]",
        )}
      >
        <ClosingPartContext value={unsavedStepInput}>
          <StepPanel contentKey={step === "confirm" ? `confirm ${plan.stage}` : step}>
            {step === "products" && <ProductsStep plan={plan} onContinue={() => selectStep("pack")} />}
            {step === "pack" && (
              <PackStep
                plan={plan}
                store={store}
                onBack={() => selectStep("products")}
                onContinue={() => selectStep("confirm")}
              />
            )}
            {step === "confirm" && (
              <ConfirmStep plan={plan} runner={confirmRunner} tracking={tracking} onBack={returnToPacking} />
            )}
          </StepPanel>
        </ClosingPartContext>
        <ShipmentSummaryColumn plan={plan} />
      </div>
    </div>
  );
}
