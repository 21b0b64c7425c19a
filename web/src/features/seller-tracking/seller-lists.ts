import { splitAndTrim } from "#ui/controls/typed-text.ts";

/** The service reads at most this many entries of a list. */
export const MAX_IMPORT_ENTRIES = 500;

export const splitTags = (text: string) => splitAndTrim(text, ",");

/** Splits the tags in a CSV file. Semicolons and "|" can separate them too, because commas are awkward in CSV files. */
export const splitImportTags = (text: string) => splitAndTrim(text, /[;,|]/);

export const joinTags = (tags?: readonly string[] | null) => tags?.join(", ") ?? "";
