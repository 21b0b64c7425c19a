import { expect, test } from "vitest";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { supplierId } from "#service/areas/inventory/suppliers.ts";
import { DAY } from "#service/kernel/clock.ts";
import { accountOf } from "#service/shop/account.ts";
import { dayText, parseDay } from "#service/shop/days.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE } from "#service/world/products.ts";

const { ask, control, workspace } = testService();

/** Of a day of February, or one as many days after its start. */
const dateOf = (day: string) => dayText(parseDay("2026-01-31") + Number(day));

/** Each takes rows of SKU, day, units, cost and supplier; a day "-" is one that nobody tells. */
const WAYS: Record<string, (rows: string[][]) => Promise<unknown>> = {
  file(rows) {
    const isDated = rows[0]![1] !== "-";
    const lines = rows.map(([sku, day, units, cost, supplier = ""]) =>
      [sku, units, cost, supplier, ...(isDated ? [dateOf(day!)] : [])].join(),
    );
    const heading = `sku,units,unit_cost,supplier${isDated ? ",purchase_date" : ""}`;
    return ask("POST /finance/cost-lots/import", new File([[heading, ...lines].join("\n")], "a.csv"));
  },
  /** With three purchases that it repeats each time. */
  list(rows) {
    const day = rows[0]![1] === "-" ? "-" : "1";
    return WAYS.file!([...rows, ...["X", "Y", "Z"].map((sku) => [sku, day, "5", "3"])]);
  },
  async type(rows) {
    for (const [seller_sku, day, units, unit_cost] of rows)
      await ask("POST /finance/cost-lots", {
        seller_sku,
        units: Number(units),
        unit_cost,
        acquired_on: dateOf(day!),
      });
  },
  async ship(rows) {
    for (const [sku, , units, unit_cost, supplier] of rows) {
      const offer = { sku: sku!, asin: EXAMPLE.asin, condition: "new_new", price: 2000 };
      accountOf(workspace()).list({ ...offer, channel: "FBA" });
      const { id } = await ask<ShipmentPlan>("POST /shipments", {});
      const products = [{ seller_sku: sku, quantity: Number(units) }];
      const { items } = await ask<ShipmentPlan>(`POST /shipments/${id}/items`, products);
      await ask(`PATCH /shipments/${id}/items/${items[0]!.id}`, {
        unit_cost,
        supplier_id: supplier && supplierId(supplier),
      });
      await ask(`POST /shipments/${id}/cost-lots`);
    }
  },
  async send(rows) {
    await WAYS.ship!(rows);
    for (const [sku, , units] of rows) {
      const [claim] = accountOf(workspace()).sku(sku!)!.claims;
      accountOf(workspace()).send([{ sku: sku!, units: Number(units), claim: claim!.id }]);
    }
  },
  async remove(rows) {
    for (const [sku] of rows)
      for (const { id } of [...accountOf(workspace()).sku(sku!)!.lots])
        await ask(`DELETE /finance/cost-lots/${id}`);
  },
  /** As files were kept before lists were told apart. */
  async once(rows) {
    accountOf(workspace()).addLots(
      rows.map(([sku, day, units, cost]) => ({
        sku: sku!,
        day: parseDay(dateOf(day!)),
        units: Number(units),
        landed: Number(cost) * 100,
        extra: 0,
        supplier: null,
        isImported: true,
      })),
    );
  },
};

/** Gives what the last step answered. */
async function live(history: string): Promise<unknown> {
  let outcome: unknown;
  for (const step of history.split("; ")) {
    const [, way, rows] = /^(\w+) (.*)$/.exec(step)!;
    outcome = await WAYS[way!]!(rows!.split(", ").map((row) => row.split(" ")));
    control.advance(DAY);
  }
  return outcome;
}

/** Units and cost of each purchase on record. */
const books = () =>
  ["A", "B", "C", "D"]
    .flatMap((name) =>
      (accountOf(workspace()).sku(name)?.lots ?? []).map(
        ({ units, landed }) => `${name} ${units} ${landed / 100}`,
      ),
    )
    .join(", ");

