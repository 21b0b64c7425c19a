export { SheetsSettingsPage as default } from "#features/sourcing/criteria/settings-pages.tsx";
