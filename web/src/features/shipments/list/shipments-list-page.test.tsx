/*
 * Tests the shipments page through the whole app: each test opens a page, acts as a user would,
 * and checks the screen or the requests that were sent. Responses can be replaced, failed or held
 * back to reach states that are hard to hit by hand. After an action that starts requests, a test
 * waits for the page to settle or for a text to appear before it checks the outcome.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ShipmentSummary } from "#core/api/records/shipments.ts";
import { openPage } from "#testing/open-page.tsx";
import { getField } from "#testing/open-plan.ts";

const getButton = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });

test("shows totals, and applies and clears filters", async () => {
  const page = await openPage("/shipments");
  // The text content runs labels and values together without spaces, so this means 3 plans under
  // way and 2 drafts.
  expect(getField("Shipments in this list").textContent).toMatch(/^With Amazon, not shipped3Drafts2/);
  await page.user.click(getButton("Drafts"));
  await page.user.type(getField("Destination warehouse"), "yyz5");
  await page.waitUntilSettled();
  // Looks at the last request, since earlier ones went out with other filters. The typed "yyz5"
  // arrives in capitals, and unset filters are absent from the query.
  expect(page.getRequests("GET /shipments").at(-1)?.query).toEqual({ status: "draft", destination: "YYZ5" });
  screen.getByText("No shipment matches these filters");
  await page.user.click(getButton("Clear filters"));
  await page.waitUntilSettled();
  page.main.getByRole("link", { name: "Weekend buys" });
});

test("shows missing units of a closed shipment even if progress rounds to 100%", async () => {
  const page = await openPage("/shipments");
  // A real plan serves as the template, so the faked plans have all the fields that the table
  // reads.
  const [plan] = (await page.callService<{ plans: ShipmentSummary[] }>("GET /shipments")).plans;
  const counts = { shipped_units: 399, received_units: 398 };
  // 398 of 399 is 99.7%, which rounds to 100%. The two plans differ only in their statuses: the
  // first is fully closed, and the second still has a shipment being received, so only the first
  // may report a missing unit.
  const plans = [["CLOSED"], ["CLOSED", "RECEIVING"]].map((shipment_statuses, n) => ({
    ...plan,
    ...counts,
    id: `${n}`,
    shipment_statuses,
  }));
  page.control.fault({ path: "/shipments", method: "GET", status: 200, body: { plans, total: 2 } });
  await page.go("/calculator");
  // Without clearing the cache, the list could show the plans from the first visit instead of the
  // replaced response.
  page.cache.clear();
  await page.go("/shipments");
  expect(page.main.getAllByText(/398 of 399/).map(({ textContent }) => textContent)).toEqual([
    "398 of 399 received · 1 short",
    "398 of 399 received",
  ]);
  for (const bar of page.main.getAllByLabelText("Units received"))
    expect(bar.className).not.toMatch("positive");
});

test("imports each Seller Central plan only once", async () => {
  const page = await openPage("/shipments");
  for (const _ of [1, 2]) {
    await page.user.click(getButton("Find Seller Central plans"));
    await page.waitUntilSettled();
  }
  // The back-reference \1 requires the same number each time: the second search finds as many
  // plans as the first, but none of them is new.
  expect(page.getToasts().join()).toMatch(
    /^(\d) plans found at Amazon · \1 new,\1 plans found at Amazon · 0 new$/,
  );
  page.main.getAllByText("From Seller Central");
});

test("creates only one draft on a double-click, and lists it with 0 units", async () => {
  const page = await openPage("/shipments", { workspace: "bare" });
  await page.user.dblClick(getButton("Start your first shipment"));
  await page.waitUntilSettled();
  await page.main.findByText("No products yet");
  expect(page.getRequests("POST /shipments").map(({ body }) => body)).toEqual([{ name: null }]);
  await page.go("/shipments");
  page.main.getByRole("cell", { name: "0" });
});

test("Enter doesn't close the settings while they load, and then the first field has the focus", async () => {
  const page = await openPage("/shipments");
  // Holding the response keeps the settings in their loading state while Enter is pressed.
  const defaults = page.holdResponse("GET /shipments/defaults");
  await page.press("Settings");
  await page.user.keyboard("{Enter}");
  await defaults.release();
  expect(document.activeElement).toBe(getField("Contact name"));
});

test("saves both parts of the settings separately, keeps edits made during a save, and refuses half an address", async () => {
  const page = await openPage("/shipments");
  // Fails only the first load of the defaults. The label settings remain usable, and the later
  // Retry succeeds.
  page.control.fault({ path: "/shipments/defaults", status: 404, times: 1 });
  await page.user.click(page.main.getByRole("button", { name: "Settings" }));
  await screen.findByText(/^Couldn't load your shipment defaults/);
  await page.user.selectOptions(await screen.findByLabelText("FNSKU label stock"), "rollo_4x6");
  // The save is held open so that the "!" is typed while it runs. The edit must survive the save
  // as an unsaved change, and deleting it must bring the field back to the saved state.
  const saving = page.holdResponse("PUT /shipments/label-settings");
  await page.user.click(getButton("Save settings"));
  await page.user.type(getField("Condition"), "!");
  await saving.release();
  screen.getByText("Unsaved changes");
  await page.user.keyboard("{Backspace}");
  expect(screen.queryByText("Unsaved changes")).toBeNull();

  await page.user.click(getButton("Retry"));
  await page.user.clear(await screen.findByLabelText("City"));
  // Escape with a cleared City asks before discarding. "Keep as is" returns to the form with the
  // field still empty.
  await page.user.keyboard("{Escape}");
  await page.user.click(within(screen.getByRole("dialog", { name: /^Discard/ })).getByText("Keep as is"));
  await page.user.click(getButton("Save settings"));
  await page.waitUntilSettled();
  screen.getByRole("textbox", { name: "City", description: "Fill this in." });
  await page.user.type(getField("City"), "Reno");
  await page.user.click(getButton("Save settings"));
  await page.waitUntilSettled();
  // The empty tail proves that the save with the empty City sent nothing: there is one request for
  // the labels and one for the defaults.
  const [labels, defaults, ...more] = page.getRequests("PUT /shipments/*").map(({ body }) => body);
  expect([labels, defaults, more]).toMatchObject([
    { format: "rollo_4x6" },
    { ship_from: { city: "Reno" }, marketplace_id: null },
    [],
  ]);
  expect(defaults).not.toHaveProperty("saved");
});
