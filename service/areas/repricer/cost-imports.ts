import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  CostImportPreview,
  CostImportProblem,
  CostImportRecord,
  CostImportResult,
  CostImportSource,
} from "#core/api/records/repricer.ts";
import { COST_COLUMN_NAMES } from "#features/repricer/cost-columns.ts";
import { iso } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { found, parse, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { money } from "#service/shop/money.ts";
import { rowConflict } from "#service/shop/sku-owner.ts";
import { type Changes, change, costCents, objection, priceCents, warningsOf } from "./changes.ts";
import { currencyOf, type Listing, listingsOf } from "./listings.ts";

export const COST_IMPORT_SOURCES: CostImportSource[] = [
  { source: "generic", label: "Any CSV" },
  ...["InventoryLab", "ScanPower", "RestockPro", "Boxem", "Sellerboard"].map((label) => ({
    source: label.toLowerCase(),
    label,
  })),
];

const COLUMNS = {
  sku: { named: COST_COLUMN_NAMES.sku },
  asin: { named: COST_COLUMN_NAMES.asin },
  buy_cost: { named: COST_COLUMN_NAMES.buy_cost, holds: "amount" },
  additional_costs: { named: COST_COLUMN_NAMES.additional_costs, holds: "amount" },
  min_price: { named: COST_COLUMN_NAMES.min_price, holds: "amount" },
  max_price: { named: COST_COLUMN_NAMES.max_price, holds: "amount" },
  map_price: { named: COST_COLUMN_NAMES.map_price, holds: "amount" },
  date: { named: COST_COLUMN_NAMES.date, holds: "day" },
} satisfies Record<keyof typeof COST_COLUMN_NAMES, Column>;

type Cells = Partial<Record<keyof typeof COLUMNS, string>>;

const AMOUNTS = [
  ["buy_cost", "buyCost", costCents],
  ["additional_costs", "additionalCosts", costCents],
  ["min_price", "min", priceCents],
  ["max_price", "max", priceCents],
  ["map_price", "map", priceCents],
] as const;

interface CostFile {
  kind: string;
  filename: string;
  columns: Cells;
  rows: TableRecord<keyof Cells>[];
}

function mappingOf(form: FormData): Record<string, string> {
  let sent: unknown;
  try {
    sent = JSON.parse(String(form.get("mapping") ?? "{}"));
  } catch {
    refuse(422, "The column mapping can't be read.");
  }
  return parse(z.record(z.string(), z.string()), sent, "body");
}

async function readCostFile({
  workspace,
  upload,
  form,
  params,
}: Context & { params: { source: string } }): Promise<CostFile> {
  const { label } = found(
    COST_IMPORT_SOURCES.find((it) => it.source === params.source),
    "That source doesn't exist.",
  );
  const file = upload();
  const { headings, records } = await readRecords(file, COLUMNS, {
    country: workspace.marketplace.country,
    currency: currencyOf(workspace),
    chosen: mappingOf(form),
  });
  return { kind: label, filename: file.name, columns: headings, rows: records };
}

interface CheckedRow {
  line: number;
  cells: Cells;
  listing?: Listing;
  changes: Changes;
  problem?: CostImportProblem;
  /** Whether this is the SKU's row with the latest date. The import ignores the SKU's other rows. */
  isLatest?: boolean;
}

function checkRows(workspace: Workspace, { rows }: CostFile): CheckedRow[] {
  const bySku = new Map(listingsOf(workspace).map((it) => [it.settings.sku, it]));
  const checked = rows.map(({ line, written, values, refused }) => {
    const { sku = "" } = written;
    const row: CheckedRow = { line, cells: { ...written }, listing: bySku.get(sku), changes: {} };
    if (!values) {
      row.problem = problemOf(row, "unreadable", refused);
      return row;
    }
    const fault = (code: string, error: string) => {
      row.problem ??= problemOf(row, code, error);
    };
    row.cells.date = values.date;
    if (values.date && !/^\d{4}-/.test(values.date))
      fault("not_a_date", `“${values.date}” is not a date. Write it as YYYY-MM-DD.`);
    if (!sku) fault("no_sku", "The SKU is missing.");
    const conflict = rowConflict(workspace, sku, written.asin);
    if (conflict) fault("other_product", conflict);
    for (const [field, name, schema] of AMOUNTS) {
      if (!values[field]) continue;
      const { data } = schema.safeParse(values[field]);
      if (data === undefined) fault("not_an_amount", `“${written[field]}” is not an amount.`);
      else [row.changes[name], row.cells[field]] = [data, money(data)];
    }
    const reason = row.listing && objection(row.listing, row.changes);
    if (reason) fault("min_above_max", reason);
    return row;
  });
  const latest = new Map<Listing, CheckedRow>();
  for (const row of checked) {
    const other = row.listing && latest.get(row.listing);
    if (row.listing && (row.cells.date ?? "") >= (other?.cells.date ?? "")) latest.set(row.listing, row);
  }
  for (const row of latest.values()) row.isLatest = true;
  return checked;
}

function problemsOf(rows: readonly CheckedRow[]): CostImportProblem[] {
  if (rows.every(({ problem, changes }) => !problem && Object.keys(changes).length === 0))
    return [{ code: "no_amounts", error: "No costs or prices found. Choose the columns that contain them." }];
  return [
    ...rows.flatMap(({ problem }) => problem ?? []),
    ...rows.filter(applies).flatMap((row) => {
      const warnings = warningsOf(row.listing!, row.changes);
      return warnings.length > 0 ? problemOf(row, "warning", `${warnings.join("; ")}.`) : [];
    }),
  ];
}

const problemOf = ({ line, cells }: CheckedRow, code: string, error: string): CostImportProblem => ({
  line,
  sku: cells.sku || null,
  code,
  error,
});

const applies = ({ isLatest, problem, changes }: CheckedRow) =>
  isLatest && !problem && Object.keys(changes).length > 0;

const imports = stateOf("repricer.imports", (_: Workspace): CostImportRecord[] => []);

const importCosts = job(
  "repricer.cost-import",
  2000,
  ({ workspace, now }, file: CostFile): CostImportResult => {
    const rows = checkRows(workspace, file);
    const errors = problemsOf(rows);
    const applied = rows.filter(applies);
    for (const { listing, changes } of applied) change(listing!, changes, now);
    const status = applied.length === 0 ? "failed" : errors.length > 0 ? "partial" : "succeeded";
    // `created` is always 0, because an import only changes existing listings.
    const outcome = { status, updated: applied.length, created: 0 };
    const { kind, filename } = file;
    imports(workspace).unshift({
      ...outcome,
      id: randomUUID(),
      kind,
      filename,
      rows: rows.length,
      created_at: iso(now),
    });
    return { ...outcome, errors };
  },
);

export const costImportRoutes = [
  get("/repricer/imports", "repricer.see", ({ workspace }) => imports(workspace).slice(0, 20)),
  post(
    "/repricer/imports/:source/preview",
    { right: "repricer.preview", audit: false },
    async (context): Promise<CostImportPreview> => {
      const { workspace } = context;
      const file = await readCostFile(context);
      const rows = checkRows(workspace, file);
      const errors = problemsOf(rows);
      return {
        rows: rows.length,
        matched: rows.filter(({ listing }) => listing).length,
        unmatched: rows.filter(({ listing, cells }) => cells.sku && !listing).length,
        refused: errors.filter(({ code }) => code === "min_above_max").length,
        errors,
        status: rows.some(applies) ? "ready" : "failed",
        columns: file.columns,
        // Leave out rows that aren't imported, except those with a min above their max. The page would mark any others
        // as "OK".
        sample: rows
          .filter((row) => applies(row) || row.problem?.code === "min_above_max")
          .slice(0, 10)
          .map(({ line, cells }) => ({ ...cells, line })),
      };
    },
  ),
  post(
    "/repricer/imports/:source",
    { right: "repricer.configure", audit: "repricer.import_costs" },
    async (context) => {
      const file = await readCostFile(context);
      context.note({ target: file.filename });
      return importCosts.orAtOnce(context, file);
    },
  ),
];
