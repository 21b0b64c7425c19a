/*
 * Drives the shipment endpoints through requests and checks both the answers and the account
 * records behind them. A typical test looks up a sample plan by name, runs its Amazon steps
 * through the returned helper, moves the service's clock with control.advance, and then reads the
 * plan or the account again. Steps build on earlier results: options have to be loaded before one
 * can be chosen, and units count as inbound once carriers are booked. Much of the second half
 * checks when a shipment's buy cost becomes a new cost lot and when it is matched with one that
 * already exists.
 */
import { PDFDocument } from "pdf-lib";
import { expect, test } from "vitest";
import type { CostLot } from "#core/api/records/inventory.ts";
import type { BuyBoxRecord, ListingSubmission } from "#core/api/records/listings.ts";
import type {
  AmazonStepResponse,
  CostLotsPreview,
  CostLotsResponse,
  PlanItem,
  ProductSearchHit,
  ShipmentDefaults,
  ShipmentList,
  ShipmentPlan,
} from "#core/api/records/shipments.ts";
import { changeSkuSettings } from "#service/areas/inventory/settings.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { PEOPLE } from "#service/kernel/samples.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatDay } from "#service/shop/days.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { getStoredPlans } from "./plans.ts";

/**
 * The tests use sendRequest where the status matters, because it returns status and body, and
 * fetchBody where the parsed body is enough. getWorkspace gives direct access to the state behind
 * the endpoints.
 */
const { fetchBody, sendRequest, control, getWorkspace } = testService();

/**
 * Takes the first search hit for the name, so the name must identify one sample plan. Without a
 * hit, the path would end in "undefined". The returned plan is a snapshot from this moment: later
 * steps change the stored plan but not this object, and several tests rely on that to compare
 * before and after.
 */
async function openPlan(name: string) {
  const path = `/shipments/${(await fetchBody<ShipmentList>(`GET /shipments?q=${name}`)).plans[0]?.id}`;
  return {
    path,
    plan: await fetchBody<ShipmentPlan>(`GET ${path}`),
    // Unwraps the plan from the step's response. Tests that expect a refusal call sendRequest with
    // the path instead, because they need the status.
    runStep: async (step: string, body?: object) =>
      (await fetchBody<AmazonStepResponse>(`POST ${path}/amazon/${step}`, { body })).plan,
  };
}

/**
 * Measurements are numbers here, while the test of invalid freight fields sends them as text, the
 * way a form does.
 */
const PALLET = { quantity: 1, length: 48, width: 40, height: 50, weight: 500, stackable: true };
const FREIGHT = {
  mode: "LTL",
  ready_to_ship: "2026-03-02",
  contact: { name: "A", phoneNumber: "1", email: null },
  pallets: [PALLET],
  freight_class: null,
  declared_value: null,
};

/** Books an Amazon-partnered carrier for both shipments of a plan. */
async function bookCarriers(mode: "SPD" | "LTL") {
  // The plan opened here already has its shipments, so the carriers can be requested straight
  // away.
  const opened = await openPlan("Seasonal");
  // The mode comes after the spread so that it replaces the LTL of FREIGHT. With "SPD", the
  // pallets and the contact are still sent.
  const { shipments, transport_options } = await opened.runStep("transport-options", { ...FREIGHT, mode });
  // The options of both shipments arrive in one flat list that refers to Amazon's shipment id,
  // while a selection needs the plan's own id. The position goes to at(), so 0 picks a shipment's
  // first option and -1 its last.
  const createSelections = (carrier: number) =>
    shipments.map(({ id, amazon_shipment_id }) => ({
      shipment_id: id,
      transportation_option_id: transport_options
        .filter(({ shipmentId }) => shipmentId === amazon_shipment_id)
        .at(carrier)?.transportationOptionId,
    }));
  // The last option of each shipment is tried first, without a chosen delivery window, and has to
  // be refused. The refusal must leave the plan usable, because the same step runs again below
  // with the first options.
  const withoutWindow = await sendRequest(`POST ${opened.path}/amazon/transport`, {
    body: { selections: createSelections(-1) },
  });
  expect(withoutWindow.status).toBe(422);
  // Replaces the plan from openPlan with the one after booking, so callers see the booked state,
  // while path and runStep stay the same.
  return { ...opened, plan: await opened.runStep("transport", { selections: createSelections(0) }) };
}

/**
 * Sums over all SKUs of the account, including units from other shipments. Only the difference
 * between two calls says something about one plan.
 */
const countInbound = () => getAccount(getWorkspace()).skus.reduce((units, sku) => units + sku.inbound, 0);

test("shows the same Buy Box price as a new offer, from the seller's own marketplace", async () => {
  const within = { in: "europe" } as const;
  // Needs a SKU with a known product, because its ASIN is used for both the search and the Buy Box
  // request.
  const sku = getAccount(getWorkspace("europe")).skus.find((it) => it.channel === "FBA" && it.product)!;
  const [hit] = await fetchBody<ProductSearchHit[]>(`GET /shipments/search?q=${sku.asin}`, within);
  const offer = await fetchBody<BuyBoxRecord>(`POST /listings/buy-box/${sku.asin}/fetch`, within);
  // The offer's price is converted because the search hit holds its amount as a number. EUR shows
  // that the search used the European marketplace.
  expect(hit?.list_price).toMatchObject({ amount: Number(offer.price), currency: "EUR" });
});

test("moves shipped units from inbound to stock, and updates the plan automatically", async () => {
  const before = countInbound();
  const { plan, path } = await bookCarriers("SPD");
  // Units count as inbound as soon as the carriers are booked, before any time passes.
  expect(countInbound() - before).toBe(plan.validation.planned_units);

  const seen = [];
  // The steps add up to days 2, 5, 6 and 9 after booking. Nothing but a GET happens in between, so
  // each change of status has to come from reading the plan after time has passed.
  for (const days of [2, 3, 1, 3]) {
    control.advance(days * DAY);
    const { stage, shipments } = await fetchBody<ShipmentPlan>(`GET ${path}`);
    // The status is taken from the first shipment only, but the received units are summed over all
    // shipments of the plan.
    seen.push({
      stage,
      status: shipments[0]?.status,
      received: shipments.reduce((sum, it) => sum + it.received_units!, 0),
    });
  }
  // The stage stays "shipped" throughout; only the shipment's status moves, from IN_TRANSIT on day
  // 2 to CLOSED on day 9.
  expect(seen.map(({ stage, status }) => `${stage} ${status}`)).toEqual(
    ["IN_TRANSIT", "RECEIVING", "RECEIVING", "CLOSED"].map((status) => `shipped ${status}`),
  );
  // Compares day 6 with day 5. Both report RECEIVING, so this shows that units arrive in parts and
  // not all at once.
  expect(seen[2]!.received).toBeGreaterThan(seen[1]!.received);
  // Checks the same arrival from the account's side: the units received in consignments with
  // nothing more due must equal what the plan reports on day 9. If plan and account counted
  // separately, the two sums could drift apart.
  const sent = getAccount(getWorkspace()).consignments.filter(({ due }) => due === null);
  expect(sent.flatMap(({ items }) => items).reduce((sum, { received }) => sum + received, 0)).toBe(
    seen[3]!.received,
  );
  // A plan whose shipments are closed can't be cancelled any more, so the answer is a conflict.
  expect((await sendRequest(`POST ${path}/amazon/cancel`)).status).toBe(409);
});

