/*
 * Joins the route lists of the sourcing modules into one flat array, in the order shown. A new
 * module's routes must be spread in here to be part of it.
 */
import { sourcingSettingsRoutes } from "./criteria.ts";
import { leadRoutes } from "./leads/routes.ts";
import { savedRoutes } from "./saved.ts";
import { savedSearchRoutes } from "./saved-searches.ts";
import { sheetsRoutes } from "./sheets.ts";
import { leadTagRoutes } from "./tags.ts";
import { watchlistRoutes } from "./watchlists.ts";

export const sourcingRoutes = [
  ...sourcingSettingsRoutes,
  ...savedRoutes,
  ...savedSearchRoutes,
  ...leadTagRoutes,
  ...leadRoutes,
  ...watchlistRoutes,
  ...sheetsRoutes,
];
