/*
 * Checks which HTTP requests the endpoints send, without a server. A fake fetch, installed before
 * each test, records the method, path and body and then answers 409, so a call from the table
 * rejects and its recorded request can be compared. The remaining tests call `planeOf` and the
 * `qk` key builders directly and send nothing.
 */
import { partialMatchKey } from "@tanstack/react-query";
import { beforeEach, expect, test } from "vitest";
import { API_CONFIG, setApiFetch } from "./client.ts";
import { endpoints, planeOf, qk } from "./endpoints.ts";
import type { AlertRuleInput } from "./records/alerts.ts";

/**
 * The fake fetch adds to this array and the table test compares all of it, so a second, unexpected
 * request fails the case as well.
 */
const sentRequests: { request: string; body?: unknown }[] = [];

beforeEach(() => {
  // Empties the array in place. Otherwise the requests of earlier cases would stay in it and the
  // comparison would fail.
  sentRequests.length = 0;
  setApiFetch(async (url, { method, body }) => {
    const path = url.replace(API_CONFIG.apiUrl + API_CONFIG.apiPrefix, "");
    // A form is reduced to its field names, in the order they were added. JSON text is parsed, so
    // the order of its keys doesn't matter.
    const content = body instanceof FormData ? [...body.keys()] : body && JSON.parse(body);
    // An empty object is truthy, so a body of `{}` is recorded and stays distinct from a request
    // without a body.
    sentRequests.push({ request: `${method} ${path}`, ...(content && { body: content }) });
    // An error status makes every case end the same way, so none needs a realistic response for
    // its endpoint. The response is created per call because its body can be read only once.
    return Response.json({ detail: null }, { status: 409 });
  });
});

/**
 * Only the metric varies, since it alone decides the path in the cases below: `bsr` goes to
 * `/alerts/rules` and `keepa_bsr` to `/keepa/alerts/rules`.
 */
const createRule = (metric: string): AlertRuleInput => ({
  name: "Drop",
  asin: "B0",
  metric,
  operator: "lt",
  threshold: "5",
  channels: ["email"],
  cooldown_minutes: 60,
});
const search = { kind: "keepa_preset", name: "Mine", filters: {} };
const item = { entity_type: "asin", entity_key: "B0", label: "B0", shared: false } as const;
/**
 * Its content is never compared, only the name of the form field that holds it.
 */
const file = new File(["a"], "a.csv");

/**
 * Each case holds a function instead of a promise, so that the request is sent inside the test,
 * after `beforeEach` has installed the fake fetch. Leave out `body` if the request must not have
 * one.
 */
