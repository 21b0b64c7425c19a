import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

test("a bundle is made and deleted; its late answer closes no other editor", async () => {
  const page = await openPage("/inventory/bundles");
  const press = (name: string) => page.user.click(screen.getByRole("button", { name }));
  await press("New bundle");
  await page.user.type(screen.getByLabelText("Bundle SKU"), "DUO{Enter}");
  screen.getByText("Add at least one part SKU.");
  await page.user.type(screen.getByLabelText("Part 1 SKU"), "TRADE-SHOW-SAMPLES");
  await page.user.type(screen.getByLabelText("Qty"), "0");
  screen.getByText("You can build 2 now.");

  const late = page.hold("POST /inventory/bundles");
  await press("Create bundle");
  await press("Cancel");
  await press("New bundle");
  await late.release();
  await press("Cancel");
  expect(screen.getByText("10× TRADE-SHOW-SAMPLES").closest("tr")?.textContent).toContain("$64.00");

  await press("Delete DUO");
  await press("Delete");
  await page.settled();
  expect(screen.queryByText("10× TRADE-SHOW-SAMPLES")).toBeNull();
  expect(page.toasts()).toEqual(["Bundle created", "Bundle deleted"]);
});
