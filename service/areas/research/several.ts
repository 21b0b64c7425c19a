/** Compares and filters products that the workspace has already looked up, without asking Amazon. */

import { z } from "zod";
import { asin } from "#service/kernel/fields.ts";
import { isWithin, offsetPage, offsetQuery, sorted } from "#service/kernel/lists.ts";
import { post } from "#service/kernel/route.ts";
import { pricing, storedAnalysis } from "./analysis.ts";
import { observedProductRow, observedProducts } from "./observed-groups.ts";

const READS = { right: "member", audit: false } as const;

const filters = offsetQuery.extend({
  q: z.string().default(""),
  min_price: z.number().optional(),
  max_price: z.number().optional(),
  max_bsr: z.number().optional(),
});

export const severalRoutes = [
  post("/products/compare", READS, (member) => {
    // Takes 1 to 20 ASINs beside the pricing fields. The destructuring leaves the pricing fields
    // alone in `asked`, so the same assumptions apply to each product.
    const { asins, ...asked } = member.body(pricing.extend({ asins: z.array(asin).min(1).max(20) }));
    // Items follow the order of the request, and an ASIN sent twice gives two items.
    return { items: asins.map((it) => storedAnalysis(member, it, asked)) };
  }),
  post("/products/finder", READS, ({ workspace, body }) => {
    const { q, min_price, max_price, max_bsr, ...page } = body(filters);
    // Filtering and sorting both happen before the page is cut, so the second page continues the
    // ranking by opportunity instead of starting one of its own.
    const found = observedProducts(workspace, workspace.world.search(q)).filter(
      ({ price, rank }) =>
        isWithin(() => price, min_price, max_price) && isWithin(() => rank, undefined, max_bsr),
    );
    return offsetPage(
      sorted(found.map(observedProductRow), ({ opportunity }) => opportunity, "desc"),
      page,
    );
  }),
];
