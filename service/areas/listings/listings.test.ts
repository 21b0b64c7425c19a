/*
 * Tests listings through the service's routes, from drafts and single offers to uploads, price
 * changes and imports. `control.flip` sets how the simulated Amazon responds to the next requests,
 * and the assertions then compare the response with what the listings, the account or the audit
 * log show. Many tests reuse the same product and SKUs such as "OWN-1", so they depend on starting
 * from the same samples. Some look for a suitable SKU or product in the samples and fail if there
 * is none.
 */
import { expect, test } from "vitest";
import type {
  CatalogRecord,
  ListingBatch,
  ListingImport,
  ListingList,
  ListingSubmission,
  SkuPreview,
  SkuTemplate,
  SubmissionList,
} from "#core/api/records/listings.ts";
import { LISTINGS_BULK_TEMPLATE_CSV } from "#features/listings/bulk/columns.ts";
import { createEligibilityChecker } from "#service/areas/eligibility/eligibility.ts";
import { getBrandVerdict, getVerdict } from "#service/areas/eligibility/restrictions.ts";
import type { Inventory } from "#service/areas/inventory/inventory.ts";
import { changeSkuSettings } from "#service/areas/inventory/settings.ts";
import { getAuditEvents } from "#service/kernel/audit.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { getAccount } from "#service/shop/account.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { ISSUES } from "./issues.ts";
import { generateSku, SAMPLE_VALUES } from "./sku-formats.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();

const OFFER = { asin: EXAMPLE_PRODUCT.asin, price: "24.99" };
/**
 * The given fields come last, so a test can replace the ASIN, the price or even the mode.
 */
const submit = (fields = {}) =>
  fetchBody<ListingSubmission>("POST /listings/offers", { body: { ...OFFER, mode: "submit", ...fields } });
const check = ({ id }: { id: string }) =>
  fetchBody<ListingSubmission>(`POST /listings/submissions/${id}/check`);
const fetchListings = async (sku: string) => (await fetchBody<ListingList>(`GET /listings?q=${sku}`)).items;
const countSkus = () => getAccount(getWorkspace()).skus.length;
/**
 * The first line is the header and counts as row 1, so the first offer of a file is row 2 in the
 * assertions.
 */
const upload = (...lines: string[]) =>
  fetchBody<ListingBatch>("POST /listings/batches", { body: { csv: lines.join("\n"), filename: "a.csv" } });

test("a draft reserves its SKU, keeps it when changed, and is sent once", async () => {
  const [format] = await fetchBody<SkuTemplate[]>("GET /listings/sku-templates");
  const preview = await fetchBody<SkuPreview>(
    `GET /listings/sku-templates/preview?pattern=${format!.pattern}&template_id=${format!.id}&asin=${OFFER.asin}`,
  );
  const draft = await fetchBody<ListingSubmission>("POST /listings/drafts", { body: OFFER });
  // A preview doesn't use up a number, so the draft gets exactly the SKU that was shown before.
  expect(draft.sku).toBe(preview.sku);
  expect(
    await fetchBody(`PUT /listings/drafts/${draft.id}`, { body: { ...OFFER, price: "25" } }),
  ).toMatchObject({
    id: draft.id,
    sku: draft.sku,
  });
  expect((await sendRequest("POST /listings/drafts", { body: { ...OFFER, sku: draft.sku } })).status).toBe(
    409,
  );

  const before = countSkus();
  const sent = await submit({ draft_id: draft.id });
  expect(sent).toMatchObject({ id: draft.id, status: "processing", amazon_status: "ACCEPTED" });
  // The second call names a draft that has been sent. It returns the first result and ignores the
  // price of 30, so the count below rises by 1, not 2.
  expect(await submit({ draft_id: draft.id, price: "30" })).toEqual(sent);
  expect(countSkus()).toBe(before + 1);

  // Until a sync or check, the listing shows the price that was sent, but no status from Amazon.
  expect(await fetchListings(draft.sku)).toMatchObject([
    { price: "24.99", status: "unknown", synced_at: null },
  ]);
  await fetchBody("POST /repricer/listings/sync");
  expect(await fetchBody(`GET /repricer/dashboard?q=${draft.sku}`)).toMatchObject({ total: 1 });
  expect(await check(draft)).toMatchObject({ status: "completed" });
  expect(await fetchListings(draft.sku)).toMatchObject([{ price: "24.99", status: "inactive" }]);
});

test("a draft's SKU changes with a cost that it contains, and otherwise stays the same", async () => {
  const { id: template_id } = (await fetchBody<SkuTemplate[]>("GET /listings/sku-templates"))[1]!;
  const draft = await fetchBody<ListingSubmission>("POST /listings/drafts", {
    body: { ...OFFER, template_id },
  });
  const updateDraftSku = async (fields: object) =>
    (
      await fetchBody<ListingSubmission>(`PUT /listings/drafts/${draft.id}`, {
        body: { ...OFFER, template_id, supplier: "Acme", ...fields },
      })
    ).sku;
  const sku = await updateDraftSku({ cost: "8" });
  expect(sku).toMatch(/^ACME-260301-8\.00-/);
  // "8" and "8.00" are the same cost, and the price isn't part of this format, so neither change
  // leads to a new SKU.
  expect(await updateDraftSku({ cost: "8.00", price: "25" })).toBe(sku);
});

