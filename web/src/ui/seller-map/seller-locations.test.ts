import { expect, test } from "vitest";
import {
  defaultMapView,
  type SellerLocationPoint,
  sellerCountRows,
  summarizeSellerLocations,
} from "./seller-locations.ts";

const point = (sellerId: string, country?: string, state?: string): SellerLocationPoint => ({
  sellerId,
  country,
  state,
});
const summarize = (...points: SellerLocationPoint[]) => summarizeSellerLocations("amazon", points);
const places = ({ countries, states }: ReturnType<typeof summarize>) =>
  [...countries, ...states].map(({ key, count }) => `${key} ${count}`);

test.each<[string, SellerLocationPoint[], string[]]>([
  ["takes a missing country from a later offer", [point("a"), point(" a ", "de")], ["DE 1"]],
  ["doesn't take a missing state from a later offer", [point("a", "US"), point("a", "US", "TX")], ["US 1"]],
  ["counts offers without seller ids separately", [point("", "CA"), point(" ", "CA")], ["CA 2"]],
  [
    "recognizes states by code or name",
    [point("a", " us ", "texas"), point("b", "US", "TX")],
    ["US 2", "US-TX 2"],
  ],
  [
    "ignores invalid countries, and states outside the US",
    [point("a", "USA"), point("b", "U1"), point("c", "CA", "TX")],
    ["CA 1"],
  ],
  ["sorts places with equal counts by name", [point("a", "DE"), point("b", "CA")], ["CA 1", "DE 1"]],
])("%s", (_, points, expected) => {
  expect(places(summarize(...points))).toEqual(expected);
});

test("counts every seller as either located or unknown", () => {
  const summary = summarize(
    point("a", "US", "Tex."),
    point("a", "FR"),
    point("b"),
    point(""),
    point("", "DE"),
  );
  expect(summary).toMatchObject({ sellers: 4, located: 2, unknown: 2, usNoState: 1 });
});

test("lists states below their country, and sellers without a state last", () => {
  const offers = summarize(point("a", "US", "TX"), point("b", "US"), point("c", "US"), point("d", "DE"));
  const profiles = summarizeSellerLocations("keepa", [point("a", "DE"), point("b", "DE"), point("c", "DE")]);
  const rows = sellerCountRows([offers, profiles]);
  expect(rows.map(({ name, nested, counts }) => [name, nested, counts])).toEqual([
    ["Germany", false, { amazon: 1, keepa: 3 }],
    ["United States", false, { amazon: 3 }],
    ["Texas", true, { amazon: 1 }],
    ["State not given", true, { amazon: 2 }],
  ]);
  expect(sellerCountRows([summarize(point("a", "US"))])).toHaveLength(1);
});

test.each([
  [3, 3, "world"],
  [4, 2, "us"],
])("with %i sellers in a US state and %i elsewhere, opens this map: %s", (inState, elsewhere, view) => {
  const points = [
    ...Array.from({ length: inState }, () => point("", "US", "TX")),
    ...Array.from({ length: elsewhere }, () => point("", "DE")),
  ];
  expect(defaultMapView([summarize(...points)])).toBe(view);
  expect(defaultMapView([summarize(point("", "US"))])).toBe("world");
});
