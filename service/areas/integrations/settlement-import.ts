/** Imports Amazon's settlement reports, which have a row for every price, fee and charge. */
import type { SettlementImportResult } from "#core/api/records/business.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { post } from "#service/kernel/route.ts";
import { type Column, readRecords } from "#service/kernel/tables.ts";
import { type Account, accountOf } from "#service/shop/account.ts";
import type { Deposit } from "#service/shop/books.ts";
import { type ImportedLine, lineKey } from "#service/shop/changes.ts";
import { type Calendar, type Day, dayText, FIRST_DAY, parseDay } from "#service/shop/days.ts";
import { centsOf } from "#service/shop/money.ts";

const MOST_ROWS = 500_000;
const NEEDED = ["settlement_id", "transaction_type", "amount_type", "amount_description", "amount"] as const;
const COLUMNS = {
  settlement_id: {},
  transaction_type: {},
  amount_type: {},
  amount_description: {},
  amount: { holds: "amount" },
  currency: {},
  posted_date_time: { holds: "day" },
  posted_date: { holds: "day" },
  deposit_date: { holds: "day" },
  total_amount: { holds: "amount" },
  sku: {},
  order_id: {},
  quantity_purchased: { holds: "count" },
} satisfies Record<string, Column>;

type Row = Partial<Record<keyof typeof COLUMNS, string>>;

const CHARGES: [words: RegExp, kind: ImportedLine["kind"]][] = [
  [/storage/i, "storage"],
  [/advertising/i, "advertising"],
  [/reimbursement/i, "reimbursement"],
  [/fee/i, "fee"],
];

/**
 * Times are in UTC, so the day can be different in the marketplace. Spreadsheets write times as "3:15" or "3:15 PM".
 */
function dayOf(text: string, { dayAt }: Calendar): Day {
  const [, date = "", time] =
    /^(\d{4}-\d\d-\d\d)(?:[ T](\d\d?:\d\d(?::\d\d)?(?: [AP]M)?))?/i.exec(text) ?? [];
  const day = parseDay(date);
  if (Number.isNaN(day) || dayText(day) !== date) return Number.NaN;
  const moment = Date.parse(`${date} ${time} UTC`);
  return Number.isNaN(moment) ? day : dayAt(moment);
}

/** Finds out what the row's amount is for, such as a sale, a fee or a promotion. */
function figuresOf(row: Row, amount: number): Omit<ImportedLine, "key" | "day" | "sku" | "order"> {
  const {
    transaction_type: transaction = "",
    amount_type: type = "",
    amount_description: description = "",
  } = row;
  if (!/^(order|refund)$/i.test(transaction)) {
    const [, kind = "other"] = CHARGES.find(([words]) => words.test(`${type} ${description}`)) ?? [];
    return { kind, units: 0, amount };
  }
  const nothing = { kind: /order/i.test(transaction) ? "sale" : "refund", units: 0, amount: 0 } as const;
  if (/promotion/i.test(type)) return { ...nothing, promotion: amount };
  if (/commission/i.test(description)) return { ...nothing, referral: amount };
  if (/fee/i.test(type)) return { ...nothing, fulfilment: amount };
  return {
    ...nothing,
    amount,
    units: /principal/i.test(description) ? Number(row.quantity_purchased || 1) : 0,
  };
}

/** Converts a row to a ledger line, or returns what is wrong with the row. */
function lineOf(row: Row, { today, calendar }: Account): Omit<ImportedLine, "key"> | string {
  const { amount = "", quantity_purchased: quantity = "" } = row;
  // Remove the midnight that spreadsheets add to dates.
  const date = row.posted_date?.replace(/ 0?0:00(:00)?$/, "");
  const day = dayOf(row.posted_date_time || date || "", calendar);
  if (!/^-?\d{1,9}(\.\d{1,2}0*)?$/.test(amount)) return `"${amount}" isn't an amount.`;
  if (!/^\d{0,6}(\.0*)?$/.test(quantity)) return `"${quantity}" isn't a quantity.`;
  if (Number.isNaN(day)) return "The posted date is missing or can't be read.";
  if (day < FIRST_DAY || day >= today)
    return `Only days from ${dayText(FIRST_DAY)} to yesterday can be imported.`;
  const figures = figuresOf(row, centsOf(amount));
  if (figures.kind === "sale" && !row.sku) return "The SKU is missing.";
  return { day, sku: row.sku || null, order: row.order_id || null, ...figures };
}

