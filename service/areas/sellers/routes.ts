import { z } from "zod";
import { categoryTerm, searchCategories } from "#service/areas/keepa/categories.ts";
import { KEEPA_READ } from "#service/areas/keepa/reads.ts";
import { get, post } from "#service/kernel/route.ts";
import { buyBoxHolders, currentOfferSellers } from "./from-products.ts";
import { lookUpSellers } from "./lookup.ts";
import { observedSeller, observedSellers } from "./observed.ts";
import { compareSellers, refreshSeller, sellerResearch } from "./research.ts";
import { searchSellers, sellerDirectory } from "./search.ts";
import { discoveryStatus } from "./status.ts";

/** For routes that still return some data when Keepa is off. */
const ANY_READ = { right: "member", audit: false } as const;

export const sellerRoutes = [
  get("/keepa/discover/status", "member", ({ workspace }) => discoveryStatus(workspace)),
  get("/keepa/discover/categories", KEEPA_READ, (member) =>
    searchCategories(member, member.query(z.object({ q: categoryTerm })).q),
  ),
  post("/keepa/discover/sellers/search", KEEPA_READ, searchSellers),
  post("/keepa/discover/sellers/lookup", ANY_READ, lookUpSellers),
  post("/keepa/discover/sellers/from-products/keepa", KEEPA_READ, buyBoxHolders),
  post("/discover/sellers/from-products/amazon", { ...ANY_READ, needs: ["amazon"] }, currentOfferSellers),
  get("/keepa/discover/sellers/directory", KEEPA_READ, sellerDirectory),
  post("/keepa/discover/sellers/compare", ANY_READ, compareSellers),
  get("/keepa/discover/sellers/:id", "member", (member) =>
    sellerResearch(member, member.params.id.toUpperCase()),
  ),
  post("/keepa/discover/sellers/:id/refresh", KEEPA_READ, (member) =>
    refreshSeller(member, member.params.id.toUpperCase()),
  ),
  get("/sellers", "member", observedSellers),
  get("/sellers/:id", "member", (member) => observedSeller(member, member.params.id.toUpperCase())),
];
