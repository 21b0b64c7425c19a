import { z } from "zod";
import { rejectField } from "./refusal.ts";

/** If an amount is stored as a string, convert it with `Number`. Otherwise, it won't be sorted by its value. */
type Sortable = string | number | boolean | null | undefined;

type Limit = string | number | null;

const collator = new Intl.Collator("en", { numeric: true });
const isMissing = (value: Sortable) =>
  value === null || value === undefined || value === "" || Number.isNaN(value);

/** Missing values come last in both directions. Equal values keep their order. */
export function sortBy<T>(
  items: readonly T[],
  getValue: (item: T) => Sortable,
  order: "asc" | "desc" = "asc",
): T[] {
  const sign = order === "asc" ? 1 : -1;
  return items
    .map((item) => {
      const value = getValue(item);
      return { item, value, missing: Number(isMissing(value)) };
    })
    .sort((a, b) => {
      if (a.missing || b.missing) return a.missing - b.missing;
      if (typeof a.value === "string") return sign * collator.compare(a.value, String(b.value));
      return sign * (Number(a.value) - Number(b.value));
    })
    .map(({ item }) => item);
}

/**
 * Sorts by one of `sortKeys`, in descending order if it starts with a minus ("-roi_pct"). Refuses unknown keys with
 * 422.
 */
export function sortByKey<T>(
  items: readonly T[],
  sortKeys: Record<string, (item: T) => Sortable>,
  sort: string,
): T[] {
  const key = sort.replace(/^-/, "");
  if (!Object.hasOwn(sortKeys, key))
    rejectField("query", "sort", `Sort by one of: ${Object.keys(sortKeys).join(", ")}`);
  return sortBy(items, sortKeys[key]!, key === sort ? "asc" : "desc");
}

const normalizeText = (text: string) => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** Returns the items that contain every search word, ignoring case and accents. An empty search returns all items. */
export function searchItems<T>(
  items: readonly T[],
  searchText: string | null | undefined,
  getTexts: (item: T) => readonly (string | null | undefined)[],
): readonly T[] {
  const words = normalizeText(searchText ?? "").match(/\S+/g);
  if (!words) return items;
  return items.filter((item) => {
    const itemText = normalizeText(getTexts(item).join(" "));
    return words.every((word) => itemText.includes(word));
  });
}

/** Whether a figure is within the limits. An unknown figure is only accepted if there are no limits. */
export function isWithin(
  getFigure: () => number | null,
  { min, max }: { min?: Limit; max?: Limit },
): boolean {
  const hasLimits = (min ?? max ?? null) !== null;
  if (!hasLimits) return true;
  const value = getFigure();
  return value !== null && value >= Number(min ?? -Infinity) && value <= Number(max ?? Infinity);
}

export const createPageSizeSchema = (maxSize: number, defaultSize: number) =>
  z.coerce.number().int().min(1).max(maxSize).default(defaultSize);

/** Query parameters of a list with an offset. */
export const offsetQuery = z.object({
  limit: createPageSizeSchema(500, 50),
  offset: z.coerce.number().int().min(0).default(0),
});

export const getOffsetPage = <T>(items: readonly T[], { limit, offset }: z.output<typeof offsetQuery>) => ({
  items: items.slice(offset, offset + limit),
  total: items.length,
});

/** Query parameters of a list with page numbers, which start at 1. */
export const numberedQuery = z.object({
  page: z.coerce.number().int().min(1).default(1),
  page_size: createPageSizeSchema(500, 50),
});

export const getNumberedPage = <T>(
  items: readonly T[],
  { page, page_size }: z.output<typeof numberedQuery>,
) => ({
  ...getOffsetPage(items, { limit: page_size, offset: (page - 1) * page_size }),
  page,
  page_size,
});

/** Query parameters of a list that gets new items at the top while someone pages through it. */
export const cursorQuery = z.object({
  limit: createPageSizeSchema(200, 50),
  cursor: z.base64url().optional(),
});

/**
 * Returns the items after the cursor, in descending order of `getSortKey`. A cursor is a sort value, not an item, so it
 * still works after its item has left the list.
 */
export function getCursorPage<T>(
  items: readonly T[],
  { limit, cursor }: z.output<typeof cursorQuery>,
  getSortKey: (item: T) => string,
): { items: T[]; next_cursor: string | null } {
  const lastSortKey = cursor && Buffer.from(cursor, "base64url").toString();
  const rest = items
    .map((item) => ({ item, sortKey: getSortKey(item) }))
    .filter(({ sortKey }) => !lastSortKey || sortKey < lastSortKey)
    .sort((a, b) => (a.sortKey < b.sortKey ? 1 : -1));
  return {
    items: rest.slice(0, limit).map(({ item }) => item),
    next_cursor: rest.length > limit ? Buffer.from(rest[limit - 1]!.sortKey).toString("base64url") : null,
  };
}

/** Sorts newest first, then by ID. */
export const getNewestFirstKey = ({ created_at, id }: { created_at: string; id: string }) =>
  `${created_at} ${id}`;

/** Puts the rows that need attention first: those with errors, then those with warnings. */
export const sortFaultyFirst = <Row extends Record<"errors" | "warnings", readonly unknown[]>>(
  rows: readonly Row[],
): Row[] =>
  sortBy(rows, ({ errors, warnings }) => {
    if (errors.length > 0) return 0;
    return warnings.length > 0 ? 1 : 2;
  });
