import { apiClient } from "../client.ts";
import type {
  AuthConfig,
  DeletionPreview,
  InterfacePreference,
  MeRecord,
  OrganizationDeletionResult,
  WorkspaceInvitation,
  WorkspaceMember,
  WorkspaceRole,
} from "../records/account.ts";
import type { NotificationPreferences, NotificationSettings, TestEmailResult } from "../records/alerts.ts";
import { path } from "./path.ts";

export const devToken = (email: string, name: string) =>
  apiClient.post<{ access_token: string }>("/auth/dev-token", { body: { email, name }, anonymous: true });

export const authConfig = () => apiClient.get<AuthConfig>("/auth/config", { anonymous: true });

export const me = () => apiClient.get<MeRecord>("/me");

export const updateProfile = (profile: { display_name: string }) =>
  apiClient.patch<{ display_name: string }>("/me/profile", { body: profile });

export const markSettingsSetupSeen = () => apiClient.post("/me/settings-setup");

export const getInterface = () => apiClient.get<InterfacePreference>("/me/interface");

export const putInterface = (preference: InterfacePreference) =>
  apiClient.put<InterfacePreference>("/me/interface", { body: preference });

export const openDemoWorkspace = () => apiClient.post<{ organization_id: string }>("/organizations/demo");

export const deleteMe = () => apiClient.delete("/me?delete_workspaces=true");

export const deletionPreview = () => apiClient.get<DeletionPreview>("/me/deletion-preview");

/** Takes the workspace's name as confirmation. */
export const deleteOrganization = (confirm: string) =>
  apiClient.delete<OrganizationDeletionResult>("/organization", { query: { confirm } });

export const notificationPrefs = () => apiClient.get<NotificationSettings>("/me/notifications");

export const putNotificationPrefs = (preferences: NotificationPreferences) =>
  apiClient.put<NotificationSettings>("/me/notifications", { body: preferences });

export const sendTestEmail = () => apiClient.post<TestEmailResult>("/me/notifications/test-email");

export const members = () => apiClient.get<WorkspaceMember[]>("/organization/members");

export const changeMemberRole = (userId: string, role: WorkspaceRole) =>
  apiClient.patch(path`/organization/members/${userId}`, { body: { role } });

export const removeMember = (userId: string) => apiClient.delete(path`/organization/members/${userId}`);

export const invitations = () => apiClient.get<WorkspaceInvitation[]>("/organization/invitations");

export const invite = (invitation: { email: string; role: WorkspaceRole }) =>
  apiClient.post<WorkspaceInvitation>("/organization/invitations", { body: invitation });

export const revokeInvitation = (id: string) => apiClient.delete(path`/organization/invitations/${id}`);
