/** Generates the world map's data: the land as a grid of dots, and the position of each country's marker. */
import { readFileSync, writeFileSync } from "node:fs";
import { inspect } from "node:util";
import { geoArea, geoCentroid, geoContains } from "d3-geo";
import type { MultiPolygon, Polygon } from "geojson";
import { feature } from "topojson-client";
import type { GeometryCollection, Topology } from "topojson-specification";

const OUTPUT = new URL("../web/src/ui/seller-map/seller-map-data.ts", import.meta.url);

const grid = {
  width: 267,
  height: 100,
  ystep: Math.sqrt(3) / 2,
  region: { lat: { min: -56, max: 75 }, lng: { min: -170, max: 180 } },
};

function readAtlas<Name extends string>(file: string, name: Name) {
  const text = readFileSync(new URL(import.meta.resolve(`world-atlas/${file}.json`)), "utf8");
  const topology: Topology<Record<Name, GeometryCollection<{ name: string }>>> = JSON.parse(text);
  return feature(topology, topology.objects[name]);
}

/** Returns the longitude and latitude of a point in the grid. */
function toDegrees(x: number, y: number): [number, number] {
  const { lat, lng } = grid.region;
  return [
    lng.min + (x * (lng.max - lng.min)) / grid.width,
    lat.max - (y * (lat.max - lat.min)) / grid.height,
  ];
}

/** Formats a row such as " ••• •" as the start and length of each run of dots. */
function formatRow(dots: string): string {
  const runs = [...dots.matchAll(/•+/g)];
  return runs.map((run) => `${run.index.toString(36)}.${run[0].length.toString(36)}`).join();
}

/** Returns the land as rows in the `DotGrid` format. */
function buildLandRows(): string {
  const land = readAtlas("land-110m", "land");
  const rows: string[] = [];
  for (let row = 0; row * grid.ystep <= grid.height; row++) {
    const offset = row % 2 === 0 ? 0.5 : 0;
    let dots = "";
    for (let x = offset; x <= grid.width; x++)
      dots += geoContains(land, toDegrees(x, row * grid.ystep)) ? "•" : " ";
    rows.push(formatRow(dots));
  }
  return rows.join("|");
}

/** The positions of territories that the atlas includes in other countries. */
const EXTRA_POINTS = {
  BQ: [-68.3, 12.2],
  BV: [3.4, -54.4],
  CC: [96.8, -12.2],
  CX: [105.6, -10.5],
  GF: [-53.2, 3.9],
  GP: [-61.5, 16.2],
  MQ: [-61, 14.7],
  RE: [55.5, -21.1],
  SJ: [16, 78.6],
  TK: [-171.8, -9.2],
  YT: [45.2, -12.8],
};

/** The center of each country's largest area. */
function buildCountryPoints(): string {
  const points = new Map<string, number[]>(Object.entries(EXTRA_POINTS));
  const areas = new Map<string, number>();
  for (const { id, properties, geometry } of readAtlas("countries-10m", "countries").features) {
    // The atlas has numeric country codes, which `Intl` can convert.
    const code = properties.name === "Kosovo" ? "XK" : id && new Intl.Locale(`und-${id}`).region;
    if (!code) continue;
    const shape = geometry as Polygon | MultiPolygon;
    const polygons = shape.type === "Polygon" ? [shape.coordinates] : shape.coordinates;
    for (const coordinates of polygons) {
      const polygon: Polygon = { type: "Polygon", coordinates };
      const area = geoArea(polygon);
      if (area <= (areas.get(code) ?? -1)) continue;
      areas.set(code, area);
      points.set(code, geoCentroid(polygon));
    }
  }
  return [...points]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([code, point]) => `${code}:${point.map((degrees) => Number(degrees.toFixed(1))).join()}`)
    .join(";");
}

writeFileSync(
  OUTPUT,
  `// Written by scripts/make-world-dots.ts.
import type { DotGrid } from "./dot-grid.ts";

export const WORLD_DOTS: DotGrid = {
  width: ${grid.width},
  height: ${grid.height},
  ystep: ${grid.ystep},
  region: ${inspect(grid.region)},
  rows: "${buildLandRows()}",
};

export const COUNTRY_POINTS =
  "${buildCountryPoints()}";
`,
);
