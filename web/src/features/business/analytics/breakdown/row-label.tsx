import type { ComponentProps } from "react";
import type { ProfitBreakdownRow } from "#core/api/records/business-analytics.ts";
import { countOf, dotted, formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { ProductLine } from "../../parts/product-line.tsx";
import { inventoryCostsHref } from "../profit-tabs.ts";
import { allowedProductImageUrl, type Dimension, isOfProducts } from "./breakdown-rows.ts";

const UNATTRIBUTED_EXPLANATION =
  "Storage, subscription, advertising and other account-level amounts that belong to no single product or order. Shown as its own row so the rows add up to the totals.";

const ROW_KIND_NOTES = {
  unknown: "The app has no stored catalog or order data that says which one this is.",
  unattributed:
    "Charges that belong to no product or order (storage, subscription, account-level fees, reimbursements), so the rows add up to the totals.",
};

type Line = Partial<ComponentProps<typeof ProductLine>>;

const skusText = (count: ProfitBreakdownRow["sku_count"]) => countOf(Number(count ?? 0), "SKU");

const muted = (label: string) => <span className="text-ink-2 aura:italic">{label}</span>;

const lineOf = byLayout<(row: ProfitBreakdownRow, dimension: Dimension) => Line>(
  ({ kind, label, title, sku, asin, brand, image_url, sku_count }, dimension) => {
    if (kind === "unattributed") {
      const detail = (
        <span title={UNATTRIBUTED_EXPLANATION}>Account-level amounts (storage, subscription, ads)</span>
      );
      return { heading: muted(label), detail };
    }
    if (isOfProducts(dimension)) {
      const detail = dotted(dimension.value === "sku" && sku, asin, brand) || label;
      return { image: image_url ?? null, name: title || label, detail };
    }
    return kind === "unknown"
      ? {
          heading: muted(label),
          detail: dotted(skusText(sku_count), "not in your stored catalog data"),
        }
      : { detail: skusText(sku_count) };
  },
  ({ kind, label, title, sku, asin, image_url, sku_count }, dimension) => {
    if (kind !== "item") return { heading: muted(label), detail: ROW_KIND_NOTES[kind] };
    return isOfProducts(dimension)
      ? { image: allowedProductImageUrl(image_url), name: title || label, detail: dotted(sku, asin) || label }
      : { detail: Number(sku_count) > 0 && skusText(sku_count) };
  },
);

export const BreakdownRowLabel = ({ row, dimension }: { row: ProfitBreakdownRow; dimension: Dimension }) => (
  <ProductLine name={row.label} {...lineOf(row, dimension)}>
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
