import { alertRuleRoutes } from "./rules.ts";

export const alertRoutes = [...alertRuleRoutes];
