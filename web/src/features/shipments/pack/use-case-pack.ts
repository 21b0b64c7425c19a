/*
 * Replaces a plan's boxes with case-pack boxes, going through a preview when there are boxes to
 * lose. With an empty store, `start` creates them at once; otherwise it flushes pending edits and
 * loads the preview, and `apply` does the replacing. The box store supplies the revision to send
 * and takes over the returned plan, while the plan cache gets the same response.
 */
import { useState } from "react";
import { toast } from "sonner";
import { isApiError } from "#core/api/api-error.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { CasePackPreview, ShipmentPlan } from "#core/api/records/shipments.ts";
import { formatInteger } from "#shared/format.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import type { Boxes } from "../box.ts";
import type { BoxAutosave } from "../boxes/box-autosave.ts";
import { trySaveBoxes } from "../boxes/use-box-autosave.ts";
import { createErrorFormatter } from "../parts/shipment-error.ts";
import { usePlanCache } from "../parts/use-plan-cache.ts";

const REPLACE_BOXES = true;

export type CasePack = ReturnType<typeof useCasePack>;

/** Asks the service to create one box per case.  */
export function useCasePack(planId: string, store: BoxAutosave) {
  const planCache = usePlanCache(planId);
  const [preview, setPreview] = useState<CasePackPreview | null>(null);
  const [isBusy, setBusy] = useState(false);

  const fetchPreview = useWrite<void, CasePackPreview>({
    send: () => shipmentsApi.casePackPreview(planId),
    errorMessage: createErrorFormatter("Couldn't preview the case-pack fill"),
  });

  const createBoxes = useWrite<Boxes, ShipmentPlan>({
    // The revision is read when the request is sent, after `applyCasePack` has saved pending
    // edits, so it's the one that save left behind.
    send: () => planCache.write(() => shipmentsApi.casePack(planId, REPLACE_BOXES, store.get().revision)),
    errorMessage: createErrorFormatter("Couldn't make the case-pack boxes"),
    onSuccess(plan, previousBoxes) {
      store.discard(plan);
      setPreview(null);
      const undo = { label: "Undo", onClick: () => store.edit(previousBoxes) };
      toast.success(`Case-pack boxes made: ${formatInteger(plan.boxes.length)} boxes`, {
        action: previousBoxes.length > 0 ? undo : undefined,
      });
    },
    onError(error) {
      // The boxes have changed, so update the list of those that would be replaced.
      if (isApiError(error) && error.status === 409 && preview)
        fetchPreview.run(undefined, {
          // If the preview was closed during the refetch, `current` is null and stays null, so it
          // doesn't reopen.
          onSuccess: (newPreview) => setPreview((current) => current && newPreview),
        });
    },
  });

  async function applyCasePack() {
    setBusy(true);
    // Taken before the write, because `onSuccess` discards the store's boxes and Undo needs the
    // old ones.
    const { boxes } = store.get();
    if (await trySaveBoxes(store, { errorMessage: "Save or discard your box edits first." }))
      await createBoxes.runAsync(boxes).catch(() => {});
    setBusy(false);
  }

  async function start() {
    if (store.get().boxes.length === 0) return applyCasePack();
    // Save first, so that the preview includes the latest boxes.
    await store.flush();
    fetchPreview.run(undefined, { onSuccess: setPreview });
  }

  return {
    preview,
    isBusy,
    apply: applyCasePack,
    start,
    close: () => setPreview(null),
  };
}
