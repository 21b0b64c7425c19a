/** A search consists of filters, a sort order and a page size. */
import { z } from "zod";
import type { KeepaFinderQuery, KeepaFinderSelection, KeepaFinderValue } from "#core/api/records/keepa.ts";

interface FinderSort {
  field: string;
  dir: "asc" | "desc";
}

export interface FinderSearch {
  sel: KeepaFinderSelection;
  sort: FinderSort;
  perPage: number;
}

export const DEFAULT_SEARCH: FinderSearch = {
  sel: {},
  sort: { field: "current_SALES", dir: "asc" },
  perPage: 50,
};
export const FINDER_PAGE_SIZES = [50, 100, 250, 500];
/** The maximum number of results that a search can page through. */
export const FINDER_RESULT_CAP = 10_000;

export const FINDER_SORT_FIELDS = [
  { field: "current_SALES", label: "Sales rank", column: "bsr" },
  { field: "monthlySold", label: "Bought in past month", column: "monthly_sold" },
  { field: "current_BUY_BOX_SHIPPING", label: "Buy Box price", column: "buy_box" },
  { field: "current_COUNT_NEW", label: "New offers", column: "offers" },
  { field: "deltaPercent90_BUY_BOX_SHIPPING", label: "90-day price change %" },
  { field: "buyBoxStatsAmazon90", label: "Amazon Buy Box share", column: "amazon90" },
  { field: "current_RATING", label: "Rating" },
  { field: "current_COUNT_REVIEWS", label: "Review count" },
];

export const columnOfSortField = (name: string) =>
  FINDER_SORT_FIELDS.find(({ field }) => field === name)?.column;
export const sortFieldOfColumn = (id: string) =>
  FINDER_SORT_FIELDS.find(({ column }) => column === id)?.field;

export const FINDER_PRESETS: readonly { name: string; selection: KeepaFinderSelection }[] = [
  {
    name: "Steady sellers, few offers",
    selection: {
      current_BUY_BOX_SHIPPING_gte: 2500,
      current_BUY_BOX_SHIPPING_lte: 10_000,
      monthlySold_gte: 300,
      current_COUNT_NEW_lte: 5,
      deltaPercent90_BUY_BOX_SHIPPING_gte: -10,
      deltaPercent90_BUY_BOX_SHIPPING_lte: 10,
    },
  },
  {
    name: "Amazon rarely in the Buy Box",
    selection: {
      buyBoxStatsAmazon90_lte: 10,
      current_SALES_lte: 100_000,
      current_BUY_BOX_SHIPPING_gte: 2000,
    },
  },
  {
    name: "Recent price drops",
    selection: { deltaPercent30_BUY_BOX_SHIPPING_lte: -15, current_SALES_lte: 150_000 },
  },
  { name: "At a 90-day low", selection: { isLowest90_BUY_BOX_SHIPPING: true, current_SALES_lte: 100_000 } },
];

/** The fields of a `KeepaFinderQuery` that aren't filters. */
export const NON_FILTER_KEYS: readonly string[] = ["sort", "perPage", "page"];

const isEmptyArray = (value: unknown) => Array.isArray(value) && value.length === 0;

export const omitFilters = (selection: KeepaFinderSelection, keys: readonly string[]): KeepaFinderSelection =>
  Object.fromEntries(Object.entries(selection).filter(([key]) => !keys.includes(key)));

/** Sets a filter, or removes it if the value is empty. A changed filter keeps its position. */
export const updateFilter = (
  selection: KeepaFinderSelection,
  key: string,
  value?: KeepaFinderValue | null,
) =>
  value === null || value === undefined || isEmptyArray(value)
    ? omitFilters(selection, [key])
    : { ...selection, [key]: value };

/** Converts a search to the format in which it's sent and saved. */
export const toFinderQuery = ({ sel, sort, perPage }: FinderSearch): KeepaFinderQuery => ({
  ...sel,
  sort: [[sort.field, sort.dir]],
  perPage,
});

const filterValueSchema = z.union([
  z.number(),
  z.boolean(),
  z.string(),
  z.array(z.string()),
  z.array(z.number()),
]);
const sortSchema = z.array(
  z.tuple([z.string(), z.enum(["asc", "desc"])]).transform(([field, dir]): FinderSort => ({ field, dir })),
);

/**
 * Replaces the filters with those of a preset, a pasted search or a saved search. Keeps the current sort order and page
 * size if the new search doesn't include them.
 */
export function applyQuery(search: FinderSearch, query: Record<string, unknown>): FinderSearch {
  let sel: KeepaFinderSelection = {};
  for (const [key, value] of Object.entries(query)) {
    if (NON_FILTER_KEYS.includes(key)) continue;
    sel = updateFilter(sel, key, filterValueSchema.safeParse(value).data);
  }
  const newSort = sortSchema.safeParse(query.sort).data?.[0];
  return {
    sel,
    sort: newSort ?? search.sort,
    perPage: Number(query.perPage) || search.perPage,
  };
}
