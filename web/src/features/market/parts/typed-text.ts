import { splitLines } from "#features/sellers/seller-search.ts";

/** Any ten capitals and digits: books go by their ISBN. */
export const isCompleteAsin = (text: string) => /^[A-Z0-9]{10}$/.test(text);

/** Line breaks and commas separate. Repeats, letter case and order stay. */
export const splitKeywords = (text: string) => splitLines(text);

export const splitAsins = (text: string) => splitLines(text.toUpperCase());
