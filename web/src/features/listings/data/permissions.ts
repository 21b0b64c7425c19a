import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { hasRole } from "#core/session/roles.ts";

export const DEMO_WORKSPACE_NOTICE =
  "Amazon actions need your own seller account: a Demo Workspace has sample data only";

const listingPermissions = (role: string | null | undefined) => ({
  /** Whether the user can save drafts and validate offers. Neither changes anything on Amazon. */
  canDraft: hasRole(role, "analyst"),
  /** Whether the user can change listings on Amazon and manage SKU formats. */
  canSubmit: hasRole(role, "admin"),
});

export const useListingPermissions = () => listingPermissions(useAuth().me?.role);

export const useIsDemoWorkspace = () => useAuth().me?.is_demo_workspace === true;
