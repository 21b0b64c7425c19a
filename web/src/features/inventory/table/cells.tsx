/*
 * Holds the small cell parts that the inventory tables are built from: status, tags, reorder
 * quantity and the product cell. Each takes its data from the row it is given and keeps no state.
 * The product cell combines the tags with the thumbnail, the title and the text folded in from
 * hidden columns, and it falls back to the SKU when a row has no title.
 */
import { Boxes, EyeOff } from "lucide-react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { formatInteger } from "#shared/format.ts";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import type { TableDensity } from "#ui/table/density.ts";
import { UnknownCell } from "#ui/table/table.tsx";
import { getStatusDisplay } from "../data/inventory-texts.ts";
import { isPurchaseOnlyRow } from "../data/rows.ts";

export interface InventoryRowProps {
  row: InventoryRow;
}

/**
 * The wording and tone come from `getStatusDisplay`, which the days-left cells also use for their
 * tooltip, so a status is described the same way in both.
 */
export function InventoryStatusPill({ row }: InventoryRowProps) {
  const { label, description, tone } = getStatusDisplay(row);
  return (
    <StatusText tone={tone} title={description}>
      {label}
    </StatusText>
  );
}

/**
 * There is no entry for "UNLISTED", so a channel has to be checked before it is looked up here.
 */
const CHANNEL_TITLES = { FBA: "Fulfilled by Amazon", FBM: "Fulfilled by you (merchant)" };
/**
 * `shrink-0` keeps the tags whole in a tight cell, where the SKU beside them is truncated instead.
 */
const TAG_CLASS = "shrink-0 font-medium text-ink-2";

/**
 * For an unlisted row the expression is false, which React renders as nothing. The same check
 * narrows the type to the two channels that have a title.
 */
export const ChannelTag = ({ channel }: Pick<InventoryRow, "channel">) =>
  channel !== "UNLISTED" && (
    <span title={CHANNEL_TITLES[channel]} className={TAG_CLASS}>
      {channel}
    </span>
  );

export const PurchasesTag = ({ row }: InventoryRowProps) =>
  isPurchaseOnlyRow(row) && (
    <span title="Units from your buy costs, not from an Amazon report" className={TAG_CLASS}>
      Your purchases
    </span>
  );

/** Shown instead of a figure that doesn't apply. */
export const NotApplicable = ({ title }: { title?: string }) => (
  <span title={title} className="text-ink-3">
    None
  </span>
);

/** The small text under a cell's figure. */
export const SUBTEXT_CLASS = "block text-ink-3 text-meta";

/**
 * The null check has to come first: in JavaScript `null <= 0` is true, so an unknown quantity
 * would otherwise read as "None". A quantity of 0 gives "None", and 24 is shown as a figure,
 * highlighted only if `reorder_now` is set.
 */
export function ReorderCell({ row: { reorder_qty, reorder_now } }: InventoryRowProps) {
  if (reorder_qty === null) return <UnknownCell reason="No sales pace yet" />;
  if (reorder_qty <= 0) return <NotApplicable />;
  return (
    <span className={reorder_now ? "font-semibold text-warning" : undefined}>
      {formatInteger(reorder_qty)}
    </span>
  );
}

/**
 * Needs an entry for each table density, since the product cell looks the size up directly. `as
 * const` keeps the values as literal sizes and not plain strings.
 */
const THUMBNAIL_SIZES = { compact: "sm", regular: "md", comfortable: "roomy" } as const;

/** `foldedText` is the text that replaces the columns that a narrow table hides. */
export const ProductCell = ({
  row,
  foldedText,
  density,
}: InventoryRowProps & { foldedText: string; density: TableDensity }) => (
  <>
    <span className="grid shrink-0 place-items-center *:[grid-area:1/1] @max-3xl/table:hidden">
      <ProductThumbnail src={row.image} size={THUMBNAIL_SIZES[density]} />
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
        {foldedText}
      </span>
    </span>
  </>
);
