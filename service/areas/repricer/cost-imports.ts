/*
 * Imports costs and price limits for repricer listings from an uploaded file, and keeps a history
 * of imports for each workspace. Both the preview and the import read the file with readCostFile,
 * check it with checkRows and collect messages with getProblems; only the job then saves. Each
 * listing takes its values from a single row, the one with the latest date, and isImportable
 * decides whether that row may be saved. The marking therefore has to come before anything that
 * calls isImportable.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  CostImportPreview,
  CostImportProblem,
  CostImportRecord,
  CostImportResult,
  CostImportSource,
} from "#core/api/records/repricer.ts";
import { COST_COLUMN_PATTERNS } from "#features/repricer/cost-columns.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { parseOrReject, rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { findRowConflict } from "#service/shop/sku-owner.ts";
import { formatNames } from "#shared/format.ts";
import {
  applyChanges,
  costCentsSchema,
  findObjection,
  getWarnings,
  type ListingChanges,
  priceCentsSchema,
} from "./changes.ts";
import { createCurrencyLookup, getRepricedListings, type Listing } from "./listings.ts";

/**
 * The lowercase label serves as the id in the route. The source doesn't affect how a file is read:
 * it only has to exist, and its label is stored as the import's kind.
 */
export const COST_IMPORT_SOURCES: CostImportSource[] = [
  { source: "generic", label: "Any CSV" },
  ...["InventoryLab", "ScanPower", "RestockPro", "Boxem", "Sellerboard"].map((label) => ({
    source: label.toLowerCase(),
    label,
  })),
];

/**
 * The satisfies clause ties these keys to the shared patterns, so a pattern added there without a
 * column here fails type checking.
 */
const COLUMNS = {
  sku: { headingPattern: COST_COLUMN_PATTERNS.sku },
  asin: { headingPattern: COST_COLUMN_PATTERNS.asin },
  buy_cost: { headingPattern: COST_COLUMN_PATTERNS.buy_cost, type: "amount" },
  additional_costs: { headingPattern: COST_COLUMN_PATTERNS.additional_costs, type: "amount" },
  min_price: { headingPattern: COST_COLUMN_PATTERNS.min_price, type: "amount" },
  max_price: { headingPattern: COST_COLUMN_PATTERNS.max_price, type: "amount" },
  map_price: { headingPattern: COST_COLUMN_PATTERNS.map_price, type: "amount" },
  date: { headingPattern: COST_COLUMN_PATTERNS.date, type: "day" },
} satisfies Record<keyof typeof COST_COLUMN_PATTERNS, Column>;

type Cells = Partial<Record<keyof typeof COLUMNS, string>>;

/** The columns with amounts, the settings that they change, and how to read them. */
const AMOUNT_COLUMNS = [
  ["buy_cost", "buyCost", costCentsSchema],
  ["additional_costs", "additionalCosts", costCentsSchema],
  ["min_price", "min", priceCentsSchema],
  ["max_price", "max", priceCentsSchema],
  ["map_price", "map", priceCentsSchema],
] as const;

interface CostFile {
  kind: string;
  filename: string;
  columns: Cells;
  rows: TableRecord<keyof Cells>[];
}

/**
 * A form without a mapping counts as an empty one. Text that isn't JSON is refused in the catch,
 * and JSON of the wrong shape, such as {"sku": 3}, by parseOrReject.
 */
function parseMapping(form: FormData): Record<string, string> {
  let mapping: unknown;
  try {
    mapping = JSON.parse(String(form.get("mapping") ?? "{}"));
  } catch {
    rejectRequest(422, "The column mapping can't be read.");
  }
  return parseOrReject(z.record(z.string(), z.string()), mapping, "body");
}

/**
 * Doesn't check which columns were found. A file without usable amounts gets through and is
 * reported later by getProblems.
 */
async function readCostFile({
  workspace,
  getUpload,
  form,
  params,
}: Context & { params: { source: string } }): Promise<CostFile> {
  const { label } = requireFound(
    COST_IMPORT_SOURCES.find((it) => it.source === params.source),
    "That source doesn't exist.",
  );
  const file = getUpload();
  const { headings, records } = await readRecords(file, COLUMNS, {
    country: workspace.marketplace.country,
    currency: createCurrencyLookup(workspace),
    chosenHeadings: parseMapping(form),
  });
  return { kind: label, filename: file.name, columns: headings, rows: records };
}

