import { piecesOf } from "#ui/controls/typed-text.ts";

/** The service reads at most this many entries of a list. */
export const MOST_IMPORT_ENTRIES = 500;

export const splitTags = (text: string) => piecesOf(text, ",");

/** Commas are awkward in a CSV file, so other characters can separate tags too. */
export const splitImportTags = (text: string) => piecesOf(text, /[;,|]/);

export const joinTags = (tags?: readonly string[] | null) => tags?.join(", ") ?? "";
