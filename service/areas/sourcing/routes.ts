import { sourcingSettingsRoutes } from "./criteria.ts";
import { savedRoutes } from "./saved.ts";
import { savedSearchRoutes } from "./saved-searches.ts";
import { leadTagRoutes } from "./tags.ts";

export const sourcingRoutes = [
  ...sourcingSettingsRoutes,
  ...savedRoutes,
  ...savedSearchRoutes,
  ...leadTagRoutes,
];