const cases: [name: string, call: () => Promise<unknown>, request: string, body?: unknown][] = [
  ["an argument stays one segment", () => endpoints.notes("B0/?#é"), "GET /products/B0%2F%3F%23%C3%A9/notes"],
  ["a brand keeps its spaces", () => endpoints.brand("St. Ives & Co"), "GET /brands/St.%20Ives%20%26%20Co"],

  ["half an emoji", () => endpoints.notes("B\ud83d"), "GET /products/B%EF%BF%BD/notes"],
  ["a lead without a source", () => endpoints.createLead({ asin: "B0" }), "POST /leads", { asin: "B0" }],
  [
    "a lead found through Keepa isn't analyzed",
    () => endpoints.createLead({ asin: "B0", source: "keepa_seller_tracking", analyze: true }),
    "POST /keepa/leads",
    { asin: "B0", source: "keepa_seller_tracking", analyze: false },
  ],
  ["analyzing again", () => endpoints.patchLead("7", {}, true), "PATCH /leads/7?reanalyze=true", {}],
  ["but not through Keepa", () => endpoints.patchLead("7", {}, true, "keepa"), "PATCH /keepa/leads/7", {}],
  ["and not by default", () => endpoints.patchLead("7", {}), "PATCH /leads/7", {}],

  [
    "an Amazon rule",
    () => endpoints.createAlertRule(createRule("bsr")),
    "POST /alerts/rules",
    createRule("bsr"),
  ],
  [
    "a Keepa rule",
    () => endpoints.createAlertRule(createRule("keepa_bsr")),
    "POST /keepa/alerts/rules",
    createRule("keepa_bsr"),
  ],
  [
    "a batch of Keepa rules",
    () => endpoints.createAlertRules({ rule: createRule("keepa_bsr"), asins: ["B0"] }),
    "POST /keepa/alerts/rules/batch",
    { rule: createRule("keepa_bsr"), asins: ["B0"] },
  ],
  [
    "switching a rule off",
    () => endpoints.toggleAlertRule("7", false, "keepa"),
    "PATCH /keepa/alerts/rules/7?enabled=false",
  ],

  ["all saved searches", () => endpoints.savedSearches(), "GET /saved-searches"],
  [
    "a Keepa search is saved",
    () => endpoints.createSavedSearch(search),
    "POST /keepa/saved-searches",
    search,
  ],
  [
    "and deleted there",
    () => endpoints.deleteSavedSearch("7", "keepa_preset"),
    "DELETE /keepa/saved-searches/7",
  ],
  [
    "an item saved from Keepa",
    () => endpoints.saveItem({ ...item, data: { source: "keepa" } }),
    "POST /keepa/saved",
    { ...item, data: { source: "keepa" } },
  ],

  ["the newest notifications", () => endpoints.notifications(), "GET /notifications?limit=50"],
  ["personal settings", () => endpoints.putSourcingSettings({} as never), "PUT /settings/sourcing", {}],
  [
    "the workspace's settings",
    () => endpoints.putSourcingSettings({} as never, "workspace"),
    "PUT /settings/sourcing?scope=workspace",
    {},
  ],
  [
    "eligibility, with a recent answer",
    () => endpoints.eligibilityCheck(["B0"]),
    "POST /products/eligibility/check",
    { asins: ["B0"] },
  ],
  [
    "stored eligibility",
    () => endpoints.eligibilityStored(["B0", "B1"]),
    "GET /products/eligibility?asins=B0%2CB1",
  ],

  [
    "a connection with a full URL",
    () => endpoints.connectIntegration("http://127.0.0.1:8000/api/v1/integrations/x/authorize?a=1"),
    "GET /integrations/x/authorize?a=1&client=desktop",
  ],
  [
    "a connection with only a path",
    () => endpoints.connectIntegration("integrations/x/authorize"),
    "GET /integrations/x/authorize?client=desktop",
  ],
  ["all leads to a sheet", () => endpoints.syncSheetsTarget("7"), "POST /sheets/targets/7/sync-leads", {}],
  [
    "no lead to a sheet isn't all of them",
    () => endpoints.syncSheetsTarget("7", []),
    "POST /sheets/targets/7/sync-leads",
    { lead_ids: [] },
  ],
  [
    "a document without its empty fields",
    () =>
      endpoints.uploadApprovalDocument("7", {
        file,
        kind: "loa",
        supplier_name: "",
        expires_on: "2027-01-01",
      }),
    "POST /approvals/7/documents",
    ["file", "kind", "expires_on"],
  ],

  [
    "a graph of the default size",
    () => endpoints.keepaGraph("B0"),
    "GET /keepa/products/B0/graph?days=90&amazon=1&new=1&buybox=1&salesrank=1&width=480&height=220&confirm=1",
  ],
  [
    "the latest storefront comparison",
    () => endpoints.storefrontCompare("7"),
    "GET /keepa/competitors/7/storefront/compare",
  ],
  [
    "Amazon's own brand search",
    () => endpoints.searchBrandsAmazon({ query: "x", page_token: null, source: "keepa" } as never),
    "POST /discover/brands/search/amazon",
    { query: "x", page_token: null, source: "amazon" },
  ],
  ["all buy costs", () => endpoints.costLots(), "GET /finance/cost-lots"],
  ["a seller over half a year", () => endpoints.seller("A1"), "GET /sellers/A1?days=180"],
  [
    "a report as a file",
    () => endpoints.exportReport("brand", { brand: "x" }, "csv"),
    "POST /reports/brand/export?format=csv",
    { brand: "x" },
  ],
  [
    "a block without a note",
    () => endpoints.addReviewBlocks(["1"], ""),
    "POST /reviews/blocklist",
    { order_ids: ["1"], note: null },
  ],
];

test.each(cases)("%s", async (_, call, request, body) => {
  // Waits until the call has failed, by which time its request is recorded. The status shows that
  // the error came from the fake response and not from a failure before sending.
  await expect(call()).rejects.toMatchObject({ status: 409 });
  // A case without `body` also fails if one was sent, because the recorded object then has an
  // extra key.
  expect(sentRequests).toEqual([body === undefined ? { request } : { request, body }]);
});

// Starting with `keepa_` isn't enough, as `keepa_finder` shows. Empty, missing and non-text
// sources fall back to the Amazon plane.
test.each([
  ["keepa_research", "keepa"],
  ["keepa_finder", "amazon"],
  ["", "amazon"],
  [7, "amazon"],
  [undefined, "amazon"],
])("a record from %j belongs to the %s plane", (source, plane) => {
  expect(planeOf(source)).toBe(plane);
});

test("a key without arguments belongs to the Amazon plane and has an empty query", () => {
  expect(qk.leads()).toEqual(["leads", "amazon", {}]);
  expect(qk.notificationSummary()).toEqual(["notifications", "summary", "amazon"]);
  expect(qk.saved()).toEqual(["saved-searches", "all"]);
});

test("a key with fewer arguments matches the keys with more", () => {
  // The second argument is the filter. React Query matches keys this way when it invalidates them,
  // so the short key must leave out the missing days: a default in their place would no longer
  // match 90.
  expect(partialMatchKey(qk.history("B0", 90), qk.history("B0"))).toBe(true);
  expect(partialMatchKey(qk.history("B1", 90), qk.history("B0"))).toBe(false);
  expect(partialMatchKey(qk.orders(50), qk.orders())).toBe(true);
});
