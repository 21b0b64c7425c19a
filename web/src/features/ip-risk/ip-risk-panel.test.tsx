/*
 * Tests the IP risk panel through what the page shows, which requests it sends and what gets
 * saved. The expected assessments come from running the service's own `assessIpRisk` on sample
 * products at the fixed time `NOW`, so the tests compare with computed results instead of copied
 * text. Each test opens a page, often with changed settings, and then drives it through `press`.
 * Held responses and injected faults fix the order in which answers arrive, which is what the
 * tests about saving and leaving depend on.
 */
import { screen, within } from "@testing-library/react";
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { IpRiskAssessment, IpRiskSettings } from "#core/api/records/ip-risk.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { assessIpRisk } from "#service/areas/ip-risk/ip-risk.ts";
import { createControl } from "#service/kernel/control.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import type { Product } from "#service/world/world.ts";
import { NOW, type OpenPage, openComponent, type PageOptions } from "#testing/open-page.tsx";
import { IpRiskPanel } from "./ip-risk-panel.tsx";

const CHECK = "GET /keepa/ip-risk/*";
const SAVE = "PUT /settings/sourcing";

const workspace = createControl({ clock: NOW }).service.workspaces.get(WORKSPACES.live.id)!;
const { products } = workspace.world;
/**
 * A product with more than 40 sellers. Together with `lifecycle_enrichment`, it makes the check
 * ask for approval of its cost before it runs.
 */
const CROWDED_ASIN = products.find(({ sellers }) => sellers.length > 40)!.asin;

/**
 * Assesses the products in turn until one matches, then assesses that one again for the result.
 * The `!` only satisfies the type checker, so the sample data must contain a match. The added cost
 * of 1 token is what the embedded tests see, whereas a check through the page reports 3.
 */
function findAssessment(matches: (assessment: IpRiskAssessment) => unknown): IpRiskAssessment {
  const cost = { tokens_spent: 1, cached: false, cached_at: null };
  const assess = (product: Product) => ({
    ...assessIpRisk({ workspace, now: Date.parse(NOW) }, product),
    cost,
  });
  return assess(products.find((product) => matches(assess(product)))!);
}
const HIGH_RISK = findAssessment(({ category, findings }) => category === "high" && findings);

/**
 * Reads the current sourcing settings and writes them back before the panel renders, because the
 * save takes the whole object. Only `ip_risk` is replaced, and it is replaced as a whole, not
 * merged.
 */
const withSettings = (ip_risk: Partial<IpRiskSettings>): PageOptions => ({
  beforeRender: async ({ callService }) =>
    callService(SAVE, { ...(await callService<SourcingSettings>("/settings/sourcing")), ip_risk }),
});
const openCheck = (options?: PageOptions, asin = HIGH_RISK.asin) =>
  openComponent(<IpRiskPanel asin={asin} />, options);
/**
 * The ASIN is passed in lower case while the assessment keeps its own spelling, so these tests
 * also cover a difference in case.
 */
const openEmbedded = (assessment: IpRiskAssessment, options?: PageOptions) =>
  openComponent(<IpRiskPanel asin={assessment.asin.toLowerCase()} embedded={assessment} />, options);

/**
 * Clicks the first match, since a name can occur more than once, and throws if there is none.
 * Waiting for the page to settle lets the next line check the result directly.
 */
async function press(page: OpenPage, name: string | RegExp, role = "button") {
  await page.user.click(screen.getAllByRole(role, { name })[0]!);
  await page.waitUntilSettled();
}
const chooseOption = (page: OpenPage, name: string) => press(page, name, "radio");
/**
 * Reads the visible text, which is shorter than the accessible name that `chooseOption` looks for:
 * "30 days" is selected by name but shows up here as "30d".
 */
const getSelectedOptions = () =>
  screen.getAllByRole("radio", { checked: true }).map(({ textContent }) => textContent);
/**
 * Gives one string per check request, in the order sent. "90 balanced false" means 90 days,
 * balanced sensitivity and no approval of the cost.
 */
const getCheckRequests = (page: OpenPage) =>
  page.getRequests(CHECK).map(({ query }) => `${query.window_days} ${query.sensitivity} ${query.confirm}`);
const getReport = () => within(screen.getByRole("dialog"));

