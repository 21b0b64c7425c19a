/*
 * Feeds small lists of points through the summary, the table rows and the choice of the opening
 * map, and compares the results with counts worked out by hand. The ids matter: points that share
 * one are a single seller, while points with blank ids are a seller each.
 */
import { expect, test } from "vitest";
import {
  defaultMapView,
  type SellerLocationPoint,
  sellerCountRows,
  summarizeSellerLocations,
} from "./seller-locations.ts";

const createPoint = (sellerId: string, country?: string, state?: string): SellerLocationPoint => ({
  sellerId,
  country,
  state,
});
const summarize = (...points: SellerLocationPoint[]) => summarizeSellerLocations("amazon", points);
/**
 * Lists countries before states, each in the order of the summary, so the expected arrays check
 * the sorting too.
 */
const formatPlaces = ({ countries, states }: ReturnType<typeof summarize>) =>
  [...countries, ...states].map(({ key, count }) => `${key} ${count}`);

test.each<[string, SellerLocationPoint[], string[]]>([
  ["takes a missing country from a later offer", [createPoint("a"), createPoint(" a ", "de")], ["DE 1"]],
  [
    "doesn't take a missing state from a later offer",
    [createPoint("a", "US"), createPoint("a", "US", "TX")],
    ["US 1"],
  ],
  ["counts offers without seller ids separately", [createPoint("", "CA"), createPoint(" ", "CA")], ["CA 2"]],
  [
    "recognizes states by code or name",
    [createPoint("a", " us ", "texas"), createPoint("b", "US", "TX")],
    ["US 2", "US-TX 2"],
  ],
  [
    "ignores invalid countries, and states outside the US",
    [createPoint("a", "USA"), createPoint("b", "U1"), createPoint("c", "CA", "TX")],
    ["CA 1"],
  ],
  [
    "sorts places with equal counts by name",
    [createPoint("a", "DE"), createPoint("b", "CA")],
    ["CA 1", "DE 1"],
  ],
])("%s", (_, points, expected) => {
  expect(formatPlaces(summarize(...points))).toEqual(expected);
});

test("counts every seller as either located or unknown", () => {
  const summary = summarize(
    createPoint("a", "US", "Tex."),
    createPoint("a", "FR"),
    createPoint("b"),
    createPoint(""),
    createPoint("", "DE"),
  );
  // Seller "a" keeps its first location, the US, with "Tex." not recognized as a state. It and the
  // blank id in DE are located; "b" and the other blank id are unknown.
  expect(summary).toMatchObject({ sellers: 4, located: 2, unknown: 2, usNoState: 1 });
});

test("lists states below their country, and sellers without a state last", () => {
  const offers = summarize(
    createPoint("a", "US", "TX"),
    createPoint("b", "US"),
    createPoint("c", "US"),
    createPoint("d", "DE"),
  );
  const profiles = summarizeSellerLocations("keepa", [
    createPoint("a", "DE"),
    createPoint("b", "DE"),
    createPoint("c", "DE"),
  ]);
  const rows = sellerCountRows([offers, profiles]);
  // Germany leads with 1 + 3 = 4 against 3 for the United States. "State not given" comes after
  // Texas despite its higher count, because it is added after sorting.
  expect(rows.map(({ name, nested, counts }) => [name, nested, counts])).toEqual([
    ["Germany", false, { amazon: 1, keepa: 3 }],
    ["United States", false, { amazon: 3 }],
    ["Texas", true, { amazon: 1 }],
    ["State not given", true, { amazon: 2 }],
  ]);
  // With no known state, the US row stands alone, without a "State not given" row.
  expect(sellerCountRows([summarize(createPoint("a", "US"))])).toHaveLength(1);
});

test.each([
  [3, 3, "world"],
  [4, 2, "us"],
])("with %i sellers in a US state and %i elsewhere, opens this map: %s", (inState, elsewhere, view) => {
  // Blank ids make every point a separate seller.
  const points = [
    ...Array.from({ length: inState }, () => createPoint("", "US", "TX")),
    ...Array.from({ length: elsewhere }, () => createPoint("", "DE")),
  ];
  // 3 of 6 is only half, so the world map opens; 4 of 6 is more than half.
  expect(defaultMapView([summarize(...points)])).toBe(view);
  // All sellers are in the US here, but without a state there is nothing to mark on its map.
  expect(defaultMapView([summarize(createPoint("", "US"))])).toBe("world");
});
