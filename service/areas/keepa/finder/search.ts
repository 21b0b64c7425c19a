import { HOUR } from "#service/kernel/clock.ts";
import { sorted } from "#service/kernel/lists.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import type { Product } from "#service/world/world.ts";
import { Day, type Reader } from "../days.ts";
import { amazonPresence } from "../rows.ts";
import { type Field, type FieldValue, lookingBack, pastRange } from "./field.ts";
import type { Search } from "./selection.ts";

/** Caches the values of slow fields until the next full hour, so that paging and sorting are fast. */
const remembered = derivedOf((_: Workspace) => ({
  hour: 0,
  fields: new Map<Field, Map<Product, FieldValue>>(),
}));

function valuesOf(reader: Reader, field: Field): (today: Day) => FieldValue {
  if (field.effort === 0) return (today) => field.of(today, reader);
  const memory = remembered(reader.workspace);
  const hour = Math.floor(reader.now / HOUR);
  if (memory.hour !== hour) Object.assign(memory, { hour, fields: new Map() });
  const known = memory.fields.get(field) ?? new Map<Product, FieldValue>();
  memory.fields.set(field, known);
  return (today) => {
    if (!known.has(today.product)) known.set(today.product, field.of(today, reader));
    return known.get(today.product) ?? null;
  };
}

/** The column for `buyBoxStatsAmazon90` shows how often Amazon was present, so sort by that. */
const SORTED_AS = new Map([
  [
    "buyBoxStatsAmazon90",
    pastRange(
      "amazonPresence90",
      "Amazon present, 90 days",
      "percent",
      lookingBack(90, amazonPresence, true),
    ),
  ],
]);

export function findProducts(reader: Reader, { filters, sortField, order }: Search): Product[] {
  let found = reader.workspace.world.products.map((product) => new Day(reader, product));
  for (const { field, passes } of sorted(filters, (filter) => filter.field.effort)) {
    const valueOn = valuesOf(reader, field);
    found = found.filter((today) => {
      const value = valueOn(today);
      return value !== null && passes(value);
    });
  }
  const placeOf = valuesOf(reader, SORTED_AS.get(sortField.name) ?? sortField);
  return sorted(found, (today) => [placeOf(today)].flat()[0], order).map(({ product }) => product);
}
