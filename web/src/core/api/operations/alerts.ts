import { apiClient } from "../client.ts";
import { alertRulePlane, type DataPlane } from "../plane.ts";
import type {
  AlertEvaluationResult,
  AlertRule,
  AlertRuleBatch,
  AlertRuleInput,
  NotificationPage,
  NotificationQuery,
  NotificationSummary,
} from "../records/alerts.ts";
import { pathOn } from "./path.ts";

export const alertRules = (plane?: DataPlane) => apiClient.get<AlertRule[]>(pathOn(plane)`/alerts/rules`);

export const createAlertRule = (rule: AlertRuleInput) =>
  apiClient.post<AlertRule>(pathOn(alertRulePlane(rule.metric))`/alerts/rules`, { body: rule });

export const toggleAlertRule = (id: string, enabled: boolean, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathOn(plane)`/alerts/rules/${id}`, { query: { enabled } });

export const updateAlertRule = (id: string, changes: Partial<AlertRuleInput>, plane?: DataPlane) =>
  apiClient.patch<AlertRule>(pathOn(plane)`/alerts/rules/${id}`, { body: changes });

/** One rule for each product. */
export const createAlertRules = (batch: AlertRuleBatch) =>
  apiClient.post<AlertRule[]>(pathOn(alertRulePlane(batch.rule.metric))`/alerts/rules/batch`, {
    body: batch,
  });

export const deleteAlertRule = (id: string, plane?: DataPlane) =>
  apiClient.delete(pathOn(plane)`/alerts/rules/${id}`);

export const evaluateAlerts = () => apiClient.post<AlertEvaluationResult>("/alerts/evaluate");

export const notifications = (limit = 50, filters: NotificationQuery = {}, plane?: DataPlane) =>
  apiClient.get<NotificationPage>(pathOn(plane)`/notifications`, { query: { limit, ...filters } });

export const notificationSummary = (plane?: DataPlane) =>
  apiClient.get<NotificationSummary>(pathOn(plane)`/notifications/summary`);

export const readNotification = (id: string, plane?: DataPlane) =>
  apiClient.post(pathOn(plane)`/notifications/${id}/read`);

export const unreadNotification = (id: string, plane?: DataPlane) =>
  apiClient.post(pathOn(plane)`/notifications/${id}/unread`);

export const readAllNotifications = (plane?: DataPlane) =>
  apiClient.post(pathOn(plane)`/notifications/read-all`);
