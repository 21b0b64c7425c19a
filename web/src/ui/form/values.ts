import { replaceEqualDeep } from "@tanstack/react-query";
import type { FieldValues } from "react-hook-form";

export const isSame = (a: unknown, b: unknown) => replaceEqualDeep(a, b) === a;

const isPlain = (value: unknown): value is FieldValues =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** The form changes its values in place. Unlike `structuredClone`, this leaves a chosen file the same file. */
export function copyOf<Value>(value: Value): Value;
export function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, copyOf(part)]));
}

/** Picks out the parts whose members only make sense together, such as an amount and its unit. */
export type IsOneField = (part: FieldValues) => boolean;

/**
 * The `next` values, but for the fields that were edited since `before`. A list counts as one field: by their
 * places, its rows would be mixed up.
 */
export function keepEdits<Value>(current: Value, before: Value, next: Value, isOneField?: IsOneField): Value;
export function keepEdits(
  current: unknown,
  before: unknown,
  next: unknown,
  isOneField?: IsOneField,
): unknown {
  if (!isPlain(current) || !isPlain(before) || !isPlain(next) || isOneField?.(current))
    return isSame(current, before) ? next : current;
  const names = Object.keys({ ...current, ...next });
  return Object.fromEntries(
    names.map((name) => [name, keepEdits(current[name], before[name], next[name], isOneField)]),
  );
}

/** The list of choices `next`, with what was added and without what was removed since `before`. */
export function keepListEdits<Item>(
  current: readonly Item[],
  before: readonly Item[],
  next: readonly Item[],
  idOf: (item: Item) => unknown = (item) => item,
): Item[] {
  const without = (list: readonly Item[], others: readonly Item[]) => {
    const ids = new Set(others.map(idOf));
    return list.filter((item) => !ids.has(idOf(item)));
  };
  return [...without(next, without(before, current)), ...without(current, [...before, ...next])];
}

/** Only the fields that were edited since `before`, for a request that leaves the others as they are. */
export function editsOf<Values extends FieldValues>(
  current: Values,
  before: Values | undefined,
): Partial<Values> {
  const edits: Partial<Values> = {};
  for (const name in current) if (!isSame(current[name], before?.[name])) edits[name] = current[name];
  return edits;
}
