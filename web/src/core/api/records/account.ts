export type WorkspaceRole = "viewer" | "analyst" | "admin" | "owner";

/** The source of a workspace's figures: sample data, a connected account, one that is still connecting, or none yet. */
export type DataMode = "demo" | "live" | "connecting" | "setup";

/** The service's settings for signing in. */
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

/** The signed-in user in the chosen workspace. */
export interface MeRecord {
  user_id: string;
  email: string;
  display_name?: string | null;
  organization_id: string;
  organization_name?: string;
  role: WorkspaceRole;
  /** The workspace's currency. If absent, it is US dollars. */
  currency?: string;
  organizations: OrganizationRef[];
  is_demo_workspace?: boolean;
  demo_workspaces_available: boolean;
  demo_mode?: boolean;
  data_mode: DataMode;
  /** A sentence about the progress of the Amazon connection. */
  data_mode_detail: string | null;
  missing_amazon_roles: string[];
  /** Whether lists show Amazon and Keepa records together. */
  combined_source_lists?: boolean;
  settings_setup_pending?: boolean;
  auth_mode: AuthConfig["auth_mode"];
  app_env: string;
  /** Null until the user has chosen a layout. Absent if the service doesn't store layouts. */
  ui_layout?: string | null;
  ui_layout_changed_at?: string | null;
  /** Only present if a deletion of this workspace stopped partway. */
  workspace_deletion?: WorkspaceDeletionProgress;
}

export interface InterfacePreference {
  layout: "sleek" | "aura";
  changed_at: string;
}

export interface DeletionPreview {
  /** The workspaces that are deleted with the account. */
  sole_owned: { name: string; is_demo: boolean; other_members: number }[];
  other_workspaces: number;
}

export interface OrganizationDeletionResult {
  /** Whether a new private workspace was created for the user. */
  provisioned: boolean;
  next_organization_id: string;
  next_organization_name: string | null;
}

export interface WorkspaceDeletionProgress {
  /** The codes of the completed steps. */
  completed: string[];
}
