/*
 * Tests the SKU formats page through its UI, against a service that records requests and can also
 * be called directly. The direct calls play a colleague who changes or deletes a format while the
 * page is open. Queries such as `getByText` throw if nothing matches, so those that stand alone
 * are checks too.
 */
import { fireEvent } from "@testing-library/react";
import { expect, test } from "vitest";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { openPage } from "#testing/open-page.tsx";

const PAGE_URL = "/settings/sku-formats";

test("inserts a token at the cursor, shows an example and saves the format", async () => {
  const page = await openPage(PAGE_URL);
  await page.user.click(page.main.getByText("New format"));
  await page.user.type(page.main.getByLabelText("Name"), " Short ");
  // The two arrow keys leave the cursor between the hyphens, so the token has to land in the
  // middle: "A-{FC}-Z".
  await page.user.type(page.main.getByLabelText("Format"), "A--Z{ArrowLeft}{ArrowLeft}");
  // Matches just the start, because the button's name also contains the help text for screen
  // readers.
  await page.user.click(page.main.getByRole("button", { name: /^\{FC\}/ }));
  await page.advanceTime(400);
  page.main.getByText("A-FBA-Z");
  await page.user.click(page.main.getByText("Create format"));
  await page.waitUntilSettled();
  // The name was typed with spaces around it, so this also checks the trimming.
  expect(page.getRequests("POST /listings/*").map(({ body }) => body)).toEqual([
    { name: "Short", pattern: "A-{FC}-Z", is_default: false },
  ]);
  expect(page.main.queryByLabelText("Format")).toBeNull();
});

test("in aura, the first format is the default, and an invalid one can't be saved", async () => {
  const page = await openPage(PAGE_URL, { layout: "aura", workspace: "quiet" });
  await page.user.click(page.main.getByText("New format"));
  page.main.getByRole("switch", { checked: true });
  await page.user.type(page.main.getByLabelText("Name"), "First");
  // Sets the value directly, because `user.type` reads braces as key names, as with {ArrowLeft}
  // above.
  fireEvent.change(page.main.getByLabelText("Pattern"), { target: { value: "{NOPE}" } });
  await page.advanceTime(350);
  page.main.getByText("{NOPE} isn't a token.");
  await page.user.click(page.main.getByText("Save format"));
  expect(page.getRequests("POST /listings/*")).toEqual([]);
});

test("making a format the default keeps a colleague's changes", async () => {
  const page = await openPage(PAGE_URL);
  // The second format is the one that isn't the default, so the single "Make default" button
  // belongs to it.
  const { id } = (await page.callService<SkuTemplate[]>("GET /listings/sku-templates"))[1]!;
  const changed = { name: "Renamed", pattern: "R-{SEQ}" };
  await page.callService(`PUT /listings/sku-templates/${id}`, changed);
  await page.user.click(page.main.getByText("Make default"));
  await page.waitUntilSettled();
  expect(await page.callService("GET /listings/sku-templates")).toMatchObject([
    { is_default: false },
    { ...changed, is_default: true },
  ]);
});

test("edits to a format that a colleague has deleted stay in the editor", async () => {
  const page = await openPage(PAGE_URL);
  const { id } = (await page.callService<SkuTemplate[]>("GET /listings/sku-templates"))[1]!;
  await page.user.click(page.main.getAllByText("Edit")[1]!);
  await page.user.type(page.main.getByLabelText("Name"), " for toys");
  await page.callService(`DELETE /listings/sku-templates/${id}`);
  await page.user.click(page.main.getByText("Save changes"));
  await page.waitUntilSettled();
  expect(page.getToasts().at(-1)).toBe("This SKU format doesn't exist.");
  // Finding the field shows that the editor is still open, and its value shows that the typed text
  // survived the failed save.
  expect(page.main.getByLabelText<HTMLInputElement>("Name").value).toMatch(/ for toys$/);
});
