import { useEffect, useEffectEvent, useState } from "react";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * Fetches something from Amazon for the ASIN in `due`, but only once. Otherwise, a failed request would repeat forever,
 * because the ASIN is due again after it.
 */
export function useOncePerAsin(due: string | null, send: (asin: string) => void): void {
  const { canDraft } = useListingPermissions();
  const [sent] = useState(() => new Set<string>());
  const sendNow = useEffectEvent(send);
  useEffect(() => {
    if (!due || !canDraft || sent.has(due)) return;
    sent.add(due);
    sendNow(due);
  }, [due, canDraft, sent]);
}
