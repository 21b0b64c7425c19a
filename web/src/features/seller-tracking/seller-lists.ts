import { piecesOf } from "#ui/controls/typed-text.ts";

/** The service reads no more of one list. */
export const MOST_IMPORT_ENTRIES = 500;

export const splitTags = (text: string) => piecesOf(text, ",");

/** In a file's cell a comma is a nuisance, so more signs part tags there. */
export const splitImportTags = (text: string) => piecesOf(text, /[;,|]/);

export const joinTags = (tags?: readonly string[] | null) => tags?.join(", ") ?? "";
