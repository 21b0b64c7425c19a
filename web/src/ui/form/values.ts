import { replaceEqualDeep } from "@tanstack/react-query";
import type { FieldValues } from "react-hook-form";

export const isSame = (a: unknown, b: unknown) => replaceEqualDeep(a, b) === a;

const isPlain = (value: unknown): value is FieldValues =>
  typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/**
 * Copies a form's values, because the form changes them in place. Unlike `structuredClone`, this keeps the same file
 * objects.
 */
export function copyOf<Value>(value: Value): Value;
export function copyOf(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyOf);
  if (!isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, copyOf(part)]));
}

export interface EditedParts {
  /** Whether the fields of this part only make sense together, such as an amount and its unit. */
  isOneField?: (part: FieldValues) => boolean;
  /** Returns the id of a list entry. A list is only merged if all its entries have an id. */
  idOf?: (entry: never) => unknown;
}

/**
 * Returns the `next` values, but keeps the fields that were edited since `before`. Without `idOf`, a list counts as one
 * field, because merging it by position would mix up its rows.
 */
export function keepEdits<Value>(current: Value, before: Value, next: Value, parts?: EditedParts): Value;
export function keepEdits(
  current: unknown,
  before: unknown,
  next: unknown,
  parts: EditedParts = {},
): unknown {
  const { isOneField, idOf } = parts;
  if (isPlain(current) && isPlain(before) && isPlain(next) && !isOneField?.(current)) {
    const names = Object.keys({ ...current, ...next });
    return Object.fromEntries(
      names.map((name) => [name, keepEdits(current[name], before[name], next[name], parts)]),
    );
  }
  const isMerged = (list: unknown): list is never[] =>
    idOf !== undefined && Array.isArray(list) && list.every((entry) => idOf(entry as never) !== undefined);
  if (isMerged(current) && isMerged(before) && isMerged(next))
    return keepListEdits(current, before, next, idOf);
  return isSame(current, before) ? next : current;
}

/** Returns `next` with the user's edits reapplied: the entries added, removed or changed since `before`. */
export function keepListEdits<Item>(
  current: readonly Item[],
  before: readonly Item[],
  next: readonly Item[],
  idOf: (item: Item) => unknown = (item) => item,
): Item[] {
  // Reordering is an edit too.
  if (isSame(next, before)) return [...current];
  if (isSame(current, before)) return [...next];
  const [own, old, theirs] = [current, before, next].map((list) => Map.groupBy(list, idOf));
  return [...new Set([...next, ...current].map(idOf))].flatMap((id) => {
    const isEdited = !isSame(own!.get(id), old!.get(id));
    const isAddedByBoth = !old!.has(id) && theirs!.has(id);
    return (isEdited && !isAddedByBoth ? own! : theirs!).get(id) ?? [];
  });
}

/** Returns only the fields that were edited since `before`, for requests that leave the others unchanged. */
export function editsOf<Values extends FieldValues>(
  current: Values,
  before: Values | undefined,
): Partial<Values> {
  const edits: Partial<Values> = {};
  for (const name in current) if (!isSame(current[name], before?.[name])) edits[name] = current[name];
  return edits;
}
