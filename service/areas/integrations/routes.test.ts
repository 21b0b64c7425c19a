/*
 * Follows the connection to Amazon from authorization through the checks to disconnection, and
 * looks at what the rest of the service does at each stage. The later tests upload settlement
 * reports, which also work without a connection. The tests go mostly through the routes, use
 * switches to decide which roles Amazon grants, and move the clock by hand. The order matters: a
 * check reads the switch when it runs, so flip it first and then advance the clock or request a
 * check.
 */
import { expect, test } from "vitest";
import type { MeRecord } from "#core/api/records/account.ts";
import type { AlertRule } from "#core/api/records/alerts.ts";
import type { ProfitAndLoss } from "#core/api/records/business.ts";
import type { AuthorizeLink, SpapiCheck } from "#core/api/records/integrations.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { ReviewOverview } from "#core/api/records/reviews.ts";
import { DAY, HOUR, MINUTE, SECOND } from "#service/kernel/clock.ts";
import { sendToAmazon } from "#service/kernel/switches.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay, parseDay } from "#service/shop/days.ts";
import { testService } from "#service/testing.ts";
import { connectAmazon } from "./amazon.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const AMAZON = "/integrations/amazon_spapi";
/**
 * Sends a request to the workspace that isn't connected to Amazon at the start. Without it,
 * requests go to the default workspace, which is.
 */
const SETUP = { in: "setup" } as const;

/**
 * Reads the code from the consent URL in place of a consent page. Completing a link uses up its
 * code, so each attempt needs a new call.
 */
async function authorize() {
  const { authorize_url } = await fetchBody<AuthorizeLink>(`GET ${AMAZON}/authorize`, SETUP);
  return { link_code: new URL(authorize_url).searchParams.get("link")! };
}
const authorizeAndConnect = async () =>
  fetchBody(`POST ${AMAZON}/complete`, { body: await authorize(), ...SETUP });

/**
 * Moves the clock, then returns the mode, the number of finished checks and the missing roles in
 * one flat array. With no missing roles, two elements remain. The count is undefined if there is
 * no report.
 */
async function getStateAfter(ms: number) {
  control.advance(ms);
  const { report } = await fetchBody<SpapiCheck>(`GET ${AMAZON}/check`, SETUP);
  const me = await fetchBody<MeRecord>("GET /me", SETUP);
  return [me.data_mode, report?.checks?.length, ...me.missing_amazon_roles];
}

test("a newly authorized workspace is connecting while the checks run, and then goes live with its data", async () => {
  await authorizeAndConnect();
  // The steps are three seconds apart and start with zero checks. After 7 seconds, those at 0, 3
  // and 6 have run, and the last one reported two checks.
  expect(await getStateAfter(7 * SECOND)).toEqual(["connecting", 2]);
  // The clock is now at 22 seconds, and the step that reports all seven checks was due at 21.
  expect(await getStateAfter(15 * SECOND)).toEqual(["live", 7]);
  expect(getAccount(getWorkspace("setup")).skus.length).toBeGreaterThan(0);
});

test("a missing role keeps the workspace connecting and blocks imports until a check passes", async () => {
  const imports = async () =>
    [await sendRequest("POST /inventory/sync", SETUP), await sendRequest("POST /listings/import", SETUP)].map(
      ({ status, body }) =>
        status === 200 ? status : (body as { detail: { reason: string } }).detail.reason,
    );
  // Flipped before connecting, because each step reads the switch when it runs.
  control.flip({ "integrations.roles": "required_missing" });
  await authorizeAndConnect();
  expect(await imports()).toEqual(Array(2).fill("Your Amazon connection is still being checked."));
  // Two operations need the Pricing role, but the report lists each missing role once.
  expect(await getStateAfter(MINUTE)).toEqual(["connecting", 7, "Pricing"]);
  expect(await imports()).toEqual(Array(2).fill("Your Amazon connection lacks the Pricing role."));
  control.flip({ "integrations.roles": "granted" });
  // Asks for a check, because the routine that looks for missing roles only runs every hour.
  await fetchBody(`POST ${AMAZON}/check`, SETUP);
  expect(await getStateAfter(0)).toEqual(["live", 7]);
  expect(await imports()).toEqual([200, 200]);
});