// The two cases lie on either side of the cancellation limit for freight: half an hour after
// booking is still accepted, two hours is refused. The exact limit isn't pinned down here.
test.each([
  [HOUR / 2, 200, false],
  [2 * HOUR, 409, true],
])("answers a cancellation of freight after %i ms with status %i", async (ms, status, staysInbound) => {
  const before = countInbound();
  const { path } = await bookCarriers("LTL");
  control.advance(ms);
  expect((await sendRequest(`POST ${path}/amazon/cancel`)).status).toBe(status);
  // An accepted cancellation has to take the units out of inbound again, while a refused one must
  // leave them there.
  expect(countInbound() > before).toBe(staysInbound);
});

/** Opens a plan that is ready for its carriers, with helpers for small parcel shipments. */
async function openParcels() {
  const opened = await openPlan("Seasonal");
  const { path, plan, runStep } = opened;
  // The ready date is the only input that varies. The result is the plan with its new transport
  // options, which tests keep so that they can confirm them later, even when they are out of date.
  const carriers = (ready_to_ship: string) =>
    runStep("transport-options", {
      mode: "SPD",
      ready_to_ship,
      contact: null,
      pallets: [],
      freight_class: null,
      declared_value: null,
    });
  /** Chooses the user's own carriers, which need a delivery window, or Amazon's partner. */
  const choose = ({ shipments, transport_options }: ShipmentPlan, own: boolean) => ({
    selections: shipments.map((shipment) => ({
      shipment_id: shipment.id,
      transportation_option_id: transport_options.find(
        ({ shipmentId, quote }) => shipmentId === shipment.amazon_shipment_id && own === !quote,
      )?.transportationOptionId,
    })),
  });
  // Returns just the status, so a test can expect a refusal as easily as a success. The options
  // come from the plan passed in, not from the stored one, which makes it possible to send
  // outdated ids on purpose. An option with a quote is Amazon's partner, and one without is the
  // user's own carrier.
  const confirm = async (offered: ShipmentPlan, own: boolean) =>
    (await sendRequest(`POST ${path}/amazon/transport`, { body: choose(offered, own) })).status;
  // Loads and chooses a delivery window for one shipment after the other. The shipment ids come
  // from the plan as it was opened, which works because these steps keep the ids.
  const windows = async () => {
    for (const { id: shipment_id } of plan.shipments) {
      const { shipments } = await runStep("delivery-windows", { shipment_id });
      // The step answers with the whole plan, so the shipment has to be found again by its id
      // before its windows can be read.
      const offered = shipments.find(({ id }) => id === shipment_id)!.delivery_window_options!;
      // Takes the second window on offer, so at least two must be available.
      await runStep("delivery-window", { shipment_id, option_id: offered[1]!.deliveryWindowOptionId });
    }
  };

  return { ...opened, carriers, confirm, windows };
}

test("refuses options from two months ago, and offers new ones", async () => {
  const { plan, runStep, carriers, confirm, windows } = await openParcels();
  // Kept as it is, so that its option ids can be sent again after they have gone out of date.
  const old = await carriers("2026-03-02");
  await windows();
  control.advance(60 * DAY);
  // The array's calls run one after the other: first Amazon's partner, then the user's own
  // carriers. After 60 days, both are refused.
  expect([await confirm(old, false), await confirm(old, true)]).toEqual([409, 409]);
  // A refresh drops everything that went out of date together: the ready date, the options and the
  // delivery window of each shipment. The user then starts again from the ready date.
  expect(await runStep("refresh")).toMatchObject({
    ready_to_ship: null,
    transport_options: [],
    shipments: plan.shipments.map(() => ({ delivery_window: null })),
  });

  // The new ready date lies after the 60 days that have passed, so the same steps work a second
  // time.
  const fresh = await carriers("2026-05-20");
  await windows();
  control.advance(2 * DAY);
  // Two days are enough for the partner's option to be refused, although 60 days were needed above
  // to show the same for the user's own carriers.
  expect(await confirm(fresh, false)).toBe(409);
  // The own carriers are still accepted after those two days, with option ids from a refreshed
  // plan and the windows chosen before the clock moved.
  expect(await confirm(await runStep("refresh"), true)).toBe(200);
});

test("removes the delivery window if the ready date changes", async () => {
  const { carriers, windows } = await openParcels();
  await carriers("2026-03-02");
  await windows();
  // Requests the carriers again and reduces each shipment to two facts: whether it still has a
  // delivery window, and how many windows are on offer.
  const changeReadyDate = async (day: string) =>
    (await carriers(day)).shipments.map((it) => [
      it.delivery_window !== null,
      it.delivery_window_options?.length,
    ]);
  // The same date again keeps the choice and the four windows, so repeating the request costs the
  // user nothing.
  expect(await changeReadyDate("2026-03-02")).toEqual([
    [true, 4],
    [true, 4],
  ]);
  // With another date, the chosen window and the offered ones no longer fit. The list becomes
  // empty rather than undefined, hence 0.
  expect(await changeReadyDate("2026-05-20")).toEqual([
    [false, 0],
    [false, 0],
  ]);
});

test("continues with all shipments if the response to a tracking number was lost", async () => {
  const { path, runStep, carriers, confirm, windows } = await openParcels();
  await carriers("2026-03-02");
  // The windows come before the confirmation because the user's own carriers are refused without
  // one.
  await windows();
  await confirm(await runStep("refresh"), true);
  const { id, boxes, shipments } = await fetchBody<ShipmentPlan>(`GET ${path}`);
  // Switched only after the carriers are confirmed, so that the lost response affects the tracking
  // numbers and not the steps before them.
  control.flip({ amazon: ["accepted", "unknown"] });
  for (const { id: shipment_id } of shipments) {
    // One box per shipment gets a tracking number, which is enough for the step.
    const [box] = boxes.filter((it) => it.shipment_id === shipment_id);
    await runStep("tracking", { shipment_id, spd: [{ box_id: box?.amazon_box_id, tracking_id: "1Z9" }] });
  }
  control.advance(10 * DAY);
  const { shipments: received } = await fetchBody<ShipmentPlan>(`GET ${path}`);
  // Both shipments have to close. If the lost response stopped the plan at the first one, the
  // second would stay behind.
  expect(received.map(({ status }) => status)).toEqual(["CLOSED", "CLOSED"]);

  // Writes a waiting step with an unreadable body straight into the stored plan, which no request
  // in this test could do. Reading the plan must still work an hour later, and a refresh has to
  // report the operation as FAILED instead of breaking.
  getStoredPlans(getWorkspace()).get(id)!.awaited = { step: "tracking", body: "unreadable", refreshes: 1 };
  control.advance(HOUR);
  expect((await sendRequest(`GET ${path}`)).status).toBe(200);
  expect(await runStep("refresh")).toMatchObject({ operation: { status: "FAILED" } });
});

