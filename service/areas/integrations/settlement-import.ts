/** Imports Amazon's settlement reports, which have a row for every price, fee and charge. */
import type { SettlementImportResult } from "#core/api/records/business.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { post } from "#service/kernel/route.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Account, getAccount } from "#service/shop/account.ts";
import type { Deposit } from "#service/shop/books.ts";
import { createLineKey, type ImportedLine } from "#service/shop/changes.ts";
import { type Calendar, type Day, FIRST_DAY, formatDay, parseDay } from "#service/shop/days.ts";
import { toWholeCents } from "#service/shop/money.ts";

const MAX_ROWS = 500_000;
/**
 * A report without one of these headings is refused as a whole. The other columns may be absent,
 * so the code that reads them has fallbacks.
 */
const REQUIRED_COLUMNS = [
  "settlement_id",
  "transaction_type",
  "amount_type",
  "amount_description",
  "amount",
] as const;
const COLUMNS = {
  settlement_id: {},
  transaction_type: {},
  amount_type: {},
  amount_description: {},
  amount: { type: "amount" },
  currency: {},
  posted_date_time: { type: "day" },
  posted_date: { type: "day" },
  deposit_date: { type: "day" },
  total_amount: { type: "amount" },
  sku: {},
  order_id: {},
  quantity_purchased: { type: "count" },
} satisfies Record<string, Column>;

/**
 * Values are text even in the amount and count columns, and any of them can be missing. That is
 * why parseLine checks their form before it converts them.
 */
type Row = Partial<Record<keyof typeof COLUMNS, string>>;

/**
 * The first match wins, so the order matters: "Storage Fee" has to reach the storage pattern
 * before the general fee pattern, which would match it too.
 */
const CHARGE_KINDS: { pattern: RegExp; kind: ImportedLine["kind"] }[] = [
  { pattern: /storage/i, kind: "storage" },
  { pattern: /advertising/i, kind: "advertising" },
  { pattern: /reimbursement/i, kind: "reimbursement" },
  { pattern: /fee/i, kind: "fee" },
];

/**
 * Times are in UTC, so the day can be different in the marketplace. Spreadsheets write times as "3:15" or "3:15 PM".
 */
function toMarketplaceDay(text: string, { getDayAt }: Calendar): Day {
  // The pattern is anchored at the start only, so text after the time, such as a zone name, is
  // ignored.
  const match = /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d?:\d\d(?::\d\d)?(?: [AP]M)?))?/i.exec(text);
  if (!match) return Number.NaN;
  const date = match[1]!;
  const time = match[2];
  const day = parseDay(date);
  // Formatting the day again has to give the same text. This catches a date that doesn't exist,
  // such as 2023-02-30, if parsing moved it into March.
  if (Number.isNaN(day) || formatDay(day) !== date) return Number.NaN;
  // A date without a time is taken as it stands, because there is no moment to convert to the
  // marketplace's time zone.
  if (!time) return day;
  const timestamp = Date.parse(`${date} ${time} UTC`);
  // A time that can't be read, such as 25:00, doesn't lose the row: the written date is used.
  return Number.isNaN(timestamp) ? day : getDayAt(timestamp);
}

/** Finds out what the row's amount is for, such as a sale, a fee or a promotion. */
function classifyAmount(row: Row, amount: number): Omit<ImportedLine, "key" | "day" | "sku" | "order"> {
  const transactionType = row.transaction_type ?? "";
  const amountType = row.amount_type ?? "";
  const description = row.amount_description ?? "";
  // The match covers the whole text, so a transaction type that merely contains "order" or
  // "refund" is treated as a charge. Charges have no units and keep their full amount.
  if (!/^(order|refund)$/i.test(transactionType)) {
    const charge = CHARGE_KINDS.find(({ pattern }) => pattern.test(`${amountType} ${description}`));
    return { kind: charge?.kind ?? "other", units: 0, amount };
  }
  const kind = /order/i.test(transactionType) ? "sale" : "refund";
  // Promotions, commissions and fees go into their own fields and leave the amount at zero, so
  // they don't mix with the price.
  const emptyLine = { kind, units: 0, amount: 0 } as const;
  if (/promotion/i.test(amountType)) return { ...emptyLine, promotion: amount };
  // This has to come before the fee test: a commission row whose amount type also contains "fee"
  // would otherwise count as fulfilment.
  if (/commission/i.test(description)) return { ...emptyLine, referral: amount };
  if (/fee/i.test(amountType)) return { ...emptyLine, fulfilment: amount };
  // An order can have several rows, such as the price and the shipping. Units are counted on the
  // principal row alone, so an order of 2 with both rows counts 2 units, not 4. An empty quantity
  // counts as 1.
  return {
    ...emptyLine,
    amount,
    units: /principal/i.test(description) ? Number(row.quantity_purchased || 1) : 0,
  };
}

