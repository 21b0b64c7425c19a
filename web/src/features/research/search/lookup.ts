/*
 * Converts between typed text, a search and its link, so that the page can keep its search in the
 * URL.
 */
import { PRODUCT_SEARCH_LIMIT } from "#core/api/limits.ts";
import type { ProductIdType } from "#core/api/records/research.ts";
import { isAsin } from "#shared/format.ts";
import { collapseSpaces } from "#ui/controls/typed-text.ts";

export interface ProductSearch {
  q: string;
  idType: ProductIdType;
}

/** The types of search, in menu order. */
export const ID_TYPE_LABELS: Record<ProductIdType, string> = {
  AUTO: "Detect automatically",
  ASIN: "ASIN",
  UPC: "UPC",
  EAN: "EAN",
  ISBN: "ISBN",
  KEYWORD: "Keyword",
};

/**
 * `Object.hasOwn` rejects inherited names such as "toString", which `in` would accept.
 */
const isIdType = (text: string | null): text is ProductIdType =>
  text !== null && Object.hasOwn(ID_TYPE_LABELS, text);

export function readSearch(searchParams: Pick<URLSearchParams, "get">): ProductSearch {
  const idType = searchParams.get("id_type");
  // Trims before the cut, so leading spaces don't use up the limit, and again after it, because
  // the cut can leave a space at the end.
  const q = (searchParams.get("q") ?? "").trim().slice(0, PRODUCT_SEARCH_LIMIT).trimEnd();
  return { q, idType: isIdType(idType) ? idType : "AUTO" };
}

/**
 * AUTO is left out, because `readSearch` falls back to it.
 */
export const getSearchLink = ({ q, idType }: ProductSearch): string =>
  `/research?${new URLSearchParams({ q, ...(idType !== "AUTO" && { id_type: idType }) })}`;

/** Returns the product to open or the search to run. Returns undefined if the text is too short. */
export function parseSearchText(
  text: string,
  idType: ProductIdType,
): { asin: string } | ProductSearch | undefined {
  const q = collapseSpaces(text);
  if (q.length < 2) return undefined;
  // An explicit ASIN search accepts any ten letters or digits. AUTO relies on `isAsin`, which
  // leaves "0306406152" as a search.
  const isAsinSearch = idType === "ASIN" ? /^[a-z\d]{10}$/i.test(q) : idType === "AUTO" && isAsin(q);
  return isAsinSearch ? { asin: q.toUpperCase() } : { q, idType };
}
