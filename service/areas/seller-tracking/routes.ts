/*
 * Joins the route lists of the seller tracking area into one array, with the seller routes first.
 */
import { feedRoutes } from "./feed.ts";
import { graphRoutes } from "./graph.ts";
import { importRoutes } from "./import.ts";
import { sellerRoutes } from "./sellers.ts";
import { storefrontRoutes } from "./storefront.ts";

export const sellerTrackingRoutes = [
  ...sellerRoutes,
  ...importRoutes,
  ...storefrontRoutes,
  ...feedRoutes,
  ...graphRoutes,
];
