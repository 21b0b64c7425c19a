/*
 * Drives the rendered shipment page as a user would, and checks the screen, the URL, the focus and
 * the recorded requests. openPlan renders a plan and returns the page object through which a test
 * presses buttons, types and calls the service directly. Keyboard input goes to whatever has the
 * focus, so the order of presses matters and a step often relies on where the previous one left
 * the focus. Tests that look at search results first move the clock on with advanceTime.
 */
import { act, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProductSearchHit, ShipmentDefaults } from "#core/api/records/shipments.ts";
import { getField, openPlan } from "#testing/open-plan.ts";

const getCurrentStep = () => screen.getByRole("button", { current: "step" }).textContent;

test("keeps the step in the URL, and returns to the previous step with Back", async () => {
  // Step ids are lower case, so "Pack" matches none of them: the page falls back to products and
  // corrects the URL.
  const page = await openPlan("Weekend", "?step=Pack");
  expect(location.search).toBe("?step=products");
  // Scrolls down first, because a page that is still at the top would pass the check for 0 without
  // any reset.
  document.documentElement.scrollTop = 900;
  await page.press("Continue to packing");
  expect(document.documentElement.scrollTop).toBe(0);
  // The pressed button vanished with the products step, so StepPanel took the focus. Tab therefore
  // lands on the first control of the new step, not at the top of the page.
  await page.user.tab();
  expect(document.activeElement?.textContent).toBe("Case-pack boxes");
  await page.press("Continue to confirm");
  expect(location.search).toBe("?step=confirm");
  await act(async () => history.back());
  await page.waitUntilSettled();
  expect(getCurrentStep()).toContain("Pack");
  // One GET in total shows that neither changing steps nor going Back loads the plan again.
  expect(page.getRequests(`GET ${page.path}`)).toHaveLength(1);

  await page.press("Back to products");
  // A comma leaves the units as text that isn't a valid number, so leaving the step has to ask
  // first. Keeping the edit must also put the URL back, since Back has already changed it.
  await page.user.type(screen.getAllByLabelText(/^Units of/)[0]!, ",");
  await act(async () => history.back());
  await page.press("Keep editing");
  expect([getCurrentStep(), location.search]).toEqual([
    expect.stringContaining("Add products"),
    "?step=products",
  ]);
});

test("renames a plan, and opens its copy under a new name", async () => {
  const page = await openPlan("Weekend");
  await page.press("Rename shipment");
  // The name is selected when the field opens, so the space replaces it. Trimmed, that is an empty
  // name, and Enter leaves the field open with the message.
  await page.user.keyboard(" {Enter}");
  screen.getByText("Give the shipment a name");
  // Escape drops the "x" and gives the focus to the Rename button, so the next Enter opens the
  // field again. The space after "Monday" is trimmed before saving.
  await page.user.keyboard("x{Escape}{Enter}Monday {Enter}");
  await page.waitUntilSettled();
  await page.press("More shipment actions");
  await page.user.click(screen.getByRole("menuitem", { name: "Clone" }));
  await page.user.type(await screen.findByLabelText("Name of the copy"), "!");
  await page.press("Open the copy");
  // Two bodies in total prove that neither the blank name nor the "x" was sent.
  expect(page.getRequests("PATCH /shipments/*").map(({ body }) => body)).toEqual([
    { name: "Monday" },
    { name: "Copy of Monday!" },
  ]);
  page.main.getByRole("heading", { level: 1, name: /Copy of Monday!/ });
});

test("doesn't undo a colleague's rename if the name field was opened but not edited", async () => {
  const page = await openPlan("Weekend");
  await page.press("Rename shipment");
  await page.callService(`PATCH ${page.path}`, { name: "Theirs" });
  // Loads the colleague's name while the field still holds the old one. The old text now differs
  // from the current name but equals the name at opening, and that second comparison is what stops
  // Enter from saving it.
  await act(() => page.cache.invalidateQueries());
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  expect((await page.fetchPlan()).name).toBe("Theirs");
});

test("can undo a rename that is still being saved", async () => {
  const page = await openPlan("Weekend");
  // Keeps the first rename unanswered while the second pass types the original name. The editor
  // must already count "Monday" as the current name by then, or the original would look unchanged
  // and "Monday" would stay.
  const late = page.holdResponse("PATCH /shipments/*");
  for (const name of ["Monday", page.plan.name]) {
    await page.press("Rename shipment");
    await page.user.keyboard(`${name}{Enter}`);
    await page.waitUntilSettled();
  }
  await late.release();
  expect((await page.fetchPlan()).name).toBe(page.plan.name);
});

