/** Imports a file of buy costs or restock settings. All rows are checked before any is imported. */
import { z } from "zod";
import { normalizeHeading } from "#core/api/read-csv.ts";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { validate } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import { getAccount } from "#service/shop/account.ts";

const MAX_ROWS = 20_000;

/**
 * Leaves undefined alone, so that a missing cell is reported as missing or accepted as optional.
 * Text that isn't a number becomes NaN, which the rule refuses. Number("") would be 0, but
 * parseRow removes empty cells first.
 */
export const createNumberCellSchema = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(cell)), rule);

interface ImportOptions<Name extends string, Row> {
  columns: Record<Name | "sku" | "asin", Column>;
  required: readonly (Name | "sku")[];
  /** Columns of an export that are for information only. */
  infoColumns?: readonly string[];
  rowSchema: Row;
}

/**
 * Saves all rows or none: saveRows runs only after the header and each row have passed. It gets
 * the validated rows and returns its own counts, to which the notes about SKUs and headings are
 * added.
 */
export async function importRows<Name extends string, Row extends z.ZodType<{ sku: string }>>(
  context: Context,
  { columns, required, infoColumns = [], rowSchema }: ImportOptions<Name, Row>,
  saveRows: (rows: z.output<Row>[]) => Omit<InventoryImportResult, "errors">,
): Promise<InventoryImportResult> {
  const { workspace, getUpload, addAuditDetails } = context;
  const file = getUpload();
  const { headings, records, ignoredHeadings } = await readRecords(file, columns, {
    ...workspace.marketplace,
    maxRows: MAX_ROWS,
  });

  const errors: InventoryImportResult["errors"] = [];
  const rows: z.output<Row>[] = [];
  const headerError = findHeaderError(Object.keys(headings), required);
  if (headerError) errors.push({ line: 1, error: headerError });
  else
    for (const record of records) {
      const { row, error } = parseRow(record, rowSchema);
      if (error === undefined) rows.push(row);
      else errors.push({ line: record.line, error });
    }

  if (errors.length > 0) {
    // Refused files are audited too, with the number of errors.
    addAuditDetails({ target: file.name, details: { imported: 0, refused: errors.length } });
    return { imported: 0, errors };
  }
  const account = getAccount(workspace);
  // Checked before saveRows, because saving a row can make its SKU known. An account that was
  // never connected has no listings to compare with, so nothing is reported.
  const unknownSkus = account.hasEverConnected
    ? rows.map(({ sku }) => sku).filter((sku) => !account.findSku(sku))
    : [];
  // Both sides are normalized, so differences in spelling that normalization removes don't matter.
  const infoHeadings = new Set(infoColumns.map(normalizeHeading));
  const unexpectedHeadings = ignoredHeadings.filter(
    (heading) => !infoHeadings.has(normalizeHeading(heading)),
  );
  const importResult = saveRows(rows);
  addAuditDetails({ target: file.name, details: { imported: importResult.imported, refused: 0 } });
  return { ...importResult, unknown: [...new Set(unknownSkus)], ignored: unexpectedHeadings, errors };
}

function findHeaderError(foundColumns: readonly string[], required: readonly string[]): string | undefined {
  // These are the recognized column names, not the headings as written in the file.
  const missingColumns = required.filter((column) => !foundColumns.includes(column));
  if (missingColumns.length > 0) return `The header row has no column ${missingColumns.join(", ")}.`;
  // A file with nothing but SKUs would pass the check above if only sku is required, yet it would
  // change nothing.
  if (foundColumns.every((column) => column === "sku" || column === "asin"))
    return "Only the SKUs can be read. Name the other columns as in the template.";
  return undefined;
}

/** Validates a row. Empty cells count as missing. */
function parseRow<Row extends z.ZodType>(
  { originalValues, values, error }: TableRecord<string>,
  rowSchema: Row,
): { row: z.output<Row>; error?: undefined } | { row?: undefined; error: string } {
  if (error !== undefined) return { error };
  // Without this, an empty optional cell would be validated as text and refused.
  const filledCells = Object.entries(values).filter(([, cell]) => cell !== "");
  const result = validate(rowSchema, Object.fromEntries(filledCells));
  if (result.success) return { row: result.data };
  // A cell that was empty in the file is reported as missing instead of with the rule's message.
  // Other messages get exactly one period at the end, so several can be joined into sentences.
  const problems = result.error.issues.map(({ path, message }) => {
    const column = String(path[0]);
    return originalValues[column] ? `${column}: ${message.replace(/\.?$/, ".")}` : `${column} is missing.`;
  });
  // Two issues can produce the same sentence, which is then shown once.
  return { error: [...new Set(problems)].join(" ") };
}
