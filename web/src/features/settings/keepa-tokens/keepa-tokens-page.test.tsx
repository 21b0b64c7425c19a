/*
 * Tests the Keepa token page. Two tests open the page and use its buttons, and the last one calls
 * `keepaUsageRows` directly.
 */
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { keepaUsageRows } from "./keepa-tokens.ts";

const ADDRESS = "/settings/keepa-tokens";

test("checks Keepa's token balance on request, and regroups the usage without refetching it", async () => {
  const page = await openPage(ADDRESS);
  await page.user.click(page.main.getByRole("button", { name: "Check Keepa's token bucket (free)" }));
  // Requires a number as the refill rate, so the "?" for a missing rate would fail.
  await page.main.findByText(/tokens left · refills \d+\/min$/);
  await page.user.click(page.main.getByRole("button", { name: "Person" }));
  page.main.getByRole("table", { name: "Keepa tokens by person, last 7 days" });
  // Still one request after regrouping, because the group isn't part of the query key.
  expect(page.getRequests("/keepa/usage")).toHaveLength(1);
});

test("usage that couldn't be loaded can be retried", async () => {
  const page = await openPage(ADDRESS);
  // Set after the page has opened, so it hits the request for "Today". It applies once, which lets
  // the retry succeed.
  page.control.fault({ path: "/keepa/usage", status: 409, times: 1 });
  await page.user.click(page.main.getByRole("button", { name: "Today" }));
  await page.main.findByText("Usage for the last 1 day couldn't be loaded.");
  await page.user.click(page.main.getByRole("button", { name: "Retry" }));
  await page.main.findByRole("heading", { name: /^Usage [\d,]+ tokens$/ });
});

test("shows people's names if they are known, sorted by token usage", () => {
  // The index is the token count: "gone" has 0, "None" 1 and "u1" 2. Of a total of 4 that makes 0,
  // 25 and 50 percent, and sorting reverses the order.
  const by_user = ["gone", "None", "u1"].map((key, tokens) => ({ key, tokens, calls: 1 }));
  const usage = { total_tokens: 4, by_user, by_endpoint: [], by_purpose: [], by_outcome: [] };
  expect(keepaUsageRows(usage, "by_user", { u1: "Kim" }).map(({ label, share }) => [label, share])).toEqual([
    ["Kim", 50],
    ["Scheduled", 25],
    ["Member", 0],
  ]);
});
