import { PanelRight, Star } from "lucide-react";
import type { DataPlane } from "#core/api/plane.ts";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { formatCountOrUnknown, productImageUrl } from "#features/sellers/entity-format.ts";
import { EntityThumb } from "#features/sellers/entity-parts.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import type { RowActionSet } from "#ui/table/row-actions.tsx";
import { ACTIONS_COLUMN } from "#ui/table/row-actions.tsx";
import { watchHint } from "../parts/brand-actions.ts";
import { BrandName, headed, twoLineFigureColumn } from "../parts/columns.tsx";
import { BRAND_SOURCE_LABELS, brandSampleLink, RESEARCH_LABELS } from "./brand-search.ts";

export const NO_TOTAL = "Keepa returns a total only for an exact brand match";

export interface HitActions {
  source: DataPlane;
  isWatched(hit: BrandSearchHit): boolean;
  toggle(hit: BrandSearchHit): void;
  research(hit: BrandSearchHit): void;
  researching: boolean;
}

const Samples = ({ hit, source }: { hit: BrandSearchHit; source: DataPlane }) => (
  <span className="flex gap-1">
    {hit.sample.slice(0, 3).map(({ asin, title, image }) => {
      const name = title || asin || hit.brand;
      const thumb = <EntityThumb key={name} src={productImageUrl(image)} alt={name} size={28} />;
      return asin ? (
        <Link
          key={asin}
          href={brandSampleLink(asin, source)}
          title={name}
          aria-label={name}
          className="rounded-ctl"
        >
          {thumb}
        </Link>
      ) : (
        thumb
      );
    })}
    {hit.sample.length === 0 && <Muted>None returned</Muted>}
  </span>
);

function columnsOf(source: DataPlane): DataTableColumn<BrandSearchHit>[] {
  const keepaOnly = (column: DataTableColumn<BrandSearchHit>) => (source === "keepa" ? [column] : []);
  return [
    {
      ...headed(["Brand", BRAND_SOURCE_LABELS[source]]),
      className: "w-2/5 min-w-40 max-w-0",
      cell: ({ brand }) => <BrandName name={brand} href={brandLink(brand, source)} />,
    },
    ...keepaOnly(
      twoLineFigureColumn(
        ["Products", "Keepa tracks"],
        (hit) => formatCountOrUnknown(hit.asin_total),
        NO_TOTAL,
      ),
    ),
    twoLineFigureColumn(["In results", "this search"], (hit) => formatCountOrUnknown(hit.in_results)),
    { ...headed("Sample products"), cell: (hit) => <Samples hit={hit} source={source} /> },
    {
      ...headed("Categories"),
      priority: "medium",
      truncate: true,
      className: "w-3/5 min-w-28 max-w-0 text-ink-2",
      title: ({ categories }) => categories.join(" · "),
      cell: ({ categories }) => categories.join(" · ") || <Muted>None returned</Muted>,
    },
    {
      ...headed(["Observed", "by you"]),
      numeric: true,
      cell: ({ observed_products: count }) => (count ? formatInteger(count) : <Muted>None</Muted>),
    },
    ...keepaOnly({
      ...headed("Researched"),
      cell: (hit) => <RelativeTime at={hit.researched_at} fallback={<Muted>Not yet</Muted>} />,
    }),
    ACTIONS_COLUMN,
  ];
}

const COLUMNS = { keepa: columnsOf("keepa"), amazon: columnsOf("amazon") };

interface BrandHitsTableProps {
  hits: BrandSearchHit[];
  searching: boolean;
  /** The `brand_key` of the selected brand. */
  selected: string | null;
  onSelect: (key: string) => void;
  actions: HitActions;
}

export function BrandHitsTable({ hits, searching, selected, onSelect, actions }: BrandHitsTableProps) {
  const { source } = actions;

  function actionsOf(hit: BrandSearchHit): RowActionSet {
    const { brand, brand_key } = hit;
    const isWatched = actions.isWatched(hit);
    const details = { label: "Show details", onSelect: () => onSelect(brand_key) };
    const research = {
      label: RESEARCH_LABELS[source],
      disabled: actions.researching,
      onSelect: () => actions.research(hit),
    };
    const watch = { label: isWatched ? "Stop watching" : "Watch brand", onSelect: () => actions.toggle(hit) };
    return {
      heading: brand,
      menu: [
        details,
        { label: "Open brand view", href: brandLink(brand, source) },
        "separator",
        research,
        watch,
      ],
      buttons: [
        {
          ...watch,
          name: isWatched ? `Remove ${brand} from watchlist` : `Watch ${brand}`,
          title: watchHint(isWatched),
          icon: Star,
          iconOnly: true,
          pressed: isWatched,
          className: "aria-pressed:[&_svg]:fill-current",
        },
        {
          ...details,
          name: `Details for ${brand}`,
          title: "Show details beside the list",
          icon: PanelRight,
          iconOnly: true,
        },
        { ...research, label: "Research", variant: source },
      ],
    };
  }

  return (
    <DataTable
      id={`brands-discover-${source}`}
      caption="Brands found"
      noun="brand"
      frame="none"
      rows={hits}
      rowKey={({ brand_key }) => brand_key}
      columns={COLUMNS[source]}
      refetching={searching}
      rowActions={actionsOf}
      rowProps={({ brand_key }) => ({ "aria-current": brand_key === selected || undefined })}
      onRowOpen={({ brand_key }) => onSelect(brand_key)}
    />
  );
}
