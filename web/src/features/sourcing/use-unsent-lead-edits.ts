import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { ASK_AGAIN_MS } from "#core/page/recovery.ts";
import { useUnsent } from "#core/session/unsent.ts";

/** Sends lead edits that were delayed by an outage, a closed window or an ended session. Runs on every page. */
export function useUnsentLeadEdits(): void {
  const cache = useQueryClient();
  const unsent = useUnsent("leads");
  useEffect(() => {
    if (!unsent) return;
    const send = async () => {
      const keys = unsent.ids();
      if (keys.length === 0) return;
      const { sendEdits } = await import("./leads/inspector/kept-edits.ts");
      await Promise.allSettled(keys.map((key) => sendEdits(unsent, cache, key)));
    };
    void send();
    const timer = setInterval(send, ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [cache, unsent]);
}
