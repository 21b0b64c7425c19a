import { z } from "zod";
import type { KeepaFinderResult, KeepaFinderValidation } from "#core/api/records/keepa.ts";
import { filterByIpRisk, ipFilterFields } from "#service/areas/ip-risk/ip-risk.ts";
import { flag } from "#service/kernel/fields.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { spendTokens } from "#service/kernel/tokens.ts";
import { KEEPA_READ, rowsRead } from "../reads.ts";
import { keepaRow } from "../rows.ts";
import { MAX_BULK_ASINS } from "../tokens.ts";
import { CATALOGUE } from "./catalogue.ts";
import { readPastedFilters } from "./pasted.ts";
import { findProducts } from "./search.ts";
import { readSearch } from "./selection.ts";

const request = z.object({ selection: z.record(z.string(), z.unknown()), confirm: flag, ...ipFilterFields });

function validate({ body }: Context): KeepaFinderValidation {
  const search = readSearch(body(request).selection);
  return search.errors
    ? { valid: false, errors: search.errors, token_estimate: null }
    : { valid: true, token_estimate: search.tokens, details_token_estimate: search.rowTokens };
}

function run(member: Context): KeepaFinderResult {
  const { selection, confirm, ...ipFilter } = member.body(request);
  const search = readSearch(selection);
  if (search.errors) refuse(422, { errors: search.errors, reason: search.errors.join("; ") });
  const { page, perPage, key, tokens } = search;
  const all = findProducts(member, search);
  const products = all.slice(page * perPage, (page + 1) * perPage);
  const detailed = products.slice(0, MAX_BULK_ASINS);
  const purpose = "product_finder";
  const finder = spendTokens(
    member,
    confirm,
    { kind: "product_finder", keys: [key], tokens, purpose },
    rowsRead(detailed, purpose),
  );

  // The IP risk is only known for products whose details were read.
  const { rows, ip_filter } = filterByIpRisk(
    member,
    detailed.map((product) => keepaRow(member, product)),
    ipFilter,
  );
  return {
    asins: [...rows, ...products.slice(MAX_BULK_ASINS)].map(({ asin }) => asin),
    rows,
    total: all.length,
    page,
    per_page: perPage,
    meta: { finder },
    ip_filter,
  };
}

export const finderRoutes = [
  get("/keepa/finder/fields", KEEPA_READ, () => CATALOGUE),
  post("/keepa/finder/validate", KEEPA_READ, validate),
  post("/keepa/finder/run", KEEPA_READ, run),
  post("/keepa/finder/parse-filters", KEEPA_READ, ({ body }) =>
    readPastedFilters(body(z.object({ text: z.string().max(20_000) })).text),
  ),
];
