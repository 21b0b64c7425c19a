/*
 * Renders the map component and checks what a user gets from it: marker names, notes, table rows
 * and the messages that replace the map. The map loader runs its real code unless a test makes it
 * fail, so the markers appear later and are awaited with findByRole. Three tests share ten
 * sellers, seven in Texas and three in Germany.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { SellerLocationMap } from "./seller-location-map.tsx";
import type { SellerLocationPoint } from "./seller-locations.ts";
import { loadSellerMap } from "./seller-map.ts";

// With the spy option, the module's exports keep their behavior and also record their calls.
vi.mock("./seller-map.ts", { spy: true });
const load = vi.mocked(loadSellerMap);
beforeEach(() => {
  // Forgets the calls of earlier tests, which the last test needs to show that nothing was loaded.
  load.mockClear();
});

const repeatPoint = (count: number, point: SellerLocationPoint) => Array.from({ length: count }, () => point);
const MOSTLY_US = [...repeatPoint(7, { country: "US", state: "TX" }), ...repeatPoint(3, { country: "DE" })];

test("notes which sellers the US map doesn't show, and shows them on the world map", async () => {
  render(<SellerLocationMap amazon={MOSTLY_US} />);
  // No view is selected yet: 7 of 10 sellers are in the US and their state is known, so the US map
  // opens.
  expect(await screen.findByRole("img", { name: "Texas, US: 7 sellers (Live offers)" })).toBeTruthy();
  const note = "Live offers: 3 sellers outside the US or with no state, so not on this view.";
  expect(screen.getByText(note)).toBeTruthy();

  fireEvent.click(screen.getByRole("button", { name: "World" }));
  const germany = await screen.findByRole("img", { name: "Germany: 3 sellers (Live offers)" });
  expect(screen.queryByText(note)).toBeNull();

  fireEvent.focus(germany);
  expect(screen.getByText("3 sellers · Live offers")).toBeTruthy();
  fireEvent.blur(germany);
  expect(screen.queryByText("3 sellers · Live offers")).toBeNull();
});

test("leaves the selected view when it has no sellers anymore", async () => {
  const { rerender } = render(<SellerLocationMap amazon={MOSTLY_US} />);
  fireEvent.click(screen.getByRole("button", { name: "United States" }));
  rerender(<SellerLocationMap amazon={[{ country: "DE" }]} />);
  expect(await screen.findByRole("img", { name: "Germany: 1 seller (Live offers)" })).toBeTruthy();
});

test("shows all counts in the table if the map doesn't load", async () => {
  // Only the next call fails; later ones load as usual.
  load.mockRejectedValueOnce(new Error("Offline"));
  render(<SellerLocationMap amazon={MOSTLY_US} keepa={[{ country: "DE" }, {}]} />);
  expect(await screen.findByText("The map didn't load. The table below has every count.")).toBeTruthy();
  // The text of a row is its cells joined: "Germany31" is 3 live offers and 1 profile, and "No
  // location01" is the empty profile point.
  expect(screen.getAllByRole("row").map((row) => row.textContent)).toEqual([
    "PlaceLive offersSeller profiles",
    "United States70",
    "Texas70",
    "Germany31",
    "No location01",
  ]);
});

test("doesn't load a map if no seller has a location", () => {
  const { rerender } = render(<SellerLocationMap amazon={[{}, {}]} />);
  expect(screen.getByText("None of these sellers has a location to map. The counts are below.")).toBeTruthy();
  expect(screen.getByText("Live offers: 2 sellers with no location.")).toBeTruthy();
  expect(screen.queryByRole("group", { name: "Map view" })).toBeNull();
  rerender(<SellerLocationMap amazon={[]} />);
  // With no sellers at all, one sentence replaces the whole component, table included.
  expect(document.body.textContent).toBe("No offers to place on the map.");
  expect(load).not.toHaveBeenCalled();
});
