import { type DataPlane, planePrefix } from "../plane.ts";

/** Where a request goes, and the record that it is about: the first id in the path. */
export interface Path {
  url: string;
  record?: string;
}

/** A path whose arguments each stay one segment, whatever they hold: a name that was cut may end in half an emoji. */
export function path(texts: readonly string[], ...segments: string[]): Path {
  const ids = segments.map((segment) => encodeURIComponent(segment.toWellFormed()));
  return { url: String.raw({ raw: texts }, ...ids), record: segments[0] };
}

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
