/*
 * Gives menus what they need to show and switch workspaces. One hook derives the list, the current
 * name and the demo flag from the signed-in user's record, and the radio group and the demo item
 * build on it. Both ways of switching end in `setOrganization`, and no copy of the choice is kept
 * here.
 */
import { Building2, FlaskConical } from "lucide-react";
import { endpoints } from "#core/api/endpoints.ts";
import type { OrganizationRef } from "#core/api/records/account.ts";
import { useAuth, useMeRefetch } from "#core/session/desktop-auth-context.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import {
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
} from "#ui/overlay/dropdown-menu.tsx";

/** The icon for sample data. */
export const SampleIcon = FlaskConical;

interface Workspaces {
  workspaces: OrganizationRef[];
  /** The current workspace's name, or "Workspace" until it has loaded. */
  name: string;
  /**
   * True if either the matching list entry or the user's record marks the workspace as a demo, and
   * false until `me` has loaded.
   */
  isDemo: boolean;
}

export function useWorkspaces(): Workspaces {
  const { me } = useAuth();
  const workspaces = me?.organizations ?? [];
  const current = workspaces.find(({ id }) => id === me?.organization_id);
  return {
    workspaces,
    name: me?.organization_name || "Workspace",
    isDemo: current?.is_demo || me?.is_demo_workspace || false,
  };
}

export function WorkspaceRadios({ demoLabel }: { demoLabel: string }) {
  const { me, setOrganization } = useAuth();
  const { workspaces } = useWorkspaces();
  useMeRefetch();
  return (
    <DropdownMenuRadioGroup
      value={me?.organization_id}
      onValueChange={(id) => id === me?.organization_id || setOrganization(id)}
    >
      {workspaces.map(({ id, name, is_demo }) => (
        <DropdownMenuRadioItem key={id} value={id}>
          {is_demo ? <SampleIcon aria-hidden="true" /> : <Building2 aria-hidden="true" />}
          <span title={name} className="truncate">
            {name}
          </span>
          {is_demo && <span className="ml-auto shrink-0 text-label text-warning">{demoLabel}</span>}
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  );
}

/**
 * The menu item that opens a demo workspace, for users who don't have one. Call this hook outside the menu, which
 * unmounts when it closes.
 */
export function useDemoWorkspaceItem() {
  const { me, setOrganization } = useAuth();
  const { workspaces } = useWorkspaces();
  const openDemo = useWrite({
    send: endpoints.openDemoWorkspace,
    errorMessage: "Couldn't open the Demo Workspace",
    // The response names the workspace to open, so the switch has to wait until the request has
    // succeeded.
    onSuccess: ({ organization_id }) => setOrganization(organization_id),
  });
  // This return must stay below the hooks, because React needs the same hook calls in each render.
  // The item is also hidden while `me` is missing.
  if (!me?.demo_workspaces_available || workspaces.some(({ is_demo }) => is_demo)) return null;

  return (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuItem disabled={openDemo.pending} onSelect={() => openDemo.run()}>
        <SampleIcon aria-hidden="true" />
        Open Demo Workspace
      </DropdownMenuItem>
    </>
  );
}
