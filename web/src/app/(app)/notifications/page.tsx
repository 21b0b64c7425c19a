export { NotificationsPage as default } from "#features/notifications/inbox/notifications-page.tsx";
