/*
 * Sends the requests for workspace administration: members, invitations, data sources and the
 * audit log. Members are addressed by user id and invitations by their own id, so the two kinds of
 * id must not be mixed.
 */
import { apiClient } from "../client.ts";
import type { WorkspaceRole } from "../records/account.ts";
import type { ListPage } from "../records/common.ts";
import type {
  AuditLogEntry,
  AuditLogFilter,
  AuditLogQuery,
  DataSourceRow,
  WorkspaceInvitation,
  WorkspaceMember,
} from "../records/settings.ts";
import { path } from "./path.ts";

export const members = () => apiClient.get<WorkspaceMember[]>("/organization/members");

/**
 * Sends the role alone, so no other detail of the member can change through this call.
 */
export const changeMemberRole = (userId: string, role: WorkspaceRole) =>
  apiClient.patch(path`/organization/members/${userId}`, { body: { role } });

export const removeMember = (userId: string) => apiClient.delete(path`/organization/members/${userId}`);

export const invitations = () => apiClient.get<WorkspaceInvitation[]>("/organization/invitations");

export const invite = (invitation: { email: string; role: WorkspaceRole }) =>
  apiClient.post<WorkspaceInvitation>("/organization/invitations", { body: invitation });

export const revokeInvitation = (id: string) => apiClient.delete(path`/organization/invitations/${id}`);

export const dataSources = () => apiClient.get<DataSourceRow[]>("/data-sources");

export const auditLogs = (query: AuditLogQuery) =>
  apiClient.get<ListPage<AuditLogEntry>>("/audit-logs", { query });

export const auditActions = () => apiClient.get<string[]>("/audit-logs/actions");

/**
 * Returns the CSV file as a blob instead of parsed JSON. It takes the filter type, where
 * `auditLogs` takes the query type for a page.
 */
export const exportAuditLogs = (query: AuditLogFilter) => apiClient.blob("/audit-logs/export.csv", { query });
