/*
 * Finds the products that match a search and returns them in the requested order. Each product
 * becomes a `Day`, each filter narrows the list that the previous one left, and the rest is sorted
 * by one field. Filters and sorting read their values through the same kind of getter, which
 * shares the values of slow fields within a workspace, also between searches.
 */
import { HOUR } from "#service/kernel/clock.ts";
import { sortBy } from "#service/kernel/lists.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { Day, type MarketContext } from "../days.ts";
import { getAmazonPresence } from "../rows.ts";
import { createPastDaysReader, createPastRangeField, type Field, type FieldValue } from "./field.ts";
import type { Search } from "./selection.ts";

/** Caches the values of slow fields until the next full hour, so that paging and sorting are fast. */
const getValueCache = defineCache((_: Workspace) => ({
  hour: 0,
  fields: new Map<Field, Map<Product, FieldValue>>(),
}));

function createValueGetter(context: MarketContext, field: Field): (today: Day) => FieldValue {
  if (field.effort === 0) return (today) => field.getValue(today, context);
  const cache = getValueCache(context.workspace);
  const hour = Math.floor(context.now / HOUR);
  // The cache object itself stays and only gets a new hour and an empty map, so all fields expire
  // together. A value read at 10:05 is still used at 10:59, but not at 11:00.
  if (cache.hour !== hour) Object.assign(cache, { hour, fields: new Map() });
  const knownValues = cache.fields.get(field) ?? new Map<Product, FieldValue>();
  cache.fields.set(field, knownValues);
  return (today) => {
    // Asks `has` instead of looking for null, because null is a valid result that would otherwise
    // be calculated again each time.
    if (!knownValues.has(today.product)) knownValues.set(today.product, field.getValue(today, context));
    return knownValues.get(today.product) ?? null;
  };
}

/** The column for `buyBoxStatsAmazon90` shows how often Amazon was present, so sort by that. */
const SORT_FIELD_REPLACEMENTS = new Map([
  [
    "buyBoxStatsAmazon90",
    createPastRangeField(
      "amazonPresence90",
      "Amazon present, 90 days",
      "percent",
      createPastDaysReader(90, getAmazonPresence, { isCheap: true }),
    ),
  ],
]);

export function findProducts(context: MarketContext, { filters, sortField, order }: Search): Product[] {
  let matches = context.workspace.world.products.map((product) => new Day(context, product));
  // A product must pass every filter, so their order doesn't change the result. It decides for how
  // many products the slow fields are calculated.
  for (const { field, isMatch } of sortBy(filters, (filter) => filter.field.effort)) {
    const getValue = createValueGetter(context, field);
    matches = matches.filter((today) => {
      const value = getValue(today);
      // A product without a value fails any filter on that field, even one that excludes values.
      return value !== null && isMatch(value);
    });
  }
  // The replacement only affects sorting. A filter on the same field still uses the field's own
  // values.
  const getSortValue = createValueGetter(context, SORT_FIELD_REPLACEMENTS.get(sortField.name) ?? sortField);
  // A field with several values is sorted by its first one.
  const getSortKey = (today: Day) => {
    const value = getSortValue(today);
    return Array.isArray(value) ? value[0] : value;
  };
  return sortBy(matches, getSortKey, order).map(({ product }) => product);
}
