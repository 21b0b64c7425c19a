/*
 * Checks which buy costs end up counting when the same units are entered more than once, as a
 * purchase and with a shipment or an offer. Histories are short strings of steps, which run
 * against a test account one day apart and share a single SKU. The counted lots are then rendered
 * as text such as "20 at 5" and compared. A last test compares claims with their counted units
 * before and after a restart.
 */
import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { getAccount } from "./account.ts";
import { isClaim } from "./sku.ts";

const { control, getWorkspace } = testService();

const getTestAccount = () => getAccount(getWorkspace());
const saveListing = (channel: "FBA" | "FBM", quantity?: number) =>
  getTestAccount().saveListing({
    sku: "A",
    asin: EXAMPLE_PRODUCT.asin,
    condition: "new_new",
    price: 2000,
    channel,
    quantity,
  });
/**
 * `day` is an offset from the account's today, so 1 dates the lot tomorrow and -9 dates it nine
 * days back.
 */
const createLot = (day: number, units: number, cents: number) => {
  return { sku: "A", day: getTestAccount().today + day, units, landed: cents, extra: 0, supplier: null };
};

/** Purchases and claims are identified by their cost. Each step takes a day. */
const STEPS: Record<string, (...numbers: number[]) => unknown> = {
  buy: (units, cents, day = 0) => getTestAccount().addLots([createLot(day, units!, cents!)]),
  buyUndated: (units, cents) =>
    getTestAccount().addLots([{ ...createLot(0, units!, cents!), isDayGuessed: true }]),
  // The cost doubles as the lot's ID, so "send 20 6" can refer to the claim that "claim 20 6"
  // entered.
  claim: (units, cents) =>
    getTestAccount().addLots([{ ...createLot(0, units!, cents!), id: `${cents}`, enteredWith: "shipment" }]),
  send: (units, claim) => getTestAccount().sendShipment([{ sku: "A", units: units!, claim: `${claim}` }]),
  // Searches the counted lots, so it throws for a claim of which no units count.
  remove: (cents) =>
    getTestAccount().removeLot(
      getTestAccount()
        .findSku("A")!
        .lots.find(({ landed }) => landed === cents)!.id,
    ),
  offer(quantity, cents) {
    saveListing("FBM", quantity);
    getTestAccount().addLots([{ ...createLot(0, quantity!, cents!), enteredWith: "offer" }]);
  },
  // The limit of 200 days keeps the loop from running forever if the stock never sells out.
  sellOut() {
    for (let days = 0; days < 200 && getTestAccount().findSku("A")!.available > 0; days++)
      control.advance(DAY);
  },
  fba: () => saveListing("FBA"),
};

function runHistory(history: string): string {
  for (const step of history.split("; ")) {
    // Numbers left out of a step stay undefined. "send 20" therefore names the claim "undefined",
    // which matches none.
    const [name, ...numbers] = step.split(" ");
    STEPS[name!]!(...numbers.map(Number));
    control.advance(DAY);
  }
  // Lots are kept by day, so sorting by cost makes the text independent of their dates.
  return getTestAccount()
    .findSku("A")!
    .lots.toSorted((a, b) => a.landed - b.landed)
    .map(({ units, landed }) => `${units} at ${landed}`)
    .join(", ");
}

// For "buy 9 5; claim 36 6; send 36 6", 9 units are already at home when the shipment leaves, so
// 36 - 9 = 27 units of the claim count.
test.each([
  ["that was only entered with its shipment", "claim 20 6; send 20 6", "20 at 6"],
  ["that was typed before its shipment", "buy 20 5; claim 20 6; send 20 6", "20 at 5"],
  ["that was typed with tomorrow's date", "buy 20 5 1; send 20 6; claim 20 6", "20 at 5"],
  ["that was imported weeks after its shipment", "claim 20 6; send 20 6; buy 20 5 -9", "20 at 5"],
  ["that was imported without a date", "claim 20 6; send 20 6; buyUndated 20 5", "20 at 5"],
  ["whose cost was only added to the shipment after it left", "buy 20 5; send 20 6; claim 20 6", "20 at 5"],
  ["that was split between two warehouses", "buy 20 5; claim 20 6; send 12 6; send 8 6", "20 at 5"],
  ["that is only partly on record", "buy 9 5; claim 36 6; send 36 6", "9 at 5, 27 at 6"],
  ["that is followed by another one", "buy 20 5; claim 20 6; claim 20 7", "20 at 5, 20 at 7"],
  ["that was entered twice and deleted once", "buy 20 5; claim 20 6; send 20 6; remove 5", "20 at 6"],
  [
    "made after the stock at Amazon was entered",
    "send 20; buy 20 5; claim 20 6; send 20 6",
    "20 at 5, 20 at 6",
  ],
  [
    "made after an earlier one was sold from home",
    "offer 20 5; sellOut; fba; claim 20 6",
    "20 at 5, 20 at 6",
  ],
  ["whose remaining units go to Amazon", "offer 20 5; fba; claim 12 6; send 12 6", "20 at 5"],
  ["that was offered from home before it was typed", "offer 20 6; buy 20 5 -3", "20 at 5"],
])("a purchase %s counts once", (_, history, counted) => {
  saveListing("FBA");
  expect(runHistory(history)).toBe(counted);
});

test("keeps a claim as it was entered, even if only some of its units count, and after a restart", () => {
  saveListing("FBA");
  runHistory("buy 12 5; claim 20 6; send 20 6");
  const units = () => {
    const { claims, lots } = getTestAccount().findSku("A")!;
    return [claims, lots.filter(isClaim)].map(([claim]) => claim!.units);
  };
  // The claim keeps its 20 units, while its counted lot has 20 - 12 = 8.
  expect(units()).toEqual([20, 8]);
  control.restart();
  expect(units()).toEqual([20, 8]);
});