/** Converts a row to a ledger line, or returns what is wrong with the row. */
function parseLine(row: Row, { today, calendar }: Account): Omit<ImportedLine, "key"> | string {
  const amount = row.amount ?? "";
  const quantity = row.quantity_purchased ?? "";
  // Remove the midnight that spreadsheets add to dates.
  const date = row.posted_date?.replace(/ 0?0:00(:00)?$/, "");
  // The column with the time is preferred. A bare date mustn't keep its added midnight, because
  // that would be read as midnight UTC, which is still the previous day in a marketplace west of
  // it.
  const day = toMarketplaceDay(row.posted_date_time || date || "", calendar);
  // Allows at most two decimals, apart from extra zeros: "12.3400" passes, but "12.345" and an
  // empty amount don't.
  if (!/^-?\d{1,9}(\.\d{1,2}0*)?$/.test(amount)) return `"${amount}" isn't an amount.`;
  // An empty quantity passes, because classifyAmount has a default for it. So does "2.0", but not
  // "2.5" or "-1".
  if (!/^\d{0,6}(\.0*)?$/.test(quantity)) return `"${quantity}" isn't a quantity.`;
  // This has to come before the range check, because comparisons with NaN are false and would let
  // the row through.
  if (Number.isNaN(day)) return "The posted date is missing or can't be read.";
  if (day < FIRST_DAY || day >= today)
    return `Only days from ${formatDay(FIRST_DAY)} to yesterday can be imported.`;
  const details = classifyAmount(row, toWholeCents(amount));
  // Sales need a SKU. Refunds and other charges may lack one and then get null.
  if (details.kind === "sale" && !row.sku) return "The SKU is missing.";
  return { day, sku: row.sku || null, order: row.order_id || null, ...details };
}

/** The row about the whole settlement contains its deposit, if there was one. */
const isSummary = (row: Row) => !row.transaction_type && !row.amount;

/**
 * Returns null if there was no deposit, a message if it can't be read, and otherwise the deposit.
 */
function parseDeposit(
  { settlement_id = "", total_amount = "", deposit_date = "" }: Row,
  { calendar }: Account,
): Deposit | string | null {
  // A total that isn't a number passes this line, because NaN <= 0 is false, and is reported as an
  // error below.
  if (!total_amount || Number(total_amount) <= 0) return null;
  // Cutting the text to its first ten characters drops the time, so the deposit day isn't moved to
  // another time zone.
  const day = toMarketplaceDay(deposit_date.slice(0, 10), calendar);
  if (Number.isNaN(day) || Number.isNaN(Number(total_amount))) return "The deposit can't be read.";
  return { settlement: settlement_id, day, amount: toWholeCents(total_amount) };
}

const isTax = (row: Row) => /tax/i.test(`${row.amount_type} ${row.amount_description}`);

