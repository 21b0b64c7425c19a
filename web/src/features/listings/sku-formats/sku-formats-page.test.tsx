import { fireEvent } from "@testing-library/react";
import { expect, test } from "vitest";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { openPage } from "#testing/open-page.tsx";

const ADDRESS = "/settings/sku-formats";

test("inserts a token at the cursor, shows an example and saves the format", async () => {
  const page = await openPage(ADDRESS);
  await page.user.click(page.main.getByText("New format"));
  await page.user.type(page.main.getByLabelText("Name"), " Short ");
  await page.user.type(page.main.getByLabelText("Format"), "A--Z{ArrowLeft}{ArrowLeft}");
  await page.user.click(page.main.getByRole("button", { name: /^\{FC\}/ }));
  await page.pass(400);
  page.main.getByText("A-FBA-Z");
  await page.user.click(page.main.getByText("Create format"));
  await page.settled();
  expect(page.sent("POST /listings/*").map(({ body }) => body)).toEqual([
    { name: "Short", pattern: "A-{FC}-Z", is_default: false },
  ]);
  expect(page.main.queryByLabelText("Format")).toBeNull();
});

test("in aura, the first format is the default, and an invalid one can't be saved", async () => {
  const page = await openPage(ADDRESS, { layout: "aura", workspace: "quiet" });
  await page.user.click(page.main.getByText("New format"));
  page.main.getByRole("switch", { checked: true });
  await page.user.type(page.main.getByLabelText("Name"), "First");
  fireEvent.change(page.main.getByLabelText("Pattern"), { target: { value: "{NOPE}" } });
  await page.pass(350);
  page.main.getByText("{NOPE} isn't a token.");
  await page.user.click(page.main.getByText("Save format"));
  expect(page.sent("POST /listings/*")).toEqual([]);
});

test("making a format the default keeps a colleague's changes", async () => {
  const page = await openPage(ADDRESS);
  const { id } = (await page.ask<SkuTemplate[]>("GET /listings/sku-templates"))[1]!;
  const changed = { name: "Renamed", pattern: "R-{SEQ}" };
  await page.ask(`PUT /listings/sku-templates/${id}`, changed);
  await page.user.click(page.main.getByText("Make default"));
  await page.settled();
  expect(await page.ask("GET /listings/sku-templates")).toMatchObject([
    { is_default: false },
    { ...changed, is_default: true },
  ]);
});

test("edits to a format that a colleague has deleted stay in the editor", async () => {
  const page = await openPage(ADDRESS);
  const { id } = (await page.ask<SkuTemplate[]>("GET /listings/sku-templates"))[1]!;
  await page.user.click(page.main.getAllByText("Edit")[1]!);
  await page.user.type(page.main.getByLabelText("Name"), " for toys");
  await page.ask(`DELETE /listings/sku-templates/${id}`);
  await page.user.click(page.main.getByText("Save changes"));
  await page.settled();
  expect(page.toasts().at(-1)).toBe("This SKU format doesn't exist.");
  expect(page.main.getByLabelText<HTMLInputElement>("Name").value).toMatch(/ for toys$/);
});
