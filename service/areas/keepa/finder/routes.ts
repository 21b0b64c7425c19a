/*
 * Serves the product finder's requests: it lists the fields, checks a search, runs it, and turns
 * pasted text into filters. Checking and running go through the same `parseSearch`, so both refuse
 * the same selections and agree on the tokens. A run finds all matches first, cuts out the
 * requested page, spends the tokens for the search and the details together, and only then creates
 * rows and filters them by IP risk.
 */
import { z } from "zod";
import type { KeepaFinderResult, KeepaFinderValidation } from "#core/api/records/keepa.ts";
import { filterByIpRisk, ipFilterFields } from "#service/areas/ip-risk/ip-risk.ts";
import { flag } from "#service/kernel/fields.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { createRowsRead, KEEPA_ACCESS } from "../reads.ts";
import { createKeepaRow } from "../rows.ts";
import { MAX_BULK_ASINS } from "../tokens.ts";
import { CATALOGUE } from "./catalogue.ts";
import { parsePastedFilters } from "./pasted.ts";
import { findProducts } from "./search.ts";
import { parseSearch } from "./selection.ts";

const requestSchema = z.object({
  selection: z.record(z.string(), z.unknown()),
  confirm: flag,
  ...ipFilterFields,
});

function validateSearch({ parseBody }: Context): KeepaFinderValidation {
  const search = parseSearch(parseBody(requestSchema).selection);
  return search.errors
    ? { valid: false, errors: search.errors, token_estimate: null }
    : { valid: true, token_estimate: search.tokens, details_token_estimate: search.rowTokens };
}

function runSearch(context: Context): KeepaFinderResult {
  // The IP risk settings stay outside `selection`, because `parseSearch` treats each key there
  // that isn't about paging or sorting as a field to filter by.
  const { selection, confirm, ...ipFilter } = context.parseBody(requestSchema);
  const search = parseSearch(selection);
  // `rejectRequest` doesn't return, so from here on `search` is known to have a page, a key and
  // its tokens.
  if (search.errors) rejectRequest(422, { errors: search.errors, reason: search.errors.join("; ") });
  const { page, perPage, key, tokens } = search;
  const allProducts = findProducts(context, search);
  // Pages count from 0: page 2 with 50 per page takes the products at positions 100 to 149. A page
  // after the last match is empty.
  const products = allProducts.slice(page * perPage, (page + 1) * perPage);
  const detailedProducts = products.slice(0, MAX_BULK_ASINS);
  const purpose = "product_finder";
  const finder = spendTokens(context, {
    isConfirmed: confirm,
    reads: [
      { kind: "product_finder", keys: [key], tokens, purpose },
      createRowsRead(detailedProducts, purpose),
    ],
  });

  // The IP risk is only known for products whose details were read.
  const { rows, ip_filter } = filterByIpRisk(
    context,
    detailedProducts.map((product) => createKeepaRow(context, product)),
    ipFilter,
  );
  // `asins` joins the rows that passed the IP filter with the page's products after the first
  // `MAX_BULK_ASINS`, which that filter hasn't seen. `total` counts the matches on all pages
  // before the IP filter, so it can be higher than what the pages show.
  return {
    asins: [...rows, ...products.slice(MAX_BULK_ASINS)].map(({ asin }) => asin),
    rows,
    total: allProducts.length,
    page,
    per_page: perPage,
    meta: { finder },
    ip_filter,
  };
}

export const finderRoutes = [
  get("/keepa/finder/fields", KEEPA_ACCESS, () => CATALOGUE),
  post("/keepa/finder/validate", KEEPA_ACCESS, validateSearch),
  post("/keepa/finder/run", KEEPA_ACCESS, runSearch),
  post("/keepa/finder/parse-filters", KEEPA_ACCESS, ({ parseBody }) =>
    parsePastedFilters(parseBody(z.object({ text: z.string().max(20_000) })).text),
  ),
];
