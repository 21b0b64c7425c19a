import { replaceEqualDeep } from "@tanstack/react-query";
import type { FieldValues } from "react-hook-form";

/** `replaceEqualDeep` returns the first value itself if both have the same content. */
export const isSame = (a: unknown, b: unknown) => replaceEqualDeep(a, b) === a;

const isPlainObject = (value: unknown): value is FieldValues =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/**
 * Copies a form's values, because the form changes them in place. Unlike `structuredClone`, this keeps the same file
 * objects.
 */
export function copyOf<Value>(value: Value): Value;
export function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, copyOf(part)]));
}

export interface MergeOptions {
  /** Whether the fields of this part only make sense together, such as an amount and its unit. */
  isOneField?: (part: FieldValues) => boolean;
  /** Returns the id of a list entry. A list is only merged if all its entries have an id. */
  getId?: (entry: never) => unknown;
}

/**
 * Returns the `next` values, but keeps the fields that were edited since `original`. Without `getId`, a list counts as
 * one field, because merging it by position would mix up its rows.
 */
export function keepEdits<Value>(current: Value, original: Value, next: Value, options?: MergeOptions): Value;
export function keepEdits(
  current: unknown,
  original: unknown,
  next: unknown,
  options: MergeOptions = {},
): unknown {
  const { isOneField, getId } = options;
  if (isPlainObject(current) && isPlainObject(original) && isPlainObject(next) && !isOneField?.(current)) {
    const names = Object.keys({ ...current, ...next });
    return Object.fromEntries(
      names.map((name) => [name, keepEdits(current[name], original[name], next[name], options)]),
    );
  }
  const isMergeable = (list: unknown): list is never[] =>
    getId !== undefined && Array.isArray(list) && list.every((entry) => getId(entry as never) !== undefined);
  if (isMergeable(current) && isMergeable(original) && isMergeable(next))
    return keepListEdits(current, original, next, getId);
  return isSame(current, original) ? next : current;
}

/** Returns `next` with the user's edits reapplied: the entries added, removed or changed since `original`. */
export function keepListEdits<Item>(
  current: readonly Item[],
  original: readonly Item[],
  next: readonly Item[],
  getId: (item: Item) => unknown = (item) => item,
): Item[] {
  // Reordering is an edit too.
  if (isSame(next, original)) return [...current];
  if (isSame(current, original)) return [...next];
  const currentById = Map.groupBy(current, getId);
  const originalById = Map.groupBy(original, getId);
  const nextById = Map.groupBy(next, getId);
  const ids = new Set([...nextById.keys(), ...currentById.keys()]);
  return [...ids].flatMap((id) => {
    const isEdited = !isSame(currentById.get(id), originalById.get(id));
    const isAddedByBoth = !originalById.has(id) && nextById.has(id);
    const source = isEdited && !isAddedByBoth ? currentById : nextById;
    return source.get(id) ?? [];
  });
}

/** Returns only the fields that were edited since `original`, for requests that leave the others unchanged. */
export function getEdits<Values extends FieldValues>(
  current: Values,
  original: Values | undefined,
): Partial<Values> {
  const edits: Partial<Values> = {};
  for (const name in current) if (!isSame(current[name], original?.[name])) edits[name] = current[name];
  return edits;
}
