import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";

/** Also returns true until the role has loaded. The service checks the role too. */
export function useIsWorkspaceAdmin(): boolean {
  const role = useAuth().me?.role;
  return !role || isOwnerOrAdmin(role);
}

export const OwnerOrAdminNote = ({ action }: { action: string }) => (
  <p className="text-ink-3 text-label">Only an owner or admin of this workspace can {action}.</p>
);
