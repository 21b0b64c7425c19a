/*
 * Joins the routes for alert rules, offer watch and activity into one list.
 */
import { activityRoutes } from "./offer-watch/activity-routes.ts";
import { offerWatchRoutes } from "./offer-watch/routes.ts";
import { alertRuleRoutes } from "./rules/routes.ts";

export const alertRoutes = [...alertRuleRoutes, ...offerWatchRoutes, ...activityRoutes];
