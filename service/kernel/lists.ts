import { z } from "zod";
import { refuseField } from "./refusal.ts";

/** If an amount is stored as a string, convert it with `Number`. Otherwise, it won't be sorted by its value. */
type Sortable = string | number | boolean | null | undefined;

type Limit = string | number | null;

const collator = new Intl.Collator("en", { numeric: true });
const isMissing = (value: Sortable) =>
  value === null || value === undefined || value === "" || Number.isNaN(value);

/** Missing values come last in both directions. Equal values keep their order. */
export function sorted<T>(all: readonly T[], by: (item: T) => Sortable, order: "asc" | "desc" = "asc"): T[] {
  const sign = order === "asc" ? 1 : -1;
  return all
    .map((item) => {
      const value = by(item);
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
 * Sorts by one of `keys`, in descending order if it starts with a minus ("-roi_pct"). Refuses unknown keys with 422.
 */
export function sortedByKey<T>(
  all: readonly T[],
  keys: Record<string, (item: T) => Sortable>,
  sort: string,
): T[] {
  const key = sort.replace(/^-/, "");
  if (!Object.hasOwn(keys, key))
    refuseField("query", "sort", `Sort by one of: ${Object.keys(keys).join(", ")}`);
  return sorted(all, keys[key]!, key === sort ? "asc" : "desc");
}

const folded = (text: string) => text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();

/** Returns the items that contain every search word, ignoring case and accents. An empty search returns all items. */
export function searched<T>(
  all: readonly T[],
  text: string | null | undefined,
  textsOf: (item: T) => readonly (string | null | undefined)[],
): readonly T[] {
  const words = folded(text ?? "").match(/\S+/g);
  if (!words) return all;
  return all.filter((item) => {
    const own = folded(textsOf(item).join(" "));
    return words.every((word) => own.includes(word));
  });
}

/** Whether a figure is within the limits. An unknown figure is only accepted if there are no limits. */
export function isWithin(figure: () => number | null, min?: Limit, max?: Limit): boolean {
  if ((min ?? max ?? null) === null) return true;
  const value = figure();
  return value !== null && value >= Number(min ?? -Infinity) && value <= Number(max ?? Infinity);
}

export const pageSize = (most: number, usual: number) =>
  z.coerce.number().int().min(1).max(most).default(usual);

/** Query parameters of a list with an offset. */
export const offsetQuery = z.object({
  limit: pageSize(500, 50),
  offset: z.coerce.number().int().min(0).default(0),
});

export const offsetPage = <T>(all: readonly T[], { limit, offset }: z.output<typeof offsetQuery>) => ({
  items: all.slice(offset, offset + limit),
  total: all.length,
});

/** Query parameters of a list with page numbers, which start at 1. */
export const numberedQuery = z.object({
  page: z.coerce.number().int().min(1).default(1),
  page_size: pageSize(500, 50),
});

export const numberedPage = <T>(all: readonly T[], { page, page_size }: z.output<typeof numberedQuery>) => ({
  ...offsetPage(all, { limit: page_size, offset: (page - 1) * page_size }),
  page,
  page_size,
});

/** Query parameters of a list that gets new items at the top while someone pages through it. */
export const cursorQuery = z.object({ limit: pageSize(200, 50), cursor: z.base64url().optional() });

/**
 * Returns the items after the cursor, in descending order of `placeOf`. A cursor is a sort value, not an item, so it
 * still works after its item has left the list.
 */
export function cursorPage<T>(
  all: readonly T[],
  { limit, cursor }: z.output<typeof cursorQuery>,
  placeOf: (item: T) => string,
): { items: T[]; next_cursor: string | null } {
  const last = cursor && Buffer.from(cursor, "base64url").toString();
  const rest = all
    .map((item) => ({ item, place: placeOf(item) }))
    .filter(({ place }) => !last || place < last)
    .sort((a, b) => (a.place < b.place ? 1 : -1));
  return {
    items: rest.slice(0, limit).map(({ item }) => item),
    next_cursor: rest.length > limit ? Buffer.from(rest[limit - 1]!.place).toString("base64url") : null,
  };
}

/** Sorts newest first, then by ID. */
export const newestFirst = ({ created_at, id }: { created_at: string; id: string }) => `${created_at} ${id}`;

/** Puts the rows that need attention first: those with errors, then those with warnings. */
export const faultyFirst = <Row extends Record<"errors" | "warnings", readonly unknown[]>>(
  rows: readonly Row[],
): Row[] => sorted(rows, ({ errors, warnings }) => (errors.length > 0 ? 0 : warnings.length > 0 ? 1 : 2));