test("rejects an expiration date with a two-digit year", async () => {
  const { path, plan } = await openPlan("Weekend");
  // Typing 28 as the year can produce this date. It is well formed, so a check of the format alone
  // would let the year 28 through.
  const expires = { expiration: "0028-11-30" };
  const { status, body } = await sendRequest(`PATCH ${path}/items/${plan.items[0]!.id}`, { body: expires });
  // The body is turned into text because only the advice matters here, not where in the answer it
  // stands.
  expect([status, JSON.stringify(body)]).toEqual([422, expect.stringContaining("Check the year")]);
});

test("names boxes that are lighter than their products", async () => {
  const { path, plan } = await openPlan("Best sellers");
  // Only the first two boxes get a weight of 1. The message counts from 1 and joins neighbours, so
  // indexes 0 and 1 become "Boxes 1–2".
  const boxes = plan.boxes.map((box, i) => (i < 2 ? { ...box, weight: "1" } : box));
  // The request replaces the whole list of boxes, so the unchanged ones are sent too. The revision
  // says which version of the list was edited.
  const { validation } = await fetchBody<ShipmentPlan>(`PUT ${path}/boxes`, {
    body: { boxes, expected_revision: plan.boxes_revision },
  });
  // Looks at the plan from before the change, to show that the warning comes from the new weights
  // and wasn't there already.
  expect(plan.validation.issues).toEqual([]);
  // The weights cause a warning and no error, so they don't block the plan.
  expect(validation).toMatchObject({
    errors: [],
    issues: [
      {
        severity: "warning",
        message: "Boxes 1–2: the products alone weigh more than the weight entered. Check it.",
      },
    ],
  });
});

/**
 * Returns unknown because one change finishes at once and the other is a request. The test awaits
 * both, which does no harm to a plain value.
 */
type Change = (plan: ShipmentPlan, path: string) => unknown;
/**
 * Ends the listing directly in the account and ignores the path, so the plan isn't told about it.
 * The plan has to notice by itself when it is next read.
 */
const unlist: Change = ({ items }) => {
  const account = getAccount(getWorkspace());
  account.endListing(account.findSku(items[0]!.seller_sku)!);
};
const expire: Change = ({ items }, path) =>
  fetchBody(`PATCH ${path}/items/${items[0]!.id}`, { body: { expiration: "2025-05-01" } });

// The titles use the case's index because a function has no readable form there.
test.each([
  [unlist, "is no longer one of your FBA listings. Remove it, or list it again."],
  [expire, "expired on 2025-05-01."],
])("names a product that Amazon would refuse (%#)", async (change, words) => {
  const { path, plan } = await openPlan("Best sellers");
  await change(plan, path);
  const { validation } = await fetchBody<ShipmentPlan>(`GET ${path}`);
  // Compares the whole list, so the change must cause exactly one error, and that error must begin
  // with the SKU.
  expect(validation.errors).toEqual([`${plan.items[0]!.seller_sku} ${words}`]);
  // An error in the validation also has to stop the step that sends the plan to Amazon.
  expect((await sendRequest(`POST ${path}/amazon/create`)).status).toBe(422);
});

test("can still send the boxes if an offer is deleted after Amazon created the plan", async () => {
  const { path, plan, runStep } = await openPlan("Best sellers");
  const { packing_options } = await runStep("create");
  // The same change blocks a plan that Amazon doesn't have yet, as the test above shows. After
  // "create" it must not, because the goods still have to be sent.
  unlist(plan, path);
  const sent = await runStep("packing", { option_id: packing_options[0]!.packingOptionId });
  expect(sent.stage).toBe("placement");
});

test("explains how to correct quantities that Amazon already has", async () => {
  const { path, plan, runStep } = await openPlan("Best sellers");
  // Takes the first product of the first box, with its quantity as the plan was opened.
  const [sku, units] = Object.entries(plan.boxes[0]!.contents)[0]!;
  // Reads the boxes again each time to get the current revision. The new quantity is based on the
  // opened plan, so a second call sends the same units - 1 and doesn't remove another unit. The
  // box's whole contents are replaced, so only this product stays in it.
  const removeUnit = async () => {
    const { boxes, boxes_revision: expected_revision } = await fetchBody<ShipmentPlan>(`GET ${path}`);
    boxes[0]!.contents = { [sku]: units - 1 };
    return (await fetchBody<ShipmentPlan>(`PUT ${path}/boxes`, { body: { boxes, expected_revision } }))
      .validation.errors;
  };
  const short = expect.stringMatching(new RegExp(`^${sku}: \\d+ packed, \\d+ planned`));
  expect(await removeUnit()).toEqual([short]);
  // Puts the original boxes back, so that the plan is complete and can be created. The revision is
  // one higher than at the start because removeUnit has saved the boxes once.
  await fetchBody(`PUT ${path}/boxes`, {
    body: { boxes: plan.boxes, expected_revision: plan.boxes_revision! + 1 },
  });
  const { packing_options } = await runStep("create");
  // The same mistake now gets a second message. Once Amazon has the quantities, correcting the
  // boxes alone may not be enough, so the user is told how to start over.
  expect(await removeUnit()).toEqual([short, expect.stringContaining("cancel this plan, clone it")]);
  // Skipping the validation doesn't help: the next step is refused with the same advice.
  const { body } = await sendRequest(`POST ${path}/amazon/packing`, {
    body: { option_id: packing_options[0]!.packingOptionId },
  });
  expect(JSON.stringify(body)).toContain("cancel this plan, clone it");
});

test("names products that aren't offered in the plan's marketplace", async () => {
  const defaults = await fetchBody<ShipmentDefaults>("GET /shipments/defaults");
  // Has to come before the new plan, which takes its marketplace from the defaults. The existing
  // plans keep theirs, so the SKU can still be taken from one of them.
  await fetchBody("PUT /shipments/defaults", { body: { ...defaults, marketplace_id: "A2EUQ1WTGCTBG2" } });
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  // The cast tells the compiler that the list has a first item, so that it can be destructured
  // without a check.
  const [{ seller_sku }] = (await openPlan("Best sellers")).plan.items as [PlanItem];
  const { validation } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
    body: [{ seller_sku, quantity: 1 }],
  });
  // Looks for one error among others, because a plan this bare may have more of them.
  expect(validation.errors).toContainEqual(
    expect.stringContaining(
      `for Amazon.ca (Canada), where you don't offer ${seller_sku}. Change the marketplace`,
    ),
  );
});

