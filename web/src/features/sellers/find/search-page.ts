import type { SellerSearchPage } from "#core/api/records/sellers.ts";

/** Keepa returns no more sellers than this for one search. */
const MAX_SELLERS = 10_000;

export const countSearchPages = ({ total, per_page }: Pick<SellerSearchPage, "total" | "per_page">) =>
  Math.ceil(Math.min(total ?? 0, MAX_SELLERS) / per_page);
