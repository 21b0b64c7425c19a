/*
 * Drives the products step of a plan through the rendered page, then checks what the service
 * stored, which requests went out or what the screen says. Most tests start from openProducts,
 * which opens a plan and adds helpers for its first item. Faults and held responses decide when a
 * save fails or stays open, so the order of those calls relative to the typing matters. Changes
 * that a test makes through callService go around the page, and are followed by invalidating the
 * cache so that the page shows them.
 */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { Supplier } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { LabelSettings, ProductSearchHit } from "#core/api/records/shipments.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { getField, openPlan } from "#testing/open-plan.ts";

/**
 * The helpers are added to the page object itself. While item is a snapshot from the opening, so
 * that item.quantity remains the original number after edits, units() looks the field up on each
 * call and so finds the one that is currently drawn.
 */
async function openProducts(name = "Weekend") {
  const page = await openPlan(name, "?step=products");
  const item = page.plan.items[0]!;
  const itemPath = `${page.path}/items/${item.id}`;
  const units = () => getField(`Units of ${item.seller_sku}`);
  return Object.assign(page, {
    item,
    itemPath,
    units,
    // Asks the service instead of reading the field, so a value that was typed but never saved
    // doesn't count.
    fetchStoredUnits: async () => (await page.fetchPlan()).items[0]?.quantity,
    // Only this item's path fails. The plan itself can still be loaded.
    failSaves: () => page.control.fault({ path: itemPath, status: 503 }),
    // The triple click selects the old number, so the keys replace it. Without {Enter} or {Tab}
    // among the keys, the edit is still in the focused field when this returns.
    async typeUnits(keys: string) {
      await page.user.tripleClick(units());
      await page.user.keyboard(keys);
      await page.waitUntilSettled();
    },
  });
}

test("keeps an edit that couldn't be saved, warns before leaving, and retries on Enter", async () => {
  const page = await openProducts();
  page.failSaves();
  await page.typeUnits("70");
  await page.press("Continue to packing");
  screen.getByText(
    `You have unsaved changes to Units of ${page.item.seller_sku}. Leave without saving them?`,
  );
  await page.press("Keep editing");
  expect([page.units().value, page.units().getAttribute("aria-invalid")]).toEqual(["70", "true"]);
  page.control.clearFaults();
  // This types no digits, so the 70 that is stored afterwards can only come from the edit that was
  // kept.
  await page.user.type(page.units(), "{Enter}");
  await page.press("Continue to packing");
  expect(await page.fetchStoredUnits()).toBe(70);
  screen.getByRole("button", { name: "Back to products" });
});

test("removing a product says that its buy cost was deleted, if it had one", async () => {
  const page = await openProducts();
  const [first, second] = page.plan.items.map(({ seller_sku }) => seller_sku);
  await page.callService(`PATCH ${page.itemPath}`, { unit_cost: "8" });
  await page.callService(`POST ${page.path}/cost-lots`);
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  // Only the first product was given a cost above, yet both are removed. The exact match below
  // therefore also shows that removing the second adds no such message.
  for (const sku of [second, first]) await page.press(`Remove ${sku}`);
  expect(page.getToasts().filter((text) => text?.includes("buy cost"))).toEqual([
    `The buy cost of ${first} was deleted, too`,
  ]);
});

test("explains why a cost is invalid, and accepts a currency sign and thousands separators", async () => {
  const page = await openProducts();
  await page.press(`Costs and dates of ${page.item.seller_sku}`);
  const cost = getField(`Buy cost per unit of ${page.item.seller_sku}`);
  // Control+A selects the old text, so each entry replaces the one before. The description
  // expected next is the last fallback of the field's errorMessage, which means that "8,50" is
  // neither ambiguous nor in a wrong currency.
  await page.user.type(cost, "{Control>}a{/Control}8,50{Enter}");
  screen.getByRole("textbox", { name: /^Buy cost per unit/, description: "Enter an amount like 12.50" });
  expect(page.getRequests("PATCH */items/*")).toEqual([]);
  // These twelve digits would pass as a number, but parseCost refuses text that starts with eleven
  // digits or more.
  await page.user.type(cost, "{Control>}a{/Control}278346371812{Enter}");
  expect(page.getRequests("PATCH */items/*"), "a scanned barcode").toEqual([]);
  for (const readable of ["$1,045.50", "8.333333333333333"]) {
    await page.user.type(cost, `{Control>}a{/Control}${readable}{Enter}`);
    await page.waitUntilSettled();
  }
  // The bodies are compared as strings: the sign and the separator are gone, and the long fraction
  // is neither rounded nor cut.
  expect(page.getRequests("PATCH */items/*").map(({ body }) => body)).toEqual([
    { unit_cost: "1045.50" },
    { unit_cost: "8.333333333333333" },
  ]);
});

