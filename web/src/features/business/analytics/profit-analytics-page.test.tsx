/*
 * Drives the whole profit analytics page against a sample service and checks addresses, requests,
 * files and visible text. Tests open a page, act as a user would and wait until it settles before
 * they look. Several hold back a response to examine the state in between. The getBy queries that
 * stand alone are assertions too, since they throw unless exactly one element matches.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ProfitSales } from "#core/api/records/business-analytics.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Clicks the radio buttons one after another and waits once at the end, so the choices in between
 * needn't finish loading.
 */
async function choose(page: OpenPage, ...names: string[]) {
  for (const name of names) await page.user.click(screen.getByRole("radio", { name }));
  await page.waitUntilSettled();
}

/**
 * Reads the newest request for a view, or undefined if there has been none, which lets tests check
 * that nothing was requested.
 */
const getLastQuery = (page: OpenPage, view: string) =>
  page.getRequests(`GET /analytics/profit/${view}`).at(-1)?.query;

// The ledger case has no tab of its own on the new page, so it lands on the overview and the
// parameter is dropped.
test.each([
  ["/business?tab=products", "/profit-analytics?tab=products", "Products"],
  ["/business?tab=ledger", "/profit-analytics", "Overview"],
  ["/profit-analytics?tab=cash", "/profit-analytics?tab=cash", "Payouts & cash"],
])("%s opens %s", async (opened, address, tab) => {
  const page = await openPage(opened);
  expect([page.getAddress(), page.main.getByRole("tab", { selected: true }).textContent]).toEqual([
    address,
    tab,
  ]);
});

// Both layouts get the same clicks. In sleek the weekly step returns at the end, while aura ends
// on days and also sends the step with the dashboard request.
test.each([
  ["sleek", "week", undefined],
  ["aura", "day", "day"],
] as const)(
  "%s: restores or replaces the chart step after a period that didn't allow it",
  async (layout, step, dashboardStep) => {
    const page = await openPage("/profit-analytics", { layout });
    await choose(page, "Weekly", "Custom", "7D", "90D");
    expect(getLastQuery(page, "trend")).toEqual({ preset: "90d", granularity: step, compare: "previous" });
    expect(getLastQuery(page, "dashboard")?.granularity).toBe(dashboardStep);
  },
);

test("while another period loads, exports and links don't use the dates of the one on screen", async () => {
  const page = await openPage("/profit-analytics");
  // Holding the dashboard keeps the page between two periods: MTD is chosen, but its dates aren't
  // known yet.
  const answer = page.holdResponse("GET /analytics/profit/dashboard");
  await choose(page, "MTD");
  const openMenu = () => page.user.click(page.main.getByRole("button", { name: "Export" }));
  const exportProducts = async () => {
    await page.user.click(screen.getByRole("menuitem", { name: /^Products: profit/ }));
    await page.waitUntilSettled();
  };
  // The link must carry no dates at all here, rather than those of the period still on screen.
  await openMenu();
  expect(screen.getByRole("menuitem", { name: /^Seller performance/ }).getAttribute("href")).toBe(
    "/reports?type=seller_performance",
  );
  // An export without known dates ends in a message and creates no file.
  await exportProducts();
  expect([page.getToasts(), page.files]).toEqual([["Choose a valid period first."], []]);

  await answer.release();
  await openMenu();
  await exportProducts();
  // A single request for both attempts shows that the first one never reached the service.
  expect(page.getRequests("POST /reports/*").map(({ body }) => body)).toEqual([
    { period: "custom", start: "2026-03-01", end: "2026-03-11" },
  ]);
  expect(page.files).toHaveLength(1);
});

// The month runs to Mar 11, as the export request above shows, but figures are posted only up to
// Mar 8, and the file name has to say so.
test("the name of an export ends with the last posted day", async () => {
  const page = await openPage("/profit-analytics");
  await choose(page, "MTD");
  await page.user.click(page.main.getByRole("button", { name: "Export" }));
  await page.user.click(screen.getByRole("menuitem", { name: "Key figures (CSV)" }));
  await page.waitUntilSettled();
  expect(page.files.map(({ name }) => name)).toEqual([
    "profit-kpis-harbor-lane-2026-03-01-to-2026-03-08.csv",
  ]);
});

