import type { Point } from "./dot-grid.ts";
import type { LayerCounts, SellerLayerSummary, SellerMapView } from "./seller-locations.ts";

/** The shapes and size of a map view, in SVG units. */
export interface SellerMapGeometry {
  view: SellerMapView;
  width: number;
  height: number;
  /** The land as dots. Null if the view draws `land` and `borders` instead. */
  dots: string | null;
  dotSize: number;
  land: string | null;
  borders: string | null;
  /** Returns the position of a place, or null if this view can't show it. */
  point: (country: string, state: string | null) => Point | null;
}

export interface SellerMarker {
  key: string;
  name: string;
  x: number;
  y: number;
  counts: LayerCounts;
  radius: LayerCounts;
}

export interface SellerMapLayout {
  /** Sorted with the largest first, so that small markers are on top. */
  markers: SellerMarker[];
  /** The number of sellers whose location isn't in this view. */
  offMap: LayerCounts;
}

/** Returns a marker's radius. The marker's area grows with the count. */
export function markerRadius(count: number, maxCount: number, minRadius: number, maxRadius: number): number {
  if (maxCount <= 1 || count <= 1) return minRadius;
  return minRadius + (maxRadius - minRadius) * Math.sqrt((count - 1) / (maxCount - 1));
}

/** The range of the marker radius, as a share of the map's width. */
const RADIUS_SHARES: Record<SellerMapView, [min: number, max: number]> = {
  us: [0.011, 0.03],
  world: [0.009, 0.026],
};

export const getLargestValue = (values: LayerCounts): number => Math.max(0, ...Object.values(values));

export function placeSellerMarkers(
  geometry: SellerMapGeometry,
  summaries: readonly SellerLayerSummary[],
): SellerMapLayout {
  const markers = new Map<string, Omit<SellerMarker, "radius">>();
  const offMap: LayerCounts = {};
  for (const { layer, located, states, countries } of summaries) {
    const places = geometry.view === "us" ? states : countries;
    let placedCount = 0;
    for (const { key, name, country, state, count } of places) {
      const position = geometry.point(country, state);
      if (!position) continue;
      const [x, y] = position;
      const marker = markers.get(key) ?? { key, name, x, y, counts: {} };
      marker.counts[layer] = count;
      markers.set(key, marker);
      placedCount += count;
    }
    if (located > placedCount) offMap[layer] = located - placedCount;
  }

  const sorted = [...markers.values()].sort(
    (a, b) => getLargestValue(b.counts) - getLargestValue(a.counts) || a.name.localeCompare(b.name),
  );
  const maxCount = sorted[0] ? getLargestValue(sorted[0].counts) : 1;
  return {
    markers: sorted.map((marker) => ({ ...marker, radius: getRadii(marker.counts, maxCount, geometry) })),
    offMap,
  };
}

function getRadii(counts: LayerCounts, maxCount: number, { view, width }: SellerMapGeometry): LayerCounts {
  const [minShare, maxShare] = RADIUS_SHARES[view];
  const radii: LayerCounts = {};
  for (const layer of ["amazon", "keepa"] as const) {
    const count = counts[layer];
    if (count) radii[layer] = markerRadius(count, maxCount, minShare * width, maxShare * width);
  }
  return radii;
}