test("can undo an edit whose response was lost, even while the plan can't be loaded", async () => {
  const page = await openProducts();
  const save = page.holdResponse("PATCH */items/*");
  await page.typeUnits("70{Enter}");
  // With the plan out of reach, the page can't find out whether the 70 was stored.
  page.control.fault({ method: "GET", path: page.path, status: 503 });
  await save.lose();
  // This is the number the page loaded at the start. A check against the loaded plan alone would
  // take it for unchanged and send nothing, which could leave 70 stored.
  await page.typeUnits(`${page.item.quantity}{Enter}`);
  page.control.clearFaults();
  expect(await page.fetchStoredUnits()).toBe(page.item.quantity);
});

test("saves edits in order, so that a slow one can't undo the next", async () => {
  const page = await openProducts();
  const slow = page.holdResponse("PATCH */items/*");
  await page.typeUnits("70{Enter}");
  await page.typeUnits("80{Enter}");
  // Gives a second request that is sent too early the time to show up. While the first response is
  // held, only the 70 may be out.
  await page.advanceTime(RETRY_INTERVAL_MS);
  const getSentChanges = () => page.getRequests("PATCH */items/*").map(({ body }) => body);
  expect(getSentChanges()).toEqual([{ quantity: 70 }]);
  await slow.release();
  await expect.poll(getSentChanges).toEqual([{ quantity: 70 }, { quantity: 80 }]);
});

test("saves on Enter, and puts the next scan in the search field", async () => {
  const page = await openProducts();
  // Nothing is clicked between the two entries, so the scan lands in the search field only if
  // Enter has moved the focus there.
  await page.typeUnits("70{Enter}X001AAAAAA{Enter}");
  expect([await page.fetchStoredUnits(), getField("Search your products").value]).toEqual([70, "X001AAAAAA"]);
});

test("accepts thousands separators in the units", async () => {
  const page = await openProducts();
  // A dot before three digits separates thousands just as a comma does: "1.250" has to be stored
  // as 1250, not as 1.25.
  for (const [text, units] of [
    ["1.250", 1250],
    ["1,300", 1300],
  ] as const) {
    await page.typeUnits(`${text}{Enter}`);
    expect(await page.fetchStoredUnits()).toBe(units);
  }
});

test("moves through the units with Enter and the arrow keys", async () => {
  const page = await openProducts();
  // The 9 gets no Enter, so leaving a field with the arrow key has to save it. The stored 70, 9
  // and 8 also show that each digit replaces the units of its row instead of being added to them.
  await page.typeUnits("70{Enter}{ArrowDown}9{ArrowDown}8{Enter}");
  const units = (await page.fetchPlan()).items.map(({ quantity }) => quantity);
  expect(units.slice(0, 3)).toEqual([70, 9, 8]);
});

test("doesn't move from a cost to the units with the arrow keys", async () => {
  const page = await openProducts();
  const fetchUnits = async () => (await page.fetchPlan()).items.map(({ quantity }) => quantity);
  const before = await fetchUnits();
  await page.user.click(screen.getAllByLabelText(/^Costs and dates of/)[0]!);
  // If ArrowDown did move to a units field, the 8 and Enter would change a quantity, and the
  // comparison below would fail.
  await page.user.type(screen.getByLabelText(/^Buy cost per unit/), "7.50{Enter}{ArrowDown}8{Enter}");
  expect(await fetchUnits()).toEqual(before);
});

test("restores the old value on Escape without saving", async () => {
  const page = await openProducts();
  // Tab leaves the field after Escape, which would save the 70 if it were still there.
  await page.typeUnits("70{Escape}{Tab}");
  expect(page.units().value).toBe(String(page.item.quantity));
  expect(page.getRequests("PATCH */items/*")).toEqual([]);
});

test("prints labels for the units that were just typed", async () => {
  const page = await openProducts();
  await page.typeUnits("70");
  // The name is matched with any number, because the button may still show the old count. The
  // dialog is what must say 70.
  await page.press(/^Print \d+ FNSKU labels for /);
  screen.getByRole("dialog", { name: "Print 70 FNSKU labels?" });
});