test.each([
  [
    "a second receipt of a day",
    "file A 2 10 5, B 2 5 3; file A 2 10 6, C 2 4 2",
    "A 10 5, A 10 6, B 5 3, C 4 2",
  ],
  ["a second receipt after one of one row", "file A 2 10 5; file A 2 10 6, C 2 4 2", "A 10 5, A 10 6, C 4 2"],
  ["packs corrected to pieces", "list A 2 5 60; list A 2 60 5", "A 60 5"],
  [
    "packs corrected to pieces in each row",
    "list A 2 5 70, B 2 1 9.50; list A 2 60 5.83, B 2 6 1.58",
    "A 60 5.83, B 6 1.58",
  ],
  ["units corrected beside a new row", "list A 2 60 5; list A 2 55 5, A 4 9 5", "A 55 5, A 9 5"],
  [
    "costs corrected in each row",
    "file A 2 10 5, B 2 5 3, C 2 4 2; file A 2 10 6, B 2 5 4, C 2 4 3",
    "A 10 6, B 5 4, C 4 3",
  ],
  [
    "final prices beside newer purchases",
    "file A 5 24 8, B 12 12 5, C 12 6 3; file A 5 24 8.30, B 12 12 5.20, C 12 6 3.10, C 26 10 4",
    "A 24 8.3, B 12 5.2, C 6 3.1, C 10 4",
  ],
  ["a corrected supplier", "list A 2 10 5 Depot; list A 2 10 5 Outlet", "A 10 5"],
  [
    "a supplier corrected in each row",
    "file A 2 10 5 Depot, B 3 5 3 Depot, C 3 4 2 Depot; file A 2 10 5 Outlet, B 3 5 3 Outlet, C 3 4 2 Outlet",
    "A 10 5, B 5 3, C 4 2",
  ],
  [
    "a supplier written otherwise in a list that has grown",
    "file A 2 10 5 Depot, B 3 5 3 Depot; file A 2 10 5 DEPOT, B 3 5 3 DEPOT, C 9 4 2 DEPOT",
    "A 10 5, B 5 3, C 4 2",
  ],
  [
    "a reorder, in a list of each SKU's last purchase",
    "file B 1 5 3, A 4 10 5; file B 1 5 3, A 25 10 5",
    "A 10 5, A 10 5, B 5 3",
  ],
  [
    "a list from before lists were told apart",
    "once A 2 10 5, B 2 5 3, C 2 4 2; file A 2 10 6, B 2 5 3, C 2 4 2",
    "A 10 6, B 5 3, C 4 2",
  ],
  ["the next weeks of a report", "file A 2 10 5, B 4 5 3; file B 4 5 3, A 6 10 5", "A 10 5, A 10 5, B 5 3"],
  [
    "the next weeks of a report, with a purchase that was typed too",
    "file A 2 10 5, B 4 5 3; type C 8 4 2; file B 4 5 3, A 6 10 5, C 8 4 2",
    "A 10 5, A 10 5, B 5 3, C 4 2",
  ],
  [
    "a reorder in another list",
    "file A 3 10 5; file B 1 5 3; file B 1 5 3, A 6 10 5",
    "A 10 5, A 10 5, B 5 3",
  ],
  [
    "a reorder alike, in a list that has lost the first purchase's row",
    "file B 1 5 3, A 2 10 5, C 3 4 2; file B 1 5 3, C 3 4 2, A 6 10 5",
    "A 10 5, A 10 5, B 5 3, C 4 2",
  ],
  [
    "a part of a list",
    "file A 1 10 5, B 2 5 3, C 3 4 2; file A 1 10 5, A 4 9 5",
    "A 10 5, A 9 5, B 5 3, C 4 2",
  ],
  [
    "another supplier's receipt of the day",
    "file A 2 20 6 Outlet; list A 2 10 5 Depot; list A 2 12 5 Depot",
    "A 20 6, A 12 5",
  ],
  [
    "a partner's of the same day from another shop, in a list that shares three",
    "list A 2 12 7 Depot; list A 2 12 7 Outlet, B 2 5 3 Depot",
    "A 12 7, A 12 7, B 5 3",
  ],
  ["one day's receipts of two suppliers", "file A 2 10 5 Depot; file A 2 10 6 Outlet", "A 10 5, A 10 6"],
  ["the same of two suppliers", "file A 2 10 5 Depot; file A 2 10 5 Outlet", "A 10 5, A 10 5"],
  [
    "goods sent in parts, in a list without days, and then a reorder of one part",
    "ship A - 10 5; ship A - 10 5; file A - 20 5, B - 5 3; file A - 20 5, B - 5 3, A - 10 5",
    "A 20 5, A 10 5, B 5 3",
  ],
  [
    "a second receipt of one SKU, beside a longer one of the day",
    "file A 2 10 5, B 2 5 3, C 2 4 2; file A 2 10 6",
    "A 10 5, A 10 6, B 5 3, C 4 2",
  ],
  ["no days, and a corrected price", "list A - 10 5; list A - 10 6", "A 10 6"],
  [
    "no days, and then those of two purchases",
    "file A - 10 5; file A 1 10 5; file A 9 10 5",
    "A 10 5, A 10 5",
  ],
  ["two receipts without days", "file A - 10 5; file A - 10 6", "A 10 5, A 10 6"],
  [
    "no days, from two suppliers",
    "file A - 10 5 Depot, B - 5 3 Depot; file A - 10 5 Outlet, B - 7 4 Outlet",
    "A 10 5, A 10 5, B 5 3, B 7 4",
  ],
  ["a short delivery before its invoice", "ship A - 18 5; file A 2 20 5", "A 20 5"],
  [
    "an invoice that names the supplier otherwise",
    "file B 1 5 3 Depot; ship A - 10 5 Depot; file A 2 10 5 Depot-Inc",
    "A 10 5, B 5 3",
  ],
  ["a short delivery after its invoice", "file A 2 20 5; ship A - 18 5", "A 20 5"],
  ["two shipments before their invoice", "ship A - 10 5; ship A - 10 5; file A 2 20 6", "A 20 6"],
  ["two shipments around their invoice", "ship A - 10 5; file A 2 20 6; ship A - 10 5", "A 20 6"],
  [
    "one shipment of what three shops sold",
    "ship A - 14 5; file A 1 7 4, A 1 5 6, A 1 3 5, B 1 5 3",
    "A 7 4, A 5 6, A 3 5, B 5 3",
  ],
  ["the same without days", "ship A - 15 5; file A - 7 4, A - 5 6, A - 3 5", "A 7 4, A 5 6, A 3 5"],
  [
    "two shipments of what two shops sold",
    "ship A - 8 5; ship A - 7 5; file A 1 10 4, A 1 5 6",
    "A 10 4, A 5 6",
  ],
  [
    "two shipments, each of what two shops had sold by then",
    "ship A - 19 5; ship A - 12 5; file A 2 12 4, A 3 7 6, A 30 5 3, A 30 7 8",
    "A 12 4, A 7 6, A 5 3, A 7 8",
  ],
  [
    "last month's receipts after this month's shipment",
    "ship A - 10 5; ship A - 10 5; ship A - 20 7; file A 1 10 4, A 1 10 6; file A 4 20 8",
    "A 10 4, A 10 6, A 20 8",
  ],
  ["more sent than an invoice names", "ship A - 20 6; file A 2 10 5", "A 10 5, A 10 6"],
  [
    "a list without days that names a shipment's purchase, and then a reorder",
    "ship A - 10 5; file A - 10 5, B - 5 3; file A - 10 5, B - 5 3, A - 12 5",
    "A 10 5, A 12 5, B 5 3",
  ],
  ["a typed purchase at another price", "type A 2 20 6; ship A - 20 5", "A 20 6"],
  [
    "last year's list, after this year's without dates, which then gets them",
    "file A - 10 5, B - 5 3, C - 4 2; file A 1 10 5, B 2 5 3, D 3 6 4; file A 27 10 5, B 28 5 3, C 28 4 2",
    "A 10 5, A 10 5, B 5 3, B 5 3, C 4 2, D 6 4",
  ],
  [
    "a typed purchase that its list has named, and then corrects",
    "type B 2 5 3; list B 2 5 3; list B 2 5 3.20",
    "B 5 3.2",
  ],
  [
    "a deleted purchase whose supplier is written otherwise later",
    "file A 1 10 5 Depot, B 2 5 3 Depot, C 3 4 2; remove B; file A 1 10 5 Depot-Inc, B 2 5 3 Depot-Inc, C 3 4 2",
    "A 10 5, C 4 2",
  ],
  [
    "an equal purchase of another year, whose list has dates, beside one that gets them later",
    "file A - 10 5, B - 5 3, C - 4 2; file A 28 10 5, D 28 3 1; file A 1 10 5, B 2 5 3, C 3 4 2",
    "A 10 5, A 10 5, B 5 3, C 4 2, D 3 1",
  ],
  ["a typed purchase in the next list", "type A 2 20 6; file A 2 20 6, B 2 5 3", "A 20 6, B 5 3"],
])("%s: each purchase counts once, at its last cost", async (_, history, purchases) => {
  await live(history);
  expect(books()).toBe(purchases);
});