/** Reads the rows of a report. Refuses other files. */
async function readReport(file: Blob, { currency, country }: Workspace["marketplace"]) {
  const { headings, records } = await readRecords(file, COLUMNS, { currency, country, maxRows: MAX_ROWS });
  const missingColumn = REQUIRED_COLUMNS.find((column) => !headings[column]);
  if (missingColumn)
    rejectRequest(
      422,
      `This isn't a settlement report: it has no column "${missingColumn.replaceAll("_", "-")}".`,
    );

  // Refuse other currencies, because amounts aren't converted.
  const foreignRow = records.find(({ values }) => (values?.currency || currency).toUpperCase() !== currency);
  if (foreignRow)
    rejectRequest(
      422,
      `This report is in ${foreignRow.originalValues.currency}, but this workspace sells in ${currency}.`,
    );
  return records;
}

/** Converts the rows of a report to ledger lines and deposits. */
function parseRecords(records: readonly TableRecord<keyof typeof COLUMNS>[], account: Account) {
  const lines: ImportedLine[] = [];
  const deposits: Deposit[] = [];
  const errors: string[] = [];
  const settlementIds = new Set<string>();
  const countByContent = new Map<string, number>();
  for (const { line: lineNumber, originalValues, values, error } of records) {
    if (values?.settlement_id) settlementIds.add(values.settlement_id);
    // Uses the original values, because values is missing if the row couldn't be read. Summary
    // rows have to be handled before parseLine, which would report their empty amount as an error.
    if (isSummary(originalValues)) {
      const deposit = values ? parseDeposit(values, account) : error;
      if (typeof deposit === "string") errors.push(`Line ${lineNumber}: ${deposit}`);
      else if (deposit) deposits.push(deposit);
      continue;
    }
    // Tax rows are left out before they are parsed, so they add neither a line nor an error.
    if (isTax(originalValues)) continue;
    const line = values ? parseLine(values, account) : error;
    if (typeof line === "string") {
      errors.push(`Line ${lineNumber}: ${line}`);
      continue;
    }
    // Identical rows in a report are separate charges, so number them.
    const { settlement_id = "", amount_description = "" } = originalValues;
    // The key depends on the row's content, not on its position in the file. Two identical rows
    // end in 1 and 2, and reading the same report again gives the same keys.
    const contentKey = createLineKey(settlement_id, amount_description, line);
    const count = (countByContent.get(contentKey) ?? 0) + 1;
    countByContent.set(contentKey, count);
    lines.push({ ...line, key: `${contentKey} ${count}` });
  }
  return { lines, deposits, errors, settlementIds };
}

/** An import can't be undone, so this refuses reports that seem to be from another seller. */
function rejectUnknownSkus(lines: readonly ImportedLine[], account: Account): void {
  const skus = lines.map(({ sku }) => sku).filter((sku) => sku !== null);
  // One known SKU is enough to accept the report. Reports without any SKUs pass too, as do those
  // of accounts that have never been connected.
  if (account.hasEverConnected && skus.length > 0 && !skus.some((sku) => account.findSku(sku)))
    rejectRequest(
      422,
      `This report's SKUs, such as ${skus[0]}, aren't yours, so it seems to be from another seller. If you sold them before your product list on Amazon begins, add a buy cost for one of them in Inventory first.`,
    );
}

export const settlementImportRoute = post(
  "/finance/settlements/import",
  { permission: "analytics.sync", requirements: ["real"], audit: "settlement.import" },
  async ({ workspace, getUpload, addAuditDetails }): Promise<SettlementImportResult> => {
    const file = getUpload();
    const records = await readReport(file, workspace.marketplace);
    const account = getAccount(workspace);
    const { lines, deposits, errors, settlementIds } = parseRecords(records, account);
    rejectUnknownSkus(lines, account);
    // All refusals come before this line, so a refused report adds nothing. Rows with errors don't
    // stop the import: the other rows are still added.
    const inserted = account.importLines(lines, deposits);
    addAuditDetails({ target: file.name, details: { inserted, errors: errors.length } });
    // With 100 lines, 3 errors and 90 insertions, this reports 103 lines read and 10 duplicates.
    // Tax rows and summary rows without an error aren't counted.
    return {
      lines_read: lines.length + errors.length,
      inserted,
      duplicates_skipped: lines.length - inserted,
      settlement_ids: [...settlementIds],
      errors,
    };
  },
);
