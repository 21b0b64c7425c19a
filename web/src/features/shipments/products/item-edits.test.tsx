import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { LabelSettings } from "#core/api/records/shipments.ts";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { field, openPlan } from "#testing/open-plan.ts";

async function openProducts(name = "Weekend") {
  const page = await openPlan(name, "?step=products");
  const item = page.plan.items[0]!;
  const itemPath = `${page.path}/items/${item.id}`;
  const units = () => field(`Units of ${item.seller_sku}`);
  return Object.assign(page, {
    item,
    itemPath,
    units,
    storedUnits: async () => (await page.stored()).items[0]?.quantity,
    failSaves: () => page.control.fault({ path: itemPath, status: 503 }),
    async typeUnits(keys: string) {
      await page.user.tripleClick(units());
      await page.user.keyboard(keys);
      await page.settled();
    },
  });
}

test("an edit waits out an outage on another step, and stands marked on its own", async () => {
  const page = await openProducts();
  page.failSaves();
  await page.typeUnits("70{Enter}");
  await page.press("Continue to packing");
  await page.press(/^1/);
  expect([page.units().value, page.units().getAttribute("aria-invalid")]).toEqual(["70", "true"]);
  await page.press("Continue to packing");
  page.control.clearFaults();
  await page.pass(ASK_AGAIN_MS);
  expect(await page.storedUnits()).toBe(70);
  expect(Object.keys(localStorage).join()).not.toContain("unsent");
});

test("units that an outage held back are saved from any page", async () => {
  const page = await openProducts();
  page.failSaves();
  await page.typeUnits("70{Enter}");
  await page.go("/calculator");
  page.control.clearFaults();
  await page.pass(ASK_AGAIN_MS);
  expect(await page.storedUnits()).toBe(70);
  await page.pass(500);
  expect(page.toasts()).toEqual([]);
});

test("the next visit sends what was held back, but not over a colleague's change", async () => {
  const page = await openProducts();
  const sku = page.item.seller_sku;
  page.failSaves();
  await page.typeUnits("70{Enter}");
  await page.press(`Costs and dates of ${sku}`);
  await page.user.type(field(`Buy cost per unit of ${sku}`), "{Control>}a{/Control}7.5{Enter}");
  await page.go("/calculator");
  page.control.clearFaults();
  await page.ask(`PATCH ${page.itemPath}`, { quantity: 90 });
  await page.go(`${page.path}?step=products`);
  const [stored] = (await page.stored()).items;
  expect([stored?.quantity, Number(stored?.unit_cost), page.units().value]).toEqual([90, 7.5, "90"]);
  expect(page.toasts()).toContain(`Your edit of ${sku} wasn't saved: it was changed elsewhere meanwhile`);
});

test("an edit that arrived without an answer isn't sent over a colleague's correction", async () => {
  const page = await openProducts();
  const save = page.hold("PATCH */items/*");
  await page.typeUnits("70{Enter}");
  await save.lose();
  // Any answered write ends the client's own doubt about lost ones.
  await page.user.type(field(`Units of ${page.plan.items[1]!.seller_sku}`), "1{Enter}");
  await page.go("/calculator");
  expect(await page.storedUnits()).toBe(70);
  await page.ask(`PATCH ${page.itemPath}`, { quantity: page.item.quantity });
  await page.go(`${page.path}?step=products`);
  expect([await page.storedUnits(), page.units().value]).toEqual([
    page.item.quantity,
    String(page.item.quantity),
  ]);
});

test("a cost that can't be read stays with the reason, and one with its currency's sign is saved", async () => {
  const page = await openProducts();
  await page.press(`Costs and dates of ${page.item.seller_sku}`);
  const cost = field(`Buy cost per unit of ${page.item.seller_sku}`);
  await page.user.type(cost, "{Control>}a{/Control}8,50{Enter}");
  screen.getByRole("textbox", { name: /^Buy cost per unit/, description: "Enter an amount like 12.50" });
  expect(page.sent("PATCH */items/*")).toEqual([]);
  await page.user.type(cost, "{Control>}a{/Control}9.5278346371812{Enter}");
  expect(page.sent("PATCH */items/*"), "the next scan").toEqual([]);
  await page.user.type(cost, "{Control>}a{/Control}$7.50{Enter}");
  await page.settled();
  expect(page.sent("PATCH */items/*").map(({ body }) => body)).toEqual([{ unit_cost: "7.50" }]);
});

test("an edit that arrived without an answer can be taken back while the plan can't be read", async () => {
  const page = await openProducts();
  const save = page.hold("PATCH */items/*");
  await page.typeUnits("70{Enter}");
  page.control.fault({ method: "GET", path: page.path, status: 503 });
  await save.lose();
  await page.typeUnits(`${page.item.quantity}{Enter}`);
  page.control.clearFaults();
  expect(await page.storedUnits()).toBe(page.item.quantity);
});

