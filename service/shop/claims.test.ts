import { expect, test } from "vitest";
import { DAY } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { accountOf } from "./account.ts";
import type { Change } from "./changes.ts";
import { isClaim } from "./sku.ts";

const { control, workspace } = testService();

const account = () => accountOf(workspace());
const list = (channel: "FBA" | "FBM", quantity?: number) =>
  account().list({ sku: "A", asin: EXAMPLE.asin, condition: "new_new", price: 2000, channel, quantity });
const lot = (day: number, units: number, cents: number) => {
  return { sku: "A", day: account().today + day, units, landed: cents, extra: 0, supplier: null };
};

const sent = () => account().consignments.flatMap(({ due, id }) => (due === null ? id : []));

/** Purchases are named by their costs, claims too; a step a day. */
const STEPS: Record<string, (...numbers: number[]) => unknown> = {
  buy: (units, cents, day = 0) => account().addLots([lot(day, units!, cents!)]),
  list: (units, cents) => account().addLots([{ ...lot(0, units!, cents!), isDayGuessed: true }]),
  claim: (units, cents) =>
    account().addLots([{ ...lot(0, units!, cents!), id: `${cents}`, enteredWith: "shipment", left: [] }]),
  send: (units, claim) => account().send([{ sku: "A", units: units!, claim: claim ? `${claim}` : null }]),
  /** As claims were kept before they said what they left with. */
  old: (units, cents) =>
    account().addLots([{ ...lot(0, units!, cents!), id: `${cents}`, enteredWith: "shipment" }]),
  oldAndSend(units, cents) {
    STEPS.old!(units!, cents!);
    STEPS.send!(units!);
  },
  /** The cost of what had left in that many shipments. */
  late: (units, cents, shipments) => {
    const left = sent().slice(-shipments!);
    account().addLots([{ ...lot(0, units!, cents!), id: `${cents}`, enteredWith: "shipment", left }]);
  },
  arrive: () => account().receive(sent().at(-1)!, [{ sku: "A", units: 20 }], true),
  recall: () => account().recall(sent().at(-1)!),
  remove: (cents) =>
    account().removeLot(
      account()
        .sku("A")!
        .lots.find(({ landed }) => landed === cents)!.id,
    ),
  correct(cents, ...purchase) {
    STEPS.remove!(cents!);
    STEPS.buy!(...purchase);
  },
  fbm(quantity, cents = 1) {
    list("FBM", quantity);
    account().addLots([{ ...lot(0, quantity!, cents), enteredWith: "offer" }]);
  },
  offer: (quantity) => list("FBM", quantity),
  fba: () => list("FBA"),
  sellOut() {
    for (let days = 0; days < 200 && account().sku("A")!.available > 0; days++) control.advance(DAY);
  },
  end: () => account().remove(account().sku("A")!),
  wait: (days) => control.advance(days! * DAY),
  /** From before removals knew of late invoices. */
  update() {
    const { store, id } = workspace();
    const { changes } = store.get(`account.record ${id}`, () => ({ changes: [] as { change: Change }[] }));
    for (const { change } of changes) if (change.type === "lot removed") delete change.mayBeLate;
    control.restart();
  },
};

function live(history: string): string {
  for (const step of history.split("; ")) {
    const [name, ...numbers] = step.split(" ");
    STEPS[name!]!(...numbers.map(Number));
    control.advance(DAY);
  }
  return account()
    .sku("A")!
    .lots.toSorted((a, b) => a.landed - b.landed)
    .map(({ units, landed }) => `${units} at ${landed}`)
    .join(", ");
}

