import { useEffect, useMemo, useState } from "react";
import { placeSellerMarkers, type SellerMapGeometry } from "./markers.ts";
import {
  defaultMapView,
  type SellerLocationPoint,
  type SellerMapView,
  sellerCountRows,
  summarizeSellerLocations,
} from "./seller-locations.ts";

export type LocationPoints = readonly SellerLocationPoint[] | undefined;

/** The last map that was loaded, and its view. `geometry` is null if loading failed. */
interface LoadedMap {
  view: SellerMapView;
  geometry: SellerMapGeometry | null;
}

/**
 * Counts the sellers from both sources by place. If any of them has a location, also loads the map for the
 * selected view.
 */
export function useSellerLocations(amazon: LocationPoints, keepa: LocationPoints) {
  const layers = useMemo(
    () => [
      ...(amazon ? [summarizeSellerLocations("amazon", amazon)] : []),
      ...(keepa ? [summarizeSellerLocations("keepa", keepa)] : []),
    ],
    [amazon, keepa],
  );
  const rows = useMemo(() => sellerCountRows(layers), [layers]);
  const hasUs = layers.some(({ countries }) => countries.some(({ key }) => key === "US"));
  const [chosenView, setView] = useState<SellerMapView>();
  // If there are no US sellers, ignore an earlier choice of the view, because the user can no longer change it.
  const view = (hasUs && chosenView) || defaultMapView(layers);
  const isLocated = layers.some(({ located }) => located > 0);

  const [loadedMap, setLoadedMap] = useState<LoadedMap>();
  useEffect(() => {
    if (!isLocated) return;
    let isCurrent = true;
    const storeGeometry = (geometry: SellerMapGeometry | null) => {
      if (isCurrent) setLoadedMap({ view, geometry });
    };
    import("./seller-map.ts")
      .then(({ loadSellerMap }) => loadSellerMap(view))
      .then(storeGeometry, () => storeGeometry(null));
    return () => {
      isCurrent = false;
    };
  }, [view, isLocated]);

  const currentMap = loadedMap?.view === view ? loadedMap : undefined;
  const geometry = currentMap?.geometry ?? undefined;
  const layout = useMemo(() => geometry && placeSellerMarkers(geometry, layers), [geometry, layers]);
  return {
    layers,
    rows,
    view,
    setView,
    isLocated,
    hasUs,
    geometry,
    layout,
    failed: currentMap?.geometry === null,
  };
}
