/*
 * Sends the same small CSV files to six upload routes and checks that each route reads the same
 * amount and text from them, or refuses them for the same reason. An adapter for each route knows
 * its column names, uploads the file and turns the route's own answer into a common outcome, so
 * one set of expectations serves them all. The later tests cover what single imports do with
 * dates, repeated uploads and added columns. They share one test service and a SKU that is read
 * again before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { readTextFile } from "#core/api/read-csv.ts";
import type { SettlementImportResult } from "#core/api/records/business.ts";
import type { CostLot, InventoryImportResult, InventoryOverview } from "#core/api/records/inventory.ts";
import type { ListingBatch } from "#core/api/records/listings.ts";
import type {
  CostImportPreview,
  CostImportResult,
  RepricerCsvPreview,
  RepricerDashboard,
} from "#core/api/records/repricer.ts";
import { getAccount } from "#service/shop/account.ts";
import { parseDay } from "#service/shop/days.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";

const { fetchBody, getWorkspace } = testService();

/** The amount and text that were imported from the first row, or the error if the row was refused. */
type Outcome = { amount: number; text?: string | null } | string;

/**
 * Describes one upload route to the shared test: how to lay out a row for it, and how to read back
 * what it made of that row.
 */
interface Import {
  /** The columns for the ID, the amount and the text. `others` contains the rest of the row. */
  columns: [id: string, amount: string, text: string];
  others?: Record<string, string>;
  /**
   * Returns a refusal as a string instead of throwing, so that the test can match it against a
   * pattern. `id` is the value in the ID column. Only the adapters that have to look up the stored
   * row need it.
   */
  send: (file: File, id: string) => Promise<Outcome>;
}

/**
 * Read this only inside tests and callbacks. It isn't set yet while the tables for `test.each` are
 * being built.
 */
let repricedSku = "";
beforeEach(async () => {
  repricedSku = (await fetchBody<RepricerDashboard>("GET /repricer/dashboard")).items[0]!.sku;
});

/**
 * Returns undefined if the import reported no errors, so that callers can use `??` to go on to the
 * stored values.
 */
const importInventoryFile = async (path: string, file: File) =>
  (await fetchBody<InventoryImportResult>(`POST ${path}/import`, { body: file })).errors[0]?.error;

/**
 * Sorts a copy by row number, so the result doesn't depend on the order in which the service
 * returns the rows.
 */
const getFirstRow = <Row extends { row: number }>(rows: readonly Row[]) =>
  rows.toSorted((a, b) => a.row - b.row)[0];

/**
 * The keys become part of the test names. The shared test also compares against "listings" to
 * choose the ID, so renaming that key changes what is sent.
 */
const IMPORTS: Record<string, Import> = {
  "buy costs": {
    columns: ["sku", "unit_cost", "supplier"],
    others: { units: "2" },
    async send(file, id) {
      const refused = await importInventoryFile("/finance/cost-lots", file);
      // Skips the request after a refusal. `lot` is undefined then, which does no harm because the
      // refusal is returned before `lot` is read.
      const [lot] = refused ? [] : await fetchBody<CostLot[]>(`GET /finance/cost-lots?seller_sku=${id}`);
      return refused ?? { amount: Number(lot!.unit_cost), text: lot!.supplier };
    },
  },
  "restock settings": {
    columns: ["sku", "source_price", "source_name"],
    async send(file, id) {
      const refused = await importInventoryFile("/inventory/restock", file);
      const { rows = [] } = await fetchBody<InventoryOverview>("GET /inventory/overview");
      const row = rows.find(({ seller_sku }) => seller_sku === id)!;
      // Checks the refusal first, because `row` can be undefined in spite of the `!`, and reading
      // it would replace the refusal's message with a type error.
      return refused ?? { amount: Number(row.source_price), text: row.source_name };
    },
  },
  listings: {
    columns: ["asin", "price", "condition_note"],
    others: { condition: "used_good" },
    async send(file) {
      // This route takes text instead of a file, so the encoding is handled by `readTextFile`
      // before the request.
      const sent = { csv: await readTextFile(file), filename: file.name };
      const row = getFirstRow((await fetchBody<ListingBatch>("POST /listings/batches", { body: sent })).rows);
      // Leaves out `text`, so the shared test compares only the amount for listings.
      return row!.errors[0] ?? { amount: Number(row!.price) };
    },
  },
  "the repricer's CSV": {
    columns: ["sku", "cost", "notes"],
    async send(file) {
      const sent = { csv: await readTextFile(file) };
      const row = getFirstRow(
        (await fetchBody<RepricerCsvPreview>("POST /repricer/listings/csv/preview", { body: sent })).rows,
      );
      return (
        row!.errors[0] ?? { amount: Number(row!.changes.buy_cost_override), text: String(row!.changes.notes) }
      );
    },
  },
  "the repricer's costs": {
    columns: ["MSKU", "Cost/Unit", "ASIN"],
    async send(file) {
      const path = "POST /repricer/imports/generic/preview";
      const { errors, sample } = await fetchBody<CostImportPreview>(path, { body: file });
      // Ignore warnings, because rows that would lose money are still imported. Also ignore the second row's SKU.
      const refusal = errors.find(({ code }) => code !== "warning" && code !== "unknown_sku");
      // This target has no column for notes here, so "Käse" is written to the ASIN column and read
      // back from the preview's sample.
      return refusal?.error ?? { amount: Number(sample[0]!.buy_cost), text: String(sample[0]!.asin) };
    },
  },
  settlements: {
    columns: ["order-id", "amount", "amount-description"],
    others: {
      "settlement-id": "7",
      "transaction-type": "other-transaction",
      "amount-type": "Storage Fee",
      "posted-date": "2025-02-10",
    },
    async send(file) {
      const day = parseDay("2025-02-10");
      const postings = () => getAccount(getWorkspace()).getPostings(day, day);
      // The day may already have postings. Their count before the upload is the index of the first
      // one that the file adds, provided that new postings are appended.
      const before = postings().length;
      const { errors } = await fetchBody<SettlementImportResult>("POST /finance/settlements/import", {
        body: file,
      });
      // Postings hold hundredths, so 850 becomes 8.5 and can be compared with the other targets.
      return errors[0] ?? { amount: postings()[before]!.amount / 100 };
    },
  },
};

