/*
 * Lists the brands found by a search, with columns and actions that fit the data source. Column
 * sets for both sources are built once when the module loads, and the table picks one by
 * `actions.source`. The component holds no state: selection goes up as a `brand_key`, and watching
 * and research go through `HitActions`, the contract that the detail card uses too.
 */
import { PanelRight, Star } from "lucide-react";
import type { DataPlane } from "#core/api/plane.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { formatCountOrUnknown, productImageUrl } from "#features/sellers/entity-format.ts";
import { EntityThumb } from "#features/sellers/entity-parts.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { getWatchHint } from "../parts/brand-actions.ts";
import { BrandName, createFigureColumn, createHeading } from "../parts/columns.tsx";
import { BRAND_SOURCE_LABELS, brandSampleLink, RESEARCH_LABELS } from "./brand-search.ts";

/**
 * Shared with the detail card, so an unknown total is explained in the same words in both places.
 */
export const UNKNOWN_TOTAL_REASON = "Keepa returns a total only for an exact brand match";

export interface HitActions {
  source: DataPlane;
  isWatched(hit: BrandSearchHit): boolean;
  toggleWatch(hit: BrandSearchHit): void;
  research(hit: BrandSearchHit): void;
  /**
   * Covers the whole list, not one hit: while it is true, the research action is disabled in each
   * row.
   */
  isResearching: boolean;
}

/**
 * Shows at most three thumbnails, so a hit with five samples shows the first three. Each one is
 * named by title, then ASIN, then brand, since the image is the sole content of the link and the
 * link needs a readable name.
 */
const SampleProducts = ({ hit, source }: { hit: BrandSearchHit; source: DataPlane }) => (
  <span className="flex gap-1">
    {hit.sample.slice(0, 3).map(({ asin, title, image }) => {
      const name = title || asin || hit.brand;
      const thumbnail = <EntityThumb key={name} src={productImageUrl(image)} alt={name} size={28} />;
      return asin ? (
        <Link
          key={asin}
          href={brandSampleLink(asin, source)}
          title={name}
          aria-label={name}
          className="rounded-ctl"
        >
          {thumbnail}
        </Link>
      ) : (
        thumbnail
      );
    })}
    {hit.sample.length === 0 && <MutedText>None returned</MutedText>}
  </span>
);

/**
 * The order of the array is the order of the columns. The source is fixed when the columns are
 * built, so the cells can use it for links without receiving it with each row.
 */
function createColumns(source: DataPlane): DataTableColumn<BrandSearchHit>[] {
  // Returns an array of one or none to spread into the list, so a column left out for Amazon
  // leaves no gap or false entry behind.
  const includeIfKeepa = (column: DataTableColumn<BrandSearchHit>) => (source === "keepa" ? [column] : []);
  return [
    {
      ...createHeading(["Brand", BRAND_SOURCE_LABELS[source]]),
      className: "w-2/5 min-w-40 max-w-0",
      cell: ({ brand }) => <BrandName name={brand} href={brandLink(brand, source)} />,
    },
    ...includeIfKeepa(
      createFigureColumn(["Products", "Keepa tracks"], (hit) => formatCountOrUnknown(hit.asin_total), {
        unknownReason: UNKNOWN_TOTAL_REASON,
      }),
    ),
    createFigureColumn(["In results", "this search"], (hit) => formatCountOrUnknown(hit.in_results)),
    { ...createHeading("Sample products"), cell: (hit) => <SampleProducts hit={hit} source={source} /> },
    {
      ...createHeading("Categories"),
      priority: "medium",
      truncate: true,
      className: "w-3/5 min-w-28 max-w-0 text-ink-2",
      // The cell is truncated, so the title carries the full list of categories.
      title: ({ categories }) => categories.join(" · "),
      // Joining an empty list gives an empty string, which is falsy and brings up the fallback
      // text.
      cell: ({ categories }) => categories.join(" · ") || <MutedText>None returned</MutedText>,
    },
    {
      ...createHeading(["Observed", "by you"]),
      numeric: true,
      // A count of 0 and a missing count both read "None".
      cell: ({ observed_products: count }) => (count ? formatInteger(count) : <MutedText>None</MutedText>),
    },
    ...includeIfKeepa({
      ...createHeading("Researched"),
      cell: (hit) => <RelativeTime timestamp={hit.researched_at} fallback={<MutedText>Not yet</MutedText>} />,
    }),
    ACTIONS_COLUMN,
  ];
}

/**
 * Building both sets here keeps each array the same between renders. Building them in the
 * component would hand the table a new array each time.
 */
const COLUMNS = { keepa: createColumns("keepa"), amazon: createColumns("amazon") };

interface BrandHitsTableProps {
  hits: BrandSearchHit[];
  isSearching: boolean;
  /** The `brand_key` of the selected brand. */
  selectedKey: string | null;
  /**
   * Receives the `brand_key`, not the displayed name, so that it can be compared with
   * `selectedKey`.
   */
  onSelect: (key: string) => void;
  actions: HitActions;
}

export function BrandHitsTable({ hits, isSearching, selectedKey, onSelect, actions }: BrandHitsTableProps) {
  const { source } = actions;

  // Each action is defined once and used in the menu and as a button. The button versions spread
  // the shared action first and then add or replace fields, so the order matters: the research
  // button ends up with the short label "Research" but keeps the same handler and disabled state.
  function getRowActions(hit: BrandSearchHit): RowActionSet {
    const { brand, brand_key } = hit;
    const isWatched = actions.isWatched(hit);
    const detailsAction = { label: "Show details", onSelect: () => onSelect(brand_key) };
    const researchAction = {
      label: RESEARCH_LABELS[source],
      disabled: actions.isResearching,
      onSelect: () => actions.research(hit),
    };
    // The label states what a click will do, so it is the opposite of the current state. The
    // button also reports the state itself through `pressed`.
    const watchAction = {
      label: isWatched ? "Stop watching" : "Watch brand",
      onSelect: () => actions.toggleWatch(hit),
    };
    return {
      heading: brand,
      menu: [
        detailsAction,
        { label: "Open brand view", href: brandLink(brand, source) },
        "separator",
        researchAction,
        watchAction,
      ],
      buttons: [
        {
          ...watchAction,
          name: isWatched ? `Remove ${brand} from watchlist` : `Watch ${brand}`,
          title: getWatchHint(isWatched),
          icon: Star,
          iconOnly: true,
          pressed: isWatched,
          className: "aria-pressed:[&_svg]:fill-current",
        },
        {
          ...detailsAction,
          name: `Details for ${brand}`,
          title: "Show details beside the list",
          icon: PanelRight,
          iconOnly: true,
        },
        { ...researchAction, label: "Research", variant: source },
      ],
    };
  }

  // Rows are keyed by `brand_key`, which must be unique among the hits. The same key decides which
  // row gets `aria-current`.
  return (
    <DataTable
      id={`brands-discover-${source}`}
      caption="Brands found"
      noun="brand"
      frame="none"
      rows={hits}
      rowKey={({ brand_key }) => brand_key}
      columns={COLUMNS[source]}
      refetching={isSearching}
      rowActions={getRowActions}
      rowProps={({ brand_key }) => ({ "aria-current": brand_key === selectedKey || undefined })}
      onRowOpen={({ brand_key }) => onSelect(brand_key)}
    />
  );
}
