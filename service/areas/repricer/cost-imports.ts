import { randomUUID } from "node:crypto";
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type {
  CostImportPreview,
  CostImportProblem,
  CostImportRecord,
  CostImportResult,
  CostImportSource,
} from "#core/api/records/repricer.ts";
import { COST_COLUMN_NAMES } from "#features/repricer/cost-columns.ts";
import { listingsOf as storedListingsOf } from "#service/areas/listings/listings.ts";
import { iso, isoDate } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { sorted } from "#service/kernel/lists.ts";
import { found, parse, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type DayOrder, writtenDay } from "#service/kernel/written-values.ts";
import { money } from "#service/shop/money.ts";
import { isListed } from "#service/shop/sku.ts";
import { rowConflict } from "#service/shop/sku-owner.ts";
import { type Changes, change, costCents, harmsOf, objection, priceCents } from "./changes.ts";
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
  /** Imported all the same. */
  warning?: CostImportProblem;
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
  for (const [listing, history] of Map.groupBy(checked.filter(applies), ({ listing }) => listing!)) {
    const [one, two] = ORDERS.map((order) =>
      Object.assign({}, ...oldestFirst(history, order).map(({ changes }) => changes)),
    ) as [Changes, Changes];
    const newest = oldestFirst(history, "day first").at(-1)!;
    const paid = history.filter(({ changes }) => changes.buyCost !== undefined);
    const latestDay = paid.flatMap(daysOf).toSorted().at(-1);
    const { costPaidOn } = listing.settings;
    if (!isDeepStrictEqual(one, two)) {
      for (const row of history) row.problem = problemOf(row, "open_date", OPEN_DATE);
    } else if (costPaidOn && latestDay && latestDay < costPaidOn) {
      const error = `This cost is older than the one of ${costPaidOn}, which stays.`;
      for (const row of paid) row.problem = problemOf(row, "older_cost", error);
    } else {
      const harms = harmsOf(listing, one);
      const sentences = harms.map(({ sentence }) => sentence).join("; ");
      if (harms[0]) newest.warning = problemOf(newest, harms[0].code, `${sentences}.`);
    }
  }
  return checked;
}

const ORDERS: DayOrder[] = ["day first", "month first"];

/** The days that a row's date can mean, the earlier first. */
const daysOf = ({ cells: { date } }: CheckedRow): string[] =>
  ORDERS.flatMap((order) => writtenDay(date ?? "", order)?.slice(0, 10) ?? []).toSorted();

const GRAVE = ["not_repriced", "min_loses_money", "below_cost"];

/** One line for all of them: after a large upload there are hundreds. */
function notAdded(workspace: Workspace, rows: readonly CheckedRow[]): CostImportProblem[] {
  const named = new Set(rows.flatMap(({ listing, cells }) => (listing ? [] : (cells.sku ?? []))));
  const left = storedListingsOf(workspace).filter(({ sku }) => isListed(sku) && named.has(sku.sku)).length;
  const error = `${left} of your listings in this file ${left === 1 ? "isn't" : "aren't"} in the repricer yet. Press “Add stored listings” there, then import this file again.`;
  return left > 0 ? [{ code: "not_added", error }] : [];
}

/** People see the first few at once: the rows with problems, then the grave warnings. */
const problemsOf = (workspace: Workspace, rows: readonly CheckedRow[]) => [
  ...notAdded(workspace, rows),
  ...rows.flatMap(({ problem }) => problem ?? []),
  ...sorted(
    rows.flatMap(({ warning }) => warning ?? []),
    ({ code = "" }) => (GRAVE.includes(code) ? 0 : 1),
  ),
];

const OPEN_DATE =
  "Which cost of this SKU is the newest can't be told from its dates. Write them as YYYY-MM-DD.";

const problemOf = ({ line, cells }: CheckedRow, code: string, error: string): CostImportProblem => ({
  line,
  sku: cells.sku || null,
  code,
  error,
});

/** What has no date is oldest. A date that can't be read may be any: it comes first in one order, last in the other. */
function oldestFirst(rows: readonly CheckedRow[], order: DayOrder): CheckedRow[] {
  const timeOf = ({ cells: { date } }: CheckedRow, place: number) => {
    if (!date) return 0;
    const written = writtenDay(date, order);
    if (!written)
      return order === "day first" ? place - Number.MAX_SAFE_INTEGER : Number.MAX_SAFE_INTEGER - place;
    const midnight = Date.parse(`${written.slice(0, 10)}T00:00`);
    return (written.length > 10 && Date.parse(written)) || midnight;
  };
  return rows
    .map((row, place) => ({ row, time: timeOf(row, place) }))
    .sort((a, b) => a.time - b.time)
    .map(({ row }) => row);
}

const applies = ({ listing, problem, changes }: CheckedRow) =>
  listing && !problem && Object.keys(changes).length > 0;

const imports = stateOf("repricer.imports", (_: Workspace): CostImportRecord[] => []);

const importCosts = job(
  "repricer.cost-import",
  2000,
  ({ workspace, now }, file: CostFile): CostImportResult => {
    const rows = checkRows(workspace, file);
    const errors = problemsOf(workspace, rows);
    const updated = new Set<Listing>();
    let created = 0;
    // Of a cost history, the newest entry is the one that stays.
    for (const row of oldestFirst(rows.filter(applies), "day first")) {
      const { listing, changes, line } = row;
      const { settings } = listing!;
      const error = objection(listing!, changes);
      if (error) {
        errors.push({ line, sku: settings.sku, code: "min_above_max", error });
        continue;
      }
      if (settings.buyCost === null && changes.buyCost !== undefined) created++;
      change(listing!, changes, now);
      const [day = ""] = daysOf(row);
      if (changes.buyCost !== undefined) settings.costPaidOn = day <= isoDate(now) ? day || null : null;
      updated.add(listing!);
    }
    const status = updated.size === 0 ? "failed" : errors.length > 0 ? "partial" : "succeeded";
    const outcome = { status, updated: updated.size, created };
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
      const errors = problemsOf(workspace, rows);
      return {
        rows: rows.length,
        matched: rows.filter(({ listing }) => listing).length,
        unmatched: rows.filter(({ listing, cells }) => cells.sku && !listing).length,
        refused: errors.filter(({ code }) => code === "min_above_max").length,
        errors,
        status: rows.some(applies) ? "ready" : "failed",
        columns: file.columns,
        // The page calls a sampled row "OK" unless its min is above its max.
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
