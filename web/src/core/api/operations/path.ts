import { type DataPlane, planePrefix } from "../plane.ts";

/** A path whose arguments each stay one segment, whatever they hold: a name that was cut may end in half an emoji. */
export const path = (texts: TemplateStringsArray, ...segments: string[]): string =>
  String.raw({ raw: texts }, ...segments.map((segment) => encodeURIComponent(segment.toWellFormed())));

/** A `path` that both planes have, the Keepa one below "/keepa". */
export const pathOn =
  (plane?: DataPlane): typeof path =>
  (texts, ...segments) =>
    planePrefix(plane) + path(texts, ...segments);

/** A form of these parts; empty ones are left out. */
export function formOf(parts: Record<string, string | File | undefined>): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(parts)) if (value) form.append(name, value);
  return form;
}
