import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { useUnsent } from "#core/session/unsent.ts";

/** On whatever page: edits of leads that an outage, a closed window or an ended session held back go out. */
export function useUnsentLeadEdits(): void {
  const cache = useQueryClient();
  const unsent = useUnsent("leads");
  useEffect(() => {
    if (!unsent) return;
    let isSending = false;
    const asked = new Map<string, string>();
    const send = async () => {
      if (isSending || unsent.ids().length === 0) return;
      isSending = true;
      const isCurrent = rememberSession();
      try {
        const { sendKeptEdits } = await import("./leads/inspector/send-kept-edits.ts");
        await sendKeptEdits(unsent, cache, isCurrent, asked);
      } catch {
        // They are still kept, for the next round.
      } finally {
        isSending = false;
      }
    };
    void send();
    const timer = setInterval(send, ASK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [cache, unsent]);
}
