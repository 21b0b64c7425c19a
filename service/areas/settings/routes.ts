/*
 * Joins the audit, member and retention routes with one for the data sources into a single list.
 */
import { get } from "#service/kernel/route.ts";
import { auditRoutes } from "./audit.ts";
import { DATA_SOURCES } from "./data-sources.ts";
import { memberRoutes } from "./members.ts";
import { retentionRoutes } from "./retention.ts";

export const settingsRoutes = [
  ...auditRoutes,
  ...memberRoutes,
  ...retentionRoutes,
  get("/data-sources", "member", () => DATA_SOURCES),
];
