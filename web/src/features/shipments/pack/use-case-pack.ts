import { useState } from "react";
import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { CasePackPreview, ShipmentPlan } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import type { Boxes } from "../box.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import { saveBoxesFirst } from "../boxes/use-box-autosave.ts";
import { failsWith } from "../parts/shipment-error.ts";
import { usePlanEntry } from "../parts/use-plan-entry.ts";

export type CasePack = ReturnType<typeof useCasePack>;

/** Asks the service to create one box per case. */
export function useCasePack(planId: string, store: BoxAutosave) {
  const entry = usePlanEntry(planId);
  const [preview, setPreview] = useState<CasePackPreview | null>(null);
  const [isBusy, setBusy] = useState(false);

  const askPreview = useWrite<void, CasePackPreview>({
    send: () => shipmentsApi.casePackPreview(planId),
    fails: failsWith("Couldn't preview the case-pack fill"),
  });

  const fill = useWrite<Boxes, ShipmentPlan>({
    send: () => entry.write(() => shipmentsApi.casePack(planId, true, store.get().revision)),
    fails: failsWith("Couldn't make the case-pack boxes"),
    onSuccess(plan, before) {
      store.discard(plan);
      setPreview(null);
      const undo = { label: "Undo", onClick: () => store.edit(before) };
      toast.success(`Case-pack boxes made: ${formatInteger(plan.boxes.length)} boxes`, {
        action: before.length > 0 ? undo : undefined,
      });
    },
    onError(error) {
      // The boxes have changed, so update the list of those that would be replaced.
      if (isApiError(error) && error.status === 409 && preview)
        askPreview.run(undefined, { onSuccess: (fresh) => setPreview((open) => open && fresh) });
    },
  });

  async function applyCasePack() {
    setBusy(true);
    const { boxes } = store.get();
    if (await saveBoxesFirst(store, "Save or discard your box edits first."))
      await fill.runAsync(boxes).catch(() => {});
    setBusy(false);
  }

  async function start() {
    if (store.get().boxes.length === 0) return applyCasePack();
    // Save first, so that the preview includes the latest boxes.
    await store.flush();
    askPreview.run(undefined, { onSuccess: setPreview });
  }

  return {
    preview,
    isBusy,
    apply: applyCasePack,
    start,
    close: () => setPreview(null),
  };
}
