import { screen, within } from "@testing-library/react";
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { IpRiskAssessment, IpRiskSettings } from "#core/api/records/ip-risk.ts";
import type { SourcingSettings } from "#core/api/records/sourcing.ts";
import { assessmentOf } from "#service/areas/ip-risk/ip-risk.ts";
import { createControl } from "#service/kernel/control.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import type { Product } from "#service/world/world.ts";
import { NOW, type Opening, type OpenPage, openPart } from "#testing/open-page.tsx";
import { IpRiskPanel } from "./ip-risk-panel.tsx";

const CHECK = "GET /keepa/ip-risk/*";
const SAVE = "PUT /settings/sourcing";

const workspace = createControl({ clock: NOW }).service.workspaces.get(WORKSPACES.live.id)!;
const { products } = workspace.world;
const CROWDED = products.find(({ sellers }) => sellers.length > 40)!.asin;

function sample(fits: (assessment: IpRiskAssessment) => unknown): IpRiskAssessment {
  const cost = { tokens_spent: 1, cached: false, cached_at: null };
  const assess = (product: Product) => ({
    ...assessmentOf({ workspace, now: Date.parse(NOW) }, product),
    cost,
  });
  return assess(products.find((product) => fits(assess(product)))!);
}
const CLEARED = sample(({ category, findings }) => category === "high" && findings);

const withSettings = (ip_risk: Partial<IpRiskSettings>): Opening => ({
  before: async ({ ask }) => ask(SAVE, { ...(await ask<SourcingSettings>("/settings/sourcing")), ip_risk }),
});
const openCheck = (opening?: Opening, asin = CLEARED.asin) => openPart(<IpRiskPanel asin={asin} />, opening);
const openEmbedded = (assessment: IpRiskAssessment, opening?: Opening) =>
  openPart(<IpRiskPanel asin={assessment.asin.toLowerCase()} embedded={assessment} />, opening);

async function press(page: OpenPage, name: string | RegExp, role = "button") {
  await page.user.click(screen.getAllByRole(role, { name })[0]!);
  await page.settled();
}
const choose = (page: OpenPage, name: string) => press(page, name, "radio");
const chosen = () => screen.getAllByRole("radio", { checked: true }).map(({ textContent }) => textContent);
const asked = (page: OpenPage) =>
  page.sent(CHECK).map(({ query }) => `${query.window_days} ${query.sensitivity} ${query.confirm}`);
const report = () => within(screen.getByRole("dialog"));

test("the report explains the risk, zooms to an event, and resets the zoom when it closes", async () => {
  const page = await openCheck();
  expect(page.main.getByText(CLEARED.headline)).toBeTruthy();
  expect(page.main.getByText("90 days · Balanced · analysed just now · 3 tokens spent")).toBeTruthy();
  expect(page.main.queryByText(/\/100/)).toBeNull();

  await press(page, "Details");
  expect(report().getByText("Strong anomaly", { selector: "details[open] *" })).toBeTruthy();
  expect(report().getAllByRole("article")).toHaveLength(CLEARED.events.length);
  await press(page, "Complaints list");
  expect(document.activeElement?.closest("section")?.textContent).toContain(
    "On the reported-complaints list for",
  );

  await press(page, "Show event 1 on the chart");
  expect(document.activeElement?.textContent).toContain(`Showing ${CLEARED.events[0]!.title}`);
  await press(page, "Close");
  await press(page, "Details");
  expect(report().queryByRole("button", { name: "Whole window" })).toBeNull();
});

test("an older assessment starts with its category and index, and too little data isn't called a low risk", async () => {
  const thin = {
    ...sample(({ category }) => category === "insufficient_data"),
    findings: undefined,
    events: [],
  };
  const older = await openEmbedded({ ...CLEARED, findings: undefined, index: 62.5 });
  expect(older.main.getByText("63/100")).toBeTruthy();
  expect(older.main.getByRole("list", { name: "Main indicators" }).textContent).toContain(
    "Sellers fell from",
  );
  older.close();

  const page = await openEmbedded(thin);
  expect(page.main.getByText(/That is not a sign of low risk\./)).toBeTruthy();
  await press(page, "Details");
  expect(report().queryByText("Flagged moments")).toBeNull();
  expect(report().getByText(/^1 Keepa token spent/)).toBeTruthy();
});

test("an embedded assessment needs no request until it is rechecked", async () => {
  const page = await openEmbedded({ ...CLEARED, headline: "Brought along" });
  expect(asked(page)).toEqual([]);
  const answer = page.hold(CHECK);
  await press(page, "Recheck");
  expect(page.main.getByText("Brought along")).toBeTruthy();
  await answer.release();
  expect(page.main.getByText(CLEARED.headline)).toBeTruthy();
  expect(asked(page)).toEqual(["90 balanced false"]);

  page.control.fault({
    path: "/keepa/ip-risk/*",
    status: 429,
    body: { detail: { reason: "Not enough Keepa tokens" } },
  });
  await press(page, "Recheck");
  expect(page.main.getByText(CLEARED.headline)).toBeTruthy();
  expect(page.toasts()).toEqual(["Not enough Keepa tokens"]);
});

