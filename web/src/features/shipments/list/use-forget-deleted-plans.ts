import { useEffect } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { useUnsent } from "#core/session/unsent.ts";

/** Unsent edits wait for the next visit to their plan, and a deleted plan gets none. */
export function useForgetDeletedPlans(): void {
  const boxes = useUnsent("boxes");
  const items = useUnsent("items");
  useEffect(() => {
    if (!boxes || !items) return;
    const isCurrent = rememberSession();
    for (const id of new Set([...boxes.ids(), ...items.ids()])) {
      shipmentsApi.get(id).catch((error) => {
        if (!isCurrent() || !isApiError(error) || error.kind !== "not_found") return;
        boxes.set(id, null);
        items.set(id, null);
      });
    }
  }, [boxes, items]);
}
