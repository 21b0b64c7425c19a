/** The land on a map as dots in a hexagonal grid, packed into a string. */
export interface DotGrid {
  /** The width, in units of the distance between two dots in a row. */
  width: number;
  height: number;
  /** The distance between rows. */
  ystep: number;
  /** The area that the grid covers, in degrees. */
  region: { lat: { min: number; max: number }; lng: { min: number; max: number } };
  /**
   * Rows are separated by "|" and runs of dots by ",". A run is its start and length in base 36, separated by
   * ".".
   */
  rows: string;
}

export type Point = [x: number, y: number];

/** Every other row is shifted by half a step. */
const getRowOffset = (row: number) => (row % 2 === 0 ? 0.5 : 0);

/** Returns an SVG path with a line for each run. Dashes of zero length with round caps turn the lines into dots. */
export function dotGridPath({ rows, ystep }: DotGrid): string {
  return rows
    .split("|")
    .flatMap((row, index) =>
      row.split(",").map((run) => {
        const [start = Number.NaN, length = 0] = run.split(".").map((digits) => Number.parseInt(digits, 36));
        if (Number.isNaN(start) || !(length > 0)) return "";
        return `M${start + getRowOffset(index)} ${Number((index * ystep).toFixed(3))}h${length - 1}`;
      }),
    )
    .join("");
}

/** Returns the grid point nearest to a location, on land or not. Null if the location is outside the grid. */
export function snapToDotGrid(grid: DotGrid, longitude: number, latitude: number): Point | null {
  const { lat, lng } = grid.region;
  if (longitude < lng.min || longitude > lng.max || latitude < lat.min || latitude > lat.max) return null;
  const x = (grid.width * (longitude - lng.min)) / (lng.max - lng.min);
  const y = (grid.height * (lat.max - latitude)) / (lat.max - lat.min);
  const row = Math.round(y / grid.ystep);
  const offset = getRowOffset(row);
  return [Math.round(x - offset) + offset, row * grid.ystep];
}

/** Parses text such as "DE:10.4,51.1;…". Skips invalid entries. */
export function parseCountryPoints(text: string): Map<string, Point> {
  const points = new Map<string, Point>();
  for (const entry of text.split(";")) {
    const [code, coordinates = ""] = entry.split(":");
    const [longitude = Number.NaN, latitude = Number.NaN] = coordinates.split(",").map(Number.parseFloat);
    if (code && Number.isFinite(longitude) && Number.isFinite(latitude))
      points.set(code, [longitude, latitude]);
  }
  return points;
}
