/** What pages do when a save is slow, fails or loses its answer, and the next press doesn't wait for it. */
import { screen } from "@testing-library/react";
import { describe, expect, test } from "vitest";
import type { CostLot } from "#core/api/records/inventory.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import type { ProductSearchHit } from "#core/api/records/shipments.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { keepFewSkus } from "#testing/keep-few-skus.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { field, openPlan } from "#testing/open-plan.ts";
import { signInAgain } from "#testing/sign-in-again.ts";

/**
 * Typing adds to what a field holds, so the old value is cleared first.
 */
async function fill(page: OpenPage, label: string | RegExp, value: string) {
  await page.user.clear(field(label));
  await page.user.type(field(label), value);
}

/**
 * Opens the settings of the first enabled Amazon listing whose mode isn't manual and leaves a
 * typed, unsaved minimum price, so that the caller's press on the save button has something to
 * send.
 */
async function openLimits() {
  const page = await openPage("/repricer/workflows");
  const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard?channel=amazon&enabled=true");
  await page.go(`/repricer/listings/${items.find((it) => it.mode !== "manual")?.settings_id}`);
  await page.user.click(page.main.getByText("Settings"));
  await page.settled();
  await fill(page, "Min price", "43.39");
  return page;
}

// The flag says whether the save fails. It decides between one submission and none.
test.each([
  ["goes out after the limits that were just saved", false],
  ["isn't sent where they couldn't be saved, and says so", true],
])("a price %s", async (_, fails) => {
  const page = await openLimits();
  if (fails) page.control.fault({ path: "/repricer/listings/*", method: "PATCH", status: 500, times: 1 });
  // The save is held so that the second press comes while its outcome is still unknown. Without
  // the hold, the save could finish first and the order would prove nothing.
  const save = page.hold("PATCH /repricer/listings/*");
  await page.press("Save limits and costs");
  await page.press("Replay & submit");
  // Pressing has sent nothing yet: the price waits for the limits.
  expect(page.sent("POST */replay/submit")).toEqual([]);
  await save.release();
  expect(page.sent("POST */replay/submit")).toHaveLength(fails ? 0 : 1);
  if (fails)
    expect(page.toasts()).toContainEqual(expect.stringMatching(/^An earlier change here couldn't be/));
});

// Removing a product changes the shipment itself. A check for other people's changes that didn't
// count this removal as the user's own would stop the sending, and the last count would be 0
// instead of 1.
test("a shipment goes out with the last choice, and its own removed product is no colleague's doing", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  const removal = page.hold("DELETE */items/*");
  await page.press(/^Remove/);
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  expect(page.sent("POST */amazon/*")).toEqual([]);
  await removal.release();
  expect(page.sent("POST */amazon/*")).toHaveLength(1);
});

test("a shipment isn't sent where the last choice couldn't be saved", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  // The failure is set up before the choice is made, and the hold delays the news of it until
  // after the press on the send button. The page must therefore drop a sending that is already
  // waiting.
  page.control.fault({ path: "/shipments/*", method: "PATCH", status: 500, times: 1 });
  const choice = page.hold("PATCH */items/*");
  await page.press(/^Prep: /);
  await page.user.selectOptions(field(/^Prep owner/), "AMAZON");
  await page.user.keyboard("{Escape}");
  await page.press(/Placement, transport/);
  await page.press("Send to Amazon");
  await choice.release();
  expect(page.sent("POST */amazon/*")).toEqual([]);
});

// Both actions go through the bulk bar, with every listing on the page selected.
describe("repricing is turned off for many", () => {
  async function openListings() {
    const page = await openPage("/repricer");
    await page.user.click(page.main.getByLabelText("Select every listing on this page"));
    async function apply(action: string) {
      await page.user.selectOptions(field("Action"), action);
      if (action === "Set min / max") await page.user.type(field("Min"), "5");
      await page.press(/^Apply to/);
    }
    return { page, apply };
  }

  test("and stays off, though it was being turned on a moment before", async () => {
    const { page, apply } = await openListings();
    // While this read is held, the page can't learn from the list that the first action took
    // effect. If it judged by those older rows, it could pass over listings that seem to be off
    // already, and they would stay on.
    const read = page.hold("GET /repricer/dashboard");
    await apply("Turn repricing on");
    await apply("Turn repricing off");
    await read.release();
    // The result is asked of the service and not read from the screen, which may lag behind.
    const { items } = await page.ask<RepricerDashboard>("GET /repricer/dashboard");
    expect(items.filter(({ enabled }) => enabled)).toEqual([]);
  });
});

