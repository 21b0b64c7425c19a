/*
 * Joins the route lists of the account area into one.
 */
import { deletionRoutes } from "./deletion.ts";
import { desktopRoutes } from "./desktop.ts";
import { meRoutes } from "./me.ts";

export const accountRoutes = [...deletionRoutes, ...desktopRoutes, ...meRoutes];
