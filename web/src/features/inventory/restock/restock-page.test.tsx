/*
 * Tests the restock page as a user works with it, from plan settings to the details of a SKU. Each
 * test opens its own page, acts through labels and visible texts, and then checks the screen, the
 * requests sent or the data the service returns. Several tests control the timing by holding or
 * losing a response, so the order of their steps matters.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { openPage } from "#testing/open-page.tsx";

/**
 * Joins the texts of all elements in the summary without spaces between them, which is why the
 * pattern below expects "Spendabout".
 */
const getSummary = () => screen.getByLabelText("Restock summary").textContent;

test("saves the plan only if it is changed and valid, and updates the order", async () => {
  const page = await openPage("/inventory/restock");
  const before = getSummary();
  expect(before).toMatch(/Spendabout \$[\d,]+\.\d\d/);
  // The settings come before the table. Below such a long table, nobody would find them.
  expect(screen.getByText("Plan settings").compareDocumentPosition(screen.getByRole("table"))).toBe(
    Node.DOCUMENT_POSITION_FOLLOWING,
  );
  await page.user.click(screen.getByText("Plan settings"));
  const saveButton = screen.getByText<HTMLButtonElement>("Save plan settings");
  // Nothing has been edited yet, so the button is disabled although all values are valid.
  expect(saveButton.disabled).toBe(true);
  // The digit is added to the existing value. A cover of 60, for example, becomes 600, which is
  // above the maximum of 365.
  await page.user.type(screen.getByLabelText("Cover"), "0");
  expect(saveButton.disabled).toBe(true);
  // Three backspaces remove up to three digits, including the 0 just typed. Enter then submits the
  // form without the button.
  await page.user.type(screen.getByLabelText("Cover"), "{Backspace>3/}90{Enter}");
  // This line is drawn from the plan and not from the inputs, so finding 90 shows that the saved
  // value has come back to the page.
  await screen.findByText("21-day lead, 90-day cover, 7-day alert window");
  expect(getSummary()).not.toBe(before);
});

test("validates and saves a SKU's source and days, and keeps them when the tab changes", async () => {
  const page = await openPage("/inventory/restock");
  await page.user.click(screen.getAllByLabelText(/^Show details for/)[0]!);
  const drawer = within(screen.getByRole("dialog"));
  // Clearing also focuses the field, and the paste goes to whatever has the focus, so the two
  // steps must stay in this order.
  async function fill(label: string, text: string) {
    await page.user.clear(drawer.getByLabelText(label));
    await page.user.paste(text);
  }
  // One above the maximum of 180, to test the limit itself.
  await fill("Alert days", "181");
  await drawer.findByText("Between 0 and 180 days");
  // The spaces are deliberate: the request below must contain the number 45.
  await fill("Alert days", " 45 ");
  await fill("ROI target %", "-101");
  expect(drawer.getByText<HTMLButtonElement>("Save sourcing").disabled).toBe(true);
  await fill("ROI target %", "10000");
  await fill("Price there", "$12.99");
  await fill("Product link", "http://example.com/a");
  // Leaves the tab and returns before saving, so the request below also proves that the typed
  // values survived the change.
  await page.user.click(drawer.getByRole("tab", { name: "Overview" }));
  await page.user.click(drawer.getByRole("tab", { name: "Sourcing" }));
  await page.user.click(drawer.getByText("Save sourcing"));

  await drawer.findByText("Below your 10000% target");
  // Compares just the two fields named here: the price without its dollar sign, and the days as a
  // number.
  expect(page.getRequests("PUT /inventory/sku-settings")[0]?.body).toMatchObject({
    source_price: "12.99",
    alert_days: 45,
  });
  // The link entered above starts with http, and no control to open it may appear after saving.
  expect(drawer.queryByLabelText("Open the saved link")).toBeNull();
});

