import type { SellerSearchPage, SellerSearchTokens } from "#core/api/records/sellers.ts";
import { formatInteger } from "#ui/format.ts";

/** Keepa hands out no more of one search. */
const MOST_SELLERS = 10_000;

export const searchPageCount = ({ total, per_page }: Pick<SellerSearchPage, "total" | "per_page">) =>
  Math.ceil(Math.min(total ?? 0, MOST_SELLERS) / per_page);

export function searchTokenText(tokens: SellerSearchTokens): string {
  const finder = tokens.finder_consumed ?? 0;
  const profiles = tokens.profiles_consumed ?? 0;
  const parts = [
    `search ${formatInteger(finder)}`,
    tokens.cached && "from cache",
    `profiles ${formatInteger(profiles)}`,
    `${formatInteger(tokens.profiles_cached ?? 0)} already in your database`,
  ].filter(Boolean);
  const left = formatInteger(tokens.tokens_left);
  return `Keepa tokens: ${formatInteger(finder + profiles)} used (${parts.join(", ")})${left ? ` · ${left} left` : ""}`;
}
