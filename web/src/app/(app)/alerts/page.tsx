export { AlertsPage as default } from "#features/alerts/page/alerts-page.tsx";