test("puts box and pallet labels into one PDF, each in its own format", async () => {
  const { plan, path, runStep } = await bookCarriers("LTL");
  const shipment_id = plan.shipments[0]!.id;
  const address = `GET ${path}/shipments/${shipment_id}/labels.pdf`;
  // No labels have been requested yet, so there is nothing to download.
  expect((await sendRequest(address)).status).toBe(404);
  // Boxes and pallets are requested separately and with different page types. The second request
  // must add to the first and not replace it.
  await runStep("labels", { shipment_id, kind: "box", page_type: "PackageLabel_Thermal" });
  await runStep("labels", {
    shipment_id,
    kind: "pallet",
    page_type: "PackageLabel_Letter_4",
    number_of_pallets: 5,
  });
  const pdf = await PDFDocument.load(await (await fetchBody<Blob>(address)).arrayBuffer());
  const boxes = plan.boxes.filter((box) => box.shipment_id === shipment_id);
  // PDF sizes are in points, 72 to an inch: 288 is a 4-inch thermal label and 612 is the 8.5-inch
  // width of US Letter. Each box has its own page. Five pallet labels at four to a sheet need two
  // sheets, hence 612 twice after the boxes.
  expect(pdf.getPages().map((page) => page.getWidth())).toEqual([...boxes.map(() => 288), 612, 612]);
});

test("names the colleague who changed a plan, but not to themselves", async () => {
  const { path } = await openPlan("Weekend");
  // The change is made as the admin, while the same plan is then read by two different people.
  await fetchBody(`PATCH ${path}`, { body: { name: "Old?" }, as: "admin" });
  const fetchLastEditor = async (as: "owner" | "admin") =>
    (await fetchBody<ShipmentPlan>(`GET ${path}`, { as })).events[0]?.source;
  // The source depends on who is reading: the owner sees the admin's name, but for the admin the
  // same event just says "user".
  expect([await fetchLastEditor("owner"), await fetchLastEditor("admin")]).toEqual([
    PEOPLE.admin.name,
    "user",
  ]);
});

test("doesn't let viewers refresh a plan's status", async () => {
  const refresh = `POST ${(await openPlan("Seasonal")).path}/amazon/refresh`;
  expect((await sendRequest(refresh, { as: "viewer" })).status).toBe(403);
  // An analyst may do what was just refused to the viewer, so the limit depends on the role and
  // not on the plan.
  await fetchBody(refresh, { as: "analyst" });
});

test.each([
  ["charges the agreed fees for a shipment", false],
  ["charges nothing for a cancelled shipment", true],
])("%s", async (_, isCancelled) => {
  // This plan already has its packing options, so the test starts at the packing step.
  const { path, plan, runStep } = await openPlan("Wholesale");
  const [packing] = plan.packing_options;
  const { placement_options } = await runStep("packing", { option_id: packing!.packingOptionId });
  const [placement] = placement_options;
  await runStep("placement", { option_id: placement!.placementOptionId });
  const { shipments, transport_options } = await runStep("transport-options", {
    mode: "SPD",
    ready_to_ship: "2026-03-02",
    contact: null,
    pallets: [],
    freight_class: null,
    declared_value: null,
  });
  // Takes the first option, which must have a quote, because its cost is part of the expected
  // total.
  const { transportationOptionId, quote } = transport_options[0]!;
  await runStep("transport", {
    selections: [{ shipment_id: shipments[0]!.id, transportation_option_id: transportationOptionId }],
  });
  // Cancels right after booking, before the clock moves, while that is still accepted.
  if (isCancelled) await runStep("cancel");

  const agreed = [...packing!.fees!, ...placement!.fees!].map(({ value }) => value!.amount!);
  // The sum starts with the carrier's quote and adds the packing and placement fees, so all three
  // are expected in one amount.
  const total = agreed.reduce((sum, amount) => sum + amount, quote!.cost!.amount!);
  control.advance(10 * DAY);
  const account = getAccount(getWorkspace());
  // Looks at the ten days that have just passed and keeps only the fees. Other postings, such as
  // those for sales, could happen to have the same amount.
  const fees = account
    .getPostings(account.today - 10, account.today)
    .flatMap(({ kind, amount }) => (kind === "fee" ? amount : []));
  // Postings are in cents, and a charge is negative. Rounding is needed because the sum uses
  // fractions: 0.1 + 0.2 gives 30.000000000000004 cents, which has to become 30. After a
  // cancellation, this amount must not appear at all.
  expect(fees.includes(-Math.round(total * 100))).toBe(!isCancelled);
  const [shipment] = (await fetchBody<ShipmentPlan>(`GET ${path}`)).shipments;
  expect(shipment?.status).toBe(isCancelled ? "CANCELLED" : "CLOSED");
});

test("loads missing options with a refresh, and doesn't run a step twice", async () => {
  const { path, runStep } = await openPlan("Best sellers");
  // Holds back the follow-up, so that "create" succeeds but its packing options aren't loaded yet.
  control.flip({ "shipments.follow-up": "pending", jobs: "always" });
  expect(await runStep("create")).toMatchObject({ stage: "created", operation: { follow_up_pending: true } });
  // The plan exists at Amazon although its options are missing. Running the step again could
  // create a second one, so it is refused.
  expect((await sendRequest(`POST ${path}/amazon/create`)).status).toBe(409);
  // The refresh loads the missing options and moves the plan on to packing. From here the items
  // are fixed, but the boxes can still be changed.
  expect(await runStep("refresh")).toMatchObject({
    stage: "packing",
    editable_items: false,
    editable_boxes: true,
  });
  // This plan hasn't been created in this test, so the answer is 422 and not the 409 of a repeated
  // step.
  expect((await sendRequest(`POST ${(await openPlan("Weekend")).path}/amazon/create`)).status).toBe(422);
});

test("updates a cost lot only when asked to", async () => {
  const { plan, path } = await openPlan("Weekend");
  const setCost = (unit_cost: string) =>
    fetchBody<ShipmentPlan>(`PATCH ${path}/items/${plan.items[0]?.id}`, { body: { unit_cost } });
  await setCost("4.5");
  const fetchPreview = () => fetchBody<CostLotsPreview>(`GET ${path}/cost-lots`);
  // The entered "4.5" comes back with two decimals, as "4.50".
  expect((await fetchPreview()).lots[0]?.unit_cost).toBe("4.50");
  const added = await fetchBody<CostLotsResponse>(`POST ${path}/cost-lots`);
  // Once the lots are added, the preview has nothing left to offer, but it still names the same
  // skipped products.
  expect(await fetchPreview()).toEqual({ lots: [], skipped: added.skipped });
  const lotId = added.plan.items[0]!.cost_lot_id!;
  // The entries run in order and each records the plan after one change: the lot was added, then
  // the cost was changed only in the plan, then the lot was synced. The second must differ,
  // because a new cost may not reach the lot by itself.
  const states = [
    added.plan,
    await setCost("5"),
    (await fetchBody<CostLotsResponse>(`POST ${path}/cost-lots/sync`)).plan,
  ];
  const { landed, extra } = getAccount(getWorkspace()).findLot(lotId)!.lot;
  // Lots are in cents per unit, so the synced cost of 5 is 500. Extra costs are part of landed and
  // have to be subtracted first.
  expect(landed - extra).toBe(500);
  // Removes the lot behind the plan's back. The plan still refers to its id and has to report it
  // as missing.
  getAccount(getWorkspace()).removeLot(lotId);
  states.push(await fetchBody<ShipmentPlan>(`GET ${path}`));
  expect(states.map(({ items }) => items[0]?.cost_lot?.status)).toEqual([
    "in_sync",
    "diverged",
    "in_sync",
    "missing",
  ]);
});

