import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { useUnsentEdits } from "#core/session/unsent.ts";

/** Sends lead edits that were delayed by an outage, a closed window or an ended session. Runs on every page. */
export function useSendUnsentLeadEdits(): void {
  const cache = useQueryClient();
  const editStore = useUnsentEdits("leads");
  useEffect(() => {
    if (!editStore) return;
    const send = async () => {
      const keys = editStore.listIds();
      if (keys.length === 0) return;
      const { sendEdits } = await import("./leads/inspector/unsent-edits.ts");
      await Promise.allSettled(keys.map((key) => sendEdits(editStore, cache, key)));
    };
    void send();
    const timer = setInterval(send, RETRY_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [cache, editStore]);
}
