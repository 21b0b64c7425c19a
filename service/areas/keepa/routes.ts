/*
 * Joins the route lists of all Keepa areas into one, so that the service can register them
 * together.
 */
import { categoryRoutes } from "./categories.ts";
import { dealRoutes } from "./deals.ts";
import { finderRoutes } from "./finder/routes.ts";
import { productRoutes } from "./product/routes.ts";
import { storefrontRoutes } from "./storefronts.ts";
import { tokenRoutes } from "./tokens.ts";

export const keepaRoutes = [
  ...tokenRoutes,
  ...productRoutes,
  ...finderRoutes,
  ...categoryRoutes,
  ...dealRoutes,
  ...storefrontRoutes,
];
