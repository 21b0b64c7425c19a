/** Imports a file of buy costs or restock settings. All rows are checked before any is imported. */
import { z } from "zod";
import { plainHeading } from "#core/api/read-csv.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { check } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Column, readRecords } from "#service/kernel/tables.ts";
import { accountOf } from "#service/shop/account.ts";

const MOST_ROWS = 20_000;

export const wholeCell = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(cell)), rule);

/** Empty cells count as missing. */
export async function importRows<Name extends string, Row extends z.ZodType<{ sku: string }>>(
  context: Context,
  {
    columns,
    required,
    figures = [],
    row,
  }: {
    columns: Record<Name | "sku" | "asin", Column>;
    required: readonly (Name | "sku")[];
    /** Columns of an export that are for information only. */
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
  const missing = required.filter((column) => !headings[column]);
  if (missing.length > 0) refuseAll(`The header row has no column ${missing.join(", ")}.`);
  else if (Object.keys(headings).every((it) => it === "sku" || it === "asin"))
    refuseAll("Only the SKUs can be read. Name the other columns as in the template.");

  for (const { line, written, values, refused } of errors.length > 0 ? [] : records) {
    if (refused !== undefined) {
      errors.push({ line, error: refused });
      continue;
    }
    const result = check(row, Object.fromEntries(Object.entries(values).filter(([, cell]) => cell !== "")));
    if (result.success) {
      rows.push(result.data);
      continue;
    }
    const problems = result.error.issues.map(({ path, message }) => {
      const column = path[0] as Name;
      return written[column] ? `${column}: ${message.replace(/\.?$/, ".")}` : `${column} is missing.`;
    });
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