test("the report explains the risk, zooms to an event, and resets the zoom when it closes", async () => {
  const page = await openCheck();
  expect(page.main.getByText(HIGH_RISK.headline)).toBeTruthy();
  expect(page.main.getByText("90 days · Balanced · analysed just now · 3 tokens spent")).toBeTruthy();
  expect(page.main.queryByText(/\/100/)).toBeNull();

  await press(page, "Details");
  expect(getReport().getByText("Strong anomaly", { selector: "details[open] *" })).toBeTruthy();
  expect(getReport().getAllByRole("article")).toHaveLength(HIGH_RISK.events.length);
  await press(page, "Complaints list");
  expect(document.activeElement?.closest("section")?.textContent).toContain(
    "On the reported-complaints list for",
  );

  // Zooms in first, so that the missing "Whole window" button after reopening proves that closing
  // has reset the zoom.
  await press(page, "Show event 1 on the chart");
  expect(document.activeElement?.textContent).toContain(`Showing ${HIGH_RISK.events[0]!.title}`);
  await press(page, "Close");
  await press(page, "Details");
  expect(getReport().queryByRole("button", { name: "Whole window" })).toBeNull();
});

test("an older assessment starts with its category and index, and too little data isn't called a low risk", async () => {
  // Without events, the report must leave out the "Flagged moments" section completely instead of
  // showing it empty.
  const incompleteAssessment = {
    ...findAssessment(({ category }) => category === "insufficient_data"),
    findings: undefined,
    events: [],
  };
  // The index is halfway between two whole numbers to pin down the rounding: 62.5 is shown as 63.
  const olderPage = await openEmbedded({ ...HIGH_RISK, findings: undefined, index: 62.5 });
  expect(olderPage.main.getByText("63/100")).toBeTruthy();
  expect(olderPage.main.getByRole("list", { name: "Main indicators" }).textContent).toContain(
    "Sellers fell from",
  );
  // `screen` searches the whole document, so the first page has to go before the second one is
  // queried.
  olderPage.close();

  const page = await openEmbedded(incompleteAssessment);
  expect(page.main.getByText(/That is not a sign of low risk\./)).toBeTruthy();
  await press(page, "Details");
  expect(getReport().queryByText("Flagged moments")).toBeNull();
  expect(getReport().getByText(/^1 Keepa token spent/)).toBeTruthy();
});

test("an embedded assessment needs no request until it is rechecked", async () => {
  const page = await openEmbedded({ ...HIGH_RISK, headline: "Brought along" });
  expect(getCheckRequests(page)).toEqual([]);
  // Holding the response shows the state in between: the old headline stays until the new
  // assessment arrives.
  const heldResponse = page.holdResponse(CHECK);
  await press(page, "Recheck");
  expect(page.main.getByText("Brought along")).toBeTruthy();
  await heldResponse.release();
  expect(page.main.getByText(HIGH_RISK.headline)).toBeTruthy();
  expect(getCheckRequests(page)).toEqual(["90 balanced false"]);

  // A refresh that fails must keep the assessment already on screen and report the reason in a
  // toast.
  page.control.fault({
    path: "/keepa/ip-risk/*",
    status: 429,
    body: { detail: { reason: "Not enough Keepa tokens" } },
  });
  await press(page, "Recheck");
  expect(page.main.getByText(HIGH_RISK.headline)).toBeTruthy();
  expect(page.getToasts()).toEqual(["Not enough Keepa tokens"]);
});

test("an embedded assessment of a different period isn't shown", async () => {
  // The single request shows that the embedded assessment was passed over, because a matching one
  // sends none, as the test above proves.
  expect(getCheckRequests(await openEmbedded(HIGH_RISK, withSettings({ window_days: 30 })))).toEqual([
    "30 balanced false",
  ]);
});

// The second case meets both conditions, so it also settles which message wins: the one about the
// settings.
test.each<[PageOptions, RegExp]>([
  [{ workspace: "quiet" }, /Keepa isn't available for this workspace/],
  [{ workspace: "quiet", ...withSettings({ enabled: false }) }, /is off in your settings/],
])("sends no request if the check can't run: %#", async (options, text) => {
  const page = await openCheck(options);
  expect(page.main.getByText(text)).toBeTruthy();
  expect(getCheckRequests(page)).toEqual([]);
});

test("spends no tokens until the settings are loaded, and Try again loads them", async () => {
  const page = await openCheck({
    beforeRender: ({ control }) => control.fault({ path: "/settings/sourcing", status: 500 }),
  });
  expect(page.main.getByRole("alert").textContent).toContain("The IP risk check didn't finish.");
  expect(getCheckRequests(page)).toEqual([]);
  // The fault has to go before the retry, or loading the settings would fail again.
  page.control.clearFaults();
  await press(page, "Try again");
  expect(page.main.getByText(HIGH_RISK.headline)).toBeTruthy();
});

test("approving the cost only covers the current options, and going back shows the result that was paid for", async () => {
  const page = await openCheck(withSettings({ lifecycle_enrichment: true }), CROWDED_ASIN);
  await press(page, /^Check IP risk · \d+ tokens$/);
  await press(page, "Details");

  // Makes the check for 30 days ask for approval as well. With `times: 1`, only the unapproved
  // request gets this answer, and the approved one that follows reaches the service.
  page.control.fault({
    path: "/keepa/ip-risk/*",
    status: 409,
    body: { detail: { code: "confirm_tokens", estimate: 1250 } },
    times: 1,
  });
  await chooseOption(page, "30 days");
  await press(page, "Check IP risk · 1,250 tokens");
  await chooseOption(page, "90 days");
  // The 90-day result is back without a fifth request, so the earlier approved check is reused.
  expect(getReport().getByText("Distinct sellers")).toBeTruthy();
  expect(getCheckRequests(page)).toEqual([
    "90 balanced false",
    "90 balanced true",
    "30 balanced false",
    "30 balanced true",
  ]);
});

/**
 * Unmounts the panel while the page around it stays, so a check that is still running can't be
 * remembered in the panel's own state.
 */
function TogglePanel() {
  const [isHere, setHere] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setHere(!isHere)}>
        Come or go
      </button>
      {isHere && <IpRiskPanel asin={CROWDED_ASIN} />}
    </>
  );
}

