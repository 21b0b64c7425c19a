import { KEEPA_READ } from "#service/areas/keepa/reads.ts";
import { found } from "#service/kernel/refusal.ts";
import { del, get, post } from "#service/kernel/route.ts";
import { researchInCatalog } from "./catalog-research.ts";
import {
  keptProfile,
  recentBrands,
  researchWithKeepa,
  star,
  starredBrands,
  suggestBrands,
  unstar,
} from "./known.ts";
import { listBrands, observedBrand } from "./observed.ts";
import { searchCatalog, searchKeepa } from "./search.ts";

export const brandRoutes = [
  get("/brands", "member", listBrands),
  get("/brands/:brand", "member", (member) => observedBrand(member, member.params.brand)),
  post("/brands/research", { right: "work", needs: ["amazon"], audit: "brand.research" }, researchInCatalog),
  post("/discover/brands/search/amazon", { right: "member", needs: ["amazon"], audit: false }, searchCatalog),

  post("/keepa/discover/brands/search/keepa", KEEPA_READ, searchKeepa),
  get("/keepa/discover/brands/autocomplete", "member", suggestBrands),
  get("/keepa/discover/brands/recent", "member", recentBrands),
  post(
    "/keepa/discover/brands/research",
    { ...KEEPA_READ, audit: "brand.keepa_research" },
    researchWithKeepa,
  ),
  get("/keepa/discover/brands/:brand", KEEPA_READ, (member) =>
    found(keptProfile(member, member.params.brand), "This brand hasn't been researched through Keepa."),
  ),

  get("/keepa/discover/brands/watchlist", "member", starredBrands),
  post("/keepa/discover/brands/watchlist", { right: "work", audit: "brand.watch" }, star),
  del("/keepa/discover/brands/watchlist/:brand", { right: "work", audit: "brand.unwatch" }, (member) =>
    unstar(member, member.params.brand),
  ),
];