test("sends no requests to Amazon if the last check found that their role is missing", async () => {
  const statusesWith = async (roles: string) => {
    control.flip({ "integrations.roles": roles });
    await fetchBody(`POST ${AMAZON}/check`);
    const requests = [
      "POST /inventory/sync",
      "POST /business/sync",
      "POST /finance/settlements/sync-reports",
    ];
    // Doesn't wait for the jobs, so an accepted request answers 202 instead of the job's result.
    const answers = await Promise.all(requests.map((request) => sendRequest(request, { waitForJob: false })));
    return answers.map(({ status }) => status);
  };
  // The optional role is Finance and Accounting, so only the request for settlement reports is
  // refused.
  expect(await statusesWith("optional_missing")).toEqual([202, 202, 403]);
  expect(() => sendToAmazon(getWorkspace(), "Pricing")).not.toThrow();
  await statusesWith("required_missing");
  expect(() => sendToAmazon(getWorkspace(), "Pricing")).toThrow(expect.objectContaining({ status: 403 }));
  expect(await statusesWith("granted")).toEqual([202, 202, 202]);
});

test("notices within an hour when Amazon grants a missing role", async () => {
  const { missing_amazon_roles: before } = await fetchBody<MeRecord>("GET /me");
  control.flip({ "integrations.roles": "required_missing" });
  await fetchBody(`POST ${AMAZON}/check`);
  // Long enough for the hourly routine to check again while the role is still denied. That must
  // not clear the missing role.
  control.advance(2 * HOUR);
  expect((await fetchBody<MeRecord>("GET /me")).missing_amazon_roles).toEqual(["Pricing"]);
  control.flip({ "integrations.roles": "granted" });
  control.advance(HOUR);
  // Compares with the roles from the start, so the test doesn't assume what the workspace lacks at
  // first.
  expect((await fetchBody<MeRecord>("GET /me")).missing_amazon_roles).toEqual(before);
  expect(() => sendToAmazon(getWorkspace(), "Pricing")).not.toThrow();
});

test("a newly connected account has fresh stock and no review campaigns", async () => {
  await authorizeAndConnect();
  await getStateAfter(MINUTE);
  const { fba_as_of } = await fetchBody<{ fba_as_of: string }>("GET /inventory/overview", SETUP);
  // The workspace goes live 21 seconds after connecting, and that moment becomes the time of its
  // last sync. When the clock has moved by a minute, the stock is about 39 seconds old.
  expect(control.service.clock.now() - Date.parse(fba_as_of)).toBeLessThan(MINUTE);
  expect(await fetchBody("GET /reviews/campaigns", SETUP)).toEqual([]);
});

test("stock and orders keep the time of their last sync, even while the next connection lacks a role", async () => {
  const readAt = async () => {
    const { fba_as_of } = await fetchBody<InventoryOverview>("GET /inventory/overview");
    const { orders_synced_at } = await fetchBody<ReviewOverview>("GET /reviews/overview");
    return [fba_as_of, orders_synced_at].map((at) => Date.parse(at!));
  };
  await readAt();
  control.advance(60 * DAY);
  const left = control.service.clock.now();
  await fetchBody(`POST ${AMAZON}/revoke`);
  const last = await readAt();
  // Takes the older of the two times, so both must be within a day of the disconnection.
  expect(Math.min(...last)).toBeGreaterThan(left - DAY);

  control.flip({ "integrations.roles": "required_missing" });
  // Calls the function directly, which skips the authorization link. As Pricing is denied, the
  // workspace stays in "connecting" for the next ten days, and neither time may move.
  connectAmazon(getWorkspace(), left);
  control.advance(10 * DAY);
  expect(await readAt()).toEqual(last);
  control.flip({ "integrations.roles": "granted" });
  // Gives the hourly routine time to notice the role and take the workspace live, which renews
  // both times.
  control.advance(2 * HOUR);
  expect(Math.min(...(await readAt()))).toBeGreaterThan(left + 10 * DAY);
});

test("disconnecting cancels the running checks", async () => {
  await authorizeAndConnect();
  await fetchBody(`POST ${AMAZON}/revoke`, SETUP);
  // The steps still come due, but disconnecting has increased `run`, so they do nothing.
  // Otherwise, the last one would store a report again, and the count would be 7.
  expect(await getStateAfter(MINUTE)).toEqual(["setup", undefined]);
});

test.each(["/inventory/sync", "/listings/import", "/shipments/amazon/import"])(
  "%s fails if Amazon is disconnected while it runs",
  async (path) => {
    // Returns while the job is still running, so that the disconnection falls between its start
    // and its end.
    const { job_id } = await fetchBody<{ job_id: string }>(`POST ${path}`, { waitForJob: false });
    await fetchBody(`POST ${AMAZON}/revoke`);
    control.advance(MINUTE);
    expect(await fetchBody(`GET /jobs/${job_id}`)).toMatchObject({ status: "failed", result_status: 424 });
  },
);