/**
 * Creates a file with the given amount and "Käse" in the first row. `secondAmount` adds a second row with another
 * amount.
 */
function createFile(
  { columns, others = {} }: Import,
  id: string,
  { separator = ",", ...content }: FileContent,
): File {
  // Joins the cells without quoting them, so an amount that contains the separator has to bring
  // its own quotes. For buy costs, an unquoted 1,250.00 gives the row five cells under four
  // headers.
  const lines = [
    [...Object.keys(others), ...columns],
    [...Object.values(others), id, content.amount, content.text ?? "Käse"],
    ...(content.secondAmount ? [[...Object.values(others), "OTHER", content.secondAmount, ""]] : []),
  ].map((cells) => cells.join(separator));
  const text = lines.join("\r\n");
  return new File([(content.encode ?? Buffer.from)(text)], "saved.csv");
}

interface FileContent {
  separator?: string;
  amount: string;
  text?: string;
  secondAmount?: string;
  /**
   * Receives the whole text, header included, so it can also put something in front of the header.
   * The default writes UTF-8.
   */
  encode?: (text: string) => Uint8Array<ArrayBuffer>;
}

/**
 * Writes "ä" as the single byte 0xE4. Followed by "s", that isn't valid UTF-8, so the reader has
 * to recognise another encoding.
 */
const encodeLatin1 = (text: string) => Buffer.from(text, "latin1");
/**
 * Node adds no byte order mark for "utf16le", so the text has to start with one.
 */
const encodeUtf16 = (text: string) => Buffer.from(`\ufeff${text}`, "utf16le");
const addSeparatorLine = (text: string) => Buffer.from(`sep=;\r\n${text}`);
/**
 * If the mark were kept as text, it would become part of the first column's name.
 */
const addByteOrderMark = (text: string) => Buffer.from(`\ufeff${text}`);

/**
 * A number is the amount to import, and a pattern matches the refusal. Between semicolons, 1.250
 * is refused because its dot could mark thousands or decimals, while 1.250,50 has both marks and
 * is clear. The dash in a second row matters to the adapters that return the first error of the
 * whole file: refusing it would hide the 8.5 from the first row.
 */
