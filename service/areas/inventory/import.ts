/** What the two imports share: every row is checked before any is taken. */
import { z } from "zod";
import type { InventoryImportResult } from "#core/api/records/inventory.ts";
import { check } from "#service/kernel/plain-words.ts";
import type { Context } from "#service/kernel/route.ts";
import { readRecords } from "#service/kernel/tables.ts";
import { ungrouped } from "#ui/controls/typed-text.ts";

const MOST_ROWS = 20_000;

/** "$1,250.00" and "10%" are numbers. */
const bare = (cell: unknown) =>
  typeof cell === "string" ? ungrouped(cell.replace(/\$\s*|\s*%/g, "").trim()) : cell;

export const decimalCell = <Rule extends z.ZodType>(rule: Rule) => z.preprocess(bare, rule);

export const wholeCell = <Rule extends z.ZodType>(rule: Rule) =>
  z.preprocess((cell) => (cell === undefined ? cell : Number(bare(cell))), rule);

/** An empty cell counts as left out. */
export async function importRows<Row extends z.ZodType>(
  { upload, note }: Context,
  { required, row }: { required: readonly string[]; row: Row },
  take: (rows: z.output<Row>[]) => void,
): Promise<InventoryImportResult> {
  const file = upload();
  const { columns, records } = await readRecords(file, MOST_ROWS);
  const errors: InventoryImportResult["errors"] = [];
  const rows: z.output<Row>[] = [];
  const missing = required.filter((column) => !columns.includes(column));
  if (missing.length > 0)
    errors.push({ line: 1, error: `The header row has no column ${missing.join(", ")}.` });

  for (const { line, values, overflows } of missing.length > 0 ? [] : records) {
    // An unquoted 1,250.00 would else be taken for 1.
    if (overflows) {
      errors.push({ line, error: "More cells than the header row. Put a value with a comma in quotes." });
      continue;
    }
    const result = check(row, Object.fromEntries(Object.entries(values).filter(([, cell]) => cell !== "")));
    if (result.success) {
      rows.push(result.data);
      continue;
    }
    const problems = result.error.issues.map(({ path, message }) => {
      const column = String(path[0]);
      return values[column] ? `${column}: ${message.replace(/\.?$/, ".")}` : `${column} is missing.`;
    });
    errors.push({ line, error: [...new Set(problems)].join(" ") });
  }

  const imported = errors.length > 0 ? 0 : rows.length;
  if (imported > 0) take(rows);
  note({ target: file.name, details: { imported, refused: errors.length } });
  return { imported, errors };
}
