/** What the two imports share: every row is checked before any is taken. */
import { z } from "zod";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { accountOf } from "#service/account/account.ts";
import { check } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { type Column, readRecords } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const MOST_ROWS = 20_000;

export const wholeCell = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(cell)), rule);

/** Tells of a SKU that a spreadsheet took for a number: it loses its leading zeros, or all but its first digits. */
function skuDamage(workspace: Workspace) {
  const known = new Set(accountOf(workspace).skus.flatMap(({ sku, offer }) => (offer ? sku : [])));
  const whole = new Map([...known].map((sku) => [sku.replace(/^0+/, ""), sku]));
  return (sku = "") => {
    if (known.has(sku)) return;
    const meant = whole.get(sku);
    if (meant) return `sku: You have no “${sku}”, but “${meant}”. Put its leading zeros back.`;
    if (/^\d\.\d+E\+\d+$/i.test(sku)) return `sku: A spreadsheet shortened “${sku}”. Put the whole SKU back.`;
  };
}

/** An empty cell counts as left out. */
export async function importRows<Name extends string, Row extends z.ZodType>(
  { workspace, upload, note }: Context,
  {
    columns,
    required,
    row,
  }: { columns: Record<Name | "sku", Column>; required: readonly (Name | "sku")[]; row: Row },
  take: (rows: z.output<Row>[]) => void,
): Promise<InventoryImportResult> {
  const file = upload();
  const { headings, records } = await readRecords(file, columns, { mostRows: MOST_ROWS });
  const errors: InventoryImportResult["errors"] = [];
  const rows: z.output<Row>[] = [];
  const damageOf = skuDamage(workspace);
  const missing = required.filter((column) => !headings[column]);
  if (missing.length > 0)
    errors.push({ line: 1, error: `The header row has no column ${missing.join(", ")}.` });

  for (const { line, written, values, refused } of missing.length > 0 ? [] : records) {
    const reason = refused ?? damageOf(written.sku);
    if (reason || !values) {
      errors.push({ line, error: reason! });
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

  const imported = errors.length > 0 ? 0 : rows.length;
  if (imported > 0) take(rows);
  note({ target: file.name, details: { imported, refused: errors.length } });
  return { imported, errors };
}
