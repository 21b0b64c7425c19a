import { splitLines } from "#features/sellers/seller-search.ts";

/** Splits at line breaks and commas. Keeps duplicates, case and order. */
export const splitKeywords = (text: string) => splitLines(text);

export const splitAsins = (text: string) => splitLines(text.toUpperCase());
