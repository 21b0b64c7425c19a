/*
 * Opens whole pages against a simulated service, injects faults into its responses and moves the
 * clock forward to see what the user would still have. The faults are outages, unreadable bodies,
 * rate limits and responses from something other than the service. Typical tests set a fault, let
 * time pass, check that typed text, results and focus are still there, then clear the fault and
 * wait one `RETRY_INTERVAL_MS` for the page to recover. Others count requests, to check that
 * automatic refetches are neither too frequent nor spend tokens.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { qk } from "#core/api/query-keys.ts";
import type { LeadListPage, Watchlist } from "#core/api/records/sourcing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { type OpenPage, openPage, type PageOptions } from "#testing/open-page.tsx";
import { getField, openPlan } from "#testing/open-plan.ts";
import { RETRY_INTERVAL_MS } from "./recovery.ts";

const DRAFT = "Which lamps sell";

/**
 * Can be null in spite of its type while the assistant is closed. `beginWork` relies on this to
 * decide whether to open it.
 */
const getAssistantField = () => document.querySelector<HTMLTextAreaElement>("#assistant-dock textarea")!;
const listErrors = () => [...document.querySelectorAll("[role=alert]")].map((it) => it.textContent);

/** Opens a page with search results, and types something into the page and into the assistant. */
async function beginWork({ beforeRender, ...opening }: PageOptions = {}): Promise<OpenPage> {
  const page = await openPage("/research?q=lamp", {
    ...opening,
    // The search runs before the caller's own hook, so a fault set there can't break this
    // preparation.
    async beforeRender(backstage) {
      await backstage.callService("POST /products/search", { q: "lamp", id_type: "AUTO" });
      await beforeRender?.(backstage);
    },
  });
  if (!getAssistantField()) await page.user.keyboard("{Control>}j{/Control}");
  await page.waitUntilSettled();
  fireEvent.change(getAssistantField(), { target: { value: DRAFT } });
  // Changes the search field without submitting it. The results still belong to "lamp", so the
  // field and the heading differ, and `expectNothingLost` can check each of them separately.
  fireEvent.change(page.main.getByDisplayValue("lamp"), { target: { value: "lamp shade" } });
  return page;
}

/**
 * Checks everything that `beginWork` set up. `cause` is the message of each failed assertion,
 * which tells the runs of a loop apart.
 */
function expectNothingLost(page: OpenPage, cause: string) {
  expect(listErrors(), cause).toEqual([]);
  expect(getAssistantField().value, cause).toBe(DRAFT);
  expect(page.main.queryByDisplayValue("lamp shade"), cause).not.toBeNull();
  expect(page.main.queryByText(/results? for “lamp”/), cause).not.toBeNull();
  expect(screen.queryAllByText("Harbor & Lane"), cause).not.toEqual([]);
}

const NO_RECEIPTS = ["{}", "[]", "null", "<html>"];
/**
 * All are sent with status 200, so the status alone doesn't reveal the problem. One isn't JSON at
 * all, and the others are valid JSON without the expected contents.
 */
const NONSENSE = [...NO_RECEIPTS, '{"odd":true}'];

test.each(["sleek", "aura"] as const)(
  "in %s, an unreadable response to any single request loses no typed text, and the page recovers",
  async (layout) => {
    // A first run without faults records which paths the page requests, so the loop below also
    // covers requests that are added to the page later.
    const usual = await beginWork({ layout });
    const paths = [...new Set(usual.getRequests("GET *").map(({ path }) => path))];
    // Without this, an empty list of paths would let the loop pass without testing anything.
    expect(paths).toEqual(expect.arrayContaining(["/me", "/products/search"]));
    usual.close();

    for (const [index, path] of paths.entries()) {
      // The five bodies take turns, so each path gets one of them: index 4 gets the odd object,
      // and index 5 starts again with "{}".
      const body = NONSENSE[index % NONSENSE.length];
      const page = await beginWork({
        layout,
        beforeRender: ({ control }) => control.fault({ path, status: 200, body }),
      });
      page.control.clearFaults();
      await page.advanceTime(RETRY_INTERVAL_MS);
      expectNothingLost(page, `${path} answered with ${body}`);
      page.close();
    }
  },
);

