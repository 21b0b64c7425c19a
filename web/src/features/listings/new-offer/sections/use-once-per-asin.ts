import { useEffect, useEffectEvent, useState } from "react";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * Reads something at Amazon for the ASIN that is `due`. A failure refreshes the stored read, which makes the ASIN
 * due again: so none is sent twice.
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
