/** Converts search requests to filters, or returns their errors. */
import { z } from "zod";
import { FINDER_RESULT_CAP } from "#features/keepa/finder-search.ts";
import { searchItems } from "#service/kernel/lists.ts";
import { TOKEN_COSTS } from "#service/kernel/tokens.ts";
import { removeLeadingZeros } from "#service/world/products.ts";
import { ROW_TOKENS } from "../reads.ts";
import { MAX_BULK_ASINS, MAX_PER_PAGE } from "../tokens.ts";
import { FIELDS } from "./catalogue.ts";
import type { Field, FieldValue } from "./field.ts";

/**
 * A parsed condition on one field. `isMatch` doesn't handle null, so callers must sort out missing
 * values before, as `findProducts` does.
 */
export interface Filter {
  field: Field;
  isMatch(value: NonNullable<FieldValue>): boolean;
}

/**
 * The loose object keeps the keys it doesn't know, and `parseSearch` reads those as filters.
 * `sort` takes exactly one pair of field and direction.
 */
const pagingSchema = z.looseObject({
  sort: z.tuple([z.tuple([z.string(), z.enum(["asc", "desc"])])]).default([["current_SALES", "asc"]]),
  perPage: z.number().int().min(1).max(MAX_PER_PAGE).default(50),
  page: z.number().int().min(0).default(0),
});

/**
 * Brings a single value or a list into the same form: a flat list of lower-case texts without
 * leading zeros. Both sides of a comparison must go through it, so that the number 12345 matches
 * the code “012345”.
 */
const toComparable = (values: unknown) =>
  [values].flat().map((value) => removeLeadingZeros(String(value).toLowerCase()));

/** Returns the filter, or an error message. */
function parseFilter(key: string, filterValue: unknown): Filter | string {
  // “current_SALES_gte” gives the name “current_SALES” and the end “gte”. Without such an ending
  // the pattern doesn't match, and the whole key is the name.
  const [, name = key, end] = /^(.+)_(gte|lte)$/.exec(key) ?? [];
  const field = FIELDS.get(name);
  // Range fields need an ending and the other kinds must not have one, so “current_SALES” and
  // “isHazMat_gte” are both refused.
  if (!field || (field.kind === "range") !== (end !== undefined)) return `Keepa has no filter “${key}”`;

  if (end) {
    if (typeof filterValue !== "number") return `${field.label} must be a number`;
    return {
      field,
      // Both limits are inclusive: a value of 2000 passes a minimum of 2000 and a maximum of 2000.
      isMatch: (value) => (end === "gte" ? Number(value) >= filterValue : Number(value) <= filterValue),
    };
  }
  if (field.kind === "flag") {
    return typeof filterValue === "boolean"
      ? { field, isMatch: (value) => value === filterValue }
      : `${field.label} must be yes or no`;
  }
  if (field.kind === "text") {
    if (typeof filterValue !== "string") return `${field.label} must be text`;
    return { field, isMatch: (value) => searchItems([String(value)], filterValue, (it) => [it]).length > 0 };
  }
  if (!Array.isArray(filterValue)) return `${field.label} must be a list`;
  const filterValues = new Set(toComparable(filterValue));
  const isIncluded = !name.endsWith("_exclude");
  return {
    field,
    // One shared value is enough for a match. For names that end in “_exclude” the result is
    // turned around, so the product passes only if it shares none.
    isMatch: (value) => toComparable(value).some((it) => filterValues.has(it)) === isIncluded,
  };
}

export type Search = Exclude<ReturnType<typeof parseSearch>, { errors: string[] }>;

/**
 * Collects the errors of all filters, so that they can be shown at once. Only invalid paging or
 * sorting returns early, because nothing after it can be read without them.
 */
export function parseSearch(selection: Record<string, unknown>) {
  const { data, error } = pagingSchema.safeParse(selection);
  if (!data) return { errors: error.issues.map(({ path }) => `“${String(path[0])}” isn't valid`) };
  const { sort, perPage, page, ...selectedFilters } = data;
  const [[sortName, order]] = sort;
  const sortField = FIELDS.get(sortName);
  const parsedFilters = Object.entries(selectedFilters).map(([key, value]) => parseFilter(key, value));

  const errors = parsedFilters.filter((it) => typeof it === "string");
  for (const { name, label } of FIELDS.values()) {
    // A missing limit becomes NaN, and comparisons with NaN are false, so this only reports fields
    // that have both limits.
    const isReversed = Number(selectedFilters[`${name}_gte`]) > Number(selectedFilters[`${name}_lte`]);
    if (isReversed) errors.push(`${label}: the minimum is above the maximum`);
  }
  if (parsedFilters.length === 0) errors.push("Set at least one filter");
  // Looks at where the page starts: page 19 with 500 per page starts at 9,500 and is allowed, page
  // 20 starts at 10,000 and is refused.
  if (page * perPage >= FINDER_RESULT_CAP) errors.push("A search can only show its first 10,000 results");
  if (!sortField) errors.push(`Keepa can't sort by “${sortName}”`);
  // A missing sort field is already among the errors. Checking it again tells the compiler that it
  // exists below.
  if (errors.length > 0 || !sortField) return { errors };

  // The key includes sorting and paging, so another page or order counts as another search. Its
  // tokens grow with the page size: 150 per page adds 2 to the base cost, as 1.5 is rounded up.
  return {
    filters: parsedFilters.filter((it) => typeof it !== "string"),
    sortField,
    order,
    perPage,
    page,
    /** Identifies the search, regardless of the order of its filters. */
    key: JSON.stringify([Object.entries(selectedFilters).sort(), sort, perPage, page]),
    tokens: TOKEN_COSTS.product_finder + Math.ceil(perPage / 100),
    /** An upper limit, because recently read rows are free. */
    rowTokens: Math.ceil(Math.min(perPage, MAX_BULK_ASINS) * ROW_TOKENS),
  };
}