test("an upload doesn't create a second offer if a purchase has another SKU for the product", async () => {
  await submit({ fulfillment: "FBM", quantity: 8 });
  // The purchase gives the product a second SKU, SET-102, that has units but wasn't submitted as
  // an offer. The upload still has to find the FBM offer, although its quantity has gone from 8 to
  // 5.
  const lots = new File([`sku,asin,units,unit_cost\nSET-102,${OFFER.asin},10,12`], "home.csv");
  await fetchBody("POST /finance/cost-lots/import", { body: lots });
  const [row] = (await upload("asin,price,fulfillment,quantity", `${OFFER.asin},25,FBM,5`)).rows;
  expect(row?.errors).toEqual([expect.stringMatching(/^sku: You already offer this/)]);
});

test("an offer that Amazon rejected can be sent again, from its form or as a new one", async () => {
  // The outcomes are used up in order: the two sends below are refused, and the repeated "OWN-1"
  // is accepted.
  control.flip({ amazon: ["refused", "refused", "accepted"] });
  const [drawn, typed] = [await submit(), await submit({ sku: "OWN-1" })];
  expect([drawn.status, typed.status]).toEqual(["needs_attention", "needs_attention"]);
  expect(await submit({ sku: "OWN-1" })).toMatchObject({ sku: "OWN-1", status: "processing" });
  // The rejected submission keeps its generated SKU, so a new offer has to draw another one.
  // Sending the old submission again, by its id, uses the old SKU.
  expect((await submit()).sku).not.toBe(drawn.sku);
  expect(await submit({ draft_id: drawn.id })).toMatchObject({ sku: drawn.sku, status: "processing" });
});

test("a SKU can't be used for another product or marketplace", async () => {
  const account = getAccount(getWorkspace());
  const [first, second] = account.skus.filter((sku) => isListed(sku) && sku.product && !sku.story);
  const abroad = account.skus.find(({ story }) => story === "abroad")!;
  // Ending the listings shows that a SKU stays tied to its product and marketplace even when
  // nothing is listed under it.
  for (const sku of [first!, abroad]) account.endListing(sku);
  const draft = await fetchBody<ListingSubmission>("POST /listings/drafts", {
    body: { ...OFFER, sku: first!.name, asin: first!.asin },
  });
  // Changing the draft to another product is accepted. The conflict is reported when the draft is
  // sent, which is why the first of the two requests below targets the draft.
  await fetchBody(`PUT /listings/drafts/${draft.id}`, {
    body: { ...OFFER, sku: first!.name, asin: second!.asin },
  });
  const offers = [
    sendRequest(`POST /listings/submissions/${draft.id}/submit`),
    sendRequest("POST /listings/drafts", { body: { ...OFFER, sku: abroad.name, asin: abroad.asin } }),
  ];
  expect((await Promise.all(offers)).map(({ status, body }) => [status, JSON.stringify(body)])).toEqual([
    [409, expect.stringContaining(`already belongs to ${first!.asin}`)],
    [409, expect.stringContaining("belongs to your listing on Amazon.ca.")],
  ]);
});

test("the cost entered with an FBM offer becomes a buy cost, and prices below its MAP get a warning", async () => {
  const terms = {
    sku: "OWN-1",
    fulfillment: "FBM",
    quantity: 3,
    cost: "9.50",
    supplier: "Acme",
    map_price: "20",
  };
  // The prep cost has to be set before the offer is sent, because the lot includes it: 9.50 + 0.50
  // = 10.00, so `landed` is 1000 cents, of which 50 are `extra`.
  changeSkuSettings(getWorkspace(), "OWN-1", { prep_cost: "0.50" });
  await check(await submit({ ...terms, price: "19" }));
  expect(getAccount(getWorkspace()).findSku("OWN-1")!.lots).toMatchObject([
    { units: 3, landed: 1000, extra: 50, supplier: "Acme" },
  ]);
  // Changes the price first, if one is given, and then reads the listing again, so that the count
  // belongs to the new price.
  const countMapWarnings = async (price?: string) => {
    const [listing] = await fetchListings("OWN-1");
    if (price) await fetchBody(`POST /listings/items/${listing!.id}/price`, { body: { price } });
    return (await fetchListings("OWN-1"))[0]!.issues.filter(({ message }) => /advertised/.test(message))
      .length;
  };
  // The array's calls run one after the other. With a MAP of 20, the price 19 gets a warning,
  // exactly 20 doesn't, and 19.99 does again.
  expect([await countMapWarnings(), await countMapWarnings("20"), await countMapWarnings("19.99")]).toEqual([
    1, 0, 1,
  ]);
  const { id } = (await fetchListings("OWN-1"))[0]!;
  // With `validate_only` the warning arrives as a preview issue.
  const validation = { price: "19", validate_only: true };
  expect(await fetchBody(`POST /listings/items/${id}/price`, { body: validation })).toMatchObject({
    preview_issues: [{ message: expect.stringContaining("advertised") }],
  });
});

