import { useEffect, useRef } from "react";
import { toast } from "sonner";
import type { MeRecord } from "../api/records/account.ts";
import { useAuth } from "./desktop-auth-context.tsx";
import { chooseWorkspace, sessionStore, wasRefused } from "./session-store.ts";

/** Tells somebody whose workspace is closed to them which one is open now. */
export function useRemovalNotice(): void {
  const { me } = useAuth();
  const last = useRef<{ me: MeRecord; generation: number }>(null);
  useEffect(() => {
    if (!me) return;
    const { generation } = sessionStore.get();
    const before = last.current?.me.user_id === me.user_id ? last.current : null;
    last.current = { me, generation };

    // For somebody who never chose one, the service moves on to the next workspace without a refusal.
    if (before?.generation === generation && before.me.organization_id !== me.organization_id) {
      last.current = before;
      chooseWorkspace(me.organization_id, { refused: true });
    } else if (wasRefused()) {
      const lost = before?.me.organization_name ?? "the workspace last used here";
      toast.warning(`You're now in ${me.organization_name ?? "another workspace"}`, {
        description: `You no longer have access to ${lost}.`,
        duration: Number.POSITIVE_INFINITY,
      });
    }
  }, [me]);
}
