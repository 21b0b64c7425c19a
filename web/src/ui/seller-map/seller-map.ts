/*
 * Builds the geometry that seller markers are placed on, either a dotted world map or an outline
 * of the US states. Each geometry carries its own `point` function, which turns a place into
 * coordinates within that map's width and height, or null if the map can't show it. The map data
 * and drawing libraries are imported inside the loaders, so they are fetched only when a view is
 * first needed.
 */
import type { MultiPolygon, Polygon } from "geojson";
import type { GeometryCollection, Topology } from "topojson-specification";
import { dotGridPath, type Point, parseCountryPoints, snapToDotGrid } from "./dot-grid.ts";
import type { SellerMapGeometry } from "./markers.ts";
import { US_STATE_NAMES } from "./places.ts";
import type { SellerMapView } from "./seller-locations.ts";

async function loadWorldMap(): Promise<SellerMapGeometry> {
  const { COUNTRY_POINTS, WORLD_DOTS } = await import("./seller-map-data.ts");
  const pointByCountry = parseCountryPoints(COUNTRY_POINTS);
  return {
    view: "world",
    width: WORLD_DOTS.width,
    height: WORLD_DOTS.height,
    dots: dotGridPath(WORLD_DOTS),
    dotSize: 0.44,
    land: null,
    borders: null,
    // Ignores the state, so all sellers in a country share one point.
    point: (country) => {
      const point = pointByCountry.get(country);
      return point ? snapToDotGrid(WORLD_DOTS, ...point) : null;
    },
  };
}

type UsTopology = Topology<{ states: GeometryCollection<{ name: string }>; nation: GeometryCollection }>;

/** The atlas is already projected, with Alaska and Hawaii below the other states. */
async function loadUsMap(): Promise<SellerMapGeometry> {
  const [{ geoPath }, { feature, mesh }, atlas] = await Promise.all([
    import("d3-geo"),
    import("topojson-client"),
    import("us-atlas/states-albers-10m.json"),
  ]);
  const topology = atlas.default as unknown as UsTopology;
  const { states, nation } = topology.objects;
  // Without a projection, `geoPath` takes coordinates as they are. Setting one here would project
  // the atlas twice.
  const path = geoPath();

  /** Returns the center of a state's largest part, for its marker. */
  const getCenter = (shape: Polygon | MultiPolygon): Point => {
    // A Polygon holds one list of rings, a MultiPolygon a list of those. Wrapping the former gives
    // both the same shape.
    const pieces = shape.type === "Polygon" ? [shape.coordinates] : shape.coordinates;
    const polygons = pieces.map((coordinates): Polygon => ({ type: "Polygon", coordinates }));
    // The centroid of all parts together could be pulled off the mainland by islands.
    const largestPolygon = polygons.reduce((a, b) => (path.area(b) > path.area(a) ? b : a));
    return path.centroid(largestPolygon);
  };
  const centerByState = new Map(
    feature(topology, states).features.map(({ properties, geometry }) => [
      properties.name,
      getCenter(geometry as Polygon | MultiPolygon),
    ]),
  );

  // The border filter `a !== b` keeps only lines between two different states, so the outer edge
  // isn't drawn again over the land.
  return {
    view: "us",
    width: 975,
    height: 610,
    dots: null,
    dotSize: 0,
    land: path(feature(topology, nation)),
    borders: path(mesh(topology, states, (a, b) => a !== b)),
    // For example, "US" and "WA" look up "Washington". An unknown code looks up "", finds nothing
    // and gives null.
    point: (country, state) =>
      (country === "US" && state && centerByState.get(US_STATE_NAMES[state] ?? "")) || null,
  };
}

const mapPromises = new Map<SellerMapView, Promise<SellerMapGeometry>>();

/** Loads each view only once. After an error, the next call tries again. */
export function loadSellerMap(view: SellerMapView): Promise<SellerMapGeometry> {
  let mapPromise = mapPromises.get(view);
  if (!mapPromise) {
    mapPromise = view === "us" ? loadUsMap() : loadWorldMap();
    // Stores the promise before it settles, so that parallel calls share one load.
    mapPromises.set(view, mapPromise);
    // Callers still get the rejection, because they receive `mapPromise` itself and not the
    // promise that `catch` returns.
    mapPromise.catch(() => mapPromises.delete(view));
  }
  return mapPromise;
}