test("next month's list without days is taken for the last one, is told, and counts once both have days", async () => {
  const outcome = await live("file A - 10 5, B - 5 3, C - 4 2; file A - 10 6, B - 5 3, C - 4 2");
  expect(outcome).toMatchObject({ repeated: 3 } satisfies Partial<InventoryImportResult>);
  await live("file A 20 10 6, B 20 5 3, C 20 4 2; file A 1 10 5, B 1 5 3, C 1 4 2");
  expect(books()).toBe("A 10 5, A 10 6, B 5 3, B 5 3, C 4 2, C 4 2");
});

test("a long list whose costs are all spread anew after a recount counts once", async () => {
  const rows = (count: number, cost: string, units = (i: number) => i + 1) =>
    Array.from({ length: count }, (_, i) => [`S${i}`, "2", String(units(i)), cost]);
  await WAYS.file!(rows(12, "5"));
  await WAYS.file!(rows(13, "6", (i) => (i % 4 === 0 ? i + 3 : i + 1)));
  const lots = accountOf(workspace()).skus.flatMap((it) => (/^S\d/.test(it.sku) ? it.lots : []));
  expect(lots.map(({ landed }) => landed)).toEqual(Array(13).fill(600));
});

test("two suppliers' long receipts of a day count both, also where half of their products and units are alike", async () => {
  const receipt = (supplier: string, first: number, cost: string) =>
    Array.from({ length: 12 }, (_, i) => [`S${first + i}`, "2", "12", cost, supplier]);
  await WAYS.file!(receipt("Depot", 0, "5"));
  await WAYS.file!(receipt("Outlet", 6, "5.10"));
  const lots = accountOf(workspace()).skus.flatMap((it) => (/^S\d/.test(it.sku) ? it.lots : []));
  expect(lots).toHaveLength(24);
});

