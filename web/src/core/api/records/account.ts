export type WorkspaceRole = "viewer" | "analyst" | "admin" | "owner";

/** Where a workspace's figures come from: samples, a connected account, one being connected, or nothing yet. */
export type DataMode = "demo" | "live" | "connecting" | "setup";

/** How the service lets people sign in. */
export interface AuthConfig {
  auth_mode: "dev" | "oidc";
  demo_mode?: boolean;
  signup_enabled: boolean;
  require_mfa: boolean;
  authorize_url: string | null;
  token_url: string | null;
  logout_url: string | null;
  signup_url: string | null;
  revoke_url?: string | null;
  desktop_client_id?: string | null;
  scopes: string[];
}

export interface OrganizationRef {
  id: string;
  name: string;
  is_demo: boolean;
}

/** The signed-in person in the chosen workspace. */
export interface MeRecord {
  user_id: string;
  email: string;
  display_name?: string | null;
  organization_id: string;
  organization_name?: string;
  role: WorkspaceRole;
  /** What the workspace sells in; US dollars when absent. */
  currency?: string;
  organizations: OrganizationRef[];
  is_demo_workspace?: boolean;
  demo_workspaces_available: boolean;
  demo_mode?: boolean;
  data_mode: DataMode;
  /** A sentence on how far the marketplace connection has come. */
  data_mode_detail: string | null;
  missing_amazon_roles: string[];
  /** Both planes' lists are shown as one. */
  combined_source_lists?: boolean;
  settings_setup_pending?: boolean;
  auth_mode: AuthConfig["auth_mode"];
  app_env: string;
  /** Null until the person chose a layout; absent from a service that keeps none. */
  ui_layout?: string | null;
  ui_layout_changed_at?: string | null;
  /** Present while a deletion of this workspace stopped partway. */
  workspace_deletion?: WorkspaceDeletionProgress;
}

export interface InterfacePreference {
  layout: "sleek" | "aura";
  changed_at: string;
}

export interface DeletionPreview {
  /** Workspaces that go with the account. */
  sole_owned: { name: string; is_demo: boolean; other_members: number }[];
  other_workspaces: number;
}

export interface OrganizationDeletionResult {
  /** A new private workspace was made to move on to. */
  provisioned: boolean;
  next_organization_id: string;
  next_organization_name: string | null;
}

export interface WorkspaceDeletionProgress {
  /** The codes of the steps that are done. */
  completed: string[];
}