// The sample cost is 12.50, which the first format writes as 1250 and the second as 12.50. The
// last three formats are refused for an unknown token, a space, and a number that would be 41
// digits long.
test.each([
  ["{SUPPLIER}-{DATE:YYYYMM}-{COST:CENTS}-{SEQ:3}", /^ACME-\d{6}-1250-001$/],
  ["{COND}.{FC}.{COST}.{RANDOM2}", /^NEW\.FBA\.12\.50\.\w\w$/],
  ["{RANDOM9}", /^\{RANDOM9\} isn't a token/],
  ["{ASIN} A", /only contain letters/],
  ["{SEQ:41}", /41 characters/],
])("shows an example or an error for the format %s", async (pattern, expected) => {
  const { sku, error } = await fetchBody<SkuPreview>(
    `GET /listings/sku-templates/preview?${new URLSearchParams({ pattern })}`,
  );
  // The SKU is null if the format has an error, so one pattern per case is enough to cover both
  // outcomes.
  expect(sku ?? error).toMatch(expected);
});

test.each([
  ["applied", { status: "completed", amazon_status: "ACCEPTED" }, 1],
  ["dropped", { status: "failed", amazon_status: null }, 0],
])("a check shows that a request whose response was lost was %s", async (fate, found, listings) => {
  // The first setting hides the response, and the second decides what really happened to the
  // request. Right after sending, both cases look the same; just the check can tell them apart.
  control.flip({ amazon: "unknown", "listings.lost": fate });
  const sent = await submit();
  expect(sent).toMatchObject({ status: "unknown", amazon_status: null });
  expect(await fetchListings(sent.sku)).toEqual([]);
  expect(await check(sent)).toMatchObject(found);
  expect(await fetchListings(sent.sku)).toHaveLength(listings);
});

test("Amazon's response to an offer updates whether the product may be sold, unless the response was lost", async () => {
  const { getStoredResult, getLiveResult } = createEligibilityChecker(getWorkspace());
  // Looks for a product whose stored result differs from the live one, because otherwise an update
  // of the stored result couldn't be noticed.
  const findOutdatedProduct = (state: string) =>
    getWorld().products.find(
      ({ asin }) => getLiveResult(asin).state === state && getStoredResult(asin).state !== state,
    )!;
  const [open, gated, closed] = ["eligible", "approval_required", "not_eligible"].map(findOutdatedProduct);
  const before = getStoredResult(open!.asin);
  control.flip({ amazon: ["unknown", "accepted"] });
  // The response to this offer is lost, so nothing was learned about the product, and the stored
  // result has to stay as it was.
  await submit({ asin: open!.asin });
  expect(getStoredResult(open!.asin)).toEqual(before);

  const codes: (string | null)[][] = [];
  for (const { asin } of [open!, gated!, closed!]) {
    const { preview_issues } = await fetchBody<ListingSubmission>("POST /listings/offers", {
      body: { ...OFFER, asin, mode: "validate" },
    });
    // Keeps the codes about approval and drops other issues, such as warnings, that the product
    // may have as well.
    codes.push(
      preview_issues.flatMap(({ code, categories }) =>
        categories.includes("QUALIFICATION_REQUIRED") ? code : [],
      ),
    );
    // Validating is enough to bring the stored result up to date; the offer doesn't have to be
    // submitted.
    expect(getStoredResult(asin).state).toBe(getLiveResult(asin).state);
  }
  expect(codes).toEqual([[], [ISSUES.restricted.code], [ISSUES.closed.code]]);
});

test("relisting a SKU doesn't change whether the product may be sold, or the results of earlier checks", async () => {
  const { getLiveResult, getHistory } = createEligibilityChecker(getWorkspace());
  const account = getAccount(getWorkspace());
  // Needs a product whose brand isn't open but which the account may sell anyway, and of which it
  // has a single SKU. Once that listing has ended, no other SKU of the product could explain why
  // it stays eligible.
  const own = account.skus.find(
    ({ asin, product }) =>
      product &&
      account.getSkusByAsin(asin!).length === 1 &&
      getBrandVerdict(getWorkspace(), product.brand) !== "open" &&
      getLiveResult(asin!).state === "eligible",
  )!;
  const [asin, before] = [own.asin!, getHistory(own.asin!)];
  account.endListing(own);
  expect(await submit({ asin, sku: own.name, price: centsToAmount(own.offer!.price) })).toMatchObject({
    amazon_status: "ACCEPTED",
  });
  expect(getLiveResult(asin).state).toBe("eligible");
  // The response adds one entry at the front of the history. The entries after it have to equal
  // the earlier history exactly.
  expect(getHistory(asin).slice(1)).toEqual(before);
});

test("a format skips the numbers of all SKUs that are taken", () => {
  // S1 to S1100 are taken while the format still points to 1, so the generator has to skip 1,100
  // numbers in a single call.
  const taken = new Set(Array.from({ length: 1100 }, (_, i) => `S${i + 1}`));
  const format = { id: "", name: "", pattern: "S{SEQ}", is_default: true, next_seq: 1 };
  expect(generateSku(format, SAMPLE_VALUES, taken, 0)).toBe("S1101");
});

test("the error for a throttled offer has the id of its failed submission", async () => {
  control.flip({ amazon: "throttled" });
  const { status, body } = await sendRequest("POST /listings/offers", { body: { ...OFFER, mode: "submit" } });
  // The list starts with the newest submission, so its first item is the one that was just
  // throttled.
  const [latest] = (await fetchBody<SubmissionList>("GET /listings/submissions")).items;
  expect([status, body]).toMatchObject([429, { detail: { code: "throttled", submission_id: latest!.id } }]);
  expect(latest).toMatchObject({ status: "failed", error: { code: "throttled" } });
});

test("a price applies once it is sent, and an import detects a deleted listing", async () => {
  const { id, sku, asin, price } = (await fetchBody<ListingList>("GET /listings?status=buyable")).items[0]!;
  const change = { price: (Number(price) + 1).toFixed(2) };
  // An analyst may validate a price but not send it. The price is compared after both requests to
  // show that neither changed it.
  await fetchBody(`POST /listings/items/${id}/price`, {
    body: { ...change, validate_only: true },
    as: "analyst",
  });
  expect(
    (await sendRequest(`POST /listings/items/${id}/price`, { body: change, as: "analyst" })).status,
  ).toBe(403);
  expect(await fetchListings(sku)).toMatchObject([{ price }]);
  await fetchBody(`POST /listings/items/${id}/price`, { body: change });
  expect(await fetchListings(sku)).toMatchObject([change]);

  // Deleting requires typing the listing's own SKU. Another text is refused with 422, and the
  // catalog still contains the listing afterwards.
  expect(
    (await sendRequest(`POST /listings/items/${id}/delete`, { body: { confirm_sku: "other" } })).status,
  ).toBe(422);
  const fetchOwnSkus = async () =>
    (await fetchBody<CatalogRecord>(`GET /listings/catalog/${asin}`)).own_listings.map((it) => it.sku);
  expect(await fetchOwnSkus()).toContain(sku);
  await fetchBody(`POST /listings/items/${id}/delete`, { body: { confirm_sku: sku } });
  // After the deletion the listing remains visible with an unknown status, while the catalog
  // leaves it out at once. Its removal is recorded when an import no longer finds it.
  expect(await fetchListings(sku)).toMatchObject([{ status: "unknown", removed_at: null }]);
  expect(await fetchOwnSkus()).not.toContain(sku);
  expect(await fetchBody<ListingImport>("POST /listings/import")).toMatchObject({
    created: 0,
    removed: 1,
    complete: true,
  });
  expect((await fetchListings(sku))[0]?.removed_at).not.toBeNull();
});

test("the fetched Buy Box can be the seller's own offer, also in euros", async () => {
  const within = { in: "europe" } as const;
  const { items } = await fetchBody<ListingList>("GET /listings?status=buyable", within);
  // The condition has to be new, because `getOwnPrices` ignores other offers.
  const { id, asin } = items.find(
    ({ condition_type, currency }) => condition_type === "new_new" && currency === "EUR",
  )!;
  // The Buy Box is the lowest of the own and market prices, so the offer has to undercut the
  // market. The price is in euros and must come back without conversion.
  await fetchBody(`POST /listings/items/${id}/price`, { body: { price: "2.34" }, ...within });
  expect(await fetchBody(`POST /listings/buy-box/${asin}/fetch`, within)).toMatchObject({
    price: "2.34",
  });
});

test("a demo workspace can read from Amazon, but not send anything", async () => {
  // The lookup has to succeed in the demo workspace, which shows that the 403 below concerns
  // sending and not access to listings as a whole.
  await fetchBody(`POST /listings/catalog/${OFFER.asin}/lookup`, { in: "demo" });
  expect(
    (await sendRequest("POST /listings/offers", { body: { ...OFFER, mode: "submit" }, in: "demo" })).status,
  ).toBe(403);
});

test("an upload recognizes the usual column names for limits and cost", async () => {
  const { asin } = OFFER;
  // In the first row the min of 30 is above the max of 20, which is an error. In the second the
  // min of 20 is above the cost of 14, yet a sale at the min still loses money, so the warning
  // considers more than the buy cost.
  const { rows } = await upload("ASIN,Price,Buy cost,Min,Max", `${asin},25,,30,20`, `${asin},25,14,20,30`);
  expect(rows[0]!.errors.join()).toMatch(/min/);
  expect(rows[1]!.warnings.join()).toMatch(/A sale at the min loses \$\d/);
});

test("an upload restores a leading zero that a spreadsheet has removed from an ISBN", async () => {
  // "306406152" has nine digits and becomes a ten-digit ISBN with a zero in front. "30640615" has
  // eight, so it is left as it is and gets an error, which moves it to the top.
  const { rows } = await upload("asin,price,condition", "306406152,9,Used - Good", "30640615,9,Used - Good");
  expect(rows.map(({ asin, errors }) => [asin, errors.length])).toEqual([
    ["30640615", 1],
    ["0306406152", 0],
  ]);
});

test("an upload shows each error at its row, and rows with errors first", async () => {
  const { asin } = OFFER;
  const { rows, counts } = await upload(
    "asin,price,sku,condition,fulfillment,quantity,template,condition_note",
    `${asin.toLowerCase()},"$1,024.505",A-1,Used - Good,fbm,3,,"Worn, ""slightly"""`,
    `${asin},5,A-1`,
    "nonsense,0",
    `${asin},5,,shiny,FBM`,
    `${asin},5,,,,,Missing`,
  );
  // The valid row comes last, because rows with errors are moved up. "$1,024.505" loses its symbol
  // and separator and is rounded to 1024.51.
  expect(rows.at(-1)).toMatchObject({ asin, price: "1024.51", condition: "used_good", quantity: 3 });
  // Takes the text before the colon, which names the field. Rows 2 and 3 both use the SKU A-1, but
  // just the later one gets the error. Row 5 has two mistakes and reports both.
  expect(rows.map(({ row, errors }) => [row, ...errors.map((error) => error.split(":")[0])])).toEqual([
    [3, "sku"],
    [4, "asin", "price"],
    [5, "quantity", "condition"],
    [6, "template"],
    [2],
  ]);
  expect(counts).toMatchObject({ valid: 1, invalid: 4 });
});

test("the example rows of the template aren't sent", async () => {
  // The added row directly follows the template's text, so it relies on the template ending with a
  // line break and on the order of its columns.
  const { rows, valid_count } = await upload(`${LISTINGS_BULK_TEMPLATE_CSV}${OFFER.asin},,,new,20`);
  expect(valid_count).toBe(1);
  expect(rows.map(({ errors }) => errors.length)).toEqual([1, 1, 0]);
});

test("warns about a price in a file that is below its cost", async () => {
  // The price is 12.47 below the cost before any fees, so the expected loss starts at $10 and
  // stays below $20. A loss is a warning, not an error, and the row could still be sent.
  const { rows } = await upload("asin,price,cost", `${OFFER.asin},4.53,17.00`);
  expect(rows).toMatchObject([
    { errors: [], warnings: [expect.stringMatching(/^A sale at the price loses \$1\d\.\d\d\.$/)] },
  ]);
});

test("units bought earlier keep their buy cost in an upload, and the audit log shows who added the others", async () => {
  const terms = { fulfillment: "FBM", quantity: 3, cost: "9.50" };
  await submit({ ...terms, sku: "OWN-1" });
  const account = getAccount(getWorkspace());
  // Ending the listing leaves its 3 units in the account without an offer. The upload then asks
  // for 8 units at another cost, of which 3 already have one.
  account.endListing(account.findSku("OWN-1")!);
  const { id, rows } = await upload(
    "asin,price,sku,fulfillment,quantity,cost",
    ...["OWN-1,FBM,8,11", "OWN-1-B,FBM,8,11"].map((it) => `${OFFER.asin},20,${it}`),
  );
  const keepsOldCost = rows.map(({ warnings }) =>
    warnings.includes("Units you bought earlier and haven't listed keep their buy cost."),
  );
  // OWN-1 has earlier units and gets the warning. OWN-1-B is new, so its 8 units all take the cost
  // from the file.
  expect(keepsOldCost).toEqual([true, false]);

  await fetchBody(`POST /listings/batches/${id}/submit`);
  account.endListing(account.findSku("OWN-1")!);
  await submit({ ...terms, sku: "OWN-1" });
  const events = getAuditEvents(getWorkspace()).filter(({ action }) => action === "cost_lot.create");
  // The upload adds a lot for the 5 units that OWN-1 lacks (8 - 3) and one for the 8 of OWN-1-B.
  // The final offer of 3 units adds none, because 8 are already there.
  expect(events.map(({ actor, target, details }) => [actor, target, details?.units])).toEqual([
    [PEOPLE.owner.email, "OWN-1", 3],
    [PEOPLE.owner.email, "OWN-1", 5],
    [PEOPLE.owner.email, "OWN-1-B", 8],
  ]);
});

test("warns which SKU a row will get if its supplier or cost is missing", async () => {
  const { rows } = await upload(
    "asin,price,template,supplier,cost",
    ...["Wholesale,,", "Wholesale,Acme,", "Wholesale,Acme,9", "Standard,,"].map(
      (it) => `${OFFER.asin},20,${it}`,
    ),
  );
  const skuWarnings = rows.map(({ warnings }) => warnings.find((it) => it.includes("SKU will be")));
  // A missing supplier appears as NA and a missing cost as 0.00. The row with both values gets no
  // warning, nor does the Standard row, although it lacks both. The two warnings end in the same
  // number, because SKUs aren't generated until rows are sent.
  expect(skuWarnings).toEqual([
    expect.stringMatching(/^No supplier and no cost in .* NA-\d+-0\.00-042\.$/),
    expect.stringMatching(/^No cost in .* ACME-\d+-0\.00-042\.$/),
    undefined,
    undefined,
  ]);
});

test("a throttled row stops the run, and a retry sends only the rest", async () => {
  const file = ["asin,price", ...Array.from({ length: 4 }, () => `${OFFER.asin},20`)];
  const { id } = await upload(...file);
  const before = countSkus();
  // The first row uses "accepted" and the second "throttled". The run then stops, so the last
  // outcome is left for the retry.
  control.flip({ amazon: ["accepted", "throttled", "accepted"] });
  const getStatuses = ({ rows }: ListingBatch) => rows.map(({ result }) => result?.status);
  expect(getStatuses(await fetchBody(`POST /listings/batches/${id}/submit`))).toEqual([
    "processing",
    "failed",
    "not_sent",
    "not_sent",
  ]);
  // Every row has a submission by now, so there is nothing new to send and `runs` stays at 1. The
  // retry picks up the one failed and the two unsent rows.
  expect(await fetchBody(`POST /listings/batches/${id}/submit`)).toMatchObject({ runs: 1 });
  expect(await fetchBody(`POST /listings/batches/${id}/retry`)).toMatchObject({
    runs: 2,
    counts: { processing: 4, failed: 0 },
  });
  expect(countSkus()).toBe(before + 4);
  expect((await upload("asin,price,cost", `${OFFER.asin},21,9`)).rows[0]?.warnings[0]).toMatch(
    /already offer this ASIN/,
  );
});

test("a listing is suppressed in the inventory if one of its issues says so", async () => {
  // Without available units the rows must still be reported as suppressed, so the issue has to
  // take precedence over missing stock.
  for (const sku of getAccount(getWorkspace()).skus) sku.available = 0;
  const { items } = await fetchBody<ListingList>("GET /listings?limit=500");
  const suppressed = items.filter(({ issues }) =>
    issues.some(({ enforcement_actions: actions }) => actions.includes("LISTING_SUPPRESSED")),
  );
  const { rows } = await fetchBody<Inventory>("GET /inventory/overview");
  const suppressedRows = rows.filter(({ listing_status }) => listing_status === "Suppressed");
  expect(suppressedRows.length).toBeGreaterThan(0);
  // Both lists are sorted, because the two routes needn't return SKUs in the same order.
  expect(suppressedRows.map(({ seller_sku }) => seller_sku).sort()).toEqual(
    suppressed.map(({ sku }) => sku).sort(),
  );
});

test("after a run, rows that Amazon rejected or didn't respond to come before the accepted ones", async () => {
  const own = ["one", "two"].map((sku) => `${OFFER.asin},20,${sku}`);
  // The fourth row is answered with "accepted" below, but its price of 9999 is rejected as an
  // issue. It therefore needs attention, joins the row without a response, and both keep their
  // file order.
  const { id } = await upload("asin,price,sku", ...own, `${OFFER.asin},20,three`, `${OFFER.asin},9999,four`);
  control.flip({ amazon: ["accepted", "accepted", "unknown", "accepted"] });
  const { rows } = await fetchBody<ListingBatch>(`POST /listings/batches/${id}/submit`);
  expect(rows.map(({ sku }) => sku)).toEqual(["three", "four", "one", "two"]);
});

test("a corrected file only sends rows that no other file has sent", async () => {
  const { asin } = OFFER;
  const submitBatch = ({ id }: ListingBatch) =>
    fetchBody<ListingBatch>(`POST /listings/batches/${id}/submit`);
  const rows = [`${asin},20,,8,`, `${asin},20,,9,`, `${asin},20,OWN-1,,`];
  const header = "asin,price,sku,cost,supplier";
  // This file is uploaded before the others are sent, so its rows have no errors yet. They are
  // rejected later, when `runBatch` compares them with what was sent in the meantime.
  const waiting = await upload(header, ...rows);
  // The row with the price "free" is invalid and comes first, so the first sent row is the second
  // one.
  const [, first] = (await submitBatch(await upload(header, ...rows, `${asin},free,,,`))).rows;
  const before = countSkus();
  const alreadySentError = `sku: This row was already sent from a file, as ${first!.sku}. To change its price, go to Listings. A second offer needs its own SKU.`;

  // A different price doesn't make a row new, so all three count as already sent. A different
  // cost, supplier or SKU does, as the rows in `others` show.
  const cheaper = rows.map((row) => row.replace(",20,", ",19,"));
  const others = [`${asin},20,,10,`, `${asin},20,,8,Acme`, `${asin},20,OWN-2,,`];
  const corrected = await upload(header, ...cheaper, ...others);
  expect(corrected.rows[0]).toMatchObject({ errors: [alreadySentError], warnings: [] });
  expect(corrected.rows.map(({ errors }) => errors.length)).toEqual([1, 1, 1, 0, 0, 0]);
  expect((await submitBatch(corrected)).counts).toMatchObject({ processing: 3, invalid: 3 });

  const late = await submitBatch(waiting);
  expect(late.rows[0]).toMatchObject({ errors: [alreadySentError], result: null });
  // The three new offers come from the corrected file; the waiting file added none.
  expect(countSkus()).toBe(before + 3);

  await fetchBody(`POST /listings/submissions/${first!.result!.submission}/check`);
  const [offer] = await fetchListings(first!.sku!);
  await fetchBody(`POST /listings/items/${offer!.id}/delete`, { body: { confirm_sku: offer!.sku } });
  // Once the offer is deleted, `getSentSkus` leaves it out, and the same row can be uploaded
  // again.
  expect((await upload(header, rows[0]!)).rows[0]!.errors).toEqual([]);
});

test("warns if a row relists a deleted offer", async () => {
  const sent = await check(await submit());
  const [offer] = await fetchListings(sent.sku);
  await fetchBody(`POST /listings/items/${offer!.id}/delete`, { body: { confirm_sku: offer!.sku } });
  // Two invalid rows form a larger group than the single relisting row, so that row has to come
  // first although it is last in the file.
  const refused = ["B0SB000002,free", "B0SB000003,free"];
  expect((await upload("asin,price", ...refused, `${OFFER.asin},20`)).rows[0]).toMatchObject({
    errors: [],
    warnings: [`You deleted your listing of this ASIN (${sent.sku}).`],
  });
});

test("an inventory export can relist a deleted offer, without the limits that it doesn't contain", async () => {
  const terms = { sku: "OWN-1", fulfillment: "FBM", quantity: 3 };
  await submit({ ...terms, price: "30", min_price: "20", max_price: "40" });
  const inventoryCsv = await fetchBody<string>("GET /inventory/export.csv");
  const account = getAccount(getWorkspace());
  account.endListing(account.findSku(terms.sku)!);

  const [header, ...rows] = inventoryCsv.split("\n");
  const row = rows.find((it) => it.startsWith(terms.sku))!;
  await fetchBody(`POST /listings/batches/${(await upload(header!, row)).id}/submit`);
  // The offer had limits of 20 and 40, but the export has no columns for them, so the relisted
  // offer has none instead of taking over the old ones.
  expect(await fetchListings(terms.sku)).toMatchObject([{ ...terms, price: "30.00", min_price: null }]);
});

test("a channel other than FBA or FBM doesn't cause an error", async () => {
  const { rows } = await upload("asin,price,channel", `${OFFER.asin},25,UNLISTED`, `${OFFER.asin},25,Amazon`);
  expect(rows.map(({ errors, fulfillment }) => [errors, fulfillment])).toEqual([
    [[], "FBA"],
    [[], "FBA"],
  ]);
});

test("a row with another cost creates another SKU, with a warning, and comes before rows already sent", async () => {
  // The files share the costs 5, 6 and 7. In the second file these three rows are errors, and the
  // row with cost 9, row 5 of the file, forms a smaller group and comes first.
  const createLines = (last: number) => [5, 6, 7, last].map((cost) => `${OFFER.asin},30,${cost}`);
  const { id } = await upload("asin,price,cost", ...createLines(8));
  await fetchBody(`POST /listings/batches/${id}/submit`);
  const [first] = (await upload("asin,price,cost", ...createLines(9))).rows;
  expect([first?.row, first?.warnings[0]]).toEqual([5, expect.stringMatching(/creates another SKU/)]);
});

test("a used SKU that is relisted from a file without conditions stays used, and unread columns are reported", async () => {
  const { sku } = await check(await submit({ sku: "USED-1", condition: "used_good" }));
  const [offer] = await fetchListings(sku);
  await fetchBody(`POST /listings/items/${offer!.id}/delete`, { body: { confirm_sku: sku } });
  // The file has no condition column, so the condition comes from the deleted offer rather than
  // from the default for new products. The Notes column isn't read and is listed as ignored.
  const { rows, ignored } = await upload("asin,price,sku,Notes", `${OFFER.asin},25,${sku},Scratched`);
  expect([rows[0]?.condition, ignored]).toEqual(["used_good", ["Notes"]]);
});

test.each([
  ["new_new", 5],
  ["used_like_new", 5],
  ["used_like_new", 1],
])(
  "uploading FBM quantities again doesn't create a second offer for a product that is %s, with %i left",
  async (condition, left) => {
    const uploadQuantity = (quantity: number) =>
      upload("asin,price,fulfillment,quantity,condition", `${OFFER.asin},25,FBM,${quantity},${condition}`);
    // The first file offers 8 units and is sent. The second has fewer left, as after some sales,
    // and must be recognized as the same offer, even with a single unit.
    await fetchBody(`POST /listings/batches/${(await uploadQuantity(8)).id}/submit`);
    const [row] = (await uploadQuantity(left)).rows;
    expect(row?.errors).toEqual([expect.stringMatching(/^sku: You already offer this/)]);
  },
);

test("another used copy gets its own offer", async () => {
  // Here the earlier offer has a single used unit, unlike the case above, where it had 8. Another
  // single unit is therefore taken for a different copy and gets a warning instead of an error.
  const uploadUsedCopy = (price: number) =>
    upload("asin,price,fulfillment,quantity,condition", `${OFFER.asin},${price},FBM,1,used_good`);
  await fetchBody(`POST /listings/batches/${(await uploadUsedCopy(9)).id}/submit`);
  const [row] = (await uploadUsedCopy(8)).rows;
  expect(row).toMatchObject({ errors: [], warnings: [expect.stringMatching(/creates another SKU/)] });
});

test("a product offered as FBM abroad can still be uploaded for the home marketplace", async () => {
  const within = { in: "europe" } as const;
  const { marketplace } = getWorkspace("europe");
  // The offer must be FBM, listed and in another marketplace. The file repeats its product and
  // condition, so the marketplace is what keeps it from counting as a duplicate.
  const abroad = getAccount(getWorkspace("europe")).skus.find(
    (sku) => isListed(sku) && sku.channel === "FBM" && sku.marketplace.id !== marketplace.id,
  )!;
  const csv = `asin,price,fulfillment,quantity,condition\n${abroad.asin},25,FBM,5,${abroad.condition}`;
  const { rows } = await fetchBody<ListingBatch>("POST /listings/batches", {
    body: { csv, filename: "a.csv" },
    ...within,
  });
  expect(rows[0]).toMatchObject({ errors: [] });
});

test("the rest of a stopped upload can be sent from a corrected file, but then not from the old one", async () => {
  // Uses products that the account doesn't have yet and may sell, so that no existing offer or
  // approval issue influences the rows.
  const [first, second, third] = getWorld()
    .products.filter(({ asin }) => getAccount(getWorkspace()).getSkusByAsin(asin).length === 0)
    .filter(({ asin }) => getVerdict(getWorkspace(), asin, getWorkspace().clock.now()) === "open");
  const createLines = (price: number) => [
    "asin,price,sku",
    ...[`${first!.asin},${price},`, `${second!.asin},${price},OWN-2`, `${third!.asin},${price},`],
  ];
  const old = await upload(...createLines(20));
  // The first row is throttled, so the second and third aren't sent.
  control.flip({ amazon: ["throttled", "accepted"] });
  await fetchBody(`POST /listings/batches/${old.id}/submit`);

  control.advance(5 * MINUTE);
  // Takes the header and the first two rows at a new price. Their earlier submissions didn't reach
  // Amazon's catalog of offers, so they don't count as sent, and even OWN-2 can be used again.
  const corrected = await upload(...createLines(21).slice(0, 3));
  expect(corrected.rows.flatMap(({ errors }) => errors)).toEqual([]);
  expect(await fetchBody(`POST /listings/batches/${corrected.id}/submit`)).toMatchObject({
    counts: { processing: 2 },
  });
  const before = countSkus();
  const { rows } = await fetchBody<ListingBatch>(`POST /listings/batches/${old.id}/retry`);
  // The first row is rejected as sent from another file and keeps its old "failed" status. The
  // second has its own SKU, which the corrected file has used, so it fails on sending without a
  // row error. The third wasn't in the corrected file and is sent.
  expect(rows.map(({ asin, errors, result }) => [asin, errors.length, result?.status])).toEqual([
    [first!.asin, 1, "failed"],
    [second!.asin, 0, "failed"],
    [third!.asin, 0, "processing"],
  ]);
  expect(countSkus()).toBe(before + 1);
});

test("an upload of 300 rows shows all 20 errors and only sends the other rows", async () => {
  const mistakes = ["free", '"1,25,000"'];
  // Every 15th row, starting with the first, has a wrong price, alternating between the two
  // mistakes. The quotes keep "1,25,000" in one cell. That makes 300 / 15 = 20 errors and leaves
  // 280 rows to send.
  const rows = Array.from({ length: 300 }, (_, i) => `${OFFER.asin},${i % 15 ? 20 : mistakes[i % 2]}`);
  const batch = await upload("asin,price", ...rows);
  // Index 0 is row 2, after the header, so the errors are at rows 2, 17, 32 and so on up to 287.
  expect(batch.rows.filter(({ errors }) => errors.length > 0).map(({ row }) => row)).toEqual(
    Array.from({ length: 20 }, (_, i) => i * 15 + 2),
  );
  const before = countSkus();
  await fetchBody(`POST /listings/batches/${batch.id}/submit`);
  expect(countSkus()).toBe(before + 280);
});