// The two exports use different endpoints, so each is checked separately.
test.each([
  ["Key figures (CSV)", "GET /analytics/profit/export.csv"],
  ["Products: profit per SKU (CSV)", "POST /reports/*/export"],
])(
  "doesn't save an export if the user has switched workspaces in the meantime: %s",
  async (name, request) => {
    const page = await openPage("/profit-analytics");
    const answer = page.holdResponse(request);
    await page.user.click(page.main.getByRole("button", { name: "Export" }));
    await page.user.click(screen.getByRole("menuitem", { name }));
    // The store is changed directly instead of by a click, so act is needed to let React apply the
    // update before the response arrives.
    act(() => chooseWorkspace(WORKSPACES.quiet.id));
    await answer.release();
    await page.waitUntilSettled();
    // Neither a file nor a message may appear, because the answer belongs to the workspace the
    // user has left.
    expect([page.files, page.getToasts()]).toEqual([[], []]);
  },
);

test("the arrow keys read the trend, which has no figures for unposted days", async () => {
  const page = await openPage("/profit-analytics");
  const chart = page.main.getByRole("group", { name: /^Revenue and net profit per day, 30 points/ });
  // Returns two things: whether the browser may still handle the key (fireEvent gives false after
  // preventDefault) and the readout's text.
  const pressKey = (key: string, modifiers = {}) => [
    fireEvent.keyDown(chart, { key, ...modifiers }),
    page.main.getByTestId("trend-readout").textContent,
  ];
  // Alt with the left arrow is the browser's Back shortcut, so the chart has to leave it alone.
  expect(pressKey("ArrowLeft", { altKey: true }), "Back").toEqual([true, ""]);
  // The first plain arrow press starts at the last day, which isn't posted yet and so reads as
  // unknown, not as zero.
  expect(pressKey("ArrowLeft")).toEqual([
    false,
    "Mar 11: revenue Unknown, net profit Unknown, margin Unknown, unknown units",
  ]);
  expect(pressKey("Home")[1]).toMatch(/^Feb 10: revenue \$/);
  // The first Escape clears the readout and is used up by the chart. The second finds nothing to
  // clear and passes through, so it can still serve something around the chart.
  expect([pressKey("Escape"), pressKey("Escape")]).toEqual([
    [false, ""],
    [true, ""],
  ]);
});

test("searches and sorts products without asking the service again", async () => {
  const page = await openPage("/profit-analytics?tab=products");
  const getFirstRowText = () => page.main.getByRole("table").querySelector("tbody tr")!.textContent;
  // Net profit is already sorted from high to low, so one click reverses it and brings a loss to
  // the top.
  await page.user.click(page.main.getByText("Net profit"));
  expect(getFirstRowText()).toContain("-$");
  // The spaces around the text show that the message quotes the search exactly as typed.
  fireEvent.change(page.main.getByLabelText("Search products"), { target: { value: " zzz " } });
  await page.waitUntilSettled();
  expect(getFirstRowText()).toBe(
    "No products match “ zzz ”. Search by seller SKU, ASIN or a word from the title.",
  );
  // One request in total means that sorting and searching worked on the rows already loaded.
  expect(page.getRequests("GET /business/products")).toHaveLength(1);
});

test("compares up to four rows in the order in which they were selected", async () => {
  const page = await openPage("/profit-analytics?tab=breakdown");
  await choose(page, "Category");
  const boxes = page.main.getAllByRole("checkbox");
  // Five boxes are clicked out of their order on the page. The fifth is over the limit, so places
  // 3, 0, 2 and 1 are expected, in that order.
  const clickedBoxes = [3, 0, 2, 1, 4].map((place) => boxes[place]!);
  for (const box of clickedBoxes) fireEvent.click(box);
  // Selecting rows must not request a comparison; only the button does.
  expect(getLastQuery(page, "compare")).toBeUndefined();
  await page.user.click(page.main.getByRole("button", { name: "Compare (4)" }));
  await page.waitUntilSettled();
  expect(getLastQuery(page, "compare")?.keys).toEqual(
    clickedBoxes.slice(0, 4).map((box) => box.getAttribute("aria-label")!.replace("Compare ", "")),
  );
  within(screen.getByRole("dialog")).getByRole("table", { name: "Comparison of 4 categories" });
});

test("in aura, the service searches the breakdown once the user stops typing", async () => {
  const page = await openPage("/profit-analytics?tab=breakdown", { layout: "aura" });
  fireEvent.change(page.main.getByLabelText("Search SKUs"), { target: { value: " zzz " } });
  // Moves the clock past the typing delay. The request then carries the text without its outer
  // spaces, though the input was " zzz ".
  await page.advanceTime(300);
  expect(getLastQuery(page, "breakdown")).toMatchObject({
    q: "zzz",
    sort: "revenue",
    order: "desc",
    limit: "500",
  });
  page.main.getByText('No SKUs match "zzz".');
});

