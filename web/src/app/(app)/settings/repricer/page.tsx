export { ComingSettingsPage as default } from "#app/coming-settings-page.tsx";