test("nothing disappears during three minutes without the service, and failed requests recover afterwards", async () => {
  const page = await beginWork();
  // The service now knows the results for "mug", but the page hasn't loaded them. Going there
  // during the outage therefore has nothing to show but an error.
  await page.callService("POST /products/search", { q: "mug", id_type: "AUTO" });
  page.control.fault({ path: "/*", status: 503 });
  await page.cache.invalidateQueries();
  await page.advanceTime(180_000);
  expectNothingLost(page, "during the outage");

  await page.go("/research?q=mug");
  // Keeps the element itself. If a retry replaced the error with a placeholder, even briefly, this
  // button would be detached and the focus on it lost.
  const again = page.main.getByRole("button", { name: "Try again" });
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect(again.isConnected).toBe(true);

  page.control.clearFaults();
  await page.advanceTime(RETRY_INTERVAL_MS);
  page.main.getByText(/results? for “mug”/);
  expect(getAssistantField().value).toBe(DRAFT);
});

const FORMS = [
  { address: "/leads", label: "Notes", text: "Ask for a case price" },
  { address: "/settings", label: "Max offers", text: "37" },
  { address: `/listings/new?asin=${EXAMPLE_PRODUCT.asin}`, label: /^Price/, text: "21.37" },
];

async function openForm({ address, label, text }: (typeof FORMS)[number]) {
  const page = await openPage(address);
  // The notes on a lead only appear once a row is clicked. On the other pages `lead` is false and
  // the form is already there.
  const lead = address === "/leads" && document.querySelector<HTMLElement>("tr[data-row-index]");
  if (lead) await page.user.click(lead);
  await page.waitUntilSettled();
  const field = () => screen.getByLabelText<HTMLInputElement>(label);
  return { page, field, type: () => fireEvent.change(field(), { target: { value: text } }) };
}

test.each(FORMS)("text typed in $address survives invalid responses to all refetches", async (form) => {
  const { page, field, type } = await openForm(form);
  // Holds on to the original element, because a form that was rebuilt with the same text would
  // pass a check of the value alone.
  const typedIn = field();
  type();
  for (const path of new Set(page.getRequests("GET *").map(({ path }) => path))) {
    // Each path fails once, so the invalid responses meet the refetch below, and later requests
    // get proper ones.
    page.control.fault({ path, method: "GET", status: 200, body: { odd: true }, times: 1 });
  }
  await page.cache.invalidateQueries();
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect([typedIn.isConnected, typedIn.value, listErrors()]).toEqual([true, form.text, []]);
});

test.each(FORMS)("text typed in $address survives three minutes without the service", async (form) => {
  const { page, field, type } = await openForm(form);
  // The outage begins before the typing, so a save that the typing sets off fails as well.
  page.control.fault({ path: "/*", status: 503 });
  type();
  await page.cache.invalidateQueries();
  await page.advanceTime(180_000);
  expect(field().value).toBe(form.text);
  page.control.clearFaults();
  await page.advanceTime(RETRY_INTERVAL_MS);
  expect(field().value).toBe(form.text);
});

test.each([
  ["/", "/business/analytics", "your sales and profit"],
  ["/settings/sheets", "/sheets/targets", "your sheets"],
  ["/settings/workspace", "/organization/invitations", "the invitations"],
])(
  "%s shows an error if the response from %s is invalid, and recovers on its own",
  async (address, path, thing) => {
    const page = await openPage(address, {
      beforeRender: ({ control }) => control.fault({ path, status: 200, body: { odd: true } }),
    });
    // Comparing the whole list also proves that there is just one alert, not one for each
    // component that uses the data.
    expect(listErrors()).toEqual([expect.stringContaining(`Couldn't load ${thing}`)]);
    page.control.clearFaults();
    await page.advanceTime(RETRY_INTERVAL_MS);
    expect(listErrors()).toEqual([]);
  },
);

