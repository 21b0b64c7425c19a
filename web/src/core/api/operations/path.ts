import { type DataPlane, planePrefix } from "../plane.ts";

/** Up to its first id a path names a record. Built right before it is used, so few are kept. */
const records = new Map<string, string>();
const KEPT = 1000;

/** A path whose arguments each stay one segment, whatever they hold: a name that was cut may end in half an emoji. */
export function path(texts: readonly string[], ...segments: string[]): string {
  const ids = segments.map((segment) => encodeURIComponent(segment.toWellFormed()));
  const whole = String.raw({ raw: texts }, ...ids);
  if (records.size >= KEPT) records.clear();
  records.set(whole, `${texts[0]}${ids[0] ?? ""}`);
  return whole;
}

/** The record that a path leads to or into. Undefined for a list and for what there is only one of. */
export const recordOf = (path: string): string | undefined => records.get(path);

/** A `path` that both planes have, the Keepa one below "/keepa". */
export const pathOn =
  (plane?: DataPlane): typeof path =>
  ([start, ...texts], ...segments) =>
    path([planePrefix(plane) + start, ...texts], ...segments);

/** A form of these parts; empty ones are left out. */
export function formOf(parts: Record<string, string | File | undefined>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(parts)) if (value) form.append(name, value);
  return form;
}
