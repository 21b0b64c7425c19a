/*
 * Connects the seller URLs to their handlers and sets the access that each one requires. Most
 * handlers receive the context directly and parse their own input, while the small wrappers here
 * take a search term or a seller ID out of the request first.
 */
import { z } from "zod";
import { categoryTermSchema, searchCategories } from "#service/areas/keepa/categories.ts";
import { KEEPA_ACCESS } from "#service/areas/keepa/reads.ts";
import { get, post } from "#service/kernel/route.ts";
import { findBuyBoxHolders, findCurrentOfferSellers } from "./from-products.ts";
import { lookUpSellers } from "./lookup.ts";
import { getObservedSeller, getObservedSellers } from "./observed.ts";
import { compareSellers, getSellerResearch, refreshSeller } from "./research.ts";
import { getSellerDirectory, searchSellers } from "./search.ts";
import { getDiscoveryStatus } from "./status.ts";

/** For routes that still return some data when Keepa is off. */
const MEMBER_ACCESS = { permission: "member", audit: false } as const;

/**
 * IDs from the path are converted to upper case here, because the handlers look them up as they
 * are given. The directory route stands before the route with :id, whose pattern also fits its
 * path, so keep that order when adding fixed paths.
 */
export const sellerRoutes = [
  get("/keepa/discover/status", "member", ({ workspace }) => getDiscoveryStatus(workspace)),
  get("/keepa/discover/categories", KEEPA_ACCESS, (context) =>
    searchCategories(context, context.parseQuery(z.object({ q: categoryTermSchema })).q),
  ),
  post("/keepa/discover/sellers/search", KEEPA_ACCESS, searchSellers),
  post("/keepa/discover/sellers/lookup", MEMBER_ACCESS, lookUpSellers),
  post("/keepa/discover/sellers/from-products/keepa", KEEPA_ACCESS, findBuyBoxHolders),
  post(
    "/discover/sellers/from-products/amazon",
    { ...MEMBER_ACCESS, requirements: ["amazon"] },
    findCurrentOfferSellers,
  ),
  get("/keepa/discover/sellers/directory", KEEPA_ACCESS, getSellerDirectory),
  post("/keepa/discover/sellers/compare", MEMBER_ACCESS, compareSellers),
  get("/keepa/discover/sellers/:id", "member", (context) =>
    getSellerResearch(context, context.params.id.toUpperCase()),
  ),
  post("/keepa/discover/sellers/:id/refresh", KEEPA_ACCESS, (context) =>
    refreshSeller(context, context.params.id.toUpperCase()),
  ),
  get("/sellers", "member", getObservedSellers),
  get("/sellers/:id", "member", (context) => getObservedSeller(context, context.params.id.toUpperCase())),
];
