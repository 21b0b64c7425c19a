/** Converts search requests to filters, or returns their errors. */
import { z } from "zod";
import { FINDER_RESULT_CAP } from "#features/keepa/finder-search.ts";
import { searched } from "#service/kernel/lists.ts";
import { TOKEN_COSTS } from "#service/kernel/tokens.ts";
import { bareCode } from "#service/world/products.ts";
import { ROW_TOKENS } from "../reads.ts";
import { MAX_BULK_ASINS, MAX_PER_PAGE } from "../tokens.ts";
import { FIELDS } from "./catalogue.ts";
import type { Field, FieldValue } from "./field.ts";

export interface Filter {
  field: Field;
  passes(value: NonNullable<FieldValue>): boolean;
}

const paging = z.looseObject({
  sort: z.tuple([z.tuple([z.string(), z.enum(["asc", "desc"])])]).default([["current_SALES", "asc"]]),
  perPage: z.number().int().min(1).max(MAX_PER_PAGE).default(50),
  page: z.number().int().min(0).default(0),
});

const comparable = (values: unknown) => [values].flat().map((value) => bareCode(String(value).toLowerCase()));

/** Returns the filter, or an error message. */
function filterOf(key: string, asked: unknown): Filter | string {
  const [, name = key, end] = /^(.+)_(gte|lte)$/.exec(key) ?? [];
  const field = FIELDS.get(name);
  if (!field || (field.kind === "range") !== (end !== undefined)) return `Keepa has no filter “${key}”`;

  if (end) {
    if (typeof asked !== "number") return `${field.label} must be a number`;
    return { field, passes: (value) => (end === "gte" ? Number(value) >= asked : Number(value) <= asked) };
  }
  if (field.kind === "flag") {
    return typeof asked === "boolean"
      ? { field, passes: (value) => value === asked }
      : `${field.label} must be yes or no`;
  }
  if (field.kind === "text") {
    if (typeof asked !== "string") return `${field.label} must be text`;
    return { field, passes: (value) => searched([String(value)], asked, (it) => [it]).length > 0 };
  }
  if (!Array.isArray(asked)) return `${field.label} must be a list`;
  const wanted = new Set(comparable(asked));
  const includes = !name.endsWith("_exclude");
  return { field, passes: (value) => comparable(value).some((it) => wanted.has(it)) === includes };
}

export type Search = Exclude<ReturnType<typeof readSearch>, { errors: string[] }>;

export function readSearch(selection: Record<string, unknown>) {
  const { data, error } = paging.safeParse(selection);
  if (!data) return { errors: error.issues.map(({ path }) => `“${String(path[0])}” isn't valid`) };
  const { sort, perPage, page, ...asked } = data;
  const [[sortName, order]] = sort;
  const sortField = FIELDS.get(sortName);
  const read = Object.entries(asked).map(([key, value]) => filterOf(key, value));

  const errors = [
    ...read.filter((it) => typeof it === "string"),
    ...[...FIELDS.values()]
      .filter(({ name }) => Number(asked[`${name}_gte`]) > Number(asked[`${name}_lte`]))
      .map(({ label }) => `${label}: the minimum is above the maximum`),
    read.length === 0 && "Set at least one filter",
    page * perPage >= FINDER_RESULT_CAP && "A search can only show its first 10,000 results",
    !sortField && `Keepa can't sort by “${sortName}”`,
  ].filter((it) => it !== false);
  if (errors.length > 0 || !sortField) return { errors };

  return {
    filters: read.filter((it) => typeof it !== "string"),
    sortField,
    order,
    perPage,
    page,
    /** Identifies the search, regardless of the order of its filters. */
    key: JSON.stringify([Object.entries(asked).sort(), sort, perPage, page]),
    tokens: TOKEN_COSTS.product_finder + Math.ceil(perPage / 100),
    /** An upper limit, because recently read rows are free. */
    rowTokens: Math.ceil(Math.min(perPage, MAX_BULK_ASINS) * ROW_TOKENS),
  };
}
