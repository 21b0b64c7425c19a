import { found } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import {
  fetchBuyBox,
  fetchDefinition,
  lookUpCatalog,
  storedBuyBox,
  storedCatalog,
  storedDefinition,
} from "./catalog.ts";
import { typeSearch } from "./fields.ts";
import { suggestTypes } from "./product-types.ts";
import { fromAmazon, READS_AMAZON } from "./rules.ts";

const NOTHING_STORED = "Nothing is stored about this yet.";

export const catalogRoutes = [
  get("/listings/catalog/:asin", "listings.see", ({ workspace, params }) =>
    found(storedCatalog(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/buy-box/:asin", "listings.see", ({ workspace, params }) =>
    found(storedBuyBox(workspace, params.asin), NOTHING_STORED),
  ),
  get("/listings/product-types/:name", "listings.see", ({ workspace, params }) =>
    found(storedDefinition(workspace, params.name), NOTHING_STORED),
  ),
  post("/listings/catalog/:asin/lookup", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => lookUpCatalog(workspace, params.asin, now)),
  ),
  post("/listings/buy-box/:asin/fetch", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => fetchBuyBox(workspace, params.asin, now)),
  ),
  post("/listings/product-types/:name/fetch", READS_AMAZON, ({ workspace, params, now }) =>
    fromAmazon(workspace, () => fetchDefinition(workspace, params.name, now)),
  ),
  post("/listings/product-types/search", READS_AMAZON, ({ workspace, body }) => {
    const search = body(typeSearch);
    return fromAmazon(workspace, () =>
      suggestTypes(workspace.world, "keywords" in search ? search.keywords : search.item_name),
    );
  }),
];
