/*
 * Turns a parsed ASIN list into short sentences: how many are ready, and what was left out and
 * why. It only formats the groups the parser has already separated, in a polite live region, so
 * screen readers hear updates as the user types.
 */
import { formatCount, formatInteger } from "#shared/format.ts";
import { BULK_CHECK_MAX } from "../vocabulary.ts";
import type { AsinCheckList } from "./asin-list.ts";

/** Says which entries of a list will be checked, and which won't. */
export function AsinListSummary({ list, fileName }: { list: AsinCheckList; fileName: string | null }) {
  // Samples are capped: 4 barcodes show three and an ellipsis, 7 invalid entries show five "and 2
  // more". The overflow sentence names BULK_CHECK_MAX, so the list must have been parsed with that
  // default limit.
  const { items, identifiers, invalid, overflow } = list;
  return (
    <div aria-live="polite" className="wrap-anywhere grid gap-1 text-ink-2 text-label">
      {items.length === 0 ? (
        <p>No ASINs yet.</p>
      ) : (
        <p className="font-medium text-ink">
          {formatCount(items.length, "ASIN")} ready to check{fileName && ` from ${fileName}`}.
        </p>
      )}
      {identifiers.length > 0 && (
        <p>
          {formatCount(identifiers.length, "UPC/EAN code")} left out ({identifiers.slice(0, 3).join(", ")}
          {identifiers.length > 3 && "…"}). Eligibility is checked by ASIN only: look the product up in
          Product Research to find its ASIN.
        </p>
      )}
      {invalid.length > 0 && (
        <p className="line-clamp-3">
          Not ASINs, ignored: {invalid.slice(0, 5).join(", ")}
          {invalid.length > 5 && ` and ${formatInteger(invalid.length - 5)} more`}
        </p>
      )}
      {overflow > 0 && (
        <p className="text-warning">
          Only the first {formatInteger(BULK_CHECK_MAX)} are checked; {formatInteger(overflow)} more left out.
        </p>
      )}
    </div>
  );
}
