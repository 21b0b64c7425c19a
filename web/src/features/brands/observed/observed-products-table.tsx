import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { observedEligibilityTone } from "#features/eligibility/vocabulary.ts";
import {
  fbaText,
  formatCountOrUnknown,
  formatMoneyOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { useSaveLead } from "#features/sourcing/lead-saved.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { competitionLink, productPageLink } from "#frame/navigation/page-links.ts";
import { humanizeLabel } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import {
  headed,
  minor,
  NAME_COLUMN,
  OPPORTUNITY_COLUMN,
  PicturedName,
  twoLineFigureColumn,
} from "../parts/columns.tsx";
import { productName } from "./observed-products.ts";

const SOURCE = "amazon_research";

function ObservedEligibilityBadge({ value }: { value: string | null }) {
  if (!value) return <Muted>Not checked</Muted>;
  return <StatusText tone={observedEligibilityTone(value)}>{humanizeLabel(value)}</StatusText>;
}

const COLUMNS: DataTableColumn<ObservedBrandProduct>[] = [
  {
    ...headed("Product"),
    ...NAME_COLUMN,
    cell: (row) => (
      <PicturedName
        name={productName(row)}
        href={productPageLink(row.asin)}
        image={row.image}
        sub={row.asin}
      />
    ),
  },
  {
    ...headed("Subcategory"),
    className: "min-w-32 whitespace-normal",
    priority: "medium",
    cell: (row) => row.subcategory ?? <Muted>Unclassified</Muted>,
  },
  twoLineFigureColumn(
    ["Price", "Featured Offer"],
    (row) => formatMoneyOrUnknown(row.price),
    "No Featured Offer price observed",
  ),
  twoLineFigureColumn(
    ["Offers", "FBA / FBM"],
    (row) => formatCountOrUnknown(row.offers),
    "Offers not checked",
    (row) => `${row.fba_offers ?? "?"} / ${row.fbm_offers ?? "?"}`,
  ),
  twoLineFigureColumn("Amazon sells", (row) => fbaText(row.amazon_present), "Offers not checked"),
  twoLineFigureColumn("Sales rank", (row) => formatRankOrUnknown(row.bsr), "No sales rank observed"),
  minor(
    twoLineFigureColumn(
      ["Price variation", "90 days"],
      (row) => formatPercentOrUnknown(row.price_variation_pct, 1),
      "Needs 3+ observed prices",
    ),
  ),
  { ...headed("Your eligibility"), cell: (row) => <ObservedEligibilityBadge value={row.eligibility} /> },
  OPPORTUNITY_COLUMN,
  ACTIONS_COLUMN,
];
const FEW_COLUMNS = COLUMNS.filter(
  ({ id }) => !["Subcategory", "Amazon sells", "Sales rank", "actions"].includes(id),
);

const leadOf = ({ asin, title }: ObservedBrandProduct, brand: string): NewLead => ({
  asin,
  title: title ?? null,
  brand,
  pack_quantity: 1,
  status: "discovered",
  tags: ["brand-research"],
  source: SOURCE,
  analyze: true,
});

interface ObservedProductsTableProps {
  brand: string;
  rows: ObservedBrandProduct[];
  compact: boolean;
  /** The ASIN in the side panel. */
  chosen?: string;
  onCheck: (product: ObservedBrandProduct) => void;
}

export function ObservedProductsTable({ brand, rows, compact, chosen, onCheck }: ObservedProductsTableProps) {
  const lead = useSaveLead({ fails: "Couldn't save the lead. Try again." });

  function actionsOf(product: ObservedBrandProduct): RowActionSet {
    const { asin } = product;
    const label = productName(product);
    return {
      heading: label,
      menuLabel: `Actions for ${asin}`,
      menu: [
        { label: "Open in Product Research", href: productPageLink(asin) },
        { label: "Buy Box & competition", href: competitionLink(asin) },
        "separator",
        { label: "Save to Leads", onSelect: () => lead.run(leadOf(product, brand)) },
        { label: "Eligibility & fees", onSelect: () => onCheck(product) },
        <OpenOnAmazonMenuItem key="amazon" asin={asin} />,
      ],
      buttons: [
        <SaveToFolderButton
          key="save"
          iconOnly
          variant="plain"
          size="xs"
          item={{
            entity_type: "asin",
            entity_key: asin,
            label,
            data: { brand, source: SOURCE },
            shared: false,
          }}
        />,
        <AddToWatchlistPopover key="watch" compact iconOnly asin={asin} source={SOURCE} />,
      ],
    };
  }

  return (
    <DataTable
      id={compact ? "brand-top-products" : "brand-products"}
      caption={`Observed products of ${brand}`}
      noun="product"
      frame="none"
      rows={rows}
      rowKey={({ asin }) => asin}
      columns={compact ? FEW_COLUMNS : COLUMNS}
      rowActions={actionsOf}
      rowProps={({ asin }) => ({ "aria-current": asin === chosen || undefined })}
    />
  );
}
