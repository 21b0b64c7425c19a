/*
 * Reads notifications, marks them as read or unread, and manages the user's notification settings.
 * The settings and the test email use one path under `/me`, while the notifications themselves are
 * kept per data plane, so the plane must match the list that an ID came from.
 */
import { apiClient } from "../client.ts";
import type { DataPlane } from "../records/common.ts";
import type {
  NotificationPage,
  NotificationPreferences,
  NotificationQuery,
  NotificationSettings,
  NotificationSummary,
  TestEmailResult,
} from "../records/notifications.ts";
import { pathForPlane } from "./path.ts";

export const notificationPrefs = () => apiClient.get<NotificationSettings>("/me/notifications");

export const putNotificationPrefs = (preferences: NotificationPreferences) =>
  apiClient.put<NotificationSettings>("/me/notifications", { body: preferences });

export const sendTestEmail = () => apiClient.post<TestEmailResult>("/me/notifications/test-email");

/**
 * `filters` is spread last, so a `limit` in it would replace the argument.
 */
export const notifications = (limit = 50, filters: NotificationQuery = {}, plane?: DataPlane) =>
  apiClient.get<NotificationPage>(pathForPlane(plane)`/notifications`, { query: { limit, ...filters } });

export const notificationSummary = (plane?: DataPlane) =>
  apiClient.get<NotificationSummary>(pathForPlane(plane)`/notifications/summary`);

/**
 * For the Keepa plane and the ID "42", the path becomes `/keepa/notifications/42/read`, and "42"
 * is also the record ID.
 */
export const readNotification = (id: string, plane?: DataPlane) =>
  apiClient.post(pathForPlane(plane)`/notifications/${id}/read`, { isIdempotent: true });

export const unreadNotification = (id: string, plane?: DataPlane) =>
  apiClient.post(pathForPlane(plane)`/notifications/${id}/unread`, { isIdempotent: true });

export const readAllNotifications = (plane?: DataPlane) =>
  apiClient.post(pathForPlane(plane)`/notifications/read-all`, { isIdempotent: true });
