import { useEffect, useRef } from "react";
import { toast } from "sonner";
import type { MeRecord } from "#core/api/records/account.ts";
import { useAuth } from "./desktop-auth-context.tsx";
import { takeRefusal } from "./session-store.ts";

/** If the user was removed from a workspace, shows which workspace is open now. */
export function useRemovalNotice(): void {
  const { me } = useAuth();
  const last = useRef<MeRecord>(null);
  useEffect(() => {
    if (!me) return;
    const before = last.current;
    last.current = me;
    const refused = takeRefusal();
    if (!refused) return;
    const wasIn = before?.user_id === me.user_id && before.organization_id === refused;
    toast.warning(`You're now in ${me.organization_name ?? "another workspace"}`, {
      description: `You no longer have access to ${(wasIn && before.organization_name) || "the workspace you last used here"}.`,
      duration: Number.POSITIVE_INFINITY,
    });
  }, [me]);
}
