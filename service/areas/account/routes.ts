import { desktopRoutes } from "./desktop.ts";
import { meRoutes } from "./me.ts";

export const accountRoutes = [...desktopRoutes, ...meRoutes];
