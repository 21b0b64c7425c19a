/*
 * Checks how packed rows become an SVG path, how locations snap to the grid, and which country
 * entries are kept.
 */
import { expect, test } from "vitest";
import { dotGridPath, parseCountryPoints, snapToDotGrid } from "./dot-grid.ts";
import { WORLD_DOTS } from "./seller-map-data.ts";

test("draws a line for each run, and skips invalid and empty ones", () => {
  // In base 36, "18" is 44; row 0 adds 0.5, and a length of 4 gives h3.
  expect(dotGridPath({ ...WORLD_DOTS, rows: "18.4,1h.2|z.0,!.3||1.1" })).toBe("M44.5 0h3M53.5 0h1M1 2.598h0");
});

test.each([
  [-170, 75, [0.5, 0]],
  [180, -56, [267, 99.59292143521044]],
  [13.4, 52.5, [139.5, 20 * WORLD_DOTS.ystep]],
  [181, 0, null],
  [0, 76, null],
])("snaps %d, %d to %j", (longitude, latitude, point) => {
  expect(snapToDotGrid(WORLD_DOTS, longitude, latitude)).toEqual(point);
});

test("skips invalid country points", () => {
  expect([...parseCountryPoints("AD:1.6,42.5;XX:a,1;;YY;AE:54.3,23.9").keys()]).toEqual(["AD", "AE"]);
});
