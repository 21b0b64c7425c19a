import { Boxes, EyeOff } from "lucide-react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { formatInteger } from "#shared/format.ts";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import type { TableDensity } from "#ui/table/density.ts";
import { UnknownCell } from "#ui/table/table.tsx";
import { isPurchaseOnlyRow } from "../data/rows.ts";
import { stockStatusOf } from "../data/words.ts";

export interface OfRow {
  row: InventoryRow;
}

export function InventoryStatusPill({ row }: OfRow) {
  const { label, description, tone } = stockStatusOf(row);
  return (
    <StatusText tone={tone} title={description}>
      {label}
    </StatusText>
  );
}

const CHANNELS = { FBA: "Fulfilled by Amazon", FBM: "Fulfilled by you (merchant)" };
const TAG = "shrink-0 font-medium text-ink-2";

export const ChannelTag = ({ channel }: Pick<InventoryRow, "channel">) =>
  channel !== "UNLISTED" && (
    <span title={CHANNELS[channel]} className={TAG}>
      {channel}
    </span>
  );

export const PurchasesTag = ({ row }: OfRow) =>
  isPurchaseOnlyRow(row) && (
    <span title="Units from your buy costs, not from an Amazon report" className={TAG}>
      Your purchases
    </span>
  );

/** Shown instead of a figure that doesn't apply. */
export const None = ({ title }: { title?: string }) => (
  <span title={title} className="text-ink-3">
    None
  </span>
);

/** The small text under a cell's figure. */
export const UNDER_FIGURE = "block text-ink-3 text-meta";

export function ReorderCell({ row: { reorder_qty, reorder_now } }: OfRow) {
  if (reorder_qty === null) return <UnknownCell reason="No sales pace yet" />;
  if (reorder_qty <= 0) return <None />;
  return (
    <span className={reorder_now ? "font-semibold text-warning" : undefined}>
      {formatInteger(reorder_qty)}
    </span>
  );
}

const THUMBNAILS = { compact: "sm", regular: "md", comfortable: "roomy" } as const;

/** `folded` is the text that replaces the columns that a narrow table hides. */
export const ProductCell = ({ row, folded, density }: OfRow & { folded: string; density: TableDensity }) => (
  <>
    <span className="grid shrink-0 place-items-center *:[grid-area:1/1] @max-3xl/table:hidden">
      <ProductThumbnail src={row.image} size={THUMBNAILS[density]} />
      {!row.image && row.is_bundle && <Boxes role="img" aria-label="Bundle" className="size-4 text-ink-3" />}
    </span>
    <span className="min-w-0">
      <span className="font-medium text-ink">
        <OneLineTitle>{row.title ?? row.seller_sku}</OneLineTitle>
      </span>
      <span className="flex items-center gap-1.5 text-ink-3 text-meta">
        <ChannelTag channel={row.channel} />
        <PurchasesTag row={row} />
        <span className="truncate">{row.seller_sku}</span>
        {row.asin && <span className="shrink-0 max-2xl:hidden">· {row.asin}</span>}
        {row.hidden && <EyeOff role="img" aria-label="Hidden" className="size-3 shrink-0" />}
      </span>
      <span data-fold="low" className="whitespace-normal text-ink-3 text-meta">
        {folded}
      </span>
    </span>
  </>
);