test("an embedded assessment of a different period isn't shown", async () => {
  expect(asked(await openEmbedded(CLEARED, withSettings({ window_days: 30 })))).toEqual([
    "30 balanced false",
  ]);
});

test.each<[Opening, RegExp]>([
  [{ workspace: "quiet" }, /Keepa isn't available for this workspace/],
  [{ workspace: "quiet", ...withSettings({ enabled: false }) }, /is off in your settings/],
])("sends no request if the check can't run: %#", async (opening, text) => {
  const page = await openCheck(opening);
  expect(page.main.getByText(text)).toBeTruthy();
  expect(asked(page)).toEqual([]);
});

test("spends no tokens until the settings are loaded, and Try again loads them", async () => {
  const page = await openCheck({
    before: ({ control }) => control.fault({ path: "/settings/sourcing", status: 500 }),
  });
  expect(page.main.getByRole("alert").textContent).toContain("The IP risk check didn't finish.");
  expect(asked(page)).toEqual([]);
  page.control.clearFaults();
  await press(page, "Try again");
  expect(page.main.getByText(CLEARED.headline)).toBeTruthy();
});

test("approving the cost only covers the current options, and going back shows the result that was paid for", async () => {
  const page = await openCheck(withSettings({ lifecycle_enrichment: true }), CROWDED);
  await press(page, /^Check IP risk · \d+ tokens$/);
  await press(page, "Details");

  page.control.fault({
    path: "/keepa/ip-risk/*",
    status: 409,
    body: { detail: { code: "confirm_tokens", estimate: 1250 } },
    times: 1,
  });
  await choose(page, "30 days");
  await press(page, "Check IP risk · 1,250 tokens");
  await choose(page, "90 days");
  expect(report().getByText("Distinct sellers")).toBeTruthy();
  expect(asked(page)).toEqual([
    "90 balanced false",
    "90 balanced true",
    "30 balanced false",
    "30 balanced true",
  ]);
});

function Visit() {
  const [isHere, setHere] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setHere(!isHere)}>
        Come or go
      </button>
      {isHere && <IpRiskPanel asin={CROWDED} />}
    </>
  );
}

test("leaving during an approved check and coming back doesn't start another one", async () => {
  const page = await openPart(<Visit />, withSettings({ lifecycle_enrichment: true }));
  const answer = page.hold(CHECK);
  await press(page, /^Check IP risk · \d+ tokens$/);
  await press(page, "Come or go");
  await press(page, "Come or go");
  await answer.release();
  page.main.getByRole("button", { name: "Recheck" });
  expect(asked(page)).toEqual(["90 balanced false", "90 balanced true"]);
});

test("two quick changes are saved one after the other, and the first response doesn't undo the second", async () => {
  const page = await openCheck();
  await press(page, "Details");
  const [first, second] = [page.hold(SAVE), page.hold(SAVE)];
  await choose(page, "30 days");
  await choose(page, "Aggressive");
  expect(page.sent(SAVE)).toHaveLength(1);
  await first.release();
  expect(chosen()).toEqual(["30d", "Aggressive"]);
  expect(report().getByText("Saving to your settings…")).toBeTruthy();
  await second.release();

  expect(await page.ask("/settings/sourcing")).toMatchObject({
    ip_risk: { window_days: 30, sensitivity: "aggressive" },
  });
  expect(asked(page)).toEqual(["90 balanced false", "30 balanced false", "30 aggressive false"]);
});

test("a user who works alone changes the workspace's settings, not a personal copy", async () => {
  const page = await openCheck({ workspace: "europe" });
  await press(page, "Details");
  await choose(page, "30 days");
  expect(page.sent(SAVE).map(({ query }) => query)).toEqual([{ scope: "workspace" }]);
  expect(await page.ask("/settings/sourcing?scope=workspace")).toMatchObject({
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
  const first = page.hold(SAVE);
  await choose(page, "30 days");
  await choose(page, "Aggressive");
  await first.release();
  expect(chosen()).toEqual(["90d", "Aggressive"]);
  expect(report().getByText("Not saved to your settings. No.")).toBeTruthy();
  expect(page.toasts()).toEqual([]);
});

test("shows an error and saves nothing if the image can't be drawn", async () => {
  const canvas = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
  onTestFinished(() => canvas.mockRestore());
  const page = await openEmbedded({ ...CLEARED, events: CLEARED.events.slice(0, 1) });
  await press(page, "Details");
  await press(page, "Save image");
  expect(page.toasts()).toEqual(["This browser can't draw images."]);
  expect(page.files).toEqual([]);
  expect(report().queryByText("Saving…")).toBeNull();
});