interface CheckedRow {
  line: number;
  /**
   * Starts as the file's own text. checkRow then replaces the date and the readable amounts with
   * the values it understood, which the preview shows in its sample.
   */
  cells: Cells;
  listing?: Listing;
  /**
   * May hold the good amounts of a row that also has a problem, so check isImportable before
   * saving them.
   */
  changes: ListingChanges;
  problem?: CostImportProblem;
  /** Whether this is the SKU's row with the latest date. The import ignores the SKU's other rows. */
  isLatest?: boolean;
}

function checkRow(
  workspace: Workspace,
  { line, originalValues, values, error: readError }: CostFile["rows"][number],
  listing: Listing | undefined,
): CheckedRow {
  const row: CheckedRow = { line, cells: { ...originalValues }, listing, changes: {} };
  if (!values) {
    row.problem = createProblem(row, "unreadable", readError);
    return row;
  }
  /** Only keeps the row's first problem. */
  const addProblem = (code: string, error: string) => {
    // The order of the checks below decides which problem is reported: a row with a bad date and
    // no SKU gets not_a_date.
    row.problem ??= createProblem(row, code, error);
  };
  const { sku = "" } = originalValues;
  // markLatestRows compares these dates as text, so it needs the reader's value and not the text
  // from the file.
  row.cells.date = values.date;
  if (values.date && !/^\d{4}-/.test(values.date))
    addProblem("not_a_date", `“${values.date}” is not a date. Write it as YYYY-MM-DD.`);
  if (!sku) addProblem("no_sku", "The SKU is missing.");
  const conflict = findRowConflict(workspace, sku, originalValues.asin);
  if (conflict) addProblem("other_product", conflict);
  for (const [column, setting, schema] of AMOUNT_COLUMNS) {
    // An empty cell adds no change, so the listing keeps its current value.
    if (!values[column]) continue;
    const { data: cents } = schema.safeParse(values[column]);
    // Compared with undefined because an amount of 0 cents is falsy too, but isn't a failed
    // reading.
    if (cents === undefined) {
      addProblem("not_an_amount", `“${originalValues[column]}” is not an amount.`);
      continue;
    }
    row.changes[setting] = cents;
    row.cells[column] = centsToAmount(cents);
  }
  // The changes hold only costs and price limits, so the objections about strategies and priority
  // can't occur here. The one left is a min above the max, which is why the code is fixed.
  const objection = listing && findObjection(listing, row.changes);
  if (objection) addProblem("min_above_max", objection);
  return row;
}

/** Marks each listing's row with the latest date. If several rows have that date, the last one counts. */
function markLatestRows(rows: readonly CheckedRow[]): void {
  // Rows for the same SKU share one listing object, so the object itself can be the key. A row
  // with a problem can also win, and then no older row takes its place.
  const latestRowByListing = new Map<Listing, CheckedRow>();
  for (const row of rows) {
    if (!row.listing) continue;
    const latestDate = latestRowByListing.get(row.listing)?.cells.date ?? "";
    // A missing date counts as empty text and sorts before any real one. With rows dated
    // 2025-03-01, none and 2025-03-01, the second loses to the first, and the third wins the tie.
    if ((row.cells.date ?? "") >= latestDate) latestRowByListing.set(row.listing, row);
  }
  for (const row of latestRowByListing.values()) row.isLatest = true;
}

/**
 * The latest row for a listing is only known once all rows are checked, so marking is a separate
 * step.
 */
function checkRows(workspace: Workspace, { rows }: CostFile): CheckedRow[] {
  const listingBySku = new Map(getRepricedListings(workspace).map((it) => [it.settings.sku, it]));
  const checkedRows = rows.map((row) =>
    checkRow(workspace, row, listingBySku.get(row.originalValues.sku ?? "")),
  );
  markLatestRows(checkedRows);
  return checkedRows;
}

