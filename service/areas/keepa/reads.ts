/** The cost of each Keepa request, for `spendTokens`. */
import { type KeepaRead, TOKEN_COSTS } from "#service/kernel/tokens.ts";
import type { Product } from "#service/world/world.ts";

/** The access rule for routes that only read from Keepa. */
export const KEEPA_ACCESS = { permission: "member", requirements: ["keepa"], audit: false } as const;

/** List rows are read in bulk, at half price. */
export const ROW_TOKENS = TOKEN_COSTS.product / 2;
export const OFFERS_PER_PAGE = 10;

const getAsins = (products: readonly Product[]) => products.map(({ asin }) => asin);

export const createRowsRead = (products: readonly Product[], purpose: string): KeepaRead => ({
  kind: "product",
  keys: getAsins(products),
  tokens: ROW_TOKENS,
  purpose,
});

/** The full history of each product, and up to `offers` of its offers. */
export const createHistoryReads = (
  products: readonly Product[],
  offers: number,
  purpose: string,
): KeepaRead[] => [
  { kind: "product_with_buy_box", keys: getAsins(products), purpose },
  {
    kind: "offers_page",
    keys: getAsins(products).flatMap((asin) =>
      Array.from({ length: Math.ceil(offers / OFFERS_PER_PAGE) }, (_, page) => `${asin} ${page}`),
    ),
    purpose,
  },
];
