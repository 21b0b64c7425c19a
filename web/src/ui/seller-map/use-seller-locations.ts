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

/** What the last load gave, and for which view; null when it failed. */
interface Answer {
  view: SellerMapView;
  geometry: SellerMapGeometry | null;
}

/** Counts the sellers of both layers and loads the map of the chosen view, once there is somebody to show. */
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
  // Without sellers in the US there is nothing to choose, nor a way back from an earlier choice.
  const view = (hasUs && chosenView) || defaultMapView(layers);
  const isLocated = layers.some(({ located }) => located > 0);

  const [answer, setAnswer] = useState<Answer>();
  useEffect(() => {
    if (!isLocated) return;
    let isAwaited = true;
    const hold = (geometry: SellerMapGeometry | null) => {
      if (isAwaited) setAnswer({ view, geometry });
    };
    import("./seller-map.ts").then(({ loadSellerMap }) => loadSellerMap(view)).then(hold, () => hold(null));
    return () => {
      isAwaited = false;
    };
  }, [view, isLocated]);

  const current = answer?.view === view ? answer : undefined;
  const geometry = current?.geometry ?? undefined;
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
    failed: current?.geometry === null,
  };
}
