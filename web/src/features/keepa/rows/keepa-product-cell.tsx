/*
 * Renders the product part of a list row: a thumbnail, a title button that hands the ASIN to
 * `onOpen`, and a secondary line with the ASIN, brand and category. A second component turns the
 * two saved flags of a row into short labels.
 */
import type { ReactNode } from "react";
import type { KeepaRow } from "#core/api/records/keepa.ts";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";

interface KeepaProductCellProps {
  /**
   * Brand and category are optional because some lists have narrower row types. A missing value
   * and null are treated alike: the separator dot disappears together with the text.
   */
  row: Pick<KeepaRow, "asin" | "title" | "image"> & Partial<Pick<KeepaRow, "brand" | "category">>;
  onOpen: (asin: string) => void;
  flags?: ReactNode;
}

export const KeepaProductCell = ({ row, onOpen, flags }: KeepaProductCellProps) => (
  <div className="flex items-center gap-2.5">
    <ProductThumbnail src={row.image} />
    <div className="min-w-0">
      <button
        type="button"
        data-by-key
        className="block max-w-full text-left font-medium text-ink hover:underline"
        onClick={(event) => {
          // Keeps the click from bubbling to a click handler on the row, so that one click calls
          // `onOpen` once.
          event.stopPropagation();
          onOpen(row.asin);
        }}
      >
        <OneLineTitle>{row.title || row.asin}</OneLineTitle>
      </button>
      <div className="truncate text-ink-3 text-label">
        <span className="font-mono">{row.asin}</span>
        {row.brand && ` · ${row.brand}`}
        {row.category && <span className="@max-3xl/table:hidden"> · {row.category}</span>}
      </div>
      {flags}
    </div>
  </div>
);

export const SavedStatusTags = ({ row }: { row: Pick<KeepaRow, "in_leads" | "in_watchlist"> }) =>
  row.in_leads || row.in_watchlist ? (
    <span className="flex gap-2">
      {row.in_leads && <StatusText tone="pass">In leads</StatusText>}
      {row.in_watchlist && <StatusText>Watched</StatusText>}
    </span>
  ) : (
    <span className="sr-only">Not saved</span>
  );
