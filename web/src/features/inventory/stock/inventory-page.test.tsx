/*
 * Tests the inventory page through the rendered app. A test opens a URL, acts through roles and
 * labels as a user would, then checks the screen, the toasts or the recorded requests. Most SKUs
 * are hidden first in the tests that need a short, predictable list. Faults and held responses
 * have to be set up before the action they affect, and time is advanced by hand for background
 * checks.
 */
import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { CostLot, InventoryOverview } from "#core/api/records/inventory.ts";
import { hideMostSkus } from "#testing/hide-most-skus.ts";
import { type OpenPage, openPage, type PageOptions } from "#testing/open-page.tsx";
import { signInAgain } from "#testing/sign-in-again.ts";

/** A SKU that is only known from a buy cost. */
const SKU = "TRADE-SHOW-SAMPLES";

const openInventory = (query = "", options: PageOptions = {}) =>
  openPage(`/inventory${query}`, {
    ...options,
    // Replaces the beforeRender that came in with the spread and calls it afterwards, so a test's
    // own setup runs once most SKUs are hidden.
    async beforeRender(backstage) {
      await hideMostSkus(backstage);
      await options.beforeRender?.(backstage);
    },
  });

const getButton = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name });

test("counts each SKU that needs attention once, and filters by them", async () => {
  const page = await openInventory();
  const { kpis } = await page.callService<Required<InventoryOverview>>("/inventory/overview");
  // Makes sure the next step can fail. If the button added the 1 SKU out of stock to reorder_now,
  // its number would be one too high and the name wouldn't match.
  expect(kpis.out_of_stock).toBe(1);
  await page.press(new RegExp(`^Needs attention: ${kpis.reorder_now} SKU`));
  expect(page.main.getAllByRole("button", { name: /^Show details for/ })).toHaveLength(kpis.reorder_now!);

  // The reorder filter is still on when the search is added, so "Clear filters" acts on both
  // before the three visible rows are counted.
  await page.user.type(page.main.getByRole("searchbox"), "no such thing");
  await page.press("Clear filters");
  expect(page.main.getAllByRole("button", { name: /^Show details for/ })).toHaveLength(3);
});

test("opens the drawer from the row, but not from its controls", async () => {
  const page = await openInventory();
  // Row 0 is the table's header, so index 1 is the first product.
  const row = page.main.getAllByRole("row")[1]!;
  const cells = within(row).getAllByRole("cell");
  await page.user.click(within(row).getByRole("button", { name: /^Selling eligibility/ }));
  // React events bubble along the component tree, so a click inside the popover can reach the row
  // even if the popover is rendered elsewhere in the DOM. Escape then closes it, so that the later
  // dialog query can only find the drawer.
  await page.user.click(screen.getByRole("dialog"));
  await page.user.keyboard("{Escape}");
  await page.user.click(cells[0]!);
  await page.user.click(cells.at(-1)!);
  await page.user.click(within(row).getByRole("checkbox"));
  expect(screen.queryByRole("dialog")).toBeNull();
  // An ordinary cell does open the drawer, which shows that the clicks above were ignored because
  // of where they landed.
  await page.user.click(cells[2]!);
  within(screen.getByRole("dialog")).getByText(/reorder window|Enough stock/);
});

