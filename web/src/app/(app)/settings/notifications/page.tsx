export { NotificationSettingsPage as default } from "#features/notifications/preferences/notification-settings-page.tsx";
