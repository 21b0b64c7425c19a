/*
 * Renders a legend with totals, the map or whatever stands in for it, notes on sellers the map
 * leaves out, and a table of counts. useSellerLocations turns the two lists of points into layers,
 * rows and a map layout, and holds the selected view, which the filter changes through setView.
 * The legend and table need only the layers and rows, so they are there while the map loads and
 * after it fails. The notes also read the layout, and leave out the off-map counts until it
 * exists.
 */
import { formatInteger } from "#shared/format.ts";
import { SegmentedFilter } from "../filter/segmented-filter.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { Skeleton } from "../status/skeleton.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "../table/table.tsx";
import {
  type LayerCounts,
  SELLER_LAYER_LABELS,
  SELLER_LAYER_SOURCES,
  type SellerCountRow,
  type SellerLayer,
  type SellerLayerSummary,
  type SellerMapView,
  sellerCountText,
} from "./seller-locations.ts";
import { SellerMapCanvas } from "./seller-map-canvas.tsx";
import { type LocationPoints, useSellerLocations } from "./use-seller-locations.ts";

/**
 * The ratio only sizes the placeholder. The drawn map takes its proportions from its geometry, so
 * if the two differ, the page jumps when the map appears.
 */
const VIEWS: Record<SellerMapView, { label: string; name: string; ratio: string }> = {
  world: { label: "World", name: "World map with seller counts by country", ratio: "267 / 100" },
  us: {
    label: "United States",
    name: "Map of the United States with seller counts by state",
    ratio: "975 / 610",
  },
};
const VIEW_ITEMS = (["world", "us"] as const).map((value) => ({ value, label: VIEWS[value].label }));

/**
 * These must match the marker colors in SellerMapCanvas, where amazon is a disc in the info color
 * and keepa a ring in the notable color.
 */
const LEGEND_COLORS: Record<SellerLayer, string> = { amazon: "bg-info", keepa: "bg-notable" };

/** If there is enough room, puts the table to the right of the map and its notes. */
const TABLE_BESIDE_MAP =
  "@min-[52rem]:grid-cols-[minmax(0,1fr)_20rem] @min-[52rem]:grid-rows-[auto_auto_1fr] @min-[52rem]:gap-x-8";

interface SellerLocationMapProps {
  /** The locations of the sellers with live offers. */
  amazon?: LocationPoints;
  /** The locations from seller profiles. */
  keepa?: LocationPoints;
  /**
   * Gives the map a smaller maximum width. The table isn't affected.
   */
  compact?: boolean;
}

/** Shows where a product's sellers are, on a map and in a table with all counts. */
export function SellerLocationMap({ amazon, keepa, compact = false }: SellerLocationMapProps) {
  const { layers, rows, view, setView, isLocated, hasUs, geometry, layout, failed } = useSellerLocations(
    amazon,
    keepa,
  );
  // This return has to stay below the hook, because React needs the same hooks to run on every
  // render. It also covers an empty list of layers.
  if (!layers.some(({ sellers }) => sellers > 0))
    return <p className="text-ink-2">No offers to place on the map.</p>;

  const { name, ratio } = VIEWS[view];
  const renderMap = () => {
    // The order of these checks matters. Without any location there is nothing to wait for, and a
    // failed load has to be noticed before missing geometry, or the placeholder could stay
    // forever.
    if (!isLocated)
      return <MapMessage>None of these sellers has a location to map. The counts are below.</MapMessage>;
    if (failed) return <MapMessage>The map didn't load. The table below has every count.</MapMessage>;
    if (!geometry || !layout) return <Skeleton className="w-full" style={{ aspectRatio: ratio }} />;
    // The key remounts the canvas when the view changes, so a marker shown in the old view isn't
    // carried over to the new one.
    return <SellerMapCanvas key={view} geometry={geometry} layout={layout} label={name} />;
  };

  return (
    <div data-slot="seller-location-map" className="@container min-w-0">
      <div
        className={mergeClasses(
          "grid grid-cols-[minmax(0,1fr)] gap-4",
          isLocated && !failed && TABLE_BESIDE_MAP,
        )}
      >
        <div className="col-span-full flex min-h-8 flex-wrap items-center justify-between gap-x-6 gap-y-2">
          <ul aria-label="Map layers" className="flex flex-wrap gap-x-4 gap-y-1 text-label">
            {layers.map(({ layer, sellers }) => (
              <li key={layer} className="flex items-center gap-2">
                <span
                  aria-hidden="true"
                  className={mergeClasses("size-2 rounded-[2px]", LEGEND_COLORS[layer])}
                />
                <span className="font-medium">{SELLER_LAYER_LABELS[layer]}</span>
                <span className="text-ink-2">· {sellerCountText(sellers)}</span>
              </li>
            ))}
          </ul>
          {hasUs && <SegmentedFilter label="Map view" items={VIEW_ITEMS} value={view} onChange={setView} />}
        </div>
        <div className="grid min-w-0 gap-4">
          <div className={mergeClasses("mx-auto w-full", compact ? "max-w-xl" : "max-w-3xl")}>
            {renderMap()}
          </div>
          <SellerMapNotes layers={layers} offMap={layout?.offMap ?? {}} view={view} />
        </div>
        <SellerCountsTable layers={layers} rows={rows} />
        <div className="text-ink-3 text-label">
          <p>Country or US state, never a street address.</p>
          {layers.map(({ layer }) => (
            <p key={layer}>
              {SELLER_LAYER_LABELS[layer]}: {SELLER_LAYER_SOURCES[layer]}.
            </p>
          ))}
          {layers.length > 1 && <p>A seller in both sources counts once in each.</p>}
        </div>
      </div>
    </div>
  );
}