test("dates a late cost to the day the plan was created, in the marketplace's time zone", async () => {
  const { seller_sku } = (await openPlan("Weekend")).plan.items[0]!;
  // It's 03:00 on 5 March in UTC, but in the United States it's still the evening of 4 March.
  // Using the UTC day would give the wrong date.
  control.setTime("2026-03-05T03:00:00Z");
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
    body: [{ seller_sku, quantity: 1 }],
  });
  // The cost arrives nine days after the plan was created. The lot must get the plan's day, not
  // the day on which the cost was entered.
  control.advance(9 * DAY);
  await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "4.5" } });
  const { plan } = await fetchBody<CostLotsResponse>(`POST /shipments/${id}/cost-lots`);
  expect(formatDay(getAccount(getWorkspace()).findLot(plan.items[0]!.cost_lot_id!)!.lot.day)).toBe(
    "2026-03-04",
  );
});

/** Creates a draft whose product has a different cost than all its earlier purchases. */
async function createDraft(quantity: number) {
  // All drafts use the same product, so two drafts in one test compete for the same purchases. The
  // tests of shared and repeated purchases need this.
  const { seller_sku } = (await openPlan("Weekend")).plan.items[0]!;
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  const path = `/shipments/${id}`;
  const add = async (units: number) => {
    const { items } = await fetchBody<ShipmentPlan>(`POST ${path}/items`, {
      body: [{ seller_sku, quantity: units }],
    });
    // The unusual cost of 1234.5 marks the product's purchase. In cents it is 123450, the amount
    // getLotUnits looks for.
    await fetchBody(`PATCH ${path}/items/${items[0]!.id}`, { body: { unit_cost: "1234.5" } });
    return items[0]!.id;
  };
  const item = await add(quantity);
  return {
    seller_sku,
    discard: () => fetchBody(`DELETE ${path}`),
    again: async (units: number) => {
      await fetchBody(`DELETE ${path}/items/${item}`);
      await add(units);
    },
    // Combines the counts of the response with the fields of the plan's first item, so that a test
    // can check "created" and "cost_lot" in one object.
    addCostLots: async () => {
      const { created, skipped, plan } = await fetchBody<CostLotsResponse & { created: number }>(
        `POST ${path}/cost-lots`,
      );
      return { created, skipped, ...plan.items[0]! };
    },
    // Returns the units of the lots at the draft's cost, in the order in which the SKU holds them.
    // Extra costs are subtracted, so a lot with prep costs is still recognized, and the product's
    // earlier purchases at other costs stay out.
    getLotUnits: () =>
      getAccount(getWorkspace())
        .findSku(seller_sku)!
        .lots.flatMap(({ landed, extra, units }) => (landed - extra === 123450 ? units : [])),
  };
}

/**
 * Enters a purchase by hand, at the same cost as createDraft. Only the quantity decides whether it
 * can belong to a draft.
 */
const enterPurchase = (seller_sku: string, units: number) =>
  fetchBody("POST /finance/cost-lots", {
    body: { seller_sku, units, unit_cost: "1234.5", acquired_on: "2026-02-20", supplier: "Depot" },
  });

test("doesn't add a purchase that was already entered in Inventory", async () => {
  const one = await createDraft(20);
  await enterPurchase(one.seller_sku, 20);
  // Nothing is created, but the item is linked to the existing purchase and counts as in sync.
  expect(await one.addCostLots()).toMatchObject({ created: 0, cost_lot: { status: "in_sync" } });
  // That purchase belongs to the first shipment, so the next shipment needs its own purchase.
  expect(await (await createDraft(20)).addCostLots()).toMatchObject({ created: 1 });
  // One lot of 20 was entered by hand and one was added for the second shipment. Three would mean
  // a duplicate, and one would mean that the second shipment's purchase got lost.
  expect(one.getLotUnits()).toEqual([20, 20]);
});

test("names the products without a cost when adding costs", async () => {
  const { plan, path } = await openPlan("Weekend");
  // Only the first product gets a cost. The others must be named as skipped, while the first is
  // still added.
  const [one, ...others] = plan.items;
  await fetchBody(`PATCH ${path}/items/${one!.id}`, { body: { unit_cost: "4.5" } });
  expect(await fetchBody(`POST ${path}/cost-lots`)).toMatchObject({
    created: 1,
    skipped: others.map(({ seller_sku }) => `${seller_sku} has no buy cost here`),
  });
});

/**
 * Finds an FBA product that has stock but no recorded purchases, so a lot entered by a test is the
 * only one it has.
 */
const findSkuWithoutPurchases = () =>
  getAccount(getWorkspace()).skus.find(
    ({ lots, available, channel }) => channel === "FBA" && lots.length === 0 && available > 0,
  )!;

/**
 * Stands for the product's whole stock, which isn't known yet when the table of cases is built. As
 * 0 is falsy, "units || totalUnits" replaces it with the real number inside the test.
 */
const FULL_STOCK = 0;

// Each case lists the purchases entered first and the units sent afterwards. In the third, 5 + 7 =
// 12 covers the shipment only if both purchases are counted together.
test.each([
  ["", [12], 12],
  [", even if part of the purchase stays at home", [20], 12],
  [", even if it was bought in two shops", [5, 7], 12],
  [", even if it is as large as that stock", [FULL_STOCK], FULL_STOCK],
])("doesn't add a purchase again if older stock has no buy cost%s", async (_, bought, sent) => {
  const own = findSkuWithoutPurchases();
  const seller_sku = own.name;
  // Read before the purchases are entered, so it is the stock that was there without a buy cost.
  const { totalUnits } = getAccount(getWorkspace()).getStock(own);
  for (const units of bought)
    await fetchBody("POST /finance/cost-lots", {
      body: { seller_sku, units: units || totalUnits, unit_cost: "7.5", acquired_on: "2026-03-10" },
    });
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
    body: [{ seller_sku, quantity: sent || totalUnits }],
  });
  await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "7.5" } });
  expect(await fetchBody(`POST /shipments/${id}/cost-lots`)).toMatchObject({ created: 0 });
});

