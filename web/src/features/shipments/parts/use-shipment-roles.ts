/*
 * Turns the signed-in user's role and workspace into flags that other shipment code can test.
 */
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { hasRole } from "#core/session/roles.ts";

export function useShipmentRoles() {
  const { me } = useAuth();
  return {
    canDraft: hasRole(me?.role, "analyst"),
    canSend: hasRole(me?.role, "admin"),
    isDemo: me?.is_demo_workspace === true,
  };
}
