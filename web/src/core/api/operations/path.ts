import { type DataPlane, planePrefix } from "../plane.ts";

/** The URL of a request, and the ID of the record that the request is about. This is the first ID in the path. */
export interface Path {
  url: string;
  recordId?: string;
}

/**
 * Builds a path in which each parameter stays one segment. Parameters can contain anything, even half an emoji if a
 * name was truncated.
 */
export function path(strings: readonly string[], ...segments: string[]): Path {
  const ids = segments.map((segment) => encodeURIComponent(segment.toWellFormed()));
  return { url: String.raw({ raw: strings }, ...ids), recordId: segments[0] };
}

/** Builds a path that exists for both data planes. For Keepa, it starts with "/keepa". */
export const pathForPlane =
  (plane?: DataPlane): typeof path =>
  ([start, ...strings], ...segments) =>
    path([planePrefix(plane) + start, ...strings], ...segments);

/** Creates a form from these values, without the empty ones. */
export function buildForm(fields: Record<string, string | File | undefined>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value);
  return form;
}
