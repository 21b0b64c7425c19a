/*
 * Tests the automatic checks of inventory rows and the bulk re-check against the simulated service
 * of `openComponent`. The first three tests render `Inventory`, a small stand-alone list, and let
 * time pass so that its rows are checked. They cover a failed check, a user without permission and
 * responses that arrive out of order. The last one clicks the bulk button and compares the request
 * with the rows it was given.
 */
import { act, screen } from "@testing-library/react";
import type { ComponentProps } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { ungatingKeys } from "#core/api/operations/eligibility-batches.ts";
import type { EligibilityBatchPage, InventoryEligibilityList } from "#core/api/records/eligibility.ts";
import { openComponent, type PageOptions } from "#testing/open-page.tsx";
import { BulkCheckButton } from "./bulk-check-button.tsx";
import { InventoryEligibilityCell } from "./inventory-eligibility-cell.tsx";
import { useBulkEligibilityRun } from "./use-bulk-eligibility-run.ts";
import { useInventoryEligibility } from "./use-inventory-eligibility.ts";
import { useInventoryEligibilityChecks } from "./use-inventory-eligibility-checks.ts";

const CHECK = "POST /products/eligibility/check";

/**
 * Connects the parts under test: one hook loads the rows, the other returns the ref that reports
 * them as visible. Nothing renders until the list has loaded.
 */
function Inventory({ enabled }: { enabled: boolean }) {
  const list = useInventoryEligibility();
  const { observe } = useInventoryEligibilityChecks(list, enabled);
  return list.data?.items.map((item) => (
    <InventoryEligibilityCell key={item.asin} ref={observe(item.asin)} item={item} />
  ));
}

/** Opens the inventory without an `IntersectionObserver`, so that all rows count as visible. */
async function openInventory(enabled: boolean, options?: PageOptions) {
  vi.stubGlobal("IntersectionObserver", undefined);
  onTestFinished(() => void vi.unstubAllGlobals());
  const page = await openComponent(<Inventory enabled={enabled} />, options);
  // Longer than the 150 ms for which the visible rows must stay the same, so that checks can
  // start.
  await page.advanceTime(200);
  return page;
}

/**
 * `queryAllByText` returns an empty array when nothing matches, where `getAllByText` would throw,
 * so zero can be counted.
 */
const countUnchecked = () => screen.queryAllByText("Not checked").length;

test("checks new rows once, and shows an error if that fails", async () => {
  // The fault is used up by one request. If the page tried again by itself, the second request
  // would succeed and the error messages below would be gone.
  const page = await openInventory(true, {
    beforeRender: ({ control }) =>
      control.fault({ path: "/products/eligibility/check", status: 500, times: 1 }),
  });
  await page.advanceTime(1000);
  const { items } = await page.callService<InventoryEligibilityList>("/ungating/inventory");
  // The service still has 25 rows without an answer, exactly one chunk, so the messages on the
  // page come from the failed request and not from stored results.
  expect(items.filter(({ state }) => state === "not_checked")).toHaveLength(25);
  expect(screen.getAllByText("Couldn't check eligibility; recheck to try again")).toHaveLength(25);
  expect(countUnchecked()).toBe(0);
  expect(page.getRequests("GET /ungating/inventory")).toHaveLength(1);
});

test("checks nothing if the user isn't allowed to", async () => {
  const page = await openInventory(false);
  // Makes sure there was something to check; with an empty list, the next line would prove
  // nothing.
  expect(countUnchecked()).toBeGreaterThan(0);
  expect(page.getRequests(CHECK)).toEqual([]);
});

test("keeps new answers if an older list arrives later", async () => {
  const heldResponses: { release(): Promise<void> }[] = [];
  const page = await openInventory(true, {
    beforeRender: ({ holdResponse }) => heldResponses.push(holdResponse(CHECK)),
  });
  heldResponses.push(page.holdResponse("GET /ungating/inventory"));
  // Asks for the list again while the response to the check is still held, so that both are under
  // way together.
  act(() => void page.cache.invalidateQueries({ queryKey: ungatingKeys.inventory }));
  await page.waitUntilSettled();
  // Released in the order in which they were held: first the check's answers, then the list, which
  // must not bring back "Not checked".
  for (const heldResponse of heldResponses) await heldResponse.release();
  expect(countUnchecked()).toBe(0);
});

const RecheckButton = ({ rows }: Pick<ComponentProps<typeof BulkCheckButton>, "rows">) => (
  <BulkCheckButton rows={rows} run={useBulkEligibilityRun("inventory")} canRun recheck label="Re-check" />
);

test("checks each ASIN once, even after a double click", async () => {
  // The first two rows differ only in the case of their ASIN and become one product, which keeps
  // the SKU of the first. The bundle and the row with a null ASIN are the two left out.
  const rows = [
    { asin: "b0sb000001", seller_sku: "first" },
    { asin: "B0SB000001", seller_sku: "second" },
    { asin: "B0BUNDLE01", seller_sku: "bundle", is_bundle: true },
    { asin: null, seller_sku: "unlisted" },
  ];
  const page = await openComponent(<RecheckButton rows={rows} />);
  const button = screen.getByRole("button", { name: "Re-check" });
  // Both clicks happen before React renders again, so a disabled button can't be what holds back
  // the second one.
  act(() => {
    button.click();
    button.click();
  });
  await page.advanceTime(50);
  expect(page.getRequests("POST /ungating/batches").map(({ body }) => body)).toEqual([
    {
      source: "recheck",
      recheck: true,
      label: "Re-check (1 product)",
      items: [{ asin: "B0SB000001", seller_sku: "first" }],
    },
  ]);
  expect(page.getToasts()).toEqual(["2 rows without an ASIN left out"]);
  expect((await page.callService<EligibilityBatchPage>("/ungating/batches")).items[0]?.checked).toBe(1);
});
