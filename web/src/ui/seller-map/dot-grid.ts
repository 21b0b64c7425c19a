/** Land as dots on a hexagonal grid, packed into a text. */
export interface DotGrid {
  /** In the distance between neighbouring dots of a row. */
  width: number;
  height: number;
  /** The distance between rows. */
  ystep: number;
  /** What the grid shows, in degrees. */
  region: { lat: { min: number; max: number }; lng: { min: number; max: number } };
  /** Rows end with "|", runs of dots with ","; a run is its start and length in base 36. */
  rows: string;
}

export type Point = [x: number, y: number];

/** Every other row is shifted by half a step. */
const rowOffset = (row: number) => (row % 2 === 0 ? 0.5 : 0);

/** A line for each run; drawn with dashes of no length and round caps, it becomes its dots. */
export function dotGridPath({ rows, ystep }: DotGrid): string {
  return rows
    .split("|")
    .flatMap((row, index) =>
      row.split(",").map((run) => {
        const [start = Number.NaN, length = 0] = run.split(".").map((digits) => Number.parseInt(digits, 36));
        if (Number.isNaN(start) || !(length > 0)) return "";
        return `M${start + rowOffset(index)} ${Number((index * ystep).toFixed(3))}h${length - 1}`;
      }),
    )
    .join("");
}

/** The place of the grid that is nearest to a point of the earth, on land or not. */
export function snapToDotGrid(grid: DotGrid, longitude: number, latitude: number): Point | null {
  const { lat, lng } = grid.region;
  if (longitude < lng.min || longitude > lng.max || latitude < lat.min || latitude > lat.max) return null;
  const x = (grid.width * (longitude - lng.min)) / (lng.max - lng.min);
  const y = (grid.height * (lat.max - latitude)) / (lat.max - lat.min);
  const row = Math.round(y / grid.ystep);
  const offset = rowOffset(row);
  return [Math.round(x - offset) + offset, row * grid.ystep];
}

/** Reads "DE:10.4,51.1;…"; what makes no sense is left out. */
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