/** The row about the whole settlement contains its deposit, if there was one. */
const isSummary = (row: Row) => !row.transaction_type && !row.amount;

function depositOf(
  { settlement_id = "", total_amount = "", deposit_date = "" }: Row,
  { calendar }: Account,
): Deposit | string | null {
  if (!total_amount || Number(total_amount) <= 0) return null;
  const day = dayOf(deposit_date.slice(0, 10), calendar);
  if (Number.isNaN(day) || Number.isNaN(Number(total_amount))) return "The deposit can't be read.";
  return { settlement: settlement_id, day, amount: centsOf(total_amount) };
}

const isTax = (row: Row) => /tax/i.test(`${row.amount_type} ${row.amount_description}`);

export const settlementImport = post(
  "/finance/settlements/import",
  { right: "analytics.sync", needs: ["real"], audit: "settlement.import" },
  async ({ workspace, upload, note }): Promise<SettlementImportResult> => {
    const file = upload();
    const { currency } = workspace.marketplace;
    const { headings, records } = await readRecords(file, COLUMNS, {
      ...workspace.marketplace,
      mostRows: MOST_ROWS,
    });
    const missing = NEEDED.find((column) => !headings[column]);
    if (missing)
      refuse(422, `This isn't a settlement report: it has no column "${missing.replaceAll("_", "-")}".`);

    // Refuse other currencies, because amounts aren't converted.
    const foreign = records.find(({ values }) => (values?.currency || currency).toUpperCase() !== currency);
    if (foreign)
      refuse(422, `This report is in ${foreign.written.currency}, but this workspace sells in ${currency}.`);

    const account = accountOf(workspace);
    const lines: ImportedLine[] = [];
    const deposits: Deposit[] = [];
    const errors: string[] = [];
    const seen = new Map<string, number>();
    for (const { line: number, written, values, refused } of records) {
      if (isSummary(written)) {
        const deposit = values ? depositOf(values, account) : refused;
        if (typeof deposit === "string") errors.push(`Line ${number}: ${deposit}`);
        else if (deposit) deposits.push(deposit);
        continue;
      }
      if (isTax(written)) continue;
      const line = values ? lineOf(values, account) : refused;
      if (typeof line === "string") {
        errors.push(`Line ${number}: ${line}`);
        continue;
      }
      // Identical rows in a report are separate charges, so number them.
      const { settlement_id: settlement = "", amount_description: description = "" } = written;
      const content = lineKey(settlement, description, line);
      seen.set(content, (seen.get(content) ?? 0) + 1);
      lines.push({ ...line, key: `${content} ${seen.get(content)}` });
    }

    const skus = lines.flatMap(({ sku }) => sku ?? []);
    // An import can't be undone, so refuse reports that seem to be from another seller.
    if (account.hasBusiness && skus.length > 0 && !skus.some((sku) => account.sku(sku)))
      refuse(
        422,
        `This report's SKUs, such as ${skus[0]}, aren't yours, so it seems to be from another seller. If you sold them before your product list on Amazon begins, add a buy cost for one of them in Inventory first.`,
      );

    const inserted = account.importLines(lines, deposits);
    note({ target: file.name, details: { inserted, errors: errors.length } });
    return {
      lines_read: lines.length + errors.length,
      inserted,
      duplicates_skipped: lines.length - inserted,
      settlement_ids: [...new Set(records.flatMap(({ values }) => values?.settlement_id || []))],
      errors,
    };
  },
);