/** What an import names: the row's units and cost, and those on record. */
function named(outcome: unknown): string {
  const answer = outcome as InventoryImportResult;
  const hows = ["corrected", "doubted", "omitted", "beside"] as const;
  return hows
    .flatMap((how) => (answer[how] ?? []).map((it) => ({ how, ...it })))
    .map(({ how, seller_sku, listed, recorded }) =>
      [listed, recorded].reduce(
        (text, it) => (it ? `${text} ${it.units} ${Number(it.landed_unit_cost)}` : text),
        `${how} ${seller_sku}`,
      ),
    )
    .join(", ");
}

test.each([
  ["a second receipt of a day", "file A 2 6 14.22; file A 2 6 15.14", "beside A 6 15.14 6 14.22"],
  [
    "of two partners' lists, what differs and what is equal",
    "file A 2 12 5, B 2 12 3, C 2 4 2; file A 2 12 5.50, B 2 12 3, D 2 4 2",
    "doubted B 12 3, beside A 12 5.5 12 5",
  ],
  ["a corrected cost", "list A 2 10 5; list A 2 10 6", "corrected A 10 6 10 5"],
  ["a corrected day", "list A 2 10 5; list A 3 10 5", "beside A 10 5 10 5"],
  ["a day of next year that was corrected", "list A 394 10 5; list A 29 10 5", "omitted A 10 5"],
  [
    "a purchase typed at another cost on another day",
    "type A 29 24 7; file A 27 24 7.49",
    "beside A 24 7.49 24 7",
  ],
  [
    "a partner's row of another day, but none of the next week",
    "file A 2 10 5, B 2 5 3; file A 4 10 5, B 9 5 3",
    "beside A 10 5 10 5",
  ],
  ["a partner's row with the card's day and tax", "file A 2 12 5; file A 4 12 5.35", "beside A 12 5.35 12 5"],
  ["a corrected SKU", "list A 2 10 5; list D 2 10 5", "omitted A 10 5"],
  ["a row that is gone", "list A 2 10 5, B 2 5 3; list A 2 10 5", "omitted B 5 3"],
  [
    "a row of a monthly list that is gone in the whole one",
    "list A 2 10 5; file B 33 5 3, C 33 4 2, D 33 6 4, E 33 1 1; list A 2 10 5, B 33 5 3, C 33 4 2, D 33 6 4",
    "omitted E 1 1",
  ],
  [
    "it at the next import too",
    "list A 2 10 5; file B 33 5 3, C 33 4 2, D 33 6 4, E 33 1 1; list A 2 10 5, B 33 5 3, C 33 4 2, D 33 6 4; list A 2 10 5, B 33 5 3, C 33 4 2, D 33 6 4",
    "omitted E 1 1",
  ],
  [
    "no days, and a purchase typed at another cost",
    "type A 2 10 5.05; file A - 10 5",
    "beside A 10 5 10 5.05",
  ],
  ["no days, and corrected units", "list A - 10 5; list A - 12 5", "omitted A 10 5"],
  [
    "another supplier's name and new costs at once",
    "file A 2 10 5 Depot, B 2 5 3 Depot, C 2 4 2 Depot; file A 2 10 6 Outlet, B 2 5 4 Outlet, C 2 4 3 Outlet",
    "beside A 10 6 10 5, beside B 5 4 5 3, beside C 4 3 4 2",
  ],
  ["days and a new cost at once", "file A - 10 5; file A 1 10 6", "beside A 10 6 10 5"],
  ["days that may be another purchase's", "file A - 10 5; file A 1 10 5", "corrected A 10 5 10 5"],
  ["a deleted purchase", "file A 2 10 5; remove A; file A 2 10 5", "doubted A 10 5"],
  [
    "a purchase that was typed with the day of its entry, but none of the next week",
    "type A 20 10 5, B 8 10 5; file A 4 10 5, B 15 10 5",
    "beside A 10 5 10 5",
  ],
])("an import names %s", async (_, history, names) => {
  expect(named(await live(history))).toBe(names);
});

test("an invoice that is dated after its goods have left is told, one from before takes the place of what they told", async () => {
  expect(await live("send A - 10 5, B - 10 5; file A 30 10 6, B 29 10 6")).toMatchObject({
    beside: [{ seller_sku: "A" }],
  });
  expect(books()).toBe("A 10 5, A 10 6, B 10 6");
});

test("a purchase without a day that takes the place of a shipment's is told, and counts beside it once it has one", async () => {
  expect(await live("send A - 10 5; file A - 30 8")).toMatchObject({ replaced: [{ seller_sku: "A" }] });
  expect(await live("file A 30 30 8")).toMatchObject({ replaced: [] });
  expect(books()).toBe("A 10 5, A 30 8");
});
