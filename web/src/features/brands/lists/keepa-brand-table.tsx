/*
 * Defines the table of Keepa brands, along with the figure formatters, link and unknown-value
 * reason that the detail pane also uses. Columns are built once from those formatters, so table
 * and pane show a figure the same way. On render, the table picks a column set depending on
 * whether a row has notes and builds the actions of each row. It holds no selection itself: it
 * marks the row whose key it is given and reports a new choice through a callback.
 */
import { PanelRight, StarOff } from "lucide-react";
import type { KeepaBrandSummary } from "#core/api/records/brands.ts";
import {
  formatCountOrUnknown,
  formatPercentOrUnknown,
  UNKNOWN_TEXT,
} from "#features/sellers/entity-format.ts";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { formatDecimalOrUnknown, formatDollarsOrUnknown } from "../parts/brand-format.ts";
import { BrandName, createFigureColumn, createHeading } from "../parts/columns.tsx";

type Row = KeepaBrandSummary;

/**
 * Built from the brand name and not from `brand_key`.
 */
export const getKeepaBrandUrl = ({ brand }: Row) => brandLink(brand, "keepa");
/**
 * Tells apart the two causes of an empty figure: without a `researched_at` the brand has no
 * research yet, and with one Keepa supplied no value.
 */
export const getUnknownReason = (row: Row) =>
  row.researched_at ? "Keepa had no value for this brand" : "Not researched yet";

/**
 * The keys are the labels shown in the detail pane, and `COLUMNS` looks formatters up by them.
 * Changing a key changes the visible text and needs the same change there.
 */
export const FIGURE_FORMATTERS = {
  "Products Keepa tracks": (row: Row) => formatCountOrUnknown(row.asin_total),
  "Avg Buy Box": (row: Row) => formatDollarsOrUnknown(row.avg_buy_box),
  Rating: (row: Row) => formatDecimalOrUnknown(row.avg_rating, " / 5"),
  Sellers: (row: Row) => formatCountOrUnknown(row.seller_count),
  "Amazon sells": (row: Row) => formatPercentOrUnknown(row.sold_by_amazon_pct),
  "Main category": (row: Row) => row.main_category ?? UNKNOWN_TEXT,
};

/**
 * Settings after a spread override the helper's result, so order matters. "Main category" goes
 * through `createFigureColumn` to get its unknown-value handling, then sets `numeric: false`
 * because it holds text.
 */
const COLUMNS: DataTableColumn<Row>[] = [
  {
    ...createHeading("Brand"),
    className: "w-1/7 min-w-32 max-w-0",
    sticky: "start",
    cell: (row) => <BrandName name={row.brand} href={getKeepaBrandUrl(row)} />,
  },
  {
    ...createHeading(["Opportunity", "0–10"]),
    numeric: true,
    cell: ({ score }) => <OpportunityScoreBadge score={score} />,
  },
  createFigureColumn(["Products", "Keepa tracks"], FIGURE_FORMATTERS["Products Keepa tracks"], {
    unknownReason: getUnknownReason,
  }),
  createFigureColumn(["Avg Buy Box", "all products"], FIGURE_FORMATTERS["Avg Buy Box"], {
    unknownReason: getUnknownReason,
  }),
  createFigureColumn(["Rating", "average"], FIGURE_FORMATTERS.Rating, { unknownReason: getUnknownReason }),
  createFigureColumn("Sellers", FIGURE_FORMATTERS.Sellers, { unknownReason: getUnknownReason }),
  createFigureColumn(["Amazon sells", "share of products"], FIGURE_FORMATTERS["Amazon sells"], {
    unknownReason: getUnknownReason,
  }),
  {
    ...createFigureColumn("Main category", FIGURE_FORMATTERS["Main category"], {
      unknownReason: getUnknownReason,
    }),
    numeric: false,
    className: "w-1/7 min-w-24 max-w-0",
    priority: "medium",
  },
  {
    ...createHeading("Researched"),
    priority: "medium",
    cell: (row) => (
      <RelativeTime timestamp={row.researched_at} fallback={<MutedText>Not researched</MutedText>} />
    ),
  },
  {
    ...createHeading("Notes"),
    truncate: true,
    className: "w-1/7 min-w-16 max-w-0",
    priority: "medium",
    // Notes can be cut off in the cell, so the full text is also given as the title. Null becomes
    // undefined, which means no title.
    title: ({ notes }) => notes ?? undefined,
    cell: ({ notes }) => notes,
  },
  ACTIONS_COLUMN,
];
/**
 * Depends on the column headed "Notes" having exactly that id. If the heading text or the way ids
 * are made changes, the filter removes nothing.
 */
const COLUMNS_WITHOUT_NOTES = COLUMNS.filter(({ id }) => id !== "Notes");

export interface KeepaBrandListProps {
  title: string;
  description: string;
  rows: readonly Row[];
  /**
   * Takes the brand name. Leave it out for lists that don't support removal, and the remove
   * actions disappear from the row menu and buttons.
   */
  onRemove?: (brand: string) => void;
}

interface KeepaBrandTableProps extends KeepaBrandListProps {
  /** The `brand_key` of the selected brand. */
  selectedKey: string | null;
  /**
   * Receives the `brand_key`, unlike `onRemove`, which receives the brand name.
   */
  onSelect: (key: string) => void;
}

/**
 * Controlled by its parent: clicking the details button only calls `onSelect`, and the highlight
 * moves when a new `selectedKey` comes back.
 */
export function KeepaBrandTable({
  title,
  description,
  rows,
  onRemove,
  selectedKey,
  onSelect,
}: KeepaBrandTableProps) {
  function getRowActions(row: Row): RowActionSet {
    const { brand, brand_key } = row;
    // Undefined without `onRemove`. The separator depends on it as well, so the menu doesn't end
    // in a stray divider.
    const removeAction = onRemove && {
      label: "Remove from watchlist",
      destructive: true,
      onSelect: () => onRemove(brand),
    };
    // The remove button spreads the menu action, so both run the same handler. Its `name` adds the
    // brand because the button shows only an icon, and the details button's `aria-label` does
    // likewise.
    return {
      heading: brand,
      menu: [
        { label: "Open Keepa brand view", href: getKeepaBrandUrl(row) },
        removeAction && "separator",
        removeAction,
      ],
      buttons: [
        <Button
          key="details"
          variant="plain"
          size="icon-xs"
          aria-label={`Details for ${brand}`}
          title="Details"
          onClick={() => onSelect(brand_key)}
        >
          <PanelRight aria-hidden="true" />
        </Button>,
        removeAction && {
          ...removeAction,
          name: `Remove ${brand} from watchlist`,
          title: removeAction.label,
          icon: StarOff,
          iconOnly: true,
        },
      ],
    };
  }

  // The notes column appears only if a row here has non-empty notes. As the brand list passes
  // filtered rows, the column can come and go while the user searches. `|| undefined` turns false
  // into an absent `aria-current`, so only the selected row carries the attribute.
  return (
    <Panel flush title={title} description={description}>
      <DataTable
        id="brand-list-keepa"
        caption={title}
        noun="brand"
        frame="none"
        rows={rows}
        rowKey={({ brand_key }) => brand_key}
        columns={rows.some(({ notes }) => notes) ? COLUMNS : COLUMNS_WITHOUT_NOTES}
        rowActions={getRowActions}
        rowProps={({ brand_key }) => ({ "aria-current": brand_key === selectedKey || undefined })}
      />
    </Panel>
  );
}