test("alert rules, seller checks and inventory aging report an error while Amazon is disconnected", async () => {
  const rules = async () =>
    (await fetchBody<AlertRule[]>("GET /alerts/rules")).map(({ last_check_status: status }) => status);
  const before = await rules();
  await fetchBody("POST /competitors/check", { waitForJob: false });
  await fetchBody("POST /inventory/aging/refresh");
  await fetchBody(`POST ${AMAZON}/revoke`);
  control.advance(5 * MINUTE);
  expect(await fetchBody("GET /competitors/status")).toMatchObject({ last_check: { status: "failed" } });
  expect(await fetchBody("GET /inventory/aging")).toMatchObject({ status: "failed" });
  expect((await rules()).filter((status) => status === "error").length).toBeGreaterThan(3);
  // Sets the mode directly, without a new connection or check. If the statuses are the same as
  // before, the disconnection hasn't overwritten the rules' own results.
  getWorkspace().mode = "live";
  expect(await rules()).toEqual(before);
});

// A link is valid for ten minutes, so eleven are too many. The third case changes only the person,
// the fourth the workspace.
test.each([
  ["by the person who started it", SETUP, 0, 200],
  ["too late", SETUP, 11 * MINUTE, 400],
  ["by another person", { ...SETUP, as: "admin" }, 0, 403],
  ["in another workspace", { in: "bare" }, 0, 403],
] as const)(
  "a link completed %s can't be used again and never appears in the audit log",
  async (_, how, wait, status) => {
    const link = await authorize();
    control.advance(wait);
    expect((await sendRequest(`POST ${AMAZON}/complete`, { body: link, ...how })).status).toBe(status);
    // This attempt comes from the right person and workspace, but the first one has already
    // removed the code, whether or not it succeeded.
    expect((await sendRequest(`POST ${AMAZON}/complete`, { body: link, ...SETUP })).status).toBe(400);
    // Searches the whole log as text, so the code is found in whichever field it might appear.
    expect(JSON.stringify(await fetchBody("GET /audit-logs", SETUP))).not.toContain(link.link_code);
  },
);

/**
 * The rows are written with "|" to keep them readable, and every "|" becomes a tab. A cell can't
 * contain that character itself.
 */
const createReportFile = (...rows: string[]) =>
  new File([rows.join("\n").replaceAll("|", "\t")], "report.txt");

test("a settlement report is imported only once, and doesn't need a connection to Amazon", async () => {
  const file = createReportFile(
    "settlement-id|transaction-type|order-id|amount-type|amount-description|amount|posted-date|sku|quantity-purchased",
    "771||||||||",
    "771|Order|111-1|ItemPrice|Principal|40.00|2026-02-10|MUG|2.0",
    "771|Order|111-1|ItemPrice|Tax|3.20|2026-02-10|MUG|2",
    "771|Order|111-1|ItemFees|Commission|-6,00|10.02.2026|MUG|2",
    "771|other-transaction||other-transaction|Storage Fee|-1.50|2026-02-10||",
    "771|other-transaction||other-transaction|Storage Fee|-1.50|2026-02-10||",
    "771|Order|111-2|ItemPrice|Principal|many|2026-02-10|MUG|1",
    "771|Order|111-3|ItemPrice|Principal|5.00|2026-02-30|MUG|1",
    "771|Order|111-4|ItemPrice|Principal|5.00|2026-04-01|MUG|1",
  );
  const upload = () => fetchBody("POST /finance/settlements/import", { body: file, ...SETUP });
  expect(await upload()).toEqual({
    lines_read: 7,
    inserted: 4,
    duplicates_skipped: 0,
    settlement_ids: ["771"],
    errors: [8, 9, 10].map((line) => expect.stringContaining(`Line ${line}:`)),
  });
  // The two equal storage fees were both inserted from one file, but in a second upload they count
  // as duplicates.
  expect(await upload()).toMatchObject({ inserted: 0, duplicates_skipped: 4 });
  const day = parseDay("2026-02-10");
  // Amounts are in cents. The revenue is the 40.00 without the 3.20 tax, -6,00 with a decimal
  // comma gives -600, and two fees of 1.50 give -300.
  expect(getAccount(getWorkspace("setup")).getTotal(day, day)).toMatchObject({
    units: 2,
    orders: 1,
    revenue: 4000,
    referral: -600,
    storage: -300,
  });
  expect(
    (await sendRequest("POST /finance/settlements/import", { body: createReportFile("asin|cost"), ...SETUP }))
      .status,
  ).toBe(422);
});

/**
 * Ends on the 28th, which exists in every month. Rows after that day are left out.
 */
const fetchProfitAndLoss = (month: string) =>
  fetchBody<ProfitAndLoss>(`GET /finance/pnl?start=${month}-01&end=${month}-28`, SETUP);