// Gainers and losers need something to be measured against, so "none" is replaced by the previous
// period. With units as the metric, no amount in dollars may show up.
test("top movers have a comparison period even if the user has chosen none", async () => {
  const page = await openPage("/profit-analytics?tab=sales");
  await page.user.selectOptions(page.main.getByLabelText("Compare with"), "none");
  await choose(page, "Units");
  expect(getLastQuery(page, "sales")).toMatchObject({ compare: "previous", metric: "units" });
  expect(page.main.getByTestId("gainers").textContent).not.toContain("$");
});

test("only requests the earlier statement if the chosen period has one", async () => {
  const page = await openPage("/profit-analytics?tab=payouts");
  const getStatementPeriods = () =>
    page.getRequests("GET /finance/pnl").map(({ query }) => `${query.start} ${query.end}`);
  // The first statement covers the chosen period, the second its comparison period. The order
  // matters, because the second is requested only after the first has reported data.
  expect(getStatementPeriods()).toEqual(["2026-02-10 2026-03-11", "2026-01-11 2026-02-06"]);
  page.main.getAllByText("vs Jan 11 – Feb 6, 2026");
  await choose(page, "Today");
  // Skips the two requests above. Today's statement has no data, so one request follows and none
  // for an earlier period.
  expect(getStatementPeriods().slice(2)).toEqual(["2026-03-11 2026-03-11"]);
  page.main.getByText("Nothing posted yet in this period");
});

test("cash flow warns if purchases already count but sales aren't posted yet", async () => {
  const page = await openPage("/profit-analytics?tab=payouts");
  // Uses queryByText, which returns null instead of throwing, so the same search can prove both
  // presence and absence.
  const findWarning = () => page.main.queryByText(/^Amazon hasn't posted the last days' sales yet/);
  expect(findWarning()).not.toBeNull();
  await choose(page, "Last yr");
  expect(findWarning()).toBeNull();
});

test("can show all products that lost money", async () => {
  const page = await openPage("/profit-analytics?tab=sales");
  await choose(page, "YTD");
  // Takes the expected list from the service, so the test doesn't depend on a fixed number of
  // products. The check for more than 10 makes sure there are rows to expand.
  const { losing } = await page.callService<ProfitSales>("GET /analytics/profit/sales?preset=ytd");
  expect(losing.length).toBeGreaterThan(10);
  const panel = within(page.main.getByRole("region", { name: "Losing money" }));
  await page.user.click(panel.getByRole("button", { name: `Show all ${losing.length}` }));
  expect(panel.getAllByRole("listitem")).toHaveLength(losing.length);
});

test("profit and cash only show a change in profit if the overview does", async () => {
  const page = await openPage("/profit-analytics", { workspace: "europe" });
  await choose(page, "7D");
  expect(page.main.getAllByText("Nothing to compare with")).not.toEqual([]);
  await page.user.click(screen.getByRole("tab", { name: "Payouts & cash" }));
  await page.waitUntilSettled();
  // Revenue shows a percentage, while net profit shows its amount but no change, in line with the
  // overview's "Nothing to compare with".
  expect(page.main.getByLabelText("Sales, profit and units").textContent).toMatch(
    /Revenue€[\d,.]+\+[\d.]+%vs .*Net profit€[\d,.]+No change to compare vs /,
  );
});

// The first text contains an amount, so it is matched by a pattern; the second is fixed and must
// match in full.
test.each([
  ["live", /^Excluded: marketplace-facilitator tax of .*, which Amazon collects and remits for you/],
  ["europe", "VAT isn't deducted. Subtract what you owe from these figures."],
] as const)(
  "explains who owes the sales tax in the workspace's marketplace (%s)",
  async (workspace, words) => {
    const page = await openPage("/profit-analytics?tab=payouts", { workspace });
    page.main.getByText(words);
  },
);

test.each(["sleek", "aura"] as const)(
  "%s: the overview says once that the profit includes VAT",
  async (layout) => {
    const page = await openPage("/profit-analytics", { workspace: "europe", layout });
    // Finding a second copy would make getByText throw, which is how "once" is checked.
    page.main.getByText(/^VAT isn't deducted/);
  },
);

test("while another dimension loads, the old rows keep their names and can't be selected", async () => {
  const page = await openPage("/profit-analytics?tab=breakdown");
  await choose(page, "Channel");
  // Held back so that the channel rows stay on screen after "Category" has been chosen.
  const answer = page.holdResponse("GET /analytics/profit/breakdown");
  await choose(page, "Category");
  // The total is still named after the old dimension, because the rows below it are still
  // channels.
  page.main.getByText("All channels");
  fireEvent.click(page.main.getByRole("checkbox", { name: "Compare FBA" }));
  await answer.release();
  page.main.getByText("All categories");
  // The name is matched in full, so a count such as "Compare (1)" would fail. This shows that the
  // click on the outdated row selected nothing.
  page.main.getByRole("button", { name: "Compare" });
});