test("asks before Escape discards what was typed", async () => {
  const page = await openInventory(`?sku=${SKU}`);
  await page.user.click(screen.getByRole("tab", { name: "Sourcing" }));
  await page.user.type(screen.getByLabelText(/^Notes/), "Ask for a pallet{Escape}");
  // The drawer has to stay open with its text unsaved, or the second Escape wouldn't bring up the
  // question again.
  await page.press("Keep editing");
  await page.user.keyboard("{Escape}");
  await page.press("Leave without saving");
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("uses the workspace's days for a SKU with empty fields", async () => {
  // Starts on another page so that the SKU's settings are saved before the inventory page reads
  // them.
  const page = await openPage("/settings/about");
  const fetchOverview = () => page.callService<Required<InventoryOverview>>("/inventory/overview");
  const { preferences: plan } = await fetchOverview();
  const save = (body: object) =>
    page.callService("PUT /inventory/sku-settings", { seller_sku: SKU, ...body });
  // Gives the SKU the same lead days as the workspace. After the unchanged form is saved, the SKU
  // must have no days of its own, or its row would keep the old number when the workspace changes
  // to 40.
  await save({ lead_days: plan.lead_days });
  await page.go(`/inventory?sku=${SKU}`);
  await page.user.click(screen.getByRole("tab", { name: "Sourcing" }));
  await page.press("Save sourcing");
  await page.callService("PUT /inventory/preferences", { ...plan, lead_days: 40 });
  const row = (await fetchOverview()).rows.find(({ seller_sku }) => seller_sku === SKU);
  expect(row).toMatchObject({ lead_days: 40 });
});

test("keeps rows selected if hiding fails, and removes them if it succeeds", async () => {
  const page = await openInventory();
  await page.user.click(screen.getByRole("checkbox", { name: `Select ${SKU}` }));
  // The filter toolbar is gone while rows are selected, so its return at the end shows that the
  // selection is empty.
  expect(screen.queryByRole("toolbar", { name: "Inventory filters" })).toBeNull();
  // Only the first request fails. The second press works without selecting again, which proves
  // that the selection was kept.
  page.control.fault({ path: "/inventory/hide", status: 409, body: { detail: "Not now" }, times: 1 });
  await page.press("Hide");
  expect(page.getToasts()).toEqual(["Not now"]);
  await page.press("Hide");
  // Comparing the whole list also checks that the earlier "Not now" is gone.
  expect(page.getToasts()).toEqual(["Hidden 1 SKU: left out of totals and restock"]);
  expect(screen.queryByRole("checkbox", { name: `Select ${SKU}` })).toBeNull();
  screen.getByRole("toolbar", { name: "Inventory filters" });
});

test("adds a buy cost once and updates the figures, and doesn't show a failed request as an empty list", async () => {
  const page = await openInventory(`?sku=${SKU}&tab=costs`, {
    // The fault ends after two reads, which leaves a working response for "Try again".
    beforeRender: ({ control }) =>
      control.fault({ path: "/finance/cost-lots", method: "GET", status: 500, times: 2 }),
  });
  screen.getByText("Couldn't load the buy costs");
  expect(screen.queryByText(/No buy costs yet/)).toBeNull();
  await page.press("Try again");

  await page.user.type(screen.getByLabelText("Units"), "6");
  // Units alone aren't enough: the button needs a unit cost too.
  expect(getButton("Add buy cost").disabled).toBe(true);
  await page.user.type(screen.getByLabelText("Unit cost"), "$8.50");
  // Two fields are labelled "Prep". The first belongs to the purchase being entered, the second to
  // the default costs. Here $8.50 plus $0.30 gives the landed cost of $8.80.
  await page.user.type(screen.getAllByLabelText("Prep")[0]!, "0.30");
  screen.getByText("Landed cost $8.80 per unit");
  // The second click must not send another request. Comparing the full list of request bodies
  // below would reveal it.
  await page.user.dblClick(getButton("Add buy cost"));
  await page.waitUntilSettled();

  // Money is sent as text without the dollar sign, units as a number, and empty fields as null
  // rather than as zero or an empty string.
  expect(page.getRequests("POST /finance/cost-lots").map(({ body }) => body)).toEqual([
    {
      seller_sku: SKU,
      asin: null,
      units: 6,
      unit_cost: "8.50",
      acquired_on: "2026-03-11",
      supplier: null,
      extra_costs: { prep: "0.30", labeling: null, freight: null, other: null },
    },
  ]);
  expect(screen.getByText("6 × $8.80").textContent).toBe("6 × $8.80 ($8.50 + $0.30 extras)");
  expect(screen.getByLabelText("Units")).toHaveProperty("value", "");
  // Units are cleared after saving, but the extra cost stays for the next purchase.
  expect(screen.getAllByLabelText("Prep")[0]).toHaveProperty("value", "0.30");
  expect(screen.queryByRole("alert")).toBeNull();
  await page.user.click(screen.getByRole("tab", { name: "Overview" }));
  within(screen.getByRole("tabpanel")).getByText("$206.40");
});

test("doesn't change the buy cost being entered when default costs are saved", async () => {
  const page = await openInventory(`?sku=${SKU}&tab=costs`);
  // Index 1 is the field in the default costs, not the one in the purchase form.
  await page.user.type(screen.getAllByLabelText("Prep")[1]!, "0.80");
  await page.press("Save defaults");
  await page.user.type(screen.getByLabelText("Unit cost"), "8");
  // The open form keeps its own empty prep cost, so the landed cost is $8.00 and not $8.80.
  screen.getByText("Landed cost $8.00 per unit");
  // Empties the entry so that nothing typed is left over when the page changes. The form opened
  // afterwards starts with the new default: $8.00 plus $0.80 is $8.80.
  await page.user.clear(screen.getByLabelText("Unit cost"));
  await page.go("/leads");
  await page.go(`/inventory?sku=${SKU}&tab=costs`);
  await page.user.type(screen.getByLabelText("Unit cost"), "8");
  screen.getByText("Landed cost $8.80 per unit");
});

test("refetches recently viewed profit figures after a buy cost is added", async () => {
  const page = await openInventory();
  // This first visit loads the figures. If adding a buy cost didn't mark them as outdated, the
  // second visit could reuse them and only one request would be recorded.
  await page.go("/profit-analytics");
  await page.go(`/inventory?sku=${SKU}&tab=costs`);
  await page.user.type(screen.getByLabelText("Units"), "6");
  await page.user.type(screen.getByLabelText("Unit cost"), "8");
  await page.press("Add buy cost");
  await page.go("/profit-analytics");
  expect(page.getRequests("GET /analytics/profit/dashboard")).toHaveLength(2);
});

test("checks a pending listings report in the background, with one message for repeated failures", async () => {
  const page = await openInventory();
  await page.press("Sync from Amazon");
  // The number of reads so far is the baseline: a check that finds the report still pending must
  // not fetch the overview again.
  const reads = page.getRequests("GET /inventory/overview").length;
  await page.advanceTime(45_000);
  expect(page.getRequests("POST /inventory/listings/check")).toHaveLength(1);
  expect(page.getRequests("GET /inventory/overview")).toHaveLength(reads);
  expect(page.getToasts().join()).not.toMatch(/still preparing/);

  // Each fault is used up by the one check that falls within the next 45 seconds.
  for (const detail of ["Down", "Still down"]) {
    page.control.fault({ path: "/inventory/listings/check", status: 503, body: { detail }, times: 1 });
    await page.advanceTime(45_000);
  }
  // The second failure's message replaces the first instead of adding to it.
  expect(page.getToasts().filter((text) => /down/i.test(text))).toEqual(["Still down"]);
  await page.advanceTime(45_000);
  expect(page.getToasts()).toContain("Listings updated: FBM quantities and prices are current.");
  await page.advanceTime(90_000);
  // One check while pending, two failures and one success make four. Another 90 seconds add none,
  // so checking stops once the listings have arrived.
  expect(page.getRequests("POST /inventory/listings/check")).toHaveLength(4);
});

test("doesn't check a pending listings report for viewers", async () => {
  const page = await openInventory("", {
    role: "viewer",
    // The owner starts the sync before the page opens, so the viewer finds a report that is
    // already pending.
    beforeRender: ({ callService }) => callService("POST /inventory/sync", undefined, { role: "owner" }),
  });
  page.main.getByText(/^Amazon is preparing your listings report/);
  // Long enough for two checks at the 45-second interval seen for other users.
  await page.advanceTime(90_000);
  expect([page.getRequests("POST /inventory/listings/check"), page.getToasts()]).toEqual([[], []]);
});

test("asks to connect Amazon if it isn't connected", async () => {
  const page = await openPage("/inventory", { workspace: "setup" });
  page.main.getByText("No inventory to show yet");
  expect(page.main.getByText("Connect Amazon").dataset.variant).toBe("primary");
  // Two buttons share this name. The second is the one in the empty state.
  await page.user.click(page.main.getAllByRole("button", { name: "Sync from Amazon" })[1]!);
  await page.main.findByText(/^Connection needed/);
  // The explanation appears on the page itself and must not be repeated as a toast.
  expect(page.getToasts()).toEqual([]);
});

test("lists an import's invalid rows, and explains what happened to the others", async () => {
  const page = await openInventory();
  const upload = (...lines: string[]) =>
    page.user.upload(
      screen.getByLabelText(/Drop a CSV/),
      new File([["sku,units,unit_cost,purchase_date", ...lines].join("\n")], "a.csv"),
    );
  await page.press("Import buy costs");
  await upload("A,1,,2026-03-02");
  expect((await screen.findByRole("alert")).textContent).toMatch(/Line 2: unit_cost is missing\.$/);
  // Focus moves to the error so that keyboard and screen reader users notice it.
  expect(document.activeElement).toBe(screen.getByRole("alert"));
  // A rejected file changes nothing, so the only read is still the one from opening the page.
  expect(page.getRequests("GET /inventory/overview")).toHaveLength(1);
  await upload("A,1,2,2026-03-02", "B,5,3,2026-03-02");
  await screen.findByText("Imported 2 rows.");
  screen.getByText(/^You have no listings for these.*: A, B\. They count as stock/);
  // Compared with the previous file, the first row is identical and gets skipped. The second and
  // fourth are new purchases. The third has the same SKU, units and date as before but costs 4
  // instead of 3, so it updates that purchase. That makes three imported and one skipped.
  await upload("A,1,2,2026-03-02", "A,7,2,2026-03-05", "B,5,4,2026-03-02", "B,5,4,2026-03-09");
  await screen.findByText("Imported 3 rows.");
  screen.getByText(/^1 row skipped: already on record/);
  screen.getByText("5 × $4.00 on Mar 2, 2026, previously $3.00");
  await page.press("Done");
  // Opening the dialog again must not show the previous result.
  await page.press("Import buy costs");
  expect(screen.queryByText(/^Imported .*\.$/)).toBeNull();
});

// The failure has to be reported both on the inventory page and after moving to another one.
test.each(["/inventory", "/leads"])(
  "reports a failed import after its dialog was closed, at %s",
  async (path) => {
    const page = await openInventory();
    await page.press("Import buy costs");
    // Holds the response back so that the dialog is closed before the failure arrives.
    const heldResponse = page.holdResponse("POST /finance/cost-lots/import");
    await page.user.upload(
      screen.getByLabelText(/Drop a CSV/),
      new File(["sku,units,unit_cost\nC,,2"], "a.csv"),
    );
    await page.press("Done");
    await page.go(path);
    await heldResponse.release();
    await screen.findByText("Nothing was imported. Line 2: units is missing.");
  },
);

test("opens a German seller's product on Amazon.de", async () => {
  const page = await openInventory("", { workspace: "europe" });
  // The spy has to be in place before the click, or the call would go unrecorded.
  const opened = vi.spyOn(page.bridge.shell, "openExternal");
  await page.user.click(page.main.getAllByRole("button", { name: /^Actions for / })[0]!);
  const entry = await screen.findByRole("menuitem", { name: "Open on Amazon" });
  await page.waitUntilSettled();
  await page.user.click(entry);
  expect(opened).toHaveBeenCalledWith(expect.stringMatching(/^https:\/\/www\.amazon\.de\/dp\//));
});

const getField = (label: string) => screen.getByLabelText<HTMLInputElement>(label);

async function fillField(page: OpenPage, label: string, value: string) {
  // A field can still hold an earlier value, and typing would add to it.
  await page.user.clear(getField(label));
  await page.user.type(getField(label), value);
}

test("adds a buy cost only once if its response was lost, even after signing in again", async () => {
  const page = await openPage("/settings/about");
  const sku = await hideMostSkus(page);
  await page.go(`/inventory?sku=${sku}&tab=costs`);
  const fetchLots = () => page.callService<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`);
  const before = (await fetchLots()).length;
  const heldResponse = page.holdResponse("POST /finance/cost-lots");
  // Only the first request loses its response, after which the user signs in again. The 7 is a
  // different purchase and counts separately. The last 6 repeats the first one, which was recorded
  // although its response was lost. Three submissions therefore add two purchases.
  for (const units of ["6", "7", "6"]) {
    await fillField(page, "Units", units);
    await fillField(page, "Unit cost", "8.50");
    await page.press("Add buy cost");
    if (page.getRequests("POST /finance/cost-lots").length > 1) continue;
    await heldResponse.lose();
    await signInAgain(page);
  }
  expect((await fetchLots()).length).toBe(before + 2);
});

test("locks the form while a purchase is saved, so that no correction comes too late", async () => {
  const page = await openPage("/settings/about");
  const sku = await hideMostSkus(page);
  await page.go(`/inventory?sku=${sku}&tab=costs`);
  await fillField(page, "Units", "600");
  await fillField(page, "Unit cost", "85.00");
  const heldResponse = page.holdResponse("POST /finance/cost-lots");
  await page.press("Add buy cost");
  // While the response is held, the key must have no effect: a form that still accepted input
  // would show "85.0".
  await page.user.type(getField("Unit cost"), "{Backspace}");
  expect(getField("Unit cost").value).toBe("85.00");
  await heldResponse.release();
  // The form is cleared only once the purchase is confirmed.
  expect(getField("Unit cost").value).toBe("");
});