test("shows viewers no controls that change the plan", async () => {
  const page = await openPlan("Weekend", "", { role: "viewer" });
  // The queryAll functions return an empty list where getAll would throw, so they can prove that
  // something is absent.
  expect(
    page.main.queryAllByRole("button", { name: /Rename|More shipment|Remove|Check prep|Change/ }),
  ).toEqual([]);
  expect(page.main.queryAllByRole("textbox")).toEqual([]);
});

/** Scans a product that isn't in the plan yet, and returns its SKU. */
async function scanNewProduct({
  callService,
  plan,
  user,
  advanceTime,
}: Awaited<ReturnType<typeof openPlan>>) {
  const hits = await callService<ProductSearchHit[]>("GET /shipments/search?q=X00");
  // Compares by fnsku, the code that is typed as the scan. If every hit were already in the plan,
  // destructuring undefined would stop the test here.
  const { fnsku, seller_sku } = hits.find((hit) => !plan.items.some((item) => item.fnsku === hit.fnsku))!;
  // No field is clicked first, so the page itself has to bring the keys to the search field.
  await user.keyboard(`${fnsku}{Enter}`);
  await advanceTime(220);
  return seller_sku;
}

test("adds a scanned product, gets ready for the next, and reports incomplete or failed searches", async () => {
  const page = await openPlan("Weekend");
  const seller_sku = await scanNewProduct(page);
  await page.user.keyboard("{Tab}2.9{Enter}");
  await page.waitUntilSettled();
  // 2.9 is cut to 2, not rounded to 3, both in the request and in the field.
  expect(page.getRequests("POST */items").map(({ body }) => body)).toEqual([[{ seller_sku, quantity: 2 }]]);
  expect(getField(`Units of ${seller_sku}`).value).toBe("2");

  // Typing without a click again shows that the search field got the focus back after the product
  // was added.
  await page.user.keyboard("X00");
  await page.advanceTime(220);
  await screen.findByText("Only the first 20 products are shown. Type more to narrow the search.");
  await page.user.clear(getField("Search your products"));

  // Set only now, so that the searches above succeed and the next one fails.
  page.control.fault({ path: "/shipments/search", status: 500 });
  await page.user.keyboard("mug");
  expect(getField("Search your products").value).toBe("mug");
  await page.advanceTime(220);
  await screen.findByText("Couldn't load the matching products");
});

test("keeps naming a product that couldn't be added while others are scanned", async () => {
  const page = await openPlan("Weekend");
  // Fails a single POST, so the second product below can be added normally.
  page.control.fault({ path: `${page.path}/items`, method: "POST", status: 503, times: 1 });
  const lost = await scanNewProduct(page);
  await page.user.keyboard("{Tab}12{Enter}");
  await page.waitUntilSettled();
  const hits = await page.callService<ProductSearchHit[]>("GET /shipments/search?q=X00");
  // page.plan doesn't contain the lost product, so it has to be excluded by its SKU, or it could
  // be picked again.
  const next = hits.find(
    ({ seller_sku: sku }) => sku !== lost && page.plan.items.every((it) => it.seller_sku !== sku),
  )!;
  await page.user.keyboard(`${next.fnsku}{Enter}`);
  await page.advanceTime(220);
  await page.user.keyboard("{Tab}12{Enter}");
  await page.waitUntilSettled();
  getField(`Units of ${next.seller_sku}`);
  // getByText throws if there is no match, so this line is the check that the later success didn't
  // remove the warning.
  screen.getByText(`${lost} may not be in “Weekend buys”`);
});

test("puts scans after a rename into the search field, each replacing the last", async () => {
  const page = await openPlan("Weekend");
  await page.press("Rename shipment");
  // After the first Enter the Rename button has the focus, so the scans start outside the search
  // field. If the second were appended to the first, the field would hold "X001AAAAAAX001BBBBBB".
  await page.user.keyboard("Monday{Enter}X001AAAAAA{Enter}X001BBBBBB{Enter}");
  await page.waitUntilSettled();
  expect((await page.fetchPlan()).name).toBe("Monday");
  expect(getField("Search your products").value).toBe("X001BBBBBB");
});