function getProblems(rows: readonly CheckedRow[]): CostImportProblem[] {
  // Also true for a file without rows, which gets this message instead of an empty list.
  if (rows.every(({ problem, changes }) => !problem && Object.keys(changes).length === 0))
    return [{ code: "no_amounts", error: "No costs or prices found. Choose the columns that contain them." }];
  const problems = rows.map(({ problem }) => problem).filter((problem) => problem !== undefined);
  // A row without a SKU already has a problem, so the rows left here do have one, and the
  // cells.sku! below relies on that.
  const unknownRows = rows.filter(({ listing, problem }) => !listing && !problem);
  if (unknownRows.length > 0) {
    const unknownSkus = new Set(unknownRows.map(({ cells }) => cells.sku!));
    const error = `Not found in the repricer: ${formatNames([...unknownSkus])}.`;
    // One message covers the whole file and names each unknown SKU once. It goes first and has no
    // line.
    problems.unshift({ code: "unknown_sku", error });
  }
  // Rows that won't be saved get no warnings, because their values have no effect.
  for (const row of rows.filter(isImportable)) {
    const warnings = getWarnings(row.listing!, row.changes);
    if (warnings.length > 0) problems.push(createProblem(row, "warning", `${warnings.join("; ")}.`));
  }
  return problems;
}

/**
 * An empty SKU becomes null, just like a missing one.
 */
const createProblem = ({ line, cells }: CheckedRow, code: string, error: string): CostImportProblem => ({
  line,
  sku: cells.sku || null,
  code,
  error,
});

/**
 * Without markLatestRows, isLatest is unset and no row counts as importable.
 */
const isImportable = ({ isLatest, problem, changes }: CheckedRow) =>
  isLatest && !problem && Object.keys(changes).length > 0;

/**
 * New records are added at the front, so the list runs from newest to oldest and the history route
 * can take the first 20.
 */
const getImports = defineState("repricer.imports", (_: Workspace): CostImportRecord[] => []);

const importCostsJob = defineJob(
  "repricer.cost-import",
  2000,
  ({ workspace, now }, file: CostFile): CostImportResult => {
    const rows = checkRows(workspace, file);
    // Has to run before the changes are saved. Afterwards getDifferences would find nothing new,
    // and getWarnings would return no warnings.
    const errors = getProblems(rows);
    const importableRows = rows.filter(isImportable);
    // Needs no second check like the one for CSV sheets: each listing occurs at most once, and
    // costs and limits don't use up places in a plan.
    for (const { listing, changes } of importableRows) applyChanges(listing!, changes, now);
    // Warnings count as well, so an import that saved every row can still be partial. With 3
    // importable rows and 1 message it is partial, and with no importable rows it is failed.
    const successStatus = errors.length > 0 ? "partial" : "succeeded";
    const outcome = {
      status: importableRows.length === 0 ? "failed" : successStatus,
      updated: importableRows.length,
      // An import only changes existing listings.
      created: 0,
    };
    const { kind, filename } = file;
    // Failed imports are recorded too. The messages aren't stored and are only in the response.
    getImports(workspace).unshift({
      ...outcome,
      id: randomUUID(),
      kind,
      filename,
      rows: rows.length,
      created_at: toIsoString(now),
    });
    return { ...outcome, errors };
  },
);

export const costImportRoutes = [
  get("/repricer/imports", "repricer.see", ({ workspace }) => getImports(workspace).slice(0, 20)),
  post(
    "/repricer/imports/:source/preview",
    { permission: "repricer.preview", audit: false },
    async (context): Promise<CostImportPreview> => {
      const { workspace } = context;
      const file = await readCostFile(context);
      const rows = checkRows(workspace, file);
      const errors = getProblems(rows);
      // Rows without a SKU are in neither matched nor unmatched, so those two may add up to less
      // than rows. One importable row is enough for "ready", even if others have problems.
      return {
        rows: rows.length,
        matched: rows.filter(({ listing }) => listing).length,
        unmatched: rows.filter(({ listing, cells }) => cells.sku && !listing).length,
        refused: errors.filter(({ code }) => code === "min_above_max").length,
        errors,
        status: rows.some(isImportable) ? "ready" : "failed",
        columns: file.columns,
        // Leave out rows that aren't imported, except those with a min above their max. The page would mark any others
        // as "OK".
        sample: rows
          .filter((row) => isImportable(row) || row.problem?.code === "min_above_max")
          .slice(0, 10)
          .map(({ line, cells }) => ({ ...cells, line })),
      };
    },
  ),
  post(
    "/repricer/imports/:source",
    { permission: "repricer.configure", audit: "repricer.import_costs" },
    async (context) => {
      // The import reads the upload again, so the file and its mapping must be sent with this
      // request too.
      const file = await readCostFile(context);
      context.addAuditDetails({ target: file.filename });
      return importCostsJob.runImmediately(context, file);
    },
  ),
];
