/*
 * Tests the seller map from loading to marker placement: loads are shared and can be retried,
 * places land on the right marker or are counted as off the map, and marker sizes follow counts.
 * Loaded maps are cached per view in module state, so the test with the failing first load has to
 * run before anything else loads the "us" view.
 */
import * as d3 from "d3-geo";
import { expect, test, vi } from "vitest";
import { markerRadius, placeSellerMarkers } from "./markers.ts";
import { type SellerLocationPoint, summarizeSellerLocations } from "./seller-locations.ts";
import { loadSellerMap } from "./seller-map.ts";

// Spying keeps the real d3-geo code but lets a test make a single call fail. Later calls draw the
// real map again.
vi.mock("d3-geo", { spy: true });

/**
 * "US WA" becomes country "US" with state "WA", while "CA" leaves the state undefined.
 */
const summarizePlaces = (...places: string[]) => {
  const points = places.map((place): SellerLocationPoint => {
    const [country, state] = place.split(" ");
    return { country, state };
  });
  return summarizeSellerLocations("amazon", points);
};

test("loads a map only once, but tries again after an error", async () => {
  const build = vi.mocked(d3.geoPath);
  build.mockImplementationOnce(() => {
    throw new Error("No map");
  });
  await expect(loadSellerMap("us")).rejects.toThrow("No map");
  const [first, second] = await Promise.all([loadSellerMap("us"), loadSellerMap("us")]);
  expect(first).toBe(second);
  // One call is the failed load, the other is the retry that both parallel callers share.
  expect(build).toHaveBeenCalledTimes(2);
});

test("places a marker in each state, and counts other places as off the map", async () => {
  const geometry = await loadSellerMap("us");
  const { markers, offMap } = placeSellerMarkers(geometry, [
    summarizePlaces("US WA", "US FL", "US FL", "US PR", "US", "CA"),
  ]);
  expect(markers.map(({ name }) => name)).toEqual(["Florida, US", "Washington, US"]);
  const [florida, washington] = markers;
  expect(florida!.x).toBeGreaterThan(washington!.x);
  expect(florida!.y).toBeGreaterThan(washington!.y);
  // Florida has the highest count, 2. With a width of 975, the expected radius is 29.25.
  expect(florida!.radius.amazon).toBeCloseTo(0.03 * geometry.width);
  // "US PR", "US" without a state, and "CA" have no point on this map.
  expect(offMap).toEqual({ amazon: 3 });
});

test("shows even small countries on the world map", async () => {
  const { markers, offMap } = placeSellerMarkers(await loadSellerMap("world"), [
    summarizePlaces("US PR", "CA", "SG", "MT", "TO"),
  ]);
  expect(markers.map(({ key }) => key)).toEqual(["CA", "MT", "SG", "US"]);
  expect(offMap).toEqual({ amazon: 1 });
});

test("makes a marker's area grow with its count", () => {
  // The expected value equals 2 + 6 * sqrt((4 - 1) / (10 - 1)).
  expect(markerRadius(4, 10, 2, 8)).toBe(5.464101615137754);
  expect(markerRadius(1, 10, 2, 8)).toBe(2);
  expect(markerRadius(10, 10, 2, 8)).toBe(8);
});