test("doesn't add the rest of a purchase again after its first part has shipped", async () => {
  const { name: seller_sku } = findSkuWithoutPurchases();
  // 750 cents match the cost of 7.5 entered below, and 24 units are enough for exactly two
  // shipments of 12.
  const lot = { units: 24, landed: 750, extra: 0, supplier: null };
  getAccount(getWorkspace()).addLots([{ sku: seller_sku, day: getAccount(getWorkspace()).today, ...lot }]);
  const created = [];
  for (const _ of ["first", "second", "next purchase"]) {
    const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
    const products = [{ seller_sku, quantity: 12 }];
    const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, { body: products });
    await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "7.5" } });
    const filed = await fetchBody<CostLotsResponse & { created: number }>(`POST /shipments/${id}/cost-lots`);
    created.push(filed.created);
    // The lot that this item was matched with. Passing it on as the claim ties the shipped units
    // to that lot, so the next round can tell which units of the purchase are used.
    const claim = filed.plan.items[0]!.cost_lot_id;
    getAccount(getWorkspace()).sendShipment([{ sku: seller_sku, units: 12, claim }]);
    control.advance(10 * DAY);
  }
  // The first two shipments use up the purchase, 12 + 12 = 24, so only the third needs one of its
  // own.
  expect(created).toEqual([0, 0, 1]);
});

test("adds a reorder even if it is as large as a purchase entered for older stock", async () => {
  const { name: seller_sku } = findSkuWithoutPurchases();
  const account = getAccount(getWorkspace());
  const { totalUnits: units } = account.getStock(account.findSku(seller_sku)!);
  // Covers the whole older stock with one purchase, as if its cost had been entered late.
  account.addLots([{ sku: seller_sku, day: account.today, units, landed: 750, extra: 0, supplier: null }]);
  const addReorder = async () => {
    const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
    const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
      body: [{ seller_sku, quantity: units }],
    });
    await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "9.5" } });
    return fetchBody(`POST /shipments/${id}/cost-lots`);
  };
  // Time passes between the entry and the reorder. The reorder has the same quantity but costs 9.5
  // instead of 7.5, and must count as a new purchase.
  control.advance(15 * DAY);
  expect(await addReorder()).toMatchObject({ created: 1 });
});

test("adds reorders no matter what has arrived, sold or been lost since", async () => {
  const account = getAccount(getWorkspace());
  const stocked = account.skus.filter((it) => it.channel === "FBA" && it.available > 5);
  // Removes the sample purchases, so that the lots added below are the only ones. flatMap collects
  // them all before the first is removed, so the loop doesn't run over a list that is changing.
  for (const { id } of account.skus.flatMap(({ lots }) => lots)) account.removeLot(id);
  const { today: day } = account;
  account.addLots(
    // Some of the entered quantities are a few days out of date.
    stocked.map(({ name, available }, i) => {
      // Every second product gets up to a tenth more than it has: with 37 available, 37 + 3 = 40
      // units are entered. The rest match the stock exactly.
      const units = available + (i % 2 ? Math.floor(available / 10) : 0);
      return { sku: name, day, units, landed: 500, extra: 0, supplier: null };
    }),
  );
  control.advance(21 * DAY);
  // Leave out what shipped that day, because the costs may have been entered for those units.
  const sent = getAccount(getWorkspace()).consignments.flatMap((it) => (it.sent === day ? it.items : []));
  // Compares the SKU objects themselves and not their names, so both lists have to come from the
  // same account.
  const others = stocked.filter((it) => !sent.some(({ sku }) => sku === it));
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  const products = others.map(({ name: seller_sku }) => ({ seller_sku, quantity: 3 }));
  const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, { body: products });
  for (const item of items)
    await fetchBody(`PATCH /shipments/${id}/items/${item.id}`, { body: { unit_cost: "9.5" } });
  // Uses the preview, which shows the decision for all products at once. An empty list of skipped
  // products means that no reorder was taken for an older purchase.
  expect(await fetchBody(`GET /shipments/${id}/cost-lots`)).toMatchObject({ skipped: [] });
});

test("adds a shipment's purchase even if buy costs were just entered for stock at Amazon", async () => {
  const account = getAccount(getWorkspace());
  const own = findSkuWithoutPurchases();
  const { totalUnits: units } = account.getStock(own);
  account.addLots([{ sku: own.name, day: account.today, units, landed: 750, extra: 0, supplier: null }]);
  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  // One unit less than the stock that has just got its costs, and at another price. The entered
  // lot would be large enough, but it belongs to the units already at Amazon.
  const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
    body: [{ seller_sku: own.name, quantity: units - 1 }],
  });
  await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "9.5" } });
  expect(await fetchBody(`POST /shipments/${id}/cost-lots`)).toMatchObject({ created: 1 });
});

test("adds the purchase of a first FBA shipment even if earlier units were sold from home", async () => {
  const offer = { sku: "HOME-1", asin: EXAMPLE_PRODUCT.asin, condition: "new_new", price: 1499 } as const;
  // A function, so that each use reads the account as it is now and not as it was before the clock
  // moved.
  const account = () => getAccount(getWorkspace());
  account().saveListing({ ...offer, channel: "FBM", quantity: 2 });
  const lot = { sku: offer.sku, day: account().today, units: 2, landed: 700, extra: 0, supplier: null };
  // The old purchase has 2 units, the same as the later shipment. The quantity alone would
  // therefore suggest a match.
  account().addLots([lot]);
  // Moves on day by day until the units are sold. The limit of 90 days keeps the loop from running
  // forever if they don't sell.
  for (let days = 0; days < 90 && account().findSku(offer.sku)!.available > 0; days++) control.advance(DAY);
  // Saves the same SKU again as an FBA offer, so it keeps its old purchase but has no units at
  // Amazon.
  account().saveListing({ ...offer, channel: "FBA" });

  const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
  const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, {
    body: [{ seller_sku: offer.sku, quantity: 2 }],
  });
  await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: { unit_cost: "9.5" } });
  expect(await fetchBody(`POST /shipments/${id}/cost-lots`)).toMatchObject({ created: 1 });
});

test("adds the SKU's usual extra costs to a shipment's purchase", async () => {
  const one = await createDraft(20);
  const none = { labeling_cost: null, freight_cost: null, other_cost: null };
  changeSkuSettings(getWorkspace(), one.seller_sku, { ...none, prep_cost: "0.79" });
  await one.addCostLots();
  // The usual prep cost is added to the unit cost: 123450 + 79 = 123529 cents. It is also kept
  // separately in extra, so the plain buy cost can be calculated from the two.
  expect(getAccount(getWorkspace()).findSku(one.seller_sku)!.lots.at(-1)).toMatchObject({
    landed: 123529,
    extra: 79,
  });
});

test("doesn't add a purchase again if its stock was bought at two different costs", async () => {
  const one = await createDraft(20);
  await enterPurchase(one.seller_sku, 15);
  const account = getAccount(getWorkspace());
  // These 5 units at 10.00 and the 15 entered above make up the draft's 20, although only the 15
  // have the draft's cost.
  const lot = { day: account.today, units: 5, landed: 1000, extra: 0, supplier: null };
  account.addLots([{ sku: one.seller_sku, ...lot }]);
  expect(await one.addCostLots()).toMatchObject({ created: 0 });
  // getLotUnits sees only lots at 1234.50, so the 5 cheaper units don't appear. A 20 in this list
  // would be the purchase added again.
  expect(one.getLotUnits()).toEqual([15]);
});

