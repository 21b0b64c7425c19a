/** Compares and filters products that the workspace has already looked up, without asking Amazon. */

import { z } from "zod";
import { asin } from "#service/kernel/fields.ts";
import { getOffsetPage, isWithin, offsetQuery, sortBy } from "#service/kernel/lists.ts";
import { post } from "#service/kernel/route.ts";
import { getStoredAnalysis, pricing } from "./analysis.ts";
import { getObservedProducts, toProductRow } from "./observed-groups.ts";

/**
 * Shared by both routes. With `as const`, "member" keeps its literal type instead of widening to
 * string.
 */
const READ_OPTIONS = { permission: "member", audit: false } as const;

const filters = offsetQuery.extend({
  q: z.string().default(""),
  min_price: z.number().optional(),
  max_price: z.number().optional(),
  max_bsr: z.number().optional(),
});

export const observedProductRoutes = [
  post("/products/compare", READ_OPTIONS, (member) => {
    // The same pricing overrides apply to each of the 1 to 20 products, and the results keep the
    // order of `asins`, duplicates included.
    const { asins, ...overrides } = member.parseBody(pricing.extend({ asins: z.array(asin).min(1).max(20) }));
    return { items: asins.map((it) => getStoredAnalysis(member, it, overrides)) };
  }),
  post("/products/finder", READ_OPTIONS, ({ workspace, parseBody }) => {
    const { q, min_price, max_price, max_bsr, ...page } = parseBody(filters);
    const matches = getObservedProducts(workspace, workspace.world.searchProducts(q)).filter(
      ({ price, rank }) =>
        isWithin(() => price, { min: min_price, max: max_price }) && isWithin(() => rank, { max: max_bsr }),
    );
    // All matches become rows and are sorted before the page is cut, because the opportunity they
    // are sorted by is read from the row. Paging first would only sort within one page.
    return getOffsetPage(
      sortBy(matches.map(toProductRow), ({ opportunity }) => opportunity, "desc"),
      page,
    );
  }),
];
