import { splitLines } from "#features/sellers/seller-search.ts";

/** Line breaks and commas separate. Repeats, letter case and order stay. */
export const splitKeywords = (text: string) => splitLines(text);

export const splitAsins = (text: string) => splitLines(text.toUpperCase());
