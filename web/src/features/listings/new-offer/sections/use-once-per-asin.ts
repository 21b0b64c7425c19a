import { useEffect, useEffectEvent, useState } from "react";
import { useReachedHere } from "#core/session/reached-here.ts";
import { useListingPermissions } from "../../data/permissions.ts";

/**
 * A read at Amazon that the form makes by itself for its ASIN when that is due. Its failure refreshes the stored
 * read, which makes it due again: so no ASIN is sent twice, nor the one that another workspace left in the address.
 */
export function useOncePerAsin(asin: string | null, isDue: boolean, send: (asin: string) => void): void {
  const { canDraft } = useListingPermissions();
  const isReachedHere = useReachedHere();
  const [sent] = useState(() => new Set(isReachedHere ? [] : [asin]));
  const sendNow = useEffectEvent(send);
  useEffect(() => {
    if (!asin || !isDue || !canDraft || sent.has(asin)) return;
    sent.add(asin);
    sendNow(asin);
  }, [asin, isDue, canDraft, sent]);
}
