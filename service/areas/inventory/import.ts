/** Imports a file of buy costs or restock settings. All rows are checked before any is imported. */
import { z } from "zod";
import { normalizeHeading } from "#core/api/read-csv.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { validate } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Column, readRecords } from "#service/kernel/tables.ts";
import { getAccount } from "#service/shop/account.ts";

const MAX_ROWS = 20_000;

export const createNumberCellSchema = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(cell)), rule);

/** Empty cells count as missing. */
export async function importRows<Name extends string, Row extends z.ZodType<{ sku: string }>>(
  context: Context,
  {
    columns,
    required,
    infoColumns = [],
    rowSchema,
  }: {
    columns: Record<Name | "sku" | "asin", Column>;
    required: readonly (Name | "sku")[];
    /** Columns of an export that are for information only. */
    infoColumns?: readonly string[];
    rowSchema: Row;
  },
  saveRows: (rows: z.output<Row>[]) => Omit<InventoryImportResult, "errors">,
): Promise<InventoryImportResult> {
  const { workspace, getUpload, addAuditDetails } = context;
  const file = getUpload();
  const { headings, records, ignoredHeadings } = await readRecords(file, columns, {
    ...workspace.marketplace,
    maxRows: MAX_ROWS,
  });

  const errors: InventoryImportResult["errors"] = [];
  const addFileError = (error: string) => errors.push({ line: 1, error });
  const rows: z.output<Row>[] = [];
  const missingColumns = required.filter((column) => !headings[column]);
  if (missingColumns.length > 0) addFileError(`The header row has no column ${missingColumns.join(", ")}.`);
  else if (Object.keys(headings).every((it) => it === "sku" || it === "asin"))
    addFileError("Only the SKUs can be read. Name the other columns as in the template.");

  for (const { line, originalValues, values, error: readError } of errors.length > 0 ? [] : records) {
    if (readError !== undefined) {
      errors.push({ line, error: readError });
      continue;
    }
    const result = validate(
      rowSchema,
      Object.fromEntries(Object.entries(values).filter(([, cell]) => cell !== "")),
    );
    if (result.success) {
      rows.push(result.data);
      continue;
    }
    const problems = result.error.issues.map(({ path, message }) => {
      const column = path[0] as Name;
      return originalValues[column] ? `${column}: ${message.replace(/\.?$/, ".")}` : `${column} is missing.`;
    });
    errors.push({ line, error: [...new Set(problems)].join(" ") });
  }

  if (errors.length > 0) {
    addAuditDetails({ target: file.name, details: { imported: 0, refused: errors.length } });
    return { imported: 0, errors };
  }
  const account = getAccount(workspace);
  const unknownSkus = account.hasBusiness ? rows.flatMap(({ sku }) => (account.findSku(sku) ? [] : sku)) : [];
  const infoHeadings = new Set(infoColumns.map(normalizeHeading));
  const unexpectedHeadings = ignoredHeadings.filter(
    (heading) => !infoHeadings.has(normalizeHeading(heading)),
  );
  const importResult = saveRows(rows);
  addAuditDetails({ target: file.name, details: { imported: importResult.imported, refused: 0 } });
  return { ...importResult, unknown: [...new Set(unknownSkus)], ignored: unexpectedHeadings, errors };
}
