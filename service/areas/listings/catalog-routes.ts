/*
 * Connects the catalog URLs to the stored and fetched data. The GET routes read what is stored and
 * refuse if there is nothing, without asking Amazon. The POST routes wrap their work in
 * `readFromAmazon` and share `READ_RULES`; those for a product, its Buy Box or a product type also
 * store the result, so that the matching GET route finds it afterwards.
 */
import { requireFound } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import {
  fetchBuyBox,
  fetchDefinition,
  getStoredBuyBox,
  getStoredCatalog,
  getStoredDefinition,
  lookUpCatalog,
} from "./catalog.ts";
import { typeSearchFields } from "./fields.ts";
import { suggestProductTypes } from "./product-types.ts";
import { READ_RULES, readFromAmazon } from "./rules.ts";

const NOTHING_STORED = "Nothing is stored about this yet.";

export const catalogRoutes = [
  get("/listings/catalog/:asin", "listings.see", ({ workspace, params }) =>
    requireFound(getStoredCatalog(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/buy-box/:asin", "listings.see", ({ workspace, params }) =>
    requireFound(getStoredBuyBox(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/product-types/:name", "listings.see", ({ workspace, params }) =>
    requireFound(getStoredDefinition(workspace, params.name), NOTHING_STORED),
  ),
  post("/listings/catalog/:asin/lookup", READ_RULES, ({ workspace, params, now }) =>
    readFromAmazon(workspace, () => lookUpCatalog(workspace, params.asin, now)),
  ),
  post("/listings/buy-box/:asin/fetch", READ_RULES, ({ workspace, params, now }) =>
    readFromAmazon(workspace, () => fetchBuyBox(workspace, params.asin, now)),
  ),
  post("/listings/product-types/:name/fetch", READ_RULES, ({ workspace, params, now }) =>
    readFromAmazon(workspace, () => fetchDefinition(workspace, params.name, now)),
  ),
  post("/listings/product-types/search", READ_RULES, ({ workspace, parseBody }) => {
    // The body matches one of two shapes. If it has both fields and both are valid, `keywords`
    // wins, because the union tries that shape first.
    const search = parseBody(typeSearchFields);
    return readFromAmazon(workspace, () =>
      suggestProductTypes(workspace.world, "keywords" in search ? search.keywords : search.item_name),
    );
  }),
];