test("shows a used item's condition in the search results and in the shipment", async () => {
  const offer = { asin: "B0SB000001", condition: "used_good", condition_note: "Box opened", price: "20" };
  const page = await openPlan("Weekend", "", {
    beforeRender: ({ callService }) =>
      callService("POST /listings/offers", { ...offer, sku: "COPY-2", mode: "submit" }),
  });
  await page.user.type(getField("Search your products"), "COPY-2");
  await page.advanceTime(220);
  const hits = await screen.findByRole("list", { name: "Matching products" });
  within(hits).getByText("Used – Good");
  await page.press("Add");
  page.main.getByText(/^Used – Good · COPY-2/);
});

test("adds the SKU of a new listing only once", async () => {
  const page = await openPlan("Weekend");
  const hits = await page.callService<ProductSearchHit[]>("GET /shipments/search?q=X00");
  const sku = hits.find((hit) => !page.plan.items.some((item) => item.fnsku === hit.fnsku))?.seller_sku;
  // Leaves the plan first, so that the next line arrives on its page as someone returning from
  // creating a listing.
  await page.go("/shipments");
  await page.go(`${page.path}?created_sku=${sku}&created_asin=B0`);
  expect(page.getToasts()).toEqual([
    `Listing ${sku} created and added to this shipment: set how many units you send.`,
  ]);
  // The created_ parameters are gone from the URL, so reloading it can't add the SKU a second
  // time.
  expect([location.search, page.getRequests("POST */items").length]).toEqual(["?step=products", 1]);
});

test("shows the latest units after a slow save, and restores them when 0 is entered", async () => {
  const page = await openPlan("Weekend");
  const [first, second] = page.plan.items.map(({ seller_sku }) => getField(`Units of ${seller_sku}`));
  const enterText = async (input: HTMLElement, text: string) => {
    await page.user.tripleClick(input);
    await page.user.keyboard(`${text}{Enter}`);
    await page.waitUntilSettled();
  };
  const late = page.holdResponse("PATCH */items/*");
  await enterText(first!, "70");
  await enterText(second!, "80");
  await late.release();
  // 0 isn't saved as a quantity: the field goes back to 70, the latest units, not to those the
  // plan was opened with. The list of requests below has no third entry for it.
  await enterText(first!, "0");
  expect([first?.value, second?.value]).toEqual(["70", "80"]);
  expect(page.getRequests("PATCH */items/*").map(({ body }) => body)).toEqual([
    { quantity: 70 },
    { quantity: 80 },
  ]);
});

// "1,5" must not be read as 1 or 15, and 999999 is a proper number that is too large.
test.each(["1,5", "999999"])("rejects %s as units, and keeps the text marked as invalid", async (text) => {
  const page = await openPlan("Weekend");
  const units = getField(`Units of ${page.plan.items[0]!.seller_sku}`);
  await page.user.tripleClick(units);
  await page.user.keyboard(`${text}{Enter}`);
  await page.waitUntilSettled();
  expect([units.value, units.getAttribute("aria-invalid")]).toEqual([text, "true"]);
  // Leaving the field empty counts as giving up the edit, so the saved quantity returns and the
  // invalid mark goes.
  await page.user.clear(units);
  await page.user.tab();
  await page.waitUntilSettled();
  expect([units.value, units.getAttribute("aria-invalid")]).toEqual([
    `${page.plan.items[0]!.quantity}`,
    null,
  ]);
});

test("saves an address for every new draft without undoing a colleague's change to the defaults", async () => {
  const page = await openPlan("Weekend");
  const fetchDefaults = () => page.callService<ShipmentDefaults>("GET /shipments/defaults");
  // Opens the form before the colleague's change, so the form starts from defaults that are then
  // out of date.
  await page.press("Change");
  await page.callService("PUT /shipments/defaults", { ...(await fetchDefaults()), prep_owner: "NONE" });
  await page.user.clear(getField("Country code (US)"));
  await page.press("Save address");
  // Without a country code, Save address sends nothing.
  expect(page.getRequests("PATCH *")).toEqual([]);
  await page.user.type(getField("Country code (US)"), "ca");
  await page.press("Save address");
  // prep_owner keeps the colleague's value because the save doesn't write back the defaults from
  // when the form was opened. The typed "ca" is stored in upper case.
  expect(await fetchDefaults()).toMatchObject({
    prep_owner: "NONE",
    ship_from: { countryCode: "CA", addressLine2: "Unit 12" },
  });
});
