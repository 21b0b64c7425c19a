/*
 * Sorts the entries of a typed list into valid and invalid order ids. The pattern must match the
 * whole entry, so `123-1234567-12345678` is invalid. No entries give two empty lists.
 */
import { formatFirstEntries, splitReviewList } from "../page/vocabulary.ts";

const ORDER_ID_PATTERN = /^\d{3}-\d{7}-\d{7}$/;

export function parseOrderIds(text: string): { valid: string[]; invalid: string[] } {
  const entries = splitReviewList(text);
  return {
    valid: entries.filter((entry) => ORDER_ID_PATTERN.test(entry)),
    invalid: entries.filter((entry) => !ORDER_ID_PATTERN.test(entry)),
  };
}

export const describeInvalidOrderIds = (invalid: readonly string[]) =>
  `Not order ids: ${formatFirstEntries(invalid, 4)}. An Amazon order id looks like 123-1234567-1234567.`;