test("doesn't add a purchase again if it was entered after its goods had shipped", async () => {
  const { path, plan } = await bookCarriers("SPD");
  const { id, seller_sku, quantity } = plan.items[0]!;
  control.advance(20 * DAY);
  // The cost and the purchase are entered 20 days after the carriers were booked, when the goods
  // are no longer a draft.
  await fetchBody(`PATCH ${path}/items/${id}`, { body: { unit_cost: "1234.5" } });
  await enterPurchase(seller_sku, quantity);
  const { plan: filed } = await fetchBody<CostLotsResponse>(`POST ${path}/cost-lots`);
  expect(filed.items[0]!.cost_lot).toMatchObject({ status: "in_sync" });
});

test("adds the next shipment's purchase even if the last one was dated after shipping", async () => {
  const offer = { asin: EXAMPLE_PRODUCT.asin, price: "14.99", mode: "submit" };
  const { sku } = await fetchBody<ListingSubmission>("POST /listings/offers", { body: offer });
  // Borrows a shipment from another plan as a template, because a new draft doesn't have one.
  const [shipment] = getStoredPlans(getWorkspace()).get((await openPlan("Seasonal")).plan.id)!.shipments;
  for (const month of ["first", "second", "third"]) {
    const { id } = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
    const products = [{ seller_sku: sku, quantity: 5 }];
    const { items } = await fetchBody<ShipmentPlan>(`POST /shipments/${id}/items`, { body: products });
    const account = getAccount(getWorkspace());
    // The invoice is dated three days after the goods leave, so the purchase looks younger than
    // the units it paid for.
    const invoiced = { unit_cost: "7", purchase_date: formatDay(account.today + 3) };
    const consignment_id = account.sendShipment([{ sku, units: 5 }]);
    // Closes the consignment at once with all 5 units received, so each round starts with the last
    // one finished.
    account.recordArrival(consignment_id, [{ sku, units: 5 }], { isClosed: true });
    // Connects the consignment to the draft directly in the stored plan, as this test skips the
    // Amazon steps. Without it, the plan wouldn't know that its goods have shipped.
    getStoredPlans(getWorkspace()).get(id)!.shipments = [{ ...shipment!, consignment_id }];
    control.advance(28 * DAY);
    await fetchBody(`PATCH /shipments/${id}/items/${items[0]!.id}`, { body: invoiced });
    // The second argument names the round in the failure message, because all three share this
    // line.
    expect(await fetchBody(`POST /shipments/${id}/cost-lots`), month).toMatchObject({ created: 1 });
  }
});

test("doesn't split a purchase that is sent in two shipments", async () => {
  // Both drafts have to exist before the purchase is matched, since its 80 units are meant for the
  // two together.
  const [one, two] = [await createDraft(40), await createDraft(40)];
  await enterPurchase(one.seller_sku, 80);
  for (const it of [one, two]) expect(await it.addCostLots()).toMatchObject({ created: 0 });
  // 81 units are more than the purchase has, and its 80 are already taken, so this draft gets its
  // own lot.
  expect(await (await createDraft(81)).addCostLots()).toMatchObject({ created: 1 });
  expect(one.getLotUnits()).toEqual([80, 81]);
});

test("replaces a shipment's purchase with a later invoice, and restores it if the invoice is deleted", async () => {
  const one = await createDraft(20);
  await one.addCostLots();
  const { seller_sku: sku } = one;
  // The first row has the quantity and cost of the shipment's own purchase and must take its
  // place. The second has another quantity and is simply added.
  const rows = [`${sku},20,1234.5,2026-02-20,Depot`, `${sku},40,1234.5,2026-03-02,Outlet`];
  const invoices = new File([["sku,units,unit_cost,purchase_date,supplier", ...rows].join("\n")], "a.csv");
  await fetchBody("POST /finance/cost-lots/import", { body: invoices });
  // The shipment's lot and the invoice's first row count as one. Otherwise, the result would have
  // two lots of 20.
  expect(one.getLotUnits()).toEqual([20, 40]);
  expect((await one.addCostLots()).cost_lot).toMatchObject({ status: "in_sync" });
  // Deletes only the two imported quantities and leaves the product's other purchases alone.
  for (const { id, units } of await fetchBody<CostLot[]>(`GET /finance/cost-lots?seller_sku=${sku}`))
    if (units === 20 || units === 40) await fetchBody(`DELETE /finance/cost-lots/${id}`);
  // The shipment's own purchase is back. Without this, deleting the invoice would leave the
  // shipped units without a cost.
  expect(one.getLotUnits()).toEqual([20]);
});

test.each([
  ["before", "2026-02-20"],
  ["after", "2026-02-20"],
  ["after", "2026-03-01"],
  // In Tokyo, it's already the next day.
  ["after", "2026-03-02"],
])(
  "records one purchase if a higher invoice is imported %s adding the shipment's costs, dated %s",
  async (order, day) => {
    const offer = { asin: EXAMPLE_PRODUCT.asin, price: "24.99", cost: "9.5", mode: "submit" };
    const { sku, id } = await fetchBody<ListingSubmission>("POST /listings/offers", { body: offer });
    await fetchBody(`POST /listings/submissions/${id}/check`);
    // A second product on the same invoice, whose cost equals the invoice's. It goes through the
    // same steps next to the one whose price changes.
    const other = await createDraft(20);
    const plan = await fetchBody<ShipmentPlan>("POST /shipments", { body: {} });
    await fetchBody(`POST /shipments/${plan.id}/items`, { body: [{ seller_sku: sku, quantity: 20 }] });
    const addAllCostLots = async () => {
      await other.addCostLots();
      return fetchBody<CostLotsResponse>(`POST /shipments/${plan.id}/cost-lots`);
    };
    // The invoice says 10.2, while the offer was entered with a cost of 9.5. This price difference
    // must not turn one purchase into two.
    const rows = [`${sku},20,10.2,${day}`, `${other.seller_sku},20,1234.5,${day}`];
    const invoice = new File([["sku,units,unit_cost,purchase_date", ...rows].join("\n")], "a.csv");

    if (order === "after") await addAllCostLots();
    await fetchBody("POST /finance/cost-lots/import", { body: invoice });
    // Runs in both orders. For "after", it's the second time, so it also shows that adding the
    // costs again doesn't bring back a lot that the invoice replaced.
    const { items } = (await addAllCostLots()).plan;
    const { lots } = getAccount(getWorkspace()).findSku(sku)!;
    // Exactly one lot may remain, with the invoice's price: 10.2 is 1020 cents.
    expect(lots.map(({ units, landed }) => [units, landed])).toEqual([[20, 1020]]);
    // The lot must be in sync. Otherwise, a sync would restore the old price.
    expect(items[0]!.cost_lot?.status).toBe("in_sync");
  },
);

