import { auditRoutes } from "./audit.ts";

export const settingsRoutes = [...auditRoutes];
