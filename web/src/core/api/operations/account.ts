/*
 * Sends the requests for signing in, the user's own profile and preferences, and the removal of an
 * account or workspace. The two sign-in requests are marked anonymous, since a caller has no
 * access token before devToken returns one.
 */
import { apiClient } from "../client.ts";
import type {
  AuthConfig,
  DeletionPreview,
  InterfacePreference,
  MeRecord,
  OrganizationDeletionResult,
} from "../records/account.ts";

export const devToken = (email: string, name: string) =>
  apiClient.post<{ access_token: string }>("/auth/dev-token", { body: { email, name }, anonymous: true });

export const authConfig = () => apiClient.get<AuthConfig>("/auth/config", { anonymous: true });

export const me = () => apiClient.get<MeRecord>("/me");

export const updateProfile = (profile: { display_name: string }) =>
  apiClient.patch<{ display_name?: string; [other: string]: unknown }>("/me/profile", { body: profile });

export const markSettingsSetupSeen = () => apiClient.post("/me/settings-setup", { isIdempotent: true });

export const getInterface = () => apiClient.get<InterfacePreference>("/me/interface");

/**
 * Takes a complete preference, unlike updateProfile, which patches a single field.
 */
export const putInterface = (preference: InterfacePreference) =>
  apiClient.put<InterfacePreference>("/me/interface", { body: preference });

export const openDemoWorkspace = () => apiClient.post<{ organization_id: string }>("/organizations/demo");

/**
 * The flag is fixed in the URL, so a caller can't keep the workspaces. deletionPreview is a
 * separate GET and deletes nothing.
 */
export const deleteMe = () => apiClient.delete("/me?delete_workspaces=true");

export const deletionPreview = () => apiClient.get<DeletionPreview>("/me/deletion-preview");

/** `confirm` must be the workspace's name. */
export const deleteOrganization = (confirm: string) =>
  apiClient.delete<OrganizationDeletionResult>("/organization", { query: { confirm } });
