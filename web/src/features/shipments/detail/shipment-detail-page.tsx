import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { useRouteParams } from "#core/page/router-hooks.ts";
import { mayClose } from "#core/session/leaving.ts";
import { useUnsent } from "#core/session/unsent.ts";
import { InClosingPart, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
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
  const isGone = isApiError(error) && error.kind === "not_found";
  const unsentBoxes = useUnsent("boxes");
  useEffect(() => {
    if (isGone) unsentBoxes?.set(id, null);
  }, [isGone, unsentBoxes, id]);
  if (plan && !isGone) return <OpenPlan key={plan.id} plan={plan} />;
  return (
    <>
      <PageHeader title="Shipment" back={isGone ? undefined : ALL_SHIPMENTS} />
      <Surface as="div">
        {isLoading ? (
          <TableSkeleton rows={8} />
        ) : (
          <ErrorState
            error={error}
            thing="this shipment"
            object="shipment"
            back={ALL_SHIPMENTS}
            onRetry={refetch}
          />
        )}
      </Surface>
    </>
  );
}

function OpenPlan({ plan }: { plan: ShipmentPlan }) {
  const { store, abandon } = useBoxAutosave(plan);
  const tracking = useTrackingNumbers(plan);
  const runner = useAmazonStep(plan.id);
  useCreatedSkuReturn(plan);
  /** Tracks unsaved input that would be lost when the step changes. Boxes and tracking numbers are kept. */
  const typedInStep = useClosingPart();
  const [step, showStep] = useShipmentStep(plan.stage, () => mayClose(typedInStep));
  function selectStep(next: ShipmentStep) {
    void store.flush();
    void showStep(next);
  }
  const backToPacking = () => selectStep("pack");
  const confirmRunner = useConfirmRunner(plan.id, store, backToPacking);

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
        <InClosingPart value={typedInStep}>
          <StepPanel shows={step === "confirm" ? `confirm ${plan.stage}` : step}>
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
              <ConfirmStep plan={plan} runner={confirmRunner} tracking={tracking} onBack={backToPacking} />
            )}
          </StepPanel>
        </InClosingPart>
        <ShipmentSummaryColumn plan={plan} />
      </div>
    </div>
  );
}
