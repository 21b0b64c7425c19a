/** What the two imports share: every row is checked before any is taken. */
import { z } from "zod";
import { plainHeading } from "#core/api/read-csv.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { EXAMPLE_SKU } from "#features/inventory/csv-templates.ts";
import { check } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Column, readRecords } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { accountOf } from "#service/shop/account.ts";
import { rowConflict } from "#service/shop/sku-owner.ts";

const MOST_ROWS = 20_000;

export const wholeCell = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(cell)), rule);

/** A column that exports have, and lists of purchases don't. */
const OF_STOCK_OR_SALES = /^(exportedat|revenue)$/;

/** What a spreadsheet's sums stand beside. */
const TOTAL = /^((grand |sub-?)?totals?|sum|summe|gesamt)\s*:?$/i;

/** Why a row can't be about this SKU. One that nobody knows is taken. */
function skuFault(workspace: Workspace) {
  const names = new Set(accountOf(workspace).skus.flatMap(({ sku, offer }) => (offer ? sku : [])));
  const anyCase = new Map([...names].map((sku) => [sku.toLowerCase(), sku]));
  return (sku = "", asin?: string) => {
    if (names.has(sku)) return rowConflict(workspace, sku, asin);
    const meant = anyCase.get(sku.toLowerCase());
    if (meant) return `You have no “${sku}”, but “${meant}”.`;
    if (sku === EXAMPLE_SKU) return `“${sku}” is the template's example. Take its row out.`;
    return TOTAL.test(sku) ? `“${sku}” is no SKU. Take its row out.` : null;
  };
}

/** An empty cell counts as left out. */
export async function importRows<Name extends string, Row extends z.ZodType<{ sku: string }>>(
  context: Context,
  {
    columns,
    required,
    dated,
    figures = [],
    row,
  }: {
    columns: Record<Name | "sku" | "asin", Column>;
    required: readonly (Name | "sku")[];
    /** May be missing. */
    dated?: Name;
    /** Columns of an export that only inform. */
    figures?: readonly string[];
    row: Row;
  },
  take: (rows: z.output<Row>[]) => Omit<InventoryImportResult, "errors">,
): Promise<InventoryImportResult> {
  const { workspace, upload, note } = context;
  const file = upload();
  const { headings, records, unread } = await readRecords(file, columns, {
    ...workspace.marketplace,
    mostRows: MOST_ROWS,
  });

  const errors: InventoryImportResult["errors"] = [];
  const refuseAll = (error: string) => errors.push({ line: 1, error });
  const rows: z.output<Row>[] = [];
  const faultOf = skuFault(workspace);
  const missing = required.filter((column) => !headings[column]);
  const isOtherList =
    dated && !headings[dated] && unread.some((it) => OF_STOCK_OR_SALES.test(plainHeading(it)));
  if (isOtherList)
    refuseAll(
      "This file lists what you hold or sold, not what you bought. Correct a cost in Inventory, under its SKU's Buy costs. If every row is a purchase that isn't on record yet, add a column purchase_date.",
    );
  else if (missing.length > 0) refuseAll(`The header row has no column ${missing.join(", ")}.`);
  else if (Object.keys(headings).every((it) => it === "sku" || it === "asin"))
    refuseAll("Only the SKUs can be read. Name the other columns as in the template.");

  const namesDays = dated && records.some(({ written }) => written[dated]);
  for (const { line, written, values, refused } of errors.length > 0 ? [] : records) {
    // A date that is written once for several rows stands in the first of them.
    const lacksDay = namesDays && !written[dated];
    const fault = faultOf(written.sku, written.asin);
    if (fault || !values) {
      errors.push({ line, error: refused ?? `sku: ${fault}` });
      continue;
    }
    const result = check(row, Object.fromEntries(Object.entries(values).filter(([, cell]) => cell !== "")));
    if (result.success && !lacksDay) {
      rows.push(result.data);
      continue;
    }
    const problems = (result.error?.issues ?? []).map(({ path, message }) => {
      const column = path[0] as Name;
      return written[column] ? `${column}: ${message.replace(/\.?$/, ".")}` : `${column} is missing.`;
    });
    if (lacksDay) problems.push(`${dated} is missing.`);
    errors.push({ line, error: [...new Set(problems)].join(" ") });
  }

  if (errors.length > 0) {
    note({ target: file.name, details: { imported: 0, refused: errors.length } });
    return { imported: 0, errors };
  }
  const account = accountOf(workspace);
  const unknown = account.hasBusiness ? rows.flatMap(({ sku }) => (account.sku(sku) ? [] : sku)) : [];
  const informing = new Set(figures.map(plainHeading));
  const ignored = unread.filter((heading) => !informing.has(plainHeading(heading)));
  const outcome = take(rows);
  note({ target: file.name, details: { imported: outcome.imported, refused: 0 } });
  return { ...outcome, unknown: [...new Set(unknown)], ignored, errors };
}
