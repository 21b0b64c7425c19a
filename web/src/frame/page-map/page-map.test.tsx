/*
 * Drives the page map through its provider as a user would, from the button that opens it to the
 * page it leads to. `openMap` renders and opens it, and `listTiles` reads the shown pages back.
 * The expected names and orders are those of the catalog, so changing its pages can change these
 * tests too.
 */
import { fireEvent, screen, waitFor, within } from "@testing-library/react";
import { beforeEach, expect, test } from "vitest";
import { renderFramePart } from "../frame-test-kit.tsx";
import { readPinnedPages } from "../navigation/recent-pages.ts";
import { PageMapProvider, usePageMap } from "./page-map.tsx";
// Load the dialog here, so that no test has to wait for it.
import "./page-map-dialog.tsx";

// Pins and recent pages live in local storage and would leak from one test into the next.
beforeEach(() => localStorage.clear());

/**
 * Its main element can take the focus, which one test expects there after a page is opened.
 */
function Opener() {
  const [, setOpen] = usePageMap();
  return (
    <main id="main" tabIndex={-1}>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
    </main>
  );
}

async function openMap(path = "/leads") {
  const rendered = renderFramePart(
    <PageMapProvider>
      <Opener />
    </PageMapProvider>,
    { path },
  );
  fireEvent.click(screen.getByText("Open"));
  const field = await screen.findByLabelText("Find a page");
  const search = (value: string) => fireEvent.change(field, { target: { value } });
  return { ...rendered, field, search };
}

/**
 * Leaves out recent links and area cards, which aren't list items. The label reads “name:
 * description”, so the part before the colon is the name.
 */
const listTiles = () =>
  within(screen.getByRole("dialog"))
    .queryAllByRole("listitem")
    .map((tile) => within(tile).getByRole("link").getAttribute("aria-label")!.split(":")[0]);

test("finds the pages that match every word, in catalog order, and Enter opens the first one", async () => {
  const { field, search, router } = await openMap();
  expect(document.activeElement).toBe(field);
  // The capitals and the double space show that neither matters to the match.
  search("BUY  box");
  expect(listTiles()).toEqual(["Market Analysis", "Repricer", "Repricer analytics"]);
  search("nowhere");
  // With no tile to click, Enter does nothing and the map stays open.
  fireEvent.keyDown(field, { key: "Enter" });
  expect(screen.getByText("No page matches “nowhere”.")).toBeTruthy();
  search("stock");
  expect(listTiles()).toEqual(["Inventory", "Alert rules", "Restock", "Inventory aging"]);
  fireEvent.keyDown(field, { key: "Enter" });
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("main")));
  expect(router.state.location.pathname).toBe("/inventory");
});

test("a page pinned from the search results moves from the recent pages to the pinned ones", async () => {
  // Opening the map at `/leads` puts that page in front of these five, so the first four show, and
  // Brands takes the free place once Leads is pinned.
  localStorage.setItem("zq-recent-pages", '["/keepa", "/inventory", "/alerts", "/brands", "/sellers"]');
  const { search } = await openMap();
  const getRecent = () => screen.getByText("Recent").nextElementSibling!.textContent;
  expect(getRecent()).toBe("LeadsProduct FinderInventoryAlert rules");
  search("leads");
  fireEvent.click(screen.getByRole("button", { name: "Pin Leads" }));
  search("");
  expect(listTiles()).toEqual(["Leads"]);
  expect(getRecent()).toBe("Product FinderInventoryAlert rulesBrands");
  expect(screen.getByRole("button", { name: "Pinned & recent 1" })).toBeTruthy();
});

test("keeps more than twelve stored pins, but doesn't add another", async () => {
  const pins = Array.from({ length: 14 }, (_, i) => `/gone-${i}`);
  localStorage.setItem("zq-pinned-pages", JSON.stringify(pins));
  const { search } = await openMap();
  search("leads");
  fireEvent.click(screen.getByRole("button", { name: "Pin Leads" }));
  expect(readPinnedPages()).toEqual(pins);
});

test("opening an area focuses its first page", async () => {
  await openMap();
  // The words “2 pages” single out the card, as the button in the area list is named “Account 2”.
  fireEvent.click(screen.getByRole("button", { name: /^Account 2 pages/ }));
  const first = document.activeElement!;
  expect(first.getAttribute("aria-label")).toMatch(/^Integrations: Connect/);
  // Users of speech control say the visible text, so the label must match it.
  expect(first.getAttribute("aria-label")).toBe(first.textContent!.replace(" ", ": "));
});

test("the arrow keys move through the areas and wrap around", async () => {
  await openMap();
  const start = screen.getByRole("button", { name: /^Pinned/ });
  start.focus();
  fireEvent.keyDown(start, { key: "ArrowUp" });
  // Going up from the first entry wraps to the last, and the focus alone selects it.
  expect(document.activeElement?.textContent).toBe("Account2");
  expect(listTiles()).toEqual(["Integrations", "Settings"]);
  fireEvent.keyDown(document.activeElement!, { key: "ArrowDown" });
  expect(document.activeElement).toBe(start);
});
