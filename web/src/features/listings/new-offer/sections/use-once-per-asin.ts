import { useEffect, useEffectEvent, useState } from "react";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * Sends only one request for each ASIN that is `due`. Otherwise, a failed request would repeat forever, because its
 * ASIN is still due.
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
