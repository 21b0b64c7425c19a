/*
 * Combines the notification routes, and loads `low-stock.ts` so that its routine gets defined.
 */
import "./low-stock.ts";
import { inboxRoutes } from "./inbox.ts";
import { notificationSettingsRoutes } from "./preferences.ts";

export const notificationRoutes = [...inboxRoutes, ...notificationSettingsRoutes];