test.each([
  { address: "/brands/Nowhere", path: "/keepa/discover/status", says: "Couldn't load this brand" },
  {
    address: "/brands",
    path: "/keepa/discover/status",
    says: "Couldn't check which searches are available.",
  },
  { address: "/saved", path: "/workspaces", says: "Couldn't load your folders." },
  { address: "/settings", path: "/settings/sourcing/templates", says: "Couldn't load the templates." },
  { address: "/repricer", path: "/repricer/views", opens: /^Views/, says: /^Couldn't load them/ },
  {
    address: `/listings/new?asin=${EXAMPLE_PRODUCT.asin}`,
    path: "/listings/sku-templates",
    says: /load your SKU formats/,
  },
  { address: "/settings/account", path: "/me/deletion-preview", says: /which workspaces would be deleted/ },
])(
  "on $address, an error from $path isn't shown as an empty list",
  async ({ address, path, opens, says }) => {
    const page = await openPage(address, {
      beforeRender: ({ control }) => control.fault({ path, status: 503 }),
    });
    // The saved views are in a menu, so their error can only be seen once it is open.
    if (opens) await page.user.click(page.main.getByRole("button", { name: opens }));
    screen.getByText(says);
    page.control.clearFaults();
    await page.advanceTime(RETRY_INTERVAL_MS);
    expect(screen.queryByText(says)).toBeNull();
  },
);

const fail = (page: OpenPage) => page.control.fault({ path: "/*", status: 503, body: { detail: "Down" } });

const SIGN_IN_PAGE = "<html>Sign in to this network</html>";

test.each([
  [400, SIGN_IN_PAGE],
  [403, SIGN_IN_PAGE],
  [404, SIGN_IN_PAGE],
  [404, ""],
  [408, SIGN_IN_PAGE],
  [413, SIGN_IN_PAGE],
])("an error %i from something other than the service (%j) doesn't lose any work", async (status, body) => {
  const foreign = { status, body, headers: { "content-type": "text/html" } };
  const page = await openPlan("Weekend");
  // Answers all requests in this way until `clearFaults` is called, so each part of the test has
  // to lift the interruption before it checks what was stored.
  const interruptService = () => page.control.fault({ path: "/*", ...foreign });
  async function fill(label: string | RegExp, value: string) {
    await page.user.tripleClick(getField(label));
    await page.user.paste(value);
  }

  interruptService();
  const units = `Units of ${page.plan.items[0]!.seller_sku}`;
  await fill(units, "77");
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  page.control.clearFaults();
  // Only Enter is pressed this time. The 77 that reaches the service must be what the field kept
  // after the failed attempt.
  await page.user.type(getField(units), "{Enter}");
  await page.waitUntilSettled();
  expect((await page.fetchPlan()).items[0]?.quantity).toBe(77);

  await page.go("/leads");
  act(() => document.querySelector<HTMLElement>("tr[data-row-index]")!.focus());
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  interruptService();
  await fill("Notes", "Call them");
  // No button saves the notes. This gives the automatic save time to fail before the fault is
  // lifted, after which the notes must be sent again without any input.
  await page.advanceTime(400);
  page.control.clearFaults();
  await page.advanceTime(RETRY_INTERVAL_MS);
  const { items } = await page.callService<LeadListPage>("GET /leads?q=");
  expect(items.map(({ notes }) => notes)).toContain("Call them");

  await page.go("/settings");
  interruptService();
  await fill(/^Minimum profit/, "9.5");
  await page.press("Save changes");
  // Reloads the user's record while it still fails, because that must not reset the form and its
  // unsaved value.
  await act(() => page.cache.refetchQueries({ queryKey: qk.me }));
  await page.waitUntilSettled();
  expect(getField(/^Minimum profit/).value).toBe("9.5");
  page.control.clearFaults();
  await page.press("Save changes");

  await page.go("/watchlists");
  const fetchWatchlistNames = async () =>
    (await page.callService<Watchlist[]>("GET /watchlists")).map(({ name }) => name);
  // The name is submitted three times: once with the typing and twice in the loop. Two of the
  // attempts get an error, yet there may be only one "Toys" in the end, even if an attempt that
  // reported an error had created it.
  page.control.fault({ path: "/watchlists", method: "POST", status: 502, afterwards: true, times: 1 });
  page.control.fault({ path: "/watchlists", method: "POST", ...foreign, times: 1 });
  await page.user.type(getField("New watchlist name"), "Toys{Enter}");
  for (const _ of ["again", "and again"]) {
    await page.waitUntilSettled();
    await page.user.keyboard("{Enter}");
  }
  await page.waitUntilSettled();
  expect((await fetchWatchlistNames()).filter((name) => name === "Toys")).toHaveLength(1);

  await page.go("/alerts");
  // One fault for each of the two attempts, so neither may claim success and the rule must still
  // be listed.
  page.control.fault({ path: "/alerts/rules/*", method: "DELETE", status: 502, times: 1 });
  page.control.fault({ path: "/alerts/rules/*", method: "DELETE", ...foreign, times: 1 });
  for (const _ of ["once", "again"]) {
    await page.press("Delete rule Under $15");
    await page.press("Delete");
  }
  expect(page.getToasts()).not.toContain("Rule deleted");
  screen.getByRole("button", { name: "Delete rule Under $15" });
});

test("an open page refetches its data when the user pauses, but spends no tokens", async () => {
  const page = await openPage("/keepa?asin=B0SB000001");
  await screen.findByRole("dialog");
  await page.waitUntilSettled();
  // Returns the number of free requests first, then the number of those that spend tokens.
  const countRequests = () =>
    [page.getRequests("GET /me"), page.getRequests("GET /keepa/products/*")].map(({ length }) => length);
  const [free, dear] = countRequests();
  expect(dear).toBeGreaterThan(0);
  await page.advanceTime(9.5 * MINUTE_MS);
  // Twenty rounds of 4 seconds add 80 seconds to the 9.5 minutes, so the data is older than the
  // ten-minute limit. It still isn't refetched, because the keys come less than 5 seconds apart
  // and the user never counts as idle.
  for (let i = 0; i < 20; i++) {
    await page.user.keyboard("{Shift}");
    await page.advanceTime(4000);
  }
  expect(countRequests()).toEqual([free, dear]);
  // Now the user is idle for long enough. Two intervals pass but `/me` is requested once, because
  // the first refetch makes it fresh again.
  await page.advanceTime(2 * RETRY_INTERVAL_MS);
  expect(countRequests()).toEqual([free! + 1, dear]);
});

test.each([
  ["/research/B0SB000001?tab=history", "GET /products/*/history", 503],
  ["/notifications", "GET /notifications", 503],
  ["/notifications", "GET /notifications", 429],
  ["/alerts", "GET /alerts/rules", 503],
  ["/sellers/A1B2C3D4E5F6G7", "GET /keepa/discover/sellers/*", 429],
  ["/brands/Nobody?view=keepa", "GET /keepa/discover/brands/*", 429],
])("data stays on screen if it can't be refetched: %s, %s, %i", async (address, read, status) => {
  const page = await openPage(address);
  const reads = page.getRequests(read).length;
  page.control.fault({ path: "/*", status, body: { detail: "Down" } });
  // One minute more than the age limit, which leaves room for the next tick of the timer.
  await page.advanceTime(11 * MINUTE_MS);
  expect(page.getRequests(read).length).toBeGreaterThan(reads);
  expect(page.main.queryAllByText(/couldn't( be)? load|too many requests/i)).toEqual([]);
});

test("if a refetch of an open page fails, the next one is ten minutes later", async () => {
  const page = await openPage("/sellers/A1B2C3D4E5F6G7");
  const countRequests = () => page.getRequests("GET /keepa/discover/sellers/*").length;
  const before = countRequests();
  page.control.fault({ path: "/*", status: 429 });
  for (const failed of [1, 2]) {
    // The age must exceed ten minutes and is checked once per interval, so the request comes
    // slightly late. The extra minute catches it, but is too short for another one. A 429 counts
    // as a response, so the wait starts again from there.
    await page.advanceTime(10 * MINUTE_MS);
    await page.advanceTime(MINUTE_MS);
    expect(countRequests() - before).toBe(failed);
  }
});

test("if a refetch of an open page fails because of an outage, the next one is right afterwards", async () => {
  const page = await openPage("/sellers/A1B2C3D4E5F6G7");
  fail(page);
  // Unlike a 429, an outage doesn't restart the ten minutes, so the query stays due and is tried
  // at each interval.
  await page.advanceTime(11 * MINUTE_MS);
  page.control.clearFaults();
  const countRequests = () => page.getRequests("GET /keepa/discover/sellers/*").length;
  const failed = countRequests();
  await page.advanceTime(RETRY_INTERVAL_MS);
  await page.advanceTime(RETRY_INTERVAL_MS);
  // The first interval after the outage refetches the data, and the second finds it fresh.
  expect(countRequests() - failed).toBe(1);
});

test.each([503, 429])(
  "after a %i, the user's record is requested once per interval until it loads",
  async (status) => {
    const page = await openPage("/settings/audit-log", {
      beforeRender: ({ control }) => control.fault({ path: "/me", status }),
    });
    const countRequests = () => page.getRequests("GET /me").length;
    const [before, since] = [countRequests(), Date.now()];
    for (let turn = 0; turn < 4; turn++) await page.advanceTime(RETRY_INTERVAL_MS);
    // The limit comes from the time that really passed on the clock: 40 seconds allow four
    // requests, and 41 allow five.
    expect(countRequests() - before).toBeLessThanOrEqual(Math.ceil((Date.now() - since) / RETRY_INTERVAL_MS));
    page.control.clearFaults();
    await page.advanceTime(RETRY_INTERVAL_MS);
    await page.main.findByRole("table");
  },
);

test("a list with several pages keeps its error and the focus while it is retried", async () => {
  const page = await openPage("/ungating/batches", {
    beforeRender: ({ control }) => control.fault({ path: "/ungating/batches", status: 503 }),
  });
  const retry = page.main.getByRole("button", { name: "Try again" });
  // Slightly longer than one interval, so at least one retry happens in each step. The button must
  // remain the same element through both failures.
  await page.advanceTime(11_000);
  await page.advanceTime(11_000);
  expect(retry.isConnected).toBe(true);
  page.control.clearFaults();
  await page.advanceTime(11_000);
  page.main.getByText(/^Showing \d+ of/);
});
