import { type DataPlane, planePrefix } from "../plane.ts";

/** The URL of a request, and the record that it is about, which is the first ID in the path. */
export interface Path {
  url: string;
  record?: string;
}

/**
 * Builds a path in which each argument stays one segment. Arguments can contain anything, even half an emoji if a name
 * was cut off.
 */
export function path(texts: readonly string[], ...segments: string[]): Path {
  const ids = segments.map((segment) => encodeURIComponent(segment.toWellFormed()));
  return { url: String.raw({ raw: texts }, ...ids), record: segments[0] };
}

/** Builds a path that exists for both planes. The Keepa one starts with "/keepa". */
export const pathOn =
  (plane?: DataPlane): typeof path =>
  ([start, ...texts], ...segments) =>
    path([planePrefix(plane) + start, ...texts], ...segments);

/** Creates a form from these values, without the empty ones. */
export function formOf(parts: Record<string, string | File | undefined>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(parts)) if (value) form.append(name, value);
  return form;
}
