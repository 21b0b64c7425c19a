/*
 * Renders observed products as a table, in a full or a compact set of columns, with actions for
 * each row. The cells turn missing values into a text that says what is unknown. The row actions
 * either link to another page, save the product as a lead, folder item or watchlist entry, or hand
 * it back to the parent through onCheck. The parent owns the selection and returns it as
 * selectedAsin, which marks the matching row.
 */
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import type { NewLead } from "#core/api/records/sourcing.ts";
import { getObservedEligibilityTone } from "#features/eligibility/vocabulary.ts";
import {
  fbaText,
  formatCountOrUnknown,
  formatMoneyOrUnknown,
  formatPercentOrUnknown,
  formatRankOrUnknown,
} from "#features/sellers/entity-format.ts";
import { AddToWatchlistPopover } from "#features/sourcing/add-to-watchlist.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { useSaveLead } from "#features/sourcing/use-save-lead.ts";
import { getCompetitionLink, getProductPageLink } from "#frame/navigation/page-links.ts";
import { humanizeLabel } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { OpenOnAmazonMenuItem } from "#ui/product/product-links.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import {
  createFigureColumn,
  createHeading,
  hideInNarrowTable,
  NAME_COLUMN,
  NameWithImage,
  OPPORTUNITY_COLUMN,
} from "../parts/columns.tsx";
import { getProductName } from "./observed-products.ts";

/**
 * Sent with leads, folder items and watchlist entries alike, so that all three name the same
 * source.
 */
const SOURCE = "amazon_research";

function ObservedEligibilityBadge({ value }: { value: string | null }) {
  // Covers null and the empty string, the same values that the eligibility filter counts as
  // "unchecked".
  if (!value) return <MutedText>Not checked</MutedText>;
  return <StatusText tone={getObservedEligibilityTone(value)}>{humanizeLabel(value)}</StatusText>;
}

/**
 * The array order is the order of the columns. Options that follow a spread override it, so a
 * column's own className or priority has to come after createHeading.
 */
const COLUMNS: DataTableColumn<ObservedBrandProduct>[] = [
  {
    ...createHeading("Product"),
    ...NAME_COLUMN,
    // The ASIN is repeated below the name, which keeps it visible when a title is present. Without
    // a title, both lines show the ASIN.
    cell: (row) => (
      <NameWithImage
        name={getProductName(row)}
        href={getProductPageLink(row.asin)}
        image={row.image}
        sub={row.asin}
      />
    ),
  },
  {
    ...createHeading("Subcategory"),
    className: "min-w-32 whitespace-normal",
    priority: "medium",
    cell: (row) => row.subcategory ?? <MutedText>Unclassified</MutedText>,
  },
  createFigureColumn(["Price", "Featured Offer"], (row) => formatMoneyOrUnknown(row.price), {
    unknownReason: "No Featured Offer price observed",
  }),
  createFigureColumn(["Offers", "FBA / FBM"], (row) => formatCountOrUnknown(row.offers), {
    unknownReason: "Offers not checked",
    // Each count falls back separately: 2 FBA offers and an unknown FBM count give "2 / ?". A
    // count of 0 is a known value and stays "0".
    getSecondLine: (row) => `${row.fba_offers ?? "?"} / ${row.fbm_offers ?? "?"}`,
  }),
  createFigureColumn("Amazon sells", (row) => fbaText(row.amazon_present), {
    unknownReason: "Offers not checked",
  }),
  createFigureColumn("Sales rank", (row) => formatRankOrUnknown(row.bsr), {
    unknownReason: "No sales rank observed",
  }),
  hideInNarrowTable(
    createFigureColumn(
      ["Price variation", "90 days"],
      (row) => formatPercentOrUnknown(row.price_variation_pct, 1),
      { unknownReason: "Needs 3+ observed prices" },
    ),
  ),
  {
    ...createHeading("Your eligibility"),
    cell: (row) => <ObservedEligibilityBadge value={row.eligibility} />,
  },
  OPPORTUNITY_COLUMN,
  ACTIONS_COLUMN,
];
/**
 * Matches columns by the id from createHeading, which is the heading text, or both lines joined by
 * a space, as in "Price Featured Offer". Rewording one of the headings listed here without
 * changing this list would bring its column back into the compact table.
 */
const COMPACT_COLUMNS = COLUMNS.filter(
  ({ id }) => !["Subcategory", "Amazon sells", "Sales rank", "actions"].includes(id),
);

/**
 * Builds the lead from the ASIN and title only. The brand comes from the table's prop, and the
 * other fields are the same for each product. A missing title is sent as null, not replaced by the
 * ASIN.
 */
const toNewLead = ({ asin, title }: ObservedBrandProduct, brand: string): NewLead => ({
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
  selectedAsin?: string;
  /**
   * Receives the whole product, not just its ASIN, so the parent can keep it when the row is gone.
   */
  onCheck: (product: ObservedBrandProduct) => void;
}

export function ObservedProductsTable({
  brand,
  rows,
  compact,
  selectedAsin,
  onCheck,
}: ObservedProductsTableProps) {
  // Created once for the table, because a hook can't be called in getRowActions, which runs per
  // row.
  const saveLead = useSaveLead({ errorMessage: "Couldn't save the lead. Try again." });

  // Builds the menu and the buttons of one row. The closures capture the product, so an action
  // applies to the row it was opened on. The name, or the ASIN if there is no title, serves as the
  // heading and as the label of the saved folder item.
  function getRowActions(product: ObservedBrandProduct): RowActionSet {
    const { asin } = product;
    const label = getProductName(product);
    return {
      heading: label,
      menuLabel: `Actions for ${asin}`,
      menu: [
        { label: "Open in Product Research", href: getProductPageLink(asin) },
        { label: "Buy Box & competition", href: getCompetitionLink(asin) },
        "separator",
        { label: "Save to Leads", onSelect: () => saveLead.run(toNewLead(product, brand)) },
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

  // The two variants have separate ids, so the table can tell them apart. For rows that aren't
  // selected, aria-current is undefined rather than false, which makes React leave the attribute
  // out.
  return (
    <DataTable
      id={compact ? "brand-top-products" : "brand-products"}
      caption={`Observed products of ${brand}`}
      noun="product"
      frame="none"
      rows={rows}
      rowKey={({ asin }) => asin}
      columns={compact ? COMPACT_COLUMNS : COLUMNS}
      rowActions={getRowActions}
      rowProps={({ asin }) => ({ "aria-current": asin === selectedAsin || undefined })}
    />
  );
}
