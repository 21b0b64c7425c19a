/*
 * Maps the brand URLs to their handlers and sets the access rule and audit name of each. The work
 * itself happens in the sibling modules for observed brands, searches and known brands. Handlers
 * that need the brand from the path are wrapped, so that they get it as an argument, while the
 * others take the context alone.
 */
import { KEEPA_ACCESS } from "#service/areas/keepa/reads.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { del, get, post } from "#service/kernel/route.ts";
import { researchInCatalog } from "./catalog-research.ts";
import {
  findCurrentProfile,
  listRecentBrands,
  listStarredBrands,
  researchWithKeepa,
  starBrand,
  suggestBrands,
  unstarBrand,
} from "./known-brands.ts";
import { getObservedBrand, listBrands } from "./observed.ts";
import { searchCatalog, searchKeepa } from "./search.ts";

/**
 * Spreading KEEPA_ACCESS before audit keeps its access rules and sets the audit name for research.
 * The search and the profile lookup use KEEPA_ACCESS unchanged.
 */
export const brandRoutes = [
  get("/brands", "member", listBrands),
  get("/brands/:brand", "member", (context) => getObservedBrand(context, context.params.brand)),
  post(
    "/brands/research",
    { permission: "work", requirements: ["amazon"], audit: "brand.research" },
    researchInCatalog,
  ),
  post(
    "/discover/brands/search/amazon",
    { permission: "member", requirements: ["amazon"], audit: false },
    searchCatalog,
  ),

  post("/keepa/discover/brands/search/keepa", KEEPA_ACCESS, searchKeepa),
  get("/keepa/discover/brands/autocomplete", "member", suggestBrands),
  get("/keepa/discover/brands/recent", "member", listRecentBrands),
  post(
    "/keepa/discover/brands/research",
    { ...KEEPA_ACCESS, audit: "brand.keepa_research" },
    researchWithKeepa,
  ),
  get("/keepa/discover/brands/:brand", KEEPA_ACCESS, (context) =>
    requireFound(
      findCurrentProfile(context, context.params.brand),
      "This brand hasn't been researched through Keepa.",
    ),
  ),

  get("/keepa/discover/brands/watchlist", "member", listStarredBrands),
  post("/keepa/discover/brands/watchlist", { permission: "work", audit: "brand.watch" }, starBrand),
  del("/keepa/discover/brands/watchlist/:brand", { permission: "work", audit: "brand.unwatch" }, (context) =>
    unstarBrand(context, context.params.brand),
  ),
];