// The same form is sent with 6, 7 and 6 units. The first booking is stored but its answer is lost,
// so the last one repeats it and must not add a lot, even though 7 was answered in between.
test("a buy cost whose answer was lost is booked once, whatever was answered since, also after a new sign-in", async () => {
  const page = await openPage("/settings/about");
  const sku = await keepFewSkus(page);
  await page.go(`/inventory?sku=${sku}&tab=costs`);
  // Counts what is stored, because the page can't tell whether a booking with a lost answer
  // arrived.
  const lots = () => page.ask<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`);
  const before = (await lots()).length;
  const answer = page.hold("POST /finance/cost-lots");
  for (const units of ["6", "7", "6"]) {
    await fill(page, "Units", units);
    await fill(page, "Unit cost", "8.50");
    await page.press("Add buy cost");
    // Only the first round loses its answer and signs in again. From the second round on, more
    // than one request has been sent and the rest is skipped.
    if (page.sent("POST /finance/cost-lots").length > 1) continue;
    await answer.lose();
    await signInAgain(page);
  }
  // Two new lots, one of 6 and one of 7. A third would mean that the repeated 6 was booked twice.
  expect((await lots()).length).toBe(before + 2);
});

test("a purchase is booked as its form showed it: a correction can't come too late", async () => {
  const page = await openPage("/settings/about");
  const sku = await keepFewSkus(page);
  await page.go(`/inventory?sku=${sku}&tab=costs`);
  await fill(page, "Units", "600");
  await fill(page, "Unit cost", "85.00");
  const booking = page.hold("POST /finance/cost-lots");
  await page.press("Add buy cost");
  // The form must ignore this key while the booking is under way. If it took it, the field would
  // read 85.0 although 85.00 had been sent.
  await page.user.type(field("Unit cost"), "{Backspace}");
  expect(field("Unit cost").value).toBe("85.00");
  await booking.release();
  // The form empties only after the booking is answered, ready for the next purchase.
  expect(field("Unit cost").value).toBe("");
});

// After the lost answer, the service may hold 30 while the page last read the old value. Typing
// the old value again must still count as a change. If the page compared it only with what it had
// read, nothing would be sent and 30 would stay stored.
test("criteria put back after a lost answer are stored as the page shows them", async () => {
  const page = await openPage("/settings");
  const PROFIT = "Minimum profit ($)";
  const old = field(PROFIT).value;
  await fill(page, PROFIT, "30");
  const save = page.hold("PUT /settings/sourcing");
  await page.press("Save changes");
  await save.lose();
  await fill(page, PROFIT, old);
  screen.getByText("You have unsaved changes.");
  await page.press("Save changes");
  const { min_profit } = await page.ask<SourcingSettings>("GET /settings/sourcing");
  // Compared as numbers, because the field and the service may write the same amount differently,
  // such as 5 and 5.00.
  expect(Number(min_profit)).toBe(Number(old));
});

test("a save that takes long is told of in one quiet word, which goes with it", async () => {
  const page = await openLimits();
  const save = page.hold("PATCH /repricer/listings/*");
  await page.press("Save limits and costs");
  await page.pass(5000);
  // The whole list is compared, so a second message or a repeated one would fail here too.
  expect(page.toasts()).toEqual(["Still being saved"]);
  await save.release();
  await page.pass(500);
  expect(page.toasts()).not.toContain("Still being saved");
});

// Three products are added while the first request is held, and one request is set to fail. The
// failure must take only its own product with it, not those added after it.
test("of products added to a shipment one after another only those that failed are missing", async () => {
  const page = await openPlan("Best sellers", "?step=products");
  const hits = await page.ask<ProductSearchHit[]>(`GET /shipments/search?q=B0&plan_id=${page.plan.id}`);
  const known = page.plan.items.map((item) => item.seller_sku);
  // Leaves out hits without a SKU and those already in the shipment, whose presence at the end
  // would prove nothing. Fewer than three remaining would fail the last comparison.
  const skus = hits.flatMap(({ seller_sku: sku }) => (sku && !known.includes(sku) ? [sku] : [])).slice(0, 3);
  page.control.fault({ path: "/shipments/*", method: "POST", status: 500, times: 1 });
  const first = page.hold("POST /shipments/*/items");
  for (const sku of skus) {
    await fill(page, "Search your products", sku);
    await page.pass(300);
    await page.user.type(field(`Units of ${sku}`), "{Enter}");
    await page.settled();
  }
  await first.release();
  const added = (await page.stored()).items.map((item) => item.seller_sku);
  // Checked in the order of adding: the first is missing, the second and third are stored.
  expect(skus.map((sku) => added.includes(sku))).toEqual([false, true, true]);
});

describe("of two workflows", () => {
  async function openWorkflows() {
    const page = await openPage("/repricer/workflows");
    const stored = () => page.ask<Workflow[]>("GET /repricer/workflows");
    // Takes the first and third stored workflows and relies on their order: the first has to be on
    // and the third off, because a click on a switch only reverses it.
    const [on, , off] = (await stored()) as [Workflow, Workflow, Workflow];
    const turn = ({ name }: Workflow) => page.user.click(page.main.getByLabelText(`${name} on`));
    return { page, stored, on, off, turn };
  }

  test("one is turned on while the other is turned off", async () => {
    const { page, stored, on, off, turn } = await openWorkflows();
    // With the list's read held, the second switch is pressed before the page has seen the first
    // change. Neither change may undo the other.
    const read = page.hold("GET /repricer/workflows");
    await turn(off);
    await turn(on);
    await read.release();
    const isOn = async ({ id }: Workflow) => (await stored()).find((it) => it.id === id)?.enabled;
    expect([await isOn(off), await isOn(on)]).toEqual([true, false]);
  });
});
