import type { ProductIdType } from "#core/api/records/research.ts";
import { isAsin } from "#shared/format.ts";
import { singleSpaced } from "#ui/controls/typed-text.ts";
import { PRODUCT_SEARCH_LIMIT } from "#ui/limits.ts";

export interface ProductSearch {
  q: string;
  idType: ProductIdType;
}

/** The types of search, in menu order. */
export const ID_TYPES: Record<ProductIdType, string> = {
  AUTO: "Detect automatically",
  ASIN: "ASIN",
  UPC: "UPC",
  EAN: "EAN",
  ISBN: "ISBN",
  KEYWORD: "Keyword",
};

const isIdType = (text: string | null): text is ProductIdType =>
  text !== null && Object.hasOwn(ID_TYPES, text);

export function readSearch(address: Pick<URLSearchParams, "get">): ProductSearch {
  const idType = address.get("id_type");
  const q = (address.get("q") ?? "").trim().slice(0, PRODUCT_SEARCH_LIMIT).trimEnd();
  return { q, idType: isIdType(idType) ? idType : "AUTO" };
}

export const searchLink = ({ q, idType }: ProductSearch): string =>
  `/research?${new URLSearchParams({ q, ...(idType !== "AUTO" && { id_type: idType }) })}`;

/** Returns the product to open or the search to run. Returns undefined if the text is too short. */
export function lookUp(typed: string, idType: ProductIdType): { asin: string } | ProductSearch | undefined {
  const q = singleSpaced(typed);
  if (q.length < 2) return undefined;
  const meansAsin = idType === "ASIN" ? /^[a-z\d]{10}$/i.test(q) : idType === "AUTO" && isAsin(q);
  return meansAsin ? { asin: q.toUpperCase() } : { q, idType };
}
