/*
 * When the account record changes and a workspace has been lost, shows a toast that stays until
 * it's closed and names the workspace that is open now. A ref keeps the previous record, the
 * source of the old workspace's name.
 */
import { useEffect, useRef } from "react";
import { toast } from "sonner";
import type { MeRecord } from "#core/api/records/account.ts";
import { useAuth } from "./desktop-auth-context.tsx";
import { takeLostWorkspaceId } from "./session-store.ts";

/** If the user was removed from a workspace, shows which workspace is open now. */
export function useRemovalNotice(): void {
  const { me } = useAuth();
  const lastMe = useRef<MeRecord>(null);
  useEffect(() => {
    if (!me) return;
    // Read the old record before replacing it, or `me` would be compared with itself.
    const previousMe = lastMe.current;
    lastMe.current = me;
    const lostWorkspaceId = takeLostWorkspaceId();
    if (!lostWorkspaceId) return;
    const wasInLostWorkspace =
      previousMe?.user_id === me.user_id && previousMe.organization_id === lostWorkspaceId;
    toast.warning(`You're now in ${me.organization_name ?? "another workspace"}`, {
      description: `You no longer have access to ${(wasInLostWorkspace && previousMe.organization_name) || "the workspace you last used here"}.`,
      duration: Number.POSITIVE_INFINITY,
    });
  }, [me]);
}
