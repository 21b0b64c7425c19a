import { expect, test } from "vitest";
import { ASK_AGAIN_MS } from "#core/session/recovery.ts";
import { field, openPlan } from "#testing/open-plan.ts";

async function openProducts() {
  const page = await openPlan("Weekend", "?step=products");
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

test("a field that goes with the caret in it is saved", async () => {
  const page = await openProducts();
  await page.typeUnits("70");
  await page.go(-1);
  expect(await page.storedUnits()).toBe(70);
});
