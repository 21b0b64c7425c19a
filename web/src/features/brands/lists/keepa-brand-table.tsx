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
import { Muted } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { dollars, oneDecimal } from "../parts/brand-format.ts";
import { BrandName, headed, twoLineFigureColumn } from "../parts/columns.tsx";

type Row = KeepaBrandSummary;

export const linkOf = ({ brand }: Row) => brandLink(brand, "keepa");
export const reasonOf = (row: Row) =>
  row.researched_at ? "Keepa had no value for this brand" : "Not researched yet";

export const FIGURES = {
  "Products Keepa tracks": (row: Row) => formatCountOrUnknown(row.asin_total),
  "Avg Buy Box": (row: Row) => dollars(row.avg_buy_box),
  Rating: (row: Row) => oneDecimal(row.avg_rating, " / 5"),
  Sellers: (row: Row) => formatCountOrUnknown(row.seller_count),
  "Amazon sells": (row: Row) => formatPercentOrUnknown(row.sold_by_amazon_pct),
  "Main category": (row: Row) => row.main_category ?? UNKNOWN_TEXT,
};

const COLUMNS: DataTableColumn<Row>[] = [
  {
    ...headed("Brand"),
    className: "w-1/7 min-w-32 max-w-0",
    sticky: "start",
    cell: (row) => <BrandName name={row.brand} href={linkOf(row)} />,
  },
  {
    ...headed(["Opportunity", "0–10"]),
    numeric: true,
    cell: ({ score }) => <OpportunityScoreBadge score={score} />,
  },
  twoLineFigureColumn(["Products", "Keepa tracks"], FIGURES["Products Keepa tracks"], reasonOf),
  twoLineFigureColumn(["Avg Buy Box", "all products"], FIGURES["Avg Buy Box"], reasonOf),
  twoLineFigureColumn(["Rating", "average"], FIGURES.Rating, reasonOf),
  twoLineFigureColumn("Sellers", FIGURES.Sellers, reasonOf),
  twoLineFigureColumn(["Amazon sells", "share of products"], FIGURES["Amazon sells"], reasonOf),
  {
    ...twoLineFigureColumn("Main category", FIGURES["Main category"], reasonOf),
    numeric: false,
    className: "w-1/7 min-w-24 max-w-0",
    priority: "medium",
  },
  {
    ...headed("Researched"),
    priority: "medium",
    cell: (row) => <RelativeTime at={row.researched_at} fallback={<Muted>Not researched</Muted>} />,
  },
  {
    ...headed("Notes"),
    truncate: true,
    className: "w-1/7 min-w-16 max-w-0",
    priority: "medium",
    title: ({ notes }) => notes ?? undefined,
    cell: ({ notes }) => notes,
  },
  ACTIONS_COLUMN,
];
const WITHOUT_NOTES = COLUMNS.filter(({ id }) => id !== "Notes");

export interface KeepaBrandListProps {
  title: string;
  description: string;
  rows: readonly Row[];
  onRemove?: (brand: string) => void;
}

interface KeepaBrandTableProps extends KeepaBrandListProps {
  /** The `brand_key` of the selected brand. */
  selected: string | null;
  onSelect: (key: string) => void;
}

export function KeepaBrandTable({
  title,
  description,
  rows,
  onRemove,
  selected,
  onSelect,
}: KeepaBrandTableProps) {
  function actionsOf(row: Row): RowActionSet {
    const { brand, brand_key } = row;
    const remove = onRemove && {
      label: "Remove from watchlist",
      destructive: true,
      onSelect: () => onRemove(brand),
    };
    return {
      heading: brand,
      menu: [{ label: "Open Keepa brand view", href: linkOf(row) }, remove && "separator", remove],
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
        remove && {
          ...remove,
          name: `Remove ${brand} from watchlist`,
          title: remove.label,
          icon: StarOff,
          iconOnly: true,
        },
      ],
    };
  }

  return (
    <Panel flush title={title} description={description}>
      <DataTable
        id="brand-list-keepa"
        caption={title}
        noun="brand"
        frame="none"
        rows={rows}
        rowKey={({ brand_key }) => brand_key}
        columns={rows.some(({ notes }) => notes) ? COLUMNS : WITHOUT_NOTES}
        rowActions={actionsOf}
        rowProps={({ brand_key }) => ({ "aria-current": brand_key === selected || undefined })}
      />
    </Panel>
  );
}