test.each([
  ["a purchase that only its shipment tells", "claim 20 5; send 20 5", "20 at 5"],
  ["one that was typed before, or while it was on its way", "buy 20 5 -9; claim 20 6; send 20 6", "20 at 5"],
  ["one that a list names weeks later", "claim 20 6; send 20 6; buy 20 5 -9", "20 at 5"],
  ["one whose cost was filed weeks later", "buy 20 5; send 20; late 20 6 1", "20 at 5"],
  ["one that went to two warehouses", "send 12; send 8; late 20 6 2; buy 20 5 -9", "20 at 5"],
  [
    "a reorder that was bought after its claim's goods had left",
    "claim 20 5; send 20 5; buy 30 6",
    "20 at 5, 30 at 6",
  ],
  ["a part that is on record", "buy 9 1 -2; buy 24 5; claim 36 6; send 36 6", "9 at 1, 24 at 5, 3 at 6"],
  ["two invoices of one delivery", "claim 30 6; send 30 6; buy 20 4 -5; buy 10 5 -5", "20 at 4, 10 at 5"],
  ["an old list after a later shipment", "send 20; claim 20 6; send 20 6; buy 20 5 -9", "20 at 5, 20 at 6"],
  ["a list without days", "claim 20 6; send 20 6; list 20 5", "20 at 5"],
  [
    "a shipment that was called off",
    "buy 20 5 -2; claim 20 6; send 20 6; recall; buy 20 7",
    "20 at 5, 20 at 7",
  ],
  ["a purchase that is deleted", "buy 20 5 -2; claim 20 6; send 20 6; remove 5", "20 at 6"],
  [
    "a corrected cost, dated today, and not the next purchase too",
    "claim 20 50; send 20 50; correct 50 20 5; claim 20 6; send 20 6",
    "20 at 5, 20 at 6",
  ],
  ["a small part that is on record at its own price", "buy 9 1 -2; claim 60 5; send 60 5", "9 at 1, 51 at 5"],
  [
    "a corrected cost, dated before an earlier shipment",
    "claim 20 5; send 20 5; claim 20 6; send 20 6; correct 6 20 7 -9",
    "20 at 5, 20 at 7",
  ],
  [
    "an invoice dated after its goods had left, whose double was deleted the next day",
    "claim 20 5; send 20 5; buy 20 6; remove 5; claim 20 7; send 20 7",
    "20 at 6, 20 at 7",
  ],
  [
    "what counted before an update, though the invoice of a removed double came late",
    "claim 20 5; send 20 5; buy 20 6; remove 5; wait 30; claim 20 7; send 20 7; buy 20 8; update",
    "20 at 6, 20 at 8",
  ],
  ["the rest of a short delivery", "buy 22 5; send 20; claim 20 6; send 20 6", "22 at 5, 20 at 6"],
  [
    "what came along from an earlier purchase",
    "buy 30 5 -2; send 20; claim 30 6; send 30 6",
    "30 at 5, 20 at 6",
  ],
  ["what was entered for the stock", "send 20; buy 20 5; claim 20 6; send 20 6", "20 at 5, 20 at 6"],
  ["a claim of what was entered for the stock", "send 30; claim 20 6; send 20 6; buy 50 5", "50 at 5"],
  ["what was sold from home", "fbm 20; sellOut; fba; claim 20 5; send 20 5", "20 at 1, 20 at 5"],
  ["what is left of goods that were offered from home", "fbm 20; fba; claim 18 5; send 18 5", "20 at 1"],
  [
    "an invoice of two parts, one of which was told at a wrong cost",
    "claim 50 5; send 50 5; claim 40 50; send 40 50; correct 50 90 6 -9",
    "90 at 6",
  ],
  ["a year of old claims", "oldAndSend 24 5; oldAndSend 12 6; oldAndSend 30 7", "24 at 5, 12 at 6, 30 at 7"],
  [
    "an old claim told before the last had left",
    "old 24 5; old 12 6; send 14; send 10; send 12",
    "24 at 5, 12 at 6",
  ],
  ["an old claim that a list names", "oldAndSend 24 5; buy 24 6 -9; old 12 7", "24 at 6, 12 at 7"],
  ["an offer's cost that a list names", "fbm 20; buy 20 5 -3", "20 at 5"],
  [
    "a purchase whose goods are offered anew, once the last were sold",
    "fbm 5 5; sellOut; end; fbm 5 14",
    "5 at 5, 5 at 14",
  ],
  ["one that was typed too", "offer 5; sellOut; buy 9 14; end; fbm 9 14", "9 at 14"],
  ["what is at home when new goods are offered", "fbm 20 5; end; fbm 15 14", "20 at 5"],
  [
    "what shipments have left at home when new goods are offered",
    "buy 103 5; send 100; end; fbm 203 14",
    "103 at 5, 200 at 14",
  ],
  ["what has come back from Amazon", "buy 20 5; send 20; arrive; end; fbm 9 14", "20 at 5"],
])("%s counts once", (_, history, counted) => {
  list("FBA");
  expect(live(history)).toBe(counted);
});

test("what was told is kept as it was, whatever counts of it, also over a restart", () => {
  list("FBA");
  live("buy 12 5 -2; claim 20 6; send 20 6");
  const told = () =>
    account()
      .sku("A")!
      .claims.map(({ units }) => units);
  const counted = () =>
    account()
      .sku("A")!
      .lots.filter(isClaim)
      .map(({ units }) => units);
  expect([told(), counted()]).toEqual([[20], [8]]);
  control.restart();
  expect([told(), counted()]).toEqual([[20], [8]]);
});
