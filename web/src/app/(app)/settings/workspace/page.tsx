export { WorkspaceSettingsPage as default } from "#features/settings/workspace/workspace-settings-page.tsx";
