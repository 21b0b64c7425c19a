import { PanelRight, StarOff } from "lucide-react";
import { useState } from "react";
import type { KeepaBrandSummary } from "#core/api/records/brands.ts";
import {
  brandLink,
  formatCountOrUnknown,
  formatPercentOrUnknown,
  UNKNOWN_TEXT,
} from "#features/sellers/entity-format.ts";
import { ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { Button } from "#ui/button.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { formatRelativeTime } from "#ui/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/key-value.tsx";
import { Link } from "#ui/link.tsx";
import { Panel } from "#ui/panel.tsx";
import { RelativeTime } from "#ui/relative-time.tsx";
import { rowSteps, SplitView } from "#ui/split-view.tsx";
import { NoMatches } from "#ui/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { dollars, oneDecimal } from "../parts/brand-format.ts";
import { ACTIONS_COLUMN, BrandName, figureColumn, headed, Muted } from "../parts/columns.tsx";

type Row = KeepaBrandSummary;

const linkOf = ({ brand }: Row) => brandLink(brand, "keepa");
const reasonOf = (row: Row) =>
  row.researched_at ? "Keepa had no value for this brand" : "Not researched yet";

const FIGURES = {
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
    className: "w-full min-w-36 max-w-0",
    cell: (row) => <BrandName name={row.brand} href={linkOf(row)} />,
  },
  {
    ...headed(["Opportunity", "0–10"]),
    numeric: true,
    cell: ({ score }) => <OpportunityScoreBadge score={score} />,
  },
  figureColumn(["Products", "Keepa tracks"], FIGURES["Products Keepa tracks"], reasonOf),
  figureColumn(["Avg Buy Box", "all products"], FIGURES["Avg Buy Box"], reasonOf),
  figureColumn(["Rating", "average"], FIGURES.Rating, reasonOf),
  figureColumn("Sellers", FIGURES.Sellers, reasonOf),
  figureColumn(["Amazon sells", "share of products"], FIGURES["Amazon sells"], reasonOf),
  { ...figureColumn("Main category", FIGURES["Main category"], reasonOf), numeric: false },
  {
    ...headed("Researched"),
    cell: (row) => <RelativeTime at={row.researched_at} fallback={<Muted>Not researched</Muted>} />,
  },
  {
    ...headed("Notes"),
    truncate: true,
    maxWidth: 140,
    title: ({ notes }) => notes ?? undefined,
    cell: ({ notes }) => notes,
  },
  ACTIONS_COLUMN,
];
const WITHOUT_NOTES = COLUMNS.filter(({ id }) => id !== "Notes");

interface KeepaBrandListProps {
  title: string;
  description: string;
  rows: readonly Row[];
  onRemove?: (brand: string) => void;
}

export function KeepaBrandList({ title, description, rows, onRemove }: KeepaBrandListProps) {
  const [text, setText] = useState("");
  const [selected, setSelected] = useState<string | null>(null);
  const wanted = text.trim().toLowerCase();
  const shown = rows.filter((row) =>
    [row.brand, row.main_category].some((name) => name?.toLowerCase().includes(wanted)),
  );
  const open = shown.find(({ brand_key }) => brand_key === selected);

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
          onClick={() => setSelected(brand_key)}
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
    <>
      <FilterBar
        label="Brand list filters"
        search={{
          value: text,
          onChange: setText,
          placeholder: "Brand or category",
          label: "Search these brands",
          slash: false,
        }}
        onClear={() => setText("")}
        actions={
          <span className="text-ink-3 text-label">
            {shown.length} of {rows.length} {rows.length === 1 ? "brand" : "brands"}
          </span>
        }
      />
      {shown.length === 0 ? (
        <NoMatches onClear={() => setText("")}>No brands match “{text.trim()}”.</NoMatches>
      ) : (
        <SplitView
          storageKey="brand-list-keepa"
          inspectorLabel={open?.brand ?? "Brand"}
          caption="Keepa research"
          fullPageHref={open && linkOf(open)}
          {...rowSteps(
            shown.map(({ brand_key }) => brand_key),
            selected,
            setSelected,
          )}
          onClose={() => setSelected(null)}
          inspector={open && <KeepaBrandDetail row={open} onRemove={onRemove} />}
          list={
            <Panel flush title={title} description={description}>
              <DataTable
                id="brand-list-keepa"
                caption={title}
                noun="brand"
                frame="none"
                rows={shown}
                rowKey={({ brand_key }) => brand_key}
                columns={shown.some(({ notes }) => notes) ? COLUMNS : WITHOUT_NOTES}
                rowActions={actionsOf}
                rowProps={({ brand_key }) => ({ "aria-current": brand_key === selected || undefined })}
              />
            </Panel>
          }
        />
      )}
    </>
  );
}

const KeepaBrandDetail = ({ row, onRemove }: { row: Row } & Pick<KeepaBrandListProps, "onRemove">) => (
  <>
    <p className="font-semibold text-subhead">
      <OpportunityScoreBadge score={row.score} />
    </p>
    <KeyValueList>
      {Object.entries(FIGURES).map(([label, textOf]) => (
        <KeyValueRow key={label} label={label}>
          <ValueOrUnknown v={textOf(row)} reason={reasonOf(row)} />
        </KeyValueRow>
      ))}
    </KeyValueList>
    <p className="text-ink-3 text-label">
      {row.researched_at ? `Researched ${formatRelativeTime(row.researched_at)}` : "Not researched yet"}
    </p>
    {row.notes && <p className="wrap-anywhere whitespace-pre-line text-copy text-ink-2">{row.notes}</p>}
    <div className="flex flex-wrap gap-2">
      <Button asChild variant="keepa" size="sm">
        <Link href={linkOf(row)}>Open Keepa brand view</Link>
      </Button>
      {onRemove && (
        <Button variant="danger" size="sm" onClick={() => onRemove(row.brand)}>
          Remove from watchlist
        </Button>
      )}
    </div>
  </>
);
