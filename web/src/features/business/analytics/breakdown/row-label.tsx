/*
 * Renders the label of a breakdown row: a name or muted heading, a detail line and, where units
 * lack a cost, a caution badge. byLayout picks one of two functions that turn a row and its
 * dimension into ProductLine props, and BreakdownRowLabel spreads the result over a default name.
 * The two differ in order: Sleek tests for a product dimension before it looks at unknown rows,
 * while Aura first mutes every row that is not an item.
 */
import type { ComponentProps } from "react";
import type { ProfitBreakdownRow } from "#core/api/records/business-analytics.ts";
import { formatCount, formatInteger, joinWithDots } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import { inventoryCostsHref } from "../profit-tabs.ts";
import { allowedProductImageUrl, type Dimension, isProductDimension } from "./breakdown-rows.ts";

const UNATTRIBUTED_EXPLANATION =
  "Storage, subscription, advertising and other account-level amounts that belong to no single product or order. Shown as its own row so the rows add up to the totals.";

const ROW_KIND_NOTES = {
  unknown: "The app has no stored catalog or order data that says which one this is.",
  unattributed:
    "Charges that belong to no product or order (storage, subscription, account-level fees, reimbursements), so the rows add up to the totals.",
};

type RowLabelProps = Partial<ComponentProps<typeof ProductLine>>;

/**
 * A null or absent count is shown as 0, and Number also accepts a count that arrives as text.
 */
const formatSkuCount = (count: ProfitBreakdownRow["sku_count"]) => formatCount(Number(count ?? 0), "SKU");

const renderMuted = (label: string) => <span className="text-ink-2 aura:italic">{label}</span>;

function getSleekLabelProps(row: ProfitBreakdownRow, dimension: Dimension): RowLabelProps {
  const { kind, label, title, sku, asin, brand, image_url, sku_count } = row;
  if (kind === "unattributed") {
    const detail = (
      <span title={UNATTRIBUTED_EXPLANATION}>Account-level amounts (storage, subscription, ads)</span>
    );
    return { heading: renderMuted(label), detail };
  }
  if (isProductDimension(dimension)) {
    // The SKU appears only in the SKU dimension; if the join comes out empty, the label fills the
    // line.
    const detail = joinWithDots(dimension.value === "sku" && sku, asin, brand) || label;
    return { image: image_url ?? null, name: title || label, detail };
  }
  if (kind === "unknown") {
    const detail = joinWithDots(formatSkuCount(sku_count), "not in your stored catalog data");
    return { heading: renderMuted(label), detail };
  }
  return { detail: formatSkuCount(sku_count) };
}

function getAuraLabelProps(row: ProfitBreakdownRow, dimension: Dimension): RowLabelProps {
  const { kind, label, title, sku, asin, image_url, sku_count } = row;
  if (kind !== "item") return { heading: renderMuted(label), detail: ROW_KIND_NOTES[kind] };
  if (isProductDimension(dimension)) {
    const detail = joinWithDots(sku, asin) || label;
    return { image: allowedProductImageUrl(image_url), name: title || label, detail };
  }
  // Unlike Sleek, a zero or missing count gives false here instead of a text about 0 SKUs.
  return { detail: Number(sku_count) > 0 && formatSkuCount(sku_count) };
}

const getLabelProps = byLayout(getSleekLabelProps, getAuraLabelProps);

/**
 * The spread comes after name, so a product title replaces the row's label. The cost link is built
 * from row.key and needs that key to stand for one SKU, so it appears only for items in the SKU
 * dimension.
 */
export const BreakdownRowLabel = ({ row, dimension }: { row: ProfitBreakdownRow; dimension: Dimension }) => (
  <ProductLine name={row.label} {...getLabelProps(row, dimension)}>
    {Number(row.missing_cost_units) > 0 && (
      <div className="mt-0.5 flex flex-wrap items-center gap-x-2">
        <Badge variant="caution">{formatInteger(row.missing_cost_units)} without a buy cost</Badge>
        {dimension.value === "sku" && row.kind === "item" && (
          <LinkButton href={inventoryCostsHref(row.key)} variant="link" size="xs">
            Add buy cost
          </LinkButton>
        )}
      </div>
    )}
  </ProductLine>
);