// Each case ends the plan in another way. The satisfies clause gives the callbacks their parameter
// types from the result of openPlan, so they need no annotations.
test.each([
  ["the draft is deleted", ({ path }) => fetchBody(`DELETE ${path}`)],
  ["the product is removed", ({ path, plan }) => fetchBody(`DELETE ${path}/items/${plan.items[0]!.id}`)],
  [
    "the plan is cancelled",
    async ({ runStep }) => {
      // The plan is opened before Amazon has it, so it is created first and then cancelled.
      await runStep("create");
      await runStep("cancel");
    },
  ],
] satisfies [string, (opened: Awaited<ReturnType<typeof openPlan>>) => Promise<unknown>][])(
  "deletes a cost added from a shipment when %s",
  async (_, end) => {
    const opened = await openPlan("Best sellers");
    const { path, plan } = opened;
    await fetchBody(`PATCH ${path}/items/${plan.items[0]!.id}`, { body: { unit_cost: "4.5" } });
    const { items } = (await fetchBody<CostLotsResponse>(`POST ${path}/cost-lots`)).plan;
    // A function, because the lot has to be looked up again after the plan has ended.
    const lot = () => getAccount(getWorkspace()).findLot(items[0]!.cost_lot_id!);
    // Makes sure that the lot was really there. Otherwise, the last check would also pass if it
    // had never been added.
    expect(lot()).toBeDefined();
    await end(opened);
    expect(lot()).toBeUndefined();
  },
);

test("copies expiration dates only if the goods never shipped", async () => {
  const { path, plan, runStep } = await openPlan("Best sellers");
  await fetchBody(`PATCH ${path}/items/${plan.items[0]!.id}`, { body: { expiration: "2027-01-02" } });
  // Clones the plan as it is at that moment, so the two calls show the rule before and after the
  // cancellation.
  const fetchCopiedExpiration = async () =>
    (await fetchBody<ShipmentPlan>(`POST ${path}/clone`)).items[0]!.expiration;
  expect(await fetchCopiedExpiration()).toBeNull();
  await runStep("create");
  await runStep("cancel");
  // The cancelled plan's goods never left, so the copy is for the same units and their date still
  // holds.
  expect(await fetchCopiedExpiration()).toBe("2027-01-02");
});

test("uses the buy cost and supplier of a new offer only in its first shipment", async () => {
  const { sku, id } = await fetchBody<ListingSubmission>("POST /listings/offers", {
    body: {
      asin: EXAMPLE_PRODUCT.asin,
      price: "24.99",
      cost: "9.5",
      supplier: "Corner Shop",
      mode: "submit",
    },
  });
  await fetchBody(`POST /listings/submissions/${id}/check`);
  // Creates a new plan on each call and returns the cost and supplier that the added item got
  // without anyone entering them.
  const fetchPurchaseInNewPlan = async () => {
    const plan = await fetchBody<ShipmentPlan>("POST /shipments", { body: { name: "First" } });
    const items = [{ seller_sku: sku, quantity: 5 }];
    const { items: added } = await fetchBody<ShipmentPlan>(`POST /shipments/${plan.id}/items`, {
      body: items,
    });
    return [added[0]!.unit_cost, added[0]!.supplier_name];
  };
  expect(await fetchPurchaseInNewPlan()).toEqual(["9.5", "Corner Shop"]);
  // Records the first purchase. From now on, the offer's cost and supplier are used up and the
  // next plan starts empty.
  getAccount(getWorkspace()).addLots([
    { sku, day: getAccount(getWorkspace()).today, units: 5, landed: 950, extra: 0, supplier: null },
  ]);
  expect(await fetchPurchaseInNewPlan()).toEqual([null, null]);
});

test("keeps prep types that were chosen without a category", async () => {
  const prep_types = ["ITEM_POLYBAGGING"];
  const offer = { asin: EXAMPLE_PRODUCT.asin, price: "24.99", prep_types, mode: "submit" };
  const { sku, id } = await fetchBody<ListingSubmission>("POST /listings/offers", { body: offer });
  await fetchBody(`POST /listings/submissions/${id}/check`);
  const path = `/shipments/${(await fetchBody<ShipmentPlan>("POST /shipments", { body: {} })).id}`;
  await fetchBody(`POST ${path}/items`, { body: [{ seller_sku: sku, quantity: 5 }] });
  const { plan } = await fetchBody<AmazonStepResponse>(`POST ${path}/amazon/prep-details`);
  // The chosen prep types must stay even though the category is "UNKNOWN". toEqual also makes sure
  // that no other types are added.
  expect(plan.items[0]!.prep).toEqual({ prepCategory: "UNKNOWN", prepTypes: prep_types });
});

test("finds a product by its barcode, listed or not", async () => {
  const { product, name } = getAccount(getWorkspace()).skus[0]!;
  // The text may be undefined because a SKU doesn't need to have a product. The search would then
  // look for the word "undefined", and the check below would fail.
  const search = (text?: string) => fetchBody<ProductSearchHit[]>(`GET /shipments/search?q=${text}`);
  expect(await search(product?.ean)).toMatchObject([
    { seller_sku: name, matched_on: "EAN", needs_listing: false },
  ]);
  // This barcode belongs to a product the account doesn't sell yet, so the hit has an ASIN and is
  // marked as needing a listing.
  expect(await search("008600000017")).toMatchObject([
    { asin: "B0SB000001", matched_on: "UPC", needs_listing: true },
  ]);
});

test("names each invalid freight field once, with the form's pallet numbers", async () => {
  const { id } = (await openPlan("Seasonal")).plan;
  // All values are text, as a form sends them. The two pallets below each get one invalid field,
  // so the rest must pass without a message.
  const pallet = { quantity: "1", length: "48", width: "40", height: "50", weight: "500", stackable: true };
  const { body } = await sendRequest(`POST /shipments/${id}/amazon/transport-options`, {
    body: {
      mode: "LTL",
      ready_to_ship: "2026-03-02",
      contact: null,
      pallets: [
        { ...pallet, quantity: "1.5" },
        { ...pallet, weight: "1,200" },
      ],
      freight_class: null,
      declared_value: "1.250",
    },
  });
  // Compares the complete answer, so a field that is named twice would fail. Pallets are counted
  // from 1. “1.250” is refused instead of guessed, because the point could separate thousands or
  // decimals.
  expect(body).toEqual({
    detail:
      "Pallet 1 quantity: Enter a whole number. Pallet 2 weight: Enter a number. Declared value: “1.250” can mean 1250 or 1.25. Write the one you mean.",
  });
});

test("shipments on their way keep their ship-from address if the service restarts while Amazon is disconnected", async () => {
  const { path, plan } = await openPlan("Restock");
  await fetchBody("POST /integrations/amazon_spapi/revoke");
  // Restarts only after the connection is revoked, so the service can't get the address from
  // Amazon again and has to take it from what it stored.
  control.restart();
  expect((await fetchBody<ShipmentPlan>(`GET ${path}`)).ship_from).toEqual(plan.ship_from);
});