test("an uploaded settlement includes its deposit, and Amazon's reserve changes the cash but not the profit", async () => {
  const upload = (...summary: string[]) =>
    fetchBody("POST /finance/settlements/import", {
      body: createReportFile(
        "settlement-id|deposit-date|total-amount|transaction-type|amount-type|amount-description|amount|posted-date|sku",
        ...summary,
        "771|||Order|ItemPrice|Principal|4250.00|2025-12-10|MUG",
        "771|||other-transaction|other-transaction|Current Reserve Amount|-2000.00|2025-12-10|",
      ),
      ...SETUP,
    });
  await upload();
  // Without a deposit in the file, the payouts are unknown, which is null and not zero.
  expect(await fetchProfitAndLoss("2025-12")).toMatchObject({ payouts: null });
  expect(await upload("771|30.02.2025|2250.00|||||")).toMatchObject({
    errors: ["Line 2: The deposit can't be read."],
  });
  await upload("771|2025-12-12 08:00:00 UTC|2250.00|||||");
  // Uploads the same deposit again, which must not double the payouts below.
  await upload("771|2025-12-12 08:00:00 UTC|2250.00|||||");
  // Sales of 4250.00 less the reserve of 2000.00 make the deposit of 2250.00. The profit stays at
  // 4250.00, and `other` at zero, because the reserve isn't a cost.
  expect(await fetchProfitAndLoss("2025-12")).toMatchObject({
    payouts: "2250.00",
    other: "0.00",
    accrual_profit: "4250.00",
    posted_net_movement: "2250.00",
    cash_flow: "2250.00",
    tax_collected_excluded: null,
  });
});

test("a settlement that was uploaded before Amazon was connected isn't counted twice", async () => {
  // Borrows a settlement from the connected account. The test relies on the other workspace's
  // account having one with the same ID once it is connected, so that the file overlaps with
  // Amazon's data.
  const [own] = getAccount(getWorkspace()).getSettlements().slice(-1);
  const day = own!.from + 3;
  const upload = () =>
    fetchBody("POST /finance/settlements/import", {
      body: createReportFile(
        "settlement-id|deposit-date|total-amount|transaction-type|amount-type|amount-description|amount|posted-date",
        `${own!.id}|${formatDay(own!.to + 1)}|77.77|||||`,
        `${own!.id}|||ServiceFee|Cost of Advertising|TransactionTotalAmount|-98765.43|${formatDay(day)}`,
      ),
      ...SETUP,
    });
  const advertising = () => getAccount(getWorkspace("setup")).getTotal(day, day).advertising;
  expect(await upload()).toMatchObject({ inserted: 1 });
  expect(advertising()).toBe(-9876543);
  await authorizeAndConnect();
  await getStateAfter(MINUTE);
  // Costs are negative, so adding Amazon's advertising to the uploaded line couldn't raise the
  // total. A higher total shows that the uploaded line no longer counts.
  expect(advertising()).toBeGreaterThan(-9876543);
  expect(await upload()).toMatchObject({ inserted: 0, duplicates_skipped: 1 });
  const account = getAccount(getWorkspace("setup"));
  const { paid, payout } = account.getSettlements().find(({ id }) => id === own!.id)!;
  // The payout has to be the settlement's own, without the 77.77 from the file.
  expect(account.getPayoutTotal(own!.to, paid)).toBe(payout);
});

test("refuses another seller's settlement report, unless one of its SKUs has a buy cost", async () => {
  const file = createReportFile(
    "settlement-id|transaction-type|order-id|amount-type|amount-description|amount|posted-date|sku",
    "771|Order|111-1|ItemPrice|Principal|40.00|2026-02-10|MUG",
    "771|Order|111-2|ItemPrice|Principal|40.00|2026-02-10|CUP",
  );
  const upload = () => sendRequest("POST /finance/settlements/import", { body: file });
  // Neither SKU is known to this workspace yet, so the whole file is refused.
  expect((await upload()).status).toBe(422);
  await fetchBody("POST /finance/cost-lots", {
    body: { seller_sku: "MUG", units: 1, unit_cost: "5", acquired_on: "2026-01-01" },
  });
  // One known SKU is enough for the whole report, so the line for CUP is inserted too.
  expect((await upload()).body).toMatchObject({ inserted: 2 });
});

test("refuses a settlement report in another currency", async () => {
  // Only the first row names the currency, yet it has to apply to the amount in the next one.
  const file = createReportFile(
    "settlement-id|currency|transaction-type|amount-type|amount-description|amount|posted-date",
    "771|EUR|||||",
    "771||other-transaction|other-transaction|Storage Fee|-1,50|10.02.2026",
  );
  expect(await sendRequest("POST /finance/settlements/import", { body: file, ...SETUP })).toMatchObject({
    status: 422,
    body: { detail: "This report is in EUR, but this workspace sells in USD." },
  });
  // The same file is accepted here, so the refusal depends on the workspace's currency and not on
  // the file. The row with the currency isn't counted as inserted.
  expect(await fetchBody("POST /finance/settlements/import", { body: file, in: "europe" })).toMatchObject({
    inserted: 1,
  });
});