const FILES: [name: string, written: FileContent, outcome: number | RegExp][] = [
  ["UTF-8", { amount: "8.50" }, 8.5],
  ["UTF-8 with a byte order mark", { amount: '"1,250.00"', encode: addByteOrderMark }, 1250],
  ["Windows, grouped in quotes", { amount: '"$1,250.00"', encode: encodeLatin1 }, 1250],
  ["Windows, semicolons", { amount: "1250.5", separator: ";", encode: encodeLatin1 }, 1250.5],
  ["a line that defines the separator", { amount: "8.50", separator: ";", encode: addSeparatorLine }, 8.5],
  ["UTF-16 with tabs", { amount: '"1,250.00"', separator: "\t", encode: encodeUtf16 }, 1250],
  ["a 1.250 between commas", { amount: "1.250" }, 1.25],
  ["an unquoted 1,250.00", { amount: "1,250.00" }, /^(Line 2: )?More cells than the header row/],
  ["an unquoted 1,250.00 before a blank cell", { amount: "1,250.00", text: "" }, /More cells/],
  ["a German 1.250", { amount: "1.250", separator: ";" }, /“1.250” can mean 1250 or 1.25/],
  ["a single 8,50", { amount: "8,50", separator: ";", encode: encodeLatin1 }, 8.5],
  ["a German 1.250,50 $, with commas", { amount: '"1.250,50 $"' }, 1250.5],
  ["another currency", { amount: "€8.50" }, /“€8.50” isn't in USD/],
  ["a zero that a spreadsheet shows as a dash", { amount: "8.50", secondAmount: "$ -" }, 8.5],
  ["a German 1.250,50", { amount: "1.250,50", separator: ";" }, 1250.5],
  ["a German 3,333", { amount: "3,333", separator: ";" }, /can mean 3333 or 3.3330/],
  ["an error", { amount: "#N/A" }, /number|amount|price/],
];

// Combines every file with every target, so a new entry in either table is tested without further
// code.
test.each(
  FILES.flatMap(([name, written, outcome]) =>
    Object.keys(IMPORTS).map((to) => ({ name, to, written, outcome })),
  ),
)("imports $name into $to", async ({ to, written, outcome }) => {
  const it = IMPORTS[to]!;
  // Listings are identified by ASIN. The other targets get the SKU, which settlements merely use
  // as an order ID.
  const id = to === "listings" ? EXAMPLE_PRODUCT.asin : repricedSku;
  const got = await it.send(createFile(it, id, written), id);
  // A refusal where a number was expected is still a string. The `typeof` check below keeps `in`
  // from throwing on it, so the failure shows the refusal's message.
  if (outcome instanceof RegExp) expect(got).toMatch(outcome);
  else
    expect(got).toEqual({
      amount: outcome,
      ...(typeof got === "object" && "text" in got && { text: "Käse" }),
    });
});

// Each string holds rows of date and cost, separated by spaces. 12/01/2026 is read as 1 December
// and beats 25 November, just like 01.12.2026. In the third case, the only row with a date wins
// over undated rows on both sides.
test.each([
  ["12/01/2026,5 11/25/2026,4", "5.00"],
  ["01.12.2026,5 25.11.2026,4", "5.00"],
  [",5 2026-11-25,4 ,6", "4.00"],
  ["25/12/2026,5", /“25.12.2026” is not a date/],
])("keeps the newest of the costs %j", async (rows, outcome) => {
  // Splits only at spaces with a comma in the text that follows, so ",5 2026-11-25,4 ,6" gives
  // three rows. The prep cost of 0 would show up in the result if it were mistaken for the cost.
  const lines = [
    "sku,prep cost,date,cost",
    ...rows.split(/ (?=[^ ]*,)/).map((row) => `${repricedSku},0,${row}`),
  ];
  // Runs the import itself and not its preview, because the result is read from the dashboard.
  const path = "POST /repricer/imports/generic";
  const { errors } = await fetchBody<CostImportResult>(path, { body: new File([lines.join("\n")], "a.csv") });
  const { items } = await fetchBody<RepricerDashboard>("GET /repricer/dashboard");
  if (outcome instanceof RegExp) expect(errors[0]?.error).toMatch(outcome);
  else expect(items.find(({ sku }) => sku === repricedSku)?.unit_cost).toBe(outcome);
});

test("buy costs accept dates and numbers in the formats that spreadsheets use", async () => {
  const rows = [
    "sku;units;unit_cost;purchase_date",
    "A;1.000;1;02/01/26",
    "A;2;1;02/25/26 00:00",
    "A;3;1;1.3.2026",
  ];
  const file = new File([rows.join("\n")], "a.csv");
  expect(await fetchBody("POST /finance/cost-lots/import", { body: file })).toMatchObject({
    imported: 3,
    errors: [],
  });
  // The lots come back newest first, which reverses the rows. 02/01/26 is 1 February, but 1.3.2026
  // is 1 March, and 1.000 units are a thousand.
  const lots = await fetchBody<CostLot[]>("GET /finance/cost-lots?seller_sku=A");
  expect(lots.map(({ units, acquired_on }) => [units, acquired_on])).toEqual([
    [3, "2026-03-01"],
    [2, "2026-02-25"],
    [1000, "2026-02-01"],
  ]);
});

test("a settlement that was saved with a spreadsheet isn't imported twice", async () => {
  const upload = (time: string) => {
    const header =
      "settlement-id;transaction-type;order-id;amount-type;amount-description;amount;posted-date-time;sku";
    const row = `7;Order;1-1;ItemPrice;Principal;20;${time};A`;
    const file = new File([`${header}\n${row}`], "a.csv");
    return fetchBody<SettlementImportResult>("POST /finance/settlements/import", { body: file, in: "setup" });
  };
  expect(await upload("2025-02-10 03:15:00")).toMatchObject({ inserted: 1 });
  // The spreadsheet changed the date format and dropped the seconds, but the row must still count
  // as the one that was imported before.
  expect(await upload("10.02.2025 03:15")).toMatchObject({ inserted: 0, duplicates_skipped: 1 });
});

test("the repricer reads a min that was added to the export of sold products", async () => {
  const csv = await fetchBody<string>("GET /analytics/profit/export.csv?table=losing");
  const lines = csv.trim().split("\r\n");
  // Adds the two names to the header, where `i` is 0, and their values to each product. Without
  // the `trim` above, a final line break would produce an extra row.
  const filled = lines.map((line, i) => `${line},${i === 0 ? "min,unit_cost" : "9,4"}`).join("\n");
  const { recognised } = await fetchBody<RepricerCsvPreview>("POST /repricer/listings/csv/preview", {
    body: { csv: filled.replace("unit_cost", "paid") },
  });
  // `toEqual` also fails on additional keys, so no other column of the export may be recognised.
  expect(recognised).toEqual({ sku: "sku", asin: "asin", min: "min" });
});
