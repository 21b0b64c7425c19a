export { AccountSettingsPage as default } from "#features/settings/account/account-settings-page.tsx";
