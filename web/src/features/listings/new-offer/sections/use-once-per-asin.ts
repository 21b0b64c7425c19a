import { useEffect, useEffectEvent, useState } from "react";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * Sends only one request for each ASIN that is due. Otherwise, a failed request would repeat forever, because its ASIN
 * is still due.
 */
export function useOncePerAsin(dueAsin: string | null, send: (asin: string) => void): void {
  const { canDraft } = useListingPermissions();
  const [sentAsins] = useState(() => new Set<string>());
  const sendRequest = useEffectEvent(send);
  useEffect(() => {
    if (!dueAsin || !canDraft || sentAsins.has(dueAsin)) return;
    sentAsins.add(dueAsin);
    sendRequest(dueAsin);
  }, [dueAsin, canDraft, sentAsins]);
}
