import { apiClient } from "../client.ts";
import type {
  RetentionSetting,
  SettingsScope,
  SettingsTemplates,
  SourcingScope,
  SourcingSettings,
} from "../records/settings.ts";

export const getSourcingSettings = () => apiClient.get<SourcingSettings>("/settings/sourcing");

export const getWorkspaceSourcingSettings = () =>
  apiClient.get<SourcingSettings>("/settings/sourcing", { query: { scope: "workspace" } });

export const putSourcingSettings = (settings: SourcingSettings, scope: SettingsScope = "personal") =>
  apiClient.put<SourcingSettings>("/settings/sourcing", {
    query: { scope: scope === "workspace" ? scope : null },
    body: settings,
  });

export const getSourcingScope = () => apiClient.get<SourcingScope>("/settings/sourcing/scope");

export const resetSourcingSettings = () => apiClient.delete<SourcingSettings>("/settings/sourcing/personal");

export const getSettingsTemplates = () => apiClient.get<SettingsTemplates>("/settings/sourcing/templates");

export const getRetention = () => apiClient.get<RetentionSetting>("/settings/retention");

export const putRetention = (retention: RetentionSetting) =>
  apiClient.put<RetentionSetting>("/settings/retention", { body: retention });
