/*
 * Tests the home page as a whole by opening it against a simulated service and acting as a user
 * would. Stored values and faults are set up before the page renders, because the first render
 * already reads storage and sends requests. After an action, most tests wait until the page has
 * settled and then check the text, the requests or the address. Queries that start with getBy
 * throw if nothing matches, so many of them stand as checks without an expect.
 */
import { act, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { qk } from "#core/api/endpoints.ts";
import type { SourcingSettings, Watchlist } from "#core/api/records/sourcing.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { NOW, openPage } from "#testing/open-page.tsx";

const getRegion = (name: string) => within(screen.getByRole("region", { name }));

test("the arrow keys choose a period, which is saved and compared by its posted days", async () => {
  // Has to be stored before the page opens, because the dashboard reads the saved period only when
  // it mounts.
  localStorage.setItem("zq.home.period", "90d");
  const page = await openPage("/");
  page.main.getByRole("radio", { name: "90 days", checked: true }).focus();
  // Moving down from 90 days wraps around to 7 days, and the focus moves along with the selection.
  await page.user.keyboard("{ArrowDown}");
  await page.waitUntilSettled();
  expect([document.activeElement?.textContent, localStorage.getItem("zq.home.period")]).toEqual([
    "7 days",
    "7d",
  ]);
  // The range covers 14 days: the chosen week, Mar 5–11, and the seven days before it, Feb 26 to
  // Mar 4, which the changes are compared with.
  expect(page.getRequests("GET /business/analytics").at(-1)?.query).toMatchObject({
    start: "2026-02-26",
    end: "2026-03-11",
  });
  // Mar 9–11 has no postings yet, so only the four days Mar 5–8 count as posted so far.
  page.main.getByText(
    "Last 7 days, Mar 5–11. Changes compare the days posted so far with the same days before.",
  );
  page.main.getByText("Amazon hasn't posted Mar 9–11 yet");
});

test("if a week has no postings, shows the date of the last one and offers a longer period", async () => {
  localStorage.setItem("zq.home.period", "7d");
  const page = await openPage("/", { workspace: "quiet" });
  page.main.getByText(
    /^Last posted day: Mar 1, 10 days ago\. Amazon hasn't posted sales or fees for the last 7 days/,
  );
  // The offer in the message works as a period switch. With 30 days, the range includes Mar 1
  // again, so the key figures come back.
  await page.user.click(page.main.getByText("Show the last 30 days"));
  await page.waitUntilSettled();
  page.main.getByTestId("ov-net-profit");
});

test("a failed request only affects its own tiles", async () => {
  const page = await openPage("/", {
    beforeRender: ({ control }) => control.fault({ path: "/leads", status: 500 }),
  });
  // Three places depend on the leads, and each reports the failure itself. The checklist
  // disappears instead, because it can't tell whether its research step is done.
  expect(page.main.getAllByText("Couldn't load your leads")).toHaveLength(3);
  expect(page.main.queryByText("Get set up")).toBeNull();
  page.main.getByTestId("ov-net-profit");
  // The pattern covers the whole summary in the header, so it also proves that the phrases about
  // leads are left out when their data is missing.
  page.main.getByText(/^\d+ unread alerts\.$/);
});

test("shows the leads from Keepa research if there are no others", async () => {
  const page = await openPage("/", {
    // A successful but empty response, not an error, is what makes the page turn to the other
    // leads.
    beforeRender: ({ control }) =>
      control.fault({
        path: "/leads",
        status: 200,
        body: { items: [], total: 0, stage_counts: {}, roi_count: 0 },
      }),
  });
  getRegion("Recent leads").getByRole("table");
  // The step for targets hasn't been visited in this test, so the two finished steps are Amazon
  // and research. The leads from Keepa therefore count for the checklist too.
  page.main.getByText("2 of 3 done");
});

test("alerts only link to pages of the application", async () => {
  // The first two links begin with a slash like a path of the application, but browsers read both
  // "//" and "/\" as the start of another host. A check for the leading slash alone would let them
  // through.
  const items = ["//example.org", "/\\example.org", "/leads"].map((link) => ({
    id: link,
    title: "Look",
    category: "alert",
    severity: "info",
    desktop: false,
    created_at: NOW,
    link,
  }));
  const page = await openPage("/", {
    beforeRender: ({ control }) =>
      control.fault({ path: "/notifications", status: 200, body: { items, unread: 3 } }),
  });
  const links = page.main.getAllByRole("link", { name: /^Info, unread: Look/ });
  // Links to other hosts fall back to the notifications page, and the real path is kept.
  expect(links.map((link) => link.getAttribute("href"))).toEqual([
    "/notifications",
    "/notifications",
    "/leads",
  ]);
});

test("opening an alert marks it as read", async () => {
  const page = await openPage("/");
  const alerts = within(await screen.findByRole("list", { name: "Latest alerts" }));
  const [unread] = alerts.getAllByRole("link", { name: /, unread: / });
  await page.user.click(unread!);
  await page.waitUntilSettled();
  expect(page.getRequests("POST *read")).toHaveLength(1);
});

test("a new alert appears in the list as soon as it's counted", async () => {
  const page = await openPage("/");
  // The threshold of 1 is low enough for the product's price to exceed it, so the evaluation below
  // raises an alert.
  const rule = {
    name: "Any price",
    asin: "B0SB000001",
    metric: "buy_box_price",
    operator: "gt",
    threshold: 1,
  };
  await page.callService("POST /alerts/rules", rule);
  await page.callService("POST /alerts/evaluate");
  // The rule and the evaluation went straight to the service, so the open page can only learn of
  // the alert as time passes. There's no reload in between.
  await page.advanceTime(MINUTE_MS);
  page.main.getByRole("link", { name: /^Warning, unread: Any price/ });
});

// The cases are a field of the wrong type, text that isn't valid JSON, and a valid dismissal. Only
// the last one may hide the checklist.
test.each([
  ['{"visited":7}', true],
  ["[", true],
  ['{"dismissed":true}', false],
])("with the stored setup %s, the checklist is visible: %s", async (stored, shows) => {
  localStorage.setItem("zq.setup", stored);
  const page = await openPage("/");
  // Proves that the dashboard has rendered. Otherwise, a missing checklist could just mean that
  // the page was still loading.
  page.main.getByTestId("ov-grid");
  expect(page.main.queryByText("Get set up") !== null).toBe(shows);
});

test("each workspace has its own setup step for profit targets", async () => {
  const page = await openPage("/");
  // A function, because the link has to be looked up again after the page and the workspace
  // change.
  const findStep = () => page.main.queryByRole("link", { name: "Set your profit targets" });
  await page.user.click(findStep()!);
  await page.waitUntilSettled();
  await page.go("/");
  // The visit completed the last open step, so the whole checklist is gone.
  expect(page.main.queryByText("Get set up")).toBeNull();
  // The store is changed from outside a React event, so act makes sure that the resulting updates
  // are applied. The stored visit carries the ID of the first workspace and doesn't count for this
  // one.
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.waitUntilSettled();
  expect(findStep()).not.toBeNull();
});

test.each([
  [" b0sb000001 ", "/research/B0SB000001"],
  ["blue mug", "/research?q=blue%20mug"],
])("searching for %j opens %s", async (typed, address) => {
  const page = await openPage("/");
  await page.user.type(page.main.getByPlaceholderText("ASIN, UPC or keyword"), `${typed}{Enter}`);
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe(address);
});

test("validates the user's name, and then uses it in the greeting", async () => {
  const page = await openPage("/", { role: "nameless" });
  const field = page.main.getByLabelText("Your name");
  // An email address is rejected by the check in the form, before anything is sent.
  await page.user.type(field, "a@b.co{Enter}");
  page.main.getByText(/^Enter the name people know you by/);
  await page.user.clear(field);
  await page.user.type(field, "Ada Byron{Enter}");
  await page.waitUntilSettled();
  // Two submits but a single request: the rejected name never reached the service.
  expect([page.getToasts(), page.getRequests("PATCH /me/profile").length]).toEqual([["Thanks, Ada."], 1]);
  // The pattern accepts any part of the day, so the test doesn't depend on the hour.
  page.main.getByRole("heading", { name: /^Good \w+, Ada$/ });
});

test.each([
  ["owner", ["Authorize Zanquill in Seller Central", "Live-data checks", "How do you source?"]],
  ["viewer", ["Try sample data", "Authorize Zanquill in Seller Central", "Live-data checks"]],
] as const)("shows the first steps to the %s of a new workspace", async (role, titles) => {
  const page = await openPage("/", { workspace: "setup", role });
  const steps = within(page.main.getByRole("list", { name: "Steps to get started" }));
  // Compares the order as well as the titles. A viewer starts with the sample data and isn't asked
  // how they source.
  expect(steps.getAllByRole("heading").map((title) => title.textContent)).toEqual(titles);
});

test("the template picker keeps the focus while it saves, and doesn't change other settings", async () => {
  const page = await openPage("/", { workspace: "setup" });
  const fetchSettings = () => page.callService<SourcingSettings>("GET /settings/sourcing");
  // Stores a setting that the picker doesn't show, so the last check can tell whether saving a
  // template overwrites it.
  await page.callService("PUT /settings/sourcing", { ...(await fetchSettings()), excluded_brands: ["Acme"] });
  // Keeps the first save unanswered, so the second arrow key is pressed while that save is still
  // running.
  const save = page.holdResponse("PUT /settings/sourcing");
  page.main.getByRole("radio", { checked: true }).focus();
  await page.user.keyboard("{ArrowRight}");
  await page.waitUntilSettled();
  await page.user.keyboard("{ArrowRight}");
  await save.release();
  await page.user.keyboard("{ArrowRight}");
  await page.waitUntilSettled();
  // There are fewer requests than the three key presses, so a press during a running save doesn't
  // send a request of its own.
  expect(page.getRequests("PUT /settings/sourcing")).toHaveLength(2);
  expect(document.activeElement).toBe(page.main.getByRole("radio", { name: "Wholesale", checked: true }));
  expect((await fetchSettings()).excluded_brands).toEqual(["Acme"]);
});

test("doesn't offer templates to users who have entered their own targets and costs", async () => {
  const page = await openPage("/", {
    // The saved target marks the user as having entered their own values, and revoking the
    // connection brings back the first steps, where the templates would otherwise be offered.
    async beforeRender({ callService }) {
      await callService("PUT /settings/sourcing", { min_roi_pct: "62" });
      await callService("POST /integrations/amazon_spapi/revoke");
    },
  });
  page.main.getByText("Authorize Zanquill in Seller Central");
  expect(page.main.queryByText("How do you source?")).toBeNull();
});

/**
 * Opens a page in the state between authorizing and being connected. The code that completes the
 * authorization is taken from the link parameter of the URL that the service returned.
 */
const openConnecting = (path: string) =>
  openPage(path, {
    workspace: "setup",
    async beforeRender({ callService }) {
      const { authorize_url } = await callService<{ authorize_url: string }>(
        "GET /integrations/amazon_spapi/authorize",
      );
      await callService("POST /integrations/amazon_spapi/complete", {
        link_code: new URL(authorize_url).searchParams.get("link"),
      });
    },
  });

test("another page shows its figures as soon as Amazon is connected", async () => {
  const page = await openConnecting("/profit-analytics");
  screen.getByRole("note", { name: "Amazon connection notice" });
  // The notice has to go away without a reload or a click, just by time passing: 30 seconds on the
  // service's control and then 5 seconds on the page.
  page.control.advance(30_000);
  await page.advanceTime(5000);
  expect(screen.queryByRole("note", { name: "Amazon connection notice" })).toBeNull();
  page.main.getByTestId("kpi-net_profit");
});

test("the dashboard appears as soon as Amazon is connected, without the empty figures from before", async () => {
  const page = await openConnecting("/");
  page.main.getByText("Finishing your Amazon connection");
  // Puts the figures from before the connection into the cache, under the key of the default
  // 30-day period that the dashboard will ask for. If they were reused after connecting, the net
  // profit would be missing.
  page.cache.setQueryData(
    qk.businessOverview({ period: "30d" }),
    await page.callService("GET /business/overview"),
  );
  await page.go("/calculator");
  await page.go("/");
  page.control.advance(30_000);
  await page.advanceTime(5000);
  page.main.getByTestId("ov-net-profit");
});

test("counts the watched products of Keepa research if Amazon research has no watchlists", async () => {
  const page = await openPage("/", {
    async beforeRender({ callService }) {
      for (const { id } of await callService<Watchlist[]>("GET /watchlists"))
        await callService(`DELETE /watchlists/${id}`);
    },
  });
  const watchedProducts = (await page.callService<Watchlist[]>("GET /keepa/watchlists")).flatMap(
    ({ items }) => items,
  );
  // Makes sure that the sample data has watched products. Otherwise, the test could pass with a
  // count of zero.
  expect(watchedProducts).not.toHaveLength(0);
  page.main.getByRole("link", { name: `${watchedProducts.length} watched products` });
});

test("a single retry reloads all five tiles after a failed request", async () => {
  const page = await openPage("/", {
    // The fault ends after two failed requests, so the one caused by the click succeeds.
    beforeRender: ({ control }) => control.fault({ path: "/business/overview", status: 500, times: 2 }),
  });
  const findFailures = () => page.main.queryAllByText(/^Couldn't load/);
  expect(findFailures()).toHaveLength(5);
  // Each failed tile has its own button. Clicking only the first one is enough to clear all five
  // messages, because the tiles share the request.
  await page.user.click(page.main.getAllByText("Try again")[0]!);
  await page.waitUntilSettled();
  expect(findFailures()).toEqual([]);
});
