/*
 * Describes workspace administration: members and invitations, which share `WorkspaceRole`, the
 * table of data sources, and the audit log with its filter.
 */
import type { WorkspaceRole } from "./account.ts";

export interface WorkspaceMember {
  user_id: string;
  email: string;
  display_name: string | null;
  role: WorkspaceRole;
}

export interface WorkspaceInvitation {
  id: string;
  email: string;
  role: WorkspaceRole;
  status?: "pending" | "accepted" | "expired";
  accepted_at: string | null;
  expires_at: string;
}

export interface DataSourceRow {
  feature: string;
  metric: string;
  klass: string;
  source: string;
  operation: string | null;
  authorization: string | null;
  freshness: string | null;
  coverage: string;
  retention: string;
  redistribution: string;
  cost: string;
}

export interface AuditLogEntry {
  id: string;
  created_at: string;
  actor: string;
  /** The part before the first dot is the category. */
  action: string;
  target: string | null;
  /**
   * Values are `unknown`, so narrow or stringify them before display.
   */
  details: Record<string, unknown> | null;
}

export interface AuditLogFilter {
  action?: string | null;
  since?: string | null;
  until?: string | null;
}

/**
 * Both paging fields are required. With a `limit` of 50, the third page has an `offset` of 100.
 */
export interface AuditLogQuery extends AuditLogFilter {
  limit: number;
  offset: number;
}