test("an edit can't overtake the one before, which would then undo it", async () => {
  const page = await openProducts();
  const slow = page.hold("PATCH */items/*");
  await page.typeUnits("70{Enter}");
  await page.typeUnits("80{Enter}");
  await page.pass(ASK_AGAIN_MS);
  const sent = () => page.sent("PATCH */items/*").map(({ body }) => body);
  expect(sent()).toEqual([{ quantity: 70 }]);
  await slow.release();
  await expect.poll(sent).toEqual([{ quantity: 70 }, { quantity: 80 }]);
});

test("Enter saves, and the next scan reaches the search", async () => {
  const page = await openProducts();
  await page.typeUnits("70{Enter}X001AAAAAA{Enter}");
  expect([await page.storedUnits(), field("Search your products").value]).toEqual([70, "X001AAAAAA"]);
});

test("units are corrected row by row with Enter and the arrows", async () => {
  const page = await openProducts();
  await page.typeUnits("70{Enter}{ArrowDown}9{ArrowDown}8{Enter}");
  const units = (await page.stored()).items.map(({ quantity }) => quantity);
  expect(units.slice(0, 3)).toEqual([70, 9, 8]);
});

test("the arrows lead from a cost to no units", async () => {
  const page = await openProducts();
  const unitsOf = async () => (await page.stored()).items.map(({ quantity }) => quantity);
  const before = await unitsOf();
  await page.user.click(screen.getAllByLabelText(/^Costs and dates of/)[0]!);
  await page.user.type(screen.getByLabelText(/^Buy cost per unit/), "7.50{Enter}{ArrowDown}8{Enter}");
  expect(await unitsOf()).toEqual(before);
});

test("Escape takes back what was typed, and nothing is saved", async () => {
  const page = await openProducts();
  await page.typeUnits("70{Escape}{Tab}");
  expect(page.units().value).toBe(String(page.item.quantity));
  expect(page.sent("PATCH */items/*")).toEqual([]);
});

test("labels are printed for the units that were just typed, before and after these are saved", async () => {
  const page = await openProducts();
  const save = page.hold("PATCH */items/*");
  await page.typeUnits("70");
  await page.press(/^Print \d+ FNSKU labels for /);
  screen.getByRole("dialog", { name: "Print 70 FNSKU labels?" });
  await save.release();
  screen.getByRole("dialog", { name: "Print 70 FNSKU labels?" });
});

test.each([true, false])(
  "with expiration dates on labels %s, the question before printing says what is missing",
  async (isOn) => {
    const page = await openProducts();
    const settings = await page.ask<LabelSettings>("GET /shipments/label-settings");
    await page.ask("PUT /shipments/label-settings", { ...settings, include_expiration: isOn });
    await page.ask(`PATCH ${page.itemPath}`, { expiration: "2028-05-01" });
    await act(() => page.cache.invalidateQueries());
    await page.press(/^Print \d+ FNSKU labels for /);
    expect(screen.queryAllByText(/^Without the expiration dates/)).toHaveLength(isOn ? 0 : 1);
  },
);

test("a field that goes with the caret in it is saved", async () => {
  const page = await openProducts();
  await page.typeUnits("70");
  await page.go(-1);
  expect(await page.storedUnits()).toBe(70);
});

/** A plan that is ready to go, on its last step, with an expiration that couldn't be saved. */
async function openWithHeldEdit() {
  const page = await openProducts("Best sellers");
  page.failSaves();
  await page.press(`Costs and dates of ${page.item.seller_sku}`);
  fireEvent.change(field(`Expiration of ${page.item.seller_sku}`), { target: { value: "2028-05-01" } });
  fireEvent.blur(field(`Expiration of ${page.item.seller_sku}`));
  await page.press(/^3/);
  return page;
}

test("a plan goes to Amazon only with the edit that was held back", async () => {
  const page = await openWithHeldEdit();
  await page.press("Send to Amazon");
  await screen.findByText("An edit of the products isn't saved, so nothing was sent to Amazon.");
  expect(page.sent("POST */amazon/*")).toEqual([]);

  page.control.clearFaults();
  await page.press("Send to Amazon");
  await expect.poll(async () => (await page.stored()).editable_items).toBe(false);
  expect((await page.stored()).items[0]?.expiration).toBe("2028-05-01");
});

test.each<[string, (page: Awaited<ReturnType<typeof openWithHeldEdit>>) => unknown]>([
  ["is refused", (page) => page.control.fault({ path: page.itemPath, status: 422 })],
  ["meets a colleague's", (page) => page.ask(`PATCH ${page.itemPath}`, { expiration: "2029-01-01" })],
])("a plan stays a draft when the edit that was held back %s", async (_, happen) => {
  const page = await openWithHeldEdit();
  // However slow the machine is, no round of sending comes before the press.
  vi.clearAllTimers();
  page.control.clearFaults();
  await happen(page);
  await page.press("Send to Amazon");
  await screen.findByText(/so nothing was sent to Amazon/);
  expect(page.sent("POST */amazon/*")).toEqual([]);
});
