import { useEffect, useEffectEvent, useState } from "react";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * A read at Amazon that the form makes by itself for the ASIN that is `due`. Its failure refreshes the stored
 * read, which makes it due again: so no ASIN is sent twice.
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