test("shows the product's lead and notes when reordering", async () => {
  const page = await openPage("/inventory/restock");
  const { rows } = await page.callService<Required<InventoryOverview>>("/inventory/overview");
  // The page first lists only the SKUs to reorder, so another row would have no details button to
  // click.
  const { asin, seller_sku } = rows.find(({ reorder_now }) => reorder_now)!;
  // The lead, its supplier and the note are created through the service before the drawer opens,
  // so they exist by the time it looks for them.
  const { id } = await page.callService<Lead>("POST /leads", { asin });
  await page.callService(`PATCH /leads/${id}/fields`, { supplier_name: "Acme" });
  await page.callService(`POST /products/${asin}/notes`, { body: "Only the 2026 edition" });
  await page.user.click(screen.getByLabelText(`Show details for ${seller_sku}`));
  const drawer = within(screen.getByRole("dialog"));
  const link = await drawer.findByRole("link", { name: "Lead · Acme" });
  expect(link.getAttribute("href")).toBe(`/leads?lead=${id}`);
  await drawer.findByText(/Only the 2026 edition/);
});

test("keeps what is typed when a colleague changes the plan", async () => {
  const page = await openPage("/inventory/restock");
  await page.user.click(screen.getByText("Plan settings"));
  // Selects the whole value first, so that 77 replaces it. It is left unsaved on purpose.
  await page.user.type(screen.getByLabelText("Cover"), "{Control>}a{/Control}77");
  const { preferences } = await page.callService<{ preferences: object }>("/inventory/overview");
  // Changes one field the user hasn't touched and one the user is editing, so the two cases can be
  // told apart below.
  await page.callService("PUT /inventory/preferences", { ...preferences, lead_days: 33, target_days: 50 });
  await page.cache.invalidateQueries();
  await page.waitUntilSettled();
  // Throws if no field shows 33, so this line is itself a check: the untouched field takes the new
  // value.
  screen.getByDisplayValue("33");
  // The edited field keeps 77 and doesn't take the colleague's 50.
  expect(screen.getByLabelText<HTMLInputElement>("Cover").value).toBe("77");
});

test("can change a setting back before the overview has been refetched", async () => {
  const page = await openPage("/inventory/restock");
  await page.user.click(screen.getByText("Plan settings"));
  const cover = screen.getByLabelText<HTMLInputElement>("Cover");
  const initialValue = cover.value;
  // Must be set up before Enter is pressed, or the save could be answered at once.
  const heldResponse = page.holdResponse("PUT /inventory/preferences");
  await page.user.type(cover, "{Control>}a{/Control}40{Enter}");
  await page.waitUntilSettled();
  // Held before the save is released, so the page learns that the save succeeded but still has the
  // overview from before it.
  page.holdResponse("GET /inventory/overview");
  await heldResponse.release();
  // The text now equals the value in the outdated overview. A form that compared with that
  // overview would see no change and send nothing.
  await page.user.type(cover, `{Control>}a{/Control}${initialValue}{Enter}`);
  await page.waitUntilSettled();
  expect(await page.callService("/inventory/overview")).toMatchObject({
    preferences: { target_days: Number(initialValue) },
  });
});

test("can undo an edit whose response was lost", async () => {
  const page = await openPage("/inventory/restock");
  await page.user.click(screen.getAllByLabelText(/^Show details for/)[0]!);
  const days = screen.getByLabelText<HTMLInputElement>("Alert days");
  const initialValue = days.value;
  const heldResponse = page.holdResponse("PUT /inventory/sku-settings");
  await page.user.type(days, "{Control>}a{/Control}45");
  await page.user.click(screen.getByText("Save sourcing"));
  await heldResponse.lose();
  // The backspace matters when the field was empty at first: typing an empty text would otherwise
  // leave 45 in place.
  await page.user.type(days, `{Control>}a{/Control}{Backspace}${initialValue}`);
  await page.user.click(screen.getByText("Save sourcing"));
  await page.waitUntilSettled();
  const [lost, second] = page.getRequests("PUT /inventory/sku-settings").map(({ body }) => body as object);
  // The second request must repeat the first except for the days. An empty field is expected as
  // null, not 0.
  expect(second).toEqual({ ...lost, alert_days: initialValue ? Number(initialValue) : null });
});