test("leaving during an approved check and coming back doesn't start another one", async () => {
  const page = await openComponent(<TogglePanel />, withSettings({ lifecycle_enrichment: true }));
  const heldResponse = page.holdResponse(CHECK);
  await press(page, /^Check IP risk · \d+ tokens$/);
  await press(page, "Come or go");
  await press(page, "Come or go");
  await heldResponse.release();
  // `getByRole` throws if nothing matches, so this line is itself the check that the finished
  // assessment is shown.
  page.main.getByRole("button", { name: "Recheck" });
  expect(getCheckRequests(page)).toEqual(["90 balanced false", "90 balanced true"]);
});

test("two quick changes are saved one after the other, and the first response doesn't undo the second", async () => {
  const page = await openCheck();
  await press(page, "Details");
  // Each call holds one save, in order, so the test can answer the two separately.
  const [first, second] = [page.holdResponse(SAVE), page.holdResponse(SAVE)];
  await chooseOption(page, "30 days");
  await chooseOption(page, "Aggressive");
  // The second save waits for the first to be answered, so only one has been sent so far.
  expect(page.getRequests(SAVE)).toHaveLength(1);
  await first.release();
  // The first response knows about the 30 days but not about "Aggressive", which must stay
  // selected anyway.
  expect(getSelectedOptions()).toEqual(["30d", "Aggressive"]);
  expect(getReport().getByText("Saving to your settings…")).toBeTruthy();
  await second.release();

  expect(await page.callService("/settings/sourcing")).toMatchObject({
    ip_risk: { window_days: 30, sensitivity: "aggressive" },
  });
  expect(getCheckRequests(page)).toEqual(["90 balanced false", "30 balanced false", "30 aggressive false"]);
});

test("a user who works alone changes the workspace's settings, not a personal copy", async () => {
  const page = await openCheck({ workspace: "europe" });
  await press(page, "Details");
  await chooseOption(page, "30 days");
  expect(page.getRequests(SAVE).map(({ query }) => query)).toEqual([{ scope: "workspace" }]);
  expect(await page.callService("/settings/sourcing?scope=workspace")).toMatchObject({
    ip_risk: { window_days: 30 },
  });
});

test("a failed save only undoes its own change, and shows an error", async () => {
  const page = await openCheck();
  await press(page, "Details");
  page.control.fault({
    path: "/settings/sourcing",
    method: "PUT",
    status: 403,
    body: { detail: "No." },
    times: 1,
  });
  // Held so that the second choice is made while the first save is still undecided.
  const first = page.holdResponse(SAVE);
  await chooseOption(page, "30 days");
  await chooseOption(page, "Aggressive");
  await first.release();
  // Only the period returns from 30 to 90 days. Restoring all settings from before the failed save
  // would have lost "Aggressive".
  expect(getSelectedOptions()).toEqual(["90d", "Aggressive"]);
  expect(getReport().getByText("Not saved to your settings. No.")).toBeTruthy();
  expect(page.getToasts()).toEqual([]);
});

test("shows an error and saves nothing if the image can't be drawn", async () => {
  // `getContext` returns null when a browser can't provide the context. The spy sits on the
  // prototype and affects every canvas, so it is restored even if the test fails.
  const canvas = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
  onTestFinished(() => canvas.mockRestore());
  const page = await openEmbedded({ ...HIGH_RISK, events: HIGH_RISK.events.slice(0, 1) });
  await press(page, "Details");
  await press(page, "Save image");
  expect(page.getToasts()).toEqual(["This browser can't draw images."]);
  expect(page.files).toEqual([]);
  expect(getReport().queryByText("Saving…")).toBeNull();
});
