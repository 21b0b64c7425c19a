export { RepricerSettingsPage as default } from "#features/repricer/settings/settings-page.tsx";