test.each([true, false])(
  "warns before printing only if expiration dates are turned off (turned on: %s)",
  async (isOn) => {
    const page = await openProducts();
    const settings = await page.callService<LabelSettings>("GET /shipments/label-settings");
    // The other settings are spread in so that only include_expiration differs between the two
    // runs. The item then gets an expiration date, without which there would be nothing to warn
    // about.
    await page.callService("PUT /shipments/label-settings", { ...settings, include_expiration: isOn });
    await page.callService(`PATCH ${page.itemPath}`, { expiration: "2028-05-01" });
    await act(() => page.cache.invalidateQueries());
    await page.press(/^Print \d+ FNSKU labels for /);
    expect(screen.queryAllByText(/^Expiration dates/)).toHaveLength(isOn ? 0 : 1);
  },
);

test("saves the focused field when the page is left", async () => {
  const page = await openProducts();
  await page.typeUnits("70");
  // Neither Enter nor a click elsewhere comes before this, so leaving the page has to trigger the
  // save itself.
  await page.go(-1);
  expect(await page.fetchStoredUnits()).toBe(70);
});

test("lists a product's supplier even if it isn't in the workspace's list", async () => {
  const page = await openProducts();
  const [supplier] = await page.callService<Supplier[]>("GET /suppliers");
  await page.callService(`PATCH ${page.itemPath}`, { supplier_id: supplier!.id });
  // Here the fault is a successful answer with an empty list. The item still refers to its
  // supplier, whose option must then be built from the item's own supplier_name.
  page.control.fault({ path: "/suppliers", body: [], status: 200 });
  await act(() => page.cache.invalidateQueries());
  await page.press(`Costs and dates of ${page.item.seller_sku}`);
  const select = screen.getByLabelText<HTMLSelectElement>(`Supplier of ${page.item.seller_sku}`);
  expect([...select.options].map(({ text }) => text)).toEqual(["No supplier", supplier!.name]);
  expect(select.value).toBe(supplier!.id);
});

test("doesn't send a plan to Amazon if its last edit fails", async () => {
  const page = await openProducts("Best sellers");
  // Holding the response lets the test leave the step and ask for the send while the outcome of
  // the edit is still open. Only then does the save fail.
  const save = page.holdResponse("PATCH */items/*");
  await page.typeUnits("70");
  await page.press(/^3/);
  await page.advanceTime(1000);
  await page.press("Leave without saving");
  await page.press("Send to Amazon");
  await save.lose();
  expect(page.getRequests("POST */amazon/*")).toEqual([]);
});

test("adds the remaining products if one of several fails", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  const hits = await page.callService<ProductSearchHit[]>(
    `GET /shipments/search?q=B0&plan_id=${page.plan.id}`,
  );
  const known = page.plan.items.map((item) => item.seller_sku);
  // Hits without a SKU and products already in the plan are dropped, as neither could show whether
  // the add worked.
  const skus = hits.flatMap(({ seller_sku: sku }) => (sku && !known.includes(sku) ? [sku] : [])).slice(0, 3);
  // Fails a single POST, so the first of the three adds is refused and the other two go through.
  // Its response is held until all three were requested, which puts the failure in the middle of
  // the queue.
  page.control.fault({ path: "/shipments/*", method: "POST", status: 500, times: 1 });
  const first = page.holdResponse("POST /shipments/*/items");
  for (const sku of skus) {
    await page.user.clear(getField("Search your products"));
    await page.user.type(getField("Search your products"), sku);
    await page.advanceTime(300);
    await page.user.type(getField(`Units of ${sku}`), "{Enter}");
    await page.waitUntilSettled();
  }
  await first.release();
  const added = (await page.fetchPlan()).items.map((item) => item.seller_sku);
  expect(skus.map((sku) => added.includes(sku))).toEqual([false, true, true]);
});

test("restores the search after a failed add, and selects it for the next scan", async () => {
  const page = await openPlan("Weekend");
  const { rows } = await page.callService<InventoryOverview>("GET /inventory/overview");
  const sku = rows!.find(
    ({ seller_sku, fnsku }) => fnsku && !page.plan.items.some((item) => item.seller_sku === seller_sku),
  )!.seller_sku;
  const search = getField("Search your products");
  await page.user.type(search, sku);
  await page.advanceTime(300);
  // Set only after the search has had its time, because this path pattern would make the search
  // fail as well.
  page.control.fault({ path: "/*", status: 503 });
  await page.press("Add");
  // A selection from 0 to the full length covers the whole text, so the next scan overwrites it.
  expect([search.value, search.selectionStart, search.selectionEnd]).toEqual([sku, 0, sku.length]);
});