const MapMessage = ({ children }: { children: string }) => (
  <p className="py-6 text-center text-ink-2">{children}</p>
);

interface SellerMapNotesProps {
  layers: readonly SellerLayerSummary[];
  /**
   * A layer without an entry has no sellers off the map.
   */
  offMap: LayerCounts;
  view: SellerMapView;
}

const OFF_MAP_REASONS: Record<SellerMapView, string> = {
  us: "outside the US or with no state, so not on this view",
  world: "in places this map can't draw",
};

/** Says how many sellers the map doesn't show, and why. */
export function SellerMapNotes({ layers, offMap, view }: SellerMapNotesProps) {
  // Gives up to two notes for a layer. They never count the same seller twice, because off-map
  // counts are taken from located sellers only. With 3 of 10 sellers in Germany, the US view says
  // "Live offers: 3 sellers outside the US or with no state, so not on this view."
  const notes = layers.flatMap(({ layer, unknown }) =>
    [
      { count: unknown, reason: "with no location" },
      { count: offMap[layer] ?? 0, reason: OFF_MAP_REASONS[view] },
    ]
      .filter(({ count }) => count > 0)
      .map(({ count, reason }) => `${SELLER_LAYER_LABELS[layer]}: ${sellerCountText(count)} ${reason}.`),
  );
  if (notes.length === 0) return null;
  return (
    <ul className="text-ink-2 text-label">
      {notes.map((note) => (
        <li key={note}>{note}</li>
      ))}
    </ul>
  );
}

/**
 * The layers decide the columns and their order; each row's counts are looked up by layer.
 */
interface SellerCountsProps {
  layers: readonly SellerLayerSummary[];
  rows: readonly SellerCountRow[];
}

/**
 * Beside the map, the table spans two grid rows, so that the source notes fit under the map in the
 * first column.
 */
const SellerCountsTable = ({ layers, rows }: SellerCountsProps) => (
  <div className="row-span-2 self-start border-rule border-y">
    <Table aria-label="Sellers by place" density="compact" resizableColumns={false}>
      <TableHeader>
        <TableRow>
          <TableHead>Place</TableHead>
          {layers.map(({ layer }) => (
            <TableHead key={layer} numeric>
              {SELLER_LAYER_LABELS[layer]}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {rows.map(({ key, name, nested, counts }) => {
          // Zeros get the faintest color in any row, so this class only applies to cells with a
          // count.
          const countClass = nested ? "text-ink-2" : undefined;
          return (
            <TableRow key={key}>
              <TableCell className={nested ? "pl-7 text-ink-2" : undefined}>{name}</TableCell>
              {layers.map(({ layer }) => (
                <TableCell key={layer} numeric className={counts[layer] ? countClass : "text-ink-3"}>
                  {formatInteger(counts[layer] ?? 0)}
                </TableCell>
              ))}
            </TableRow>
          );
        })}
        {layers.some(({ unknown }) => unknown > 0) && (
          <TableRow className="text-ink-3">
            <TableCell>No location</TableCell>
            {layers.map(({ layer, unknown }) => (
              <TableCell key={layer} numeric>
                {formatInteger(unknown)}
              </TableCell>
            ))}
          </TableRow>
        )}
      </TableBody>
    </Table>
  </div>
);
