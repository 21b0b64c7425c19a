/*
 * Tests the seller activity sheet through whole pages opened by address, plus the text that
 * describes a change. The page tests act as a user would, then check both the screen and the
 * requests that were sent. Waiting for the page to settle comes before checks on request counts,
 * since an earlier count could miss a request still to come.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { OfferWatchRun, OfferWatchStatus } from "#core/api/records/alerts.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { offerChangeText } from "../../offer-change-text.ts";

/**
 * Returns the first of several matching buttons, such as the first row's actions. Having no match
 * throws, so the index can't hide a missing button.
 */
const getButton = (name: string | RegExp) => screen.getAllByRole("button", { name })[0]!;

// Prices may arrive as text or as numbers, and both get two decimals: "12.5" becomes $12.50.
// Absent details or prices read "Unknown".
test.each([
  [
    "new",
    { price: "12.5", fulfillment: "FBM" },
    "Now offering at $12.50 (Merchant fulfilled). Not among the offers at the previous complete check.",
  ],
  ["removed", undefined, "Not among the offers at 2 complete checks. Last price Unknown."],
  ["price", { old: 19.99, new: "18.5" }, "$19.99 → $18.50"],
  ["buy_box", { won: false }, "Lost the Buy Box; the Buy Box is now Unknown."],
] as const)("describes a change: %s", (kind, details, text) => {
  expect(offerChangeText({ kind, details })).toBe(text);
});

// The last value is the expected number of automatic checks. Only the overdue case with an editing
// role starts one; a viewer doesn't, nor does a status that carries a reason, even with no last
// check.
test.each<[string, PageOptions["role"], Partial<OfferWatchStatus>, number]>([
  ["overdue", "analyst", { interval_hours: 1 }, 1],
  ["not due", "analyst", {}, 0],
  ["a viewer", "viewer", { interval_hours: 1 }, 0],
  ["with a reason", "owner", { last_check: null, reason: "Paused." }, 0],
])("starts an automatic check only if one is due: %s", async (_, role, status, checks) => {
  const page = await openPage("/alerts?activity=new", {
    role,
    // Lays the case's fields over the service's normal status before rendering, so the first
    // status the page reads is already the altered one.
    async beforeRender({ callService, control }) {
      const body = { ...(await callService<OfferWatchStatus>("GET /competitors/status")), ...status };
      control.fault({ path: "/competitors/status", status: 200, body });
    },
  });
  // Changing tabs after opening shows that a new view doesn't start another check.
  await page.user.click(screen.getByText("Stopped offering"));
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe("/alerts?activity=removed");
  const runs = await page.callService<OfferWatchRun[]>("GET /competitors/checks");
  // Counts the requests and the recorded manual runs, so a request that creates no run would fail
  // as well.
  expect([
    page.getRequests("POST /competitors/check").length,
    runs.filter((run) => run.trigger === "manual").length,
  ]).toEqual([checks, checks]);
});

test("finishing a pause doesn't close the rename dialog", async () => {
  const page = await openPage("/alerts?activity=sellers");
  // Must come before the clicks, so that the pause is still unanswered when the rename dialog
  // opens.
  const pause = page.holdResponse("PATCH /competitors/*");
  for (const name of ["Pause tracking", "Rename…"]) {
    await page.user.click(getButton(/^Actions for/));
    await page.user.click(await screen.findByRole("menuitem", { name }));
  }
  await pause.release();
  await page.waitUntilSettled();
  await page.user.clear(screen.getByLabelText("Name"));
  // Two spaces are trimmed to an empty name, which is sent as null and brings back the fallback
  // text.
  await page.user.keyboard("  {Enter}");
  await screen.findByText("Name not available from Amazon");
  // The pause was the first PATCH, so the rename is the last one.
  expect(page.getRequests("PATCH /competitors/*").at(-1)?.body).toEqual({ display_name: null });
  expect(screen.queryByLabelText("Name")).toBeNull();
});

test("an offer's details run one analysis and can save a lead, and Escape closes them before the sheet", async () => {
  const page = await openPage("/alerts?activity=observed");
  await page.user.click(within(screen.getByRole("table")).getAllByRole("button")[0]!);
  await page.waitUntilSettled();
  screen.getByText("Max cost: the most you can pay");
  within(screen.getByText("Your last eligibility check").parentElement!).getByText(/just now$/);
  await page.user.click(getButton("Save to leads"));
  await page.waitUntilSettled();
  expect(page.getRequests("POST /leads")).toMatchObject([
    { body: { tags: ["competitor"], source: "amazon_research" } },
  ]);
  // Counted after saving the lead, which shows that saving reuses the analysis instead of running
  // a second one.
  expect(page.getRequests("POST */analyze")).toHaveLength(1);

  // One Escape closes only the offer's details; the sheet's dialog must still be there.
  await page.user.keyboard("{Escape}");
  expect(screen.queryByText("Observation history")).toBeNull();
  screen.getByRole("dialog", { name: "Seller activity" });
});

test("adds the entered products, and says which ones the service rejected", async () => {
  const page = await openPage("/alerts?activity=products");
  // The first two entries differ only in case and count as one. With "x" that makes the 2 on the
  // button, and "x" is then the one reported as not an ASIN.
  await page.user.type(screen.getByLabelText("Add products"), "b0sb000001, B0SB000001; x");
  await page.user.click(getButton("Monitor 2 on Amazon"));
  await screen.findByText("1 not ASINs");
  await screen.findByLabelText("Stop monitoring B0SB000001");
});
