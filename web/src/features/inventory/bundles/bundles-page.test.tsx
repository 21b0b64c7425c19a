/*
 * Takes the bundles page through creating, deleting and editing. Both tests depend on timing: one
 * holds back a save response while another editor opens, the other changes a bundle on the service
 * while its editor is open.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { openPage } from "#testing/open-page.tsx";

test("creates and deletes a bundle, and doesn't close another editor after a slow save", async () => {
  const page = await openPage("/inventory/bundles");
  const press = (name: string) => page.user.click(screen.getByRole("button", { name }));
  await press("New bundle");
  // Enter tries to submit a bundle without parts. Nothing may be sent, which the single "Bundle
  // created" toast at the end confirms.
  await page.user.type(screen.getByLabelText("Bundle SKU"), "DUO{Enter}");
  screen.getByText("Add at least one part SKU.");
  await page.user.type(screen.getByLabelText("Part 1 SKU"), "TRADE-SHOW-SAMPLES");
  // The field already holds "1", so typing "0" makes the quantity 10.
  await page.user.type(screen.getByLabelText("Qty"), "0");
  screen.getByText("You can build 2 now.");

  // The response is held until a second editor is open. The Cancel press after the release would
  // find no button if the late success had closed that editor.
  const heldResponse = page.holdResponse("POST /inventory/bundles");
  await press("Create bundle");
  await press("Cancel");
  await press("New bundle");
  await heldResponse.release();
  await press("Cancel");
  expect(screen.getByText("10× TRADE-SHOW-SAMPLES").closest("tr")?.textContent).toContain("$64.00");

  await press("Delete DUO");
  await press("Delete");
  await page.waitUntilSettled();
  expect(screen.queryByText("10× TRADE-SHOW-SAMPLES")).toBeNull();
  expect(page.getToasts()).toEqual(["Bundle created", "Bundle deleted"]);
});

test("keeps a part added by a colleague and the quantity typed here", async () => {
  const page = await openPage("/inventory/bundles");
  const fetchFirstBundle = async () =>
    (await page.callService<InventoryOverview>("GET /inventory/overview")).bundles[0]!;
  const { id, components, ...bundle } = await fetchFirstBundle();
  await page.user.click(screen.getByRole("button", { name: `Edit ${bundle.bundle_sku}` }));
  // Saved after the editor opened, so the editor's original values don't contain this part.
  await page.callService(`PUT /inventory/bundles/${id}`, {
    ...bundle,
    components: [...components, { seller_sku: "TRADE-SHOW-SAMPLES", quantity: 1 }],
  });
  // Replaces the whole value, whereas typing would add to the existing digits.
  fireEvent.change(screen.getAllByLabelText("Qty")[0]!, { target: { value: "7" } });
  await page.user.click(screen.getByRole("button", { name: "Save bundle" }));
  await page.waitUntilSettled();
  const quantities = (await fetchFirstBundle()).components.map(({ quantity }) => quantity);
  // Quantities of 2 and 3 would become 7, 3 and 1: the edit made here, the untouched part and the
  // colleague's addition.
  expect(quantities).toEqual([7, ...components.slice(1).map(({ quantity }) => quantity), 1]);
});
