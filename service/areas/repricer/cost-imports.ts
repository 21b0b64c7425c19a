import { randomUUID } from "node:crypto";
import { z } from "zod";
import type {
  CostImportPreview,
  CostImportProblem,
  CostImportRecord,
  CostImportResult,
  CostImportSource,
} from "#core/api/records/repricer.ts";
import { money } from "#service/account/money.ts";
import { iso } from "#service/kernel/clock.ts";
import { job } from "#service/kernel/jobs.ts";
import { found, parse, refuse } from "#service/kernel/refusal.ts";
import { type Context, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import { readRows } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { plainAmount } from "./bulk.ts";
import { type Changes, change, costCents, objection, priceCents } from "./changes.ts";
import { type Listing, listingsOf } from "./listings.ts";

export const COST_IMPORT_SOURCES: CostImportSource[] = [
  { source: "generic", label: "Any CSV" },
  ...["InventoryLab", "ScanPower", "RestockPro", "Boxem", "Sellerboard"].map((label) => ({
    source: label.toLowerCase(),
    label,
  })),
];

/** How exports name each field, in lower case and without anything but letters. */
const NAMES = {
  sku: /^(m|seller|merchant)?sku$/,
  asin: /^asin$/,
  buy_cost: /^((buy|unit|active)?cost(perunit|unit)?|cogs|purchaseprice)$/,
  additional_costs: /^(additional|prep|other|inbound)costs?$/,
  min_price: /^min(imum)?(price)?$/,
  max_price: /^max(imum)?(price)?$/,
  map_price: /^map(price)?$/,
  date: /^(purchased?)?date(purchased)?$/,
};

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
  columns: Record<string, string>;
  rows: { line: number; cells: Record<string, string> }[];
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
  upload,
  form,
  params,
}: Context & { params: { source: string } }): Promise<CostFile> {
  const { label } = found(
    COST_IMPORT_SOURCES.find((it) => it.source === params.source),
    "That source doesn't exist.",
  );
  const file = upload();
  const [header, ...rows] = await readRows(file);
  if (!header) refuse(422, "This file is empty.");
  const mapping = mappingOf(form);
  const places = Object.entries(NAMES).flatMap(([field, name]) => {
    const chosen = mapping[field];
    const place = chosen
      ? header.cells.indexOf(chosen)
      : header.cells.findIndex((cell) => name.test(cell.toLowerCase().replace(/[^a-z]/g, "")));
    return place < 0 ? [] : [[field, place] as const];
  });
  const pick = (cells: string[]) =>
    Object.fromEntries(places.map(([field, place]) => [field, cells[place] ?? ""]));
  return {
    kind: label,
    filename: file.name,
    columns: pick(header.cells),
    rows: rows.map(({ line, cells }) => ({ line, cells: pick(cells) })),
  };
}

interface CheckedRow {
  line: number;
  cells: Record<string, string>;
  listing?: Listing;
  changes: Changes;
  problem?: CostImportProblem;
}

function checkRows(workspace: Workspace, { rows }: CostFile): CheckedRow[] {
  const bySku = new Map(listingsOf(workspace).map((it) => [it.settings.sku, it]));
  return rows.map(({ line, cells }) => {
    const row: CheckedRow = { line, cells: { ...cells }, listing: bySku.get(cells.sku ?? ""), changes: {} };
    const fault = (code: string, error: string) => {
      row.problem ??= { line, sku: cells.sku || null, code, error };
    };
    if (!cells.sku) fault("no_sku", "The SKU is missing.");
    for (const [field, name, schema] of AMOUNTS) {
      if (!cells[field]) continue;
      const { data } = schema.safeParse(plainAmount(cells[field]));
      if (data === undefined) fault("not_an_amount", `“${cells[field]}” is not an amount.`);
      else [row.changes[name], row.cells[field]] = [data, money(data)];
    }
    const reason = row.listing && objection(row.listing, row.changes);
    if (reason) fault("min_above_max", reason);
    return row;
  });
}

const applies = ({ listing, problem, changes }: CheckedRow) =>
  listing && !problem && Object.keys(changes).length > 0;

const imports = stateOf("repricer.imports", (_: Workspace): CostImportRecord[] => []);

const importCosts = job(
  "repricer.cost-import",
  2000,
  ({ workspace, now }, file: CostFile): CostImportResult => {
    const rows = checkRows(workspace, file);
    const errors = rows.flatMap(({ problem }) => problem ?? []);
    const updated = new Set<Listing>();
    let created = 0;
    // Of a cost history, the newest entry is the one that stays.
    const dateOf = ({ cells }: CheckedRow) => Date.parse(cells.date ?? "") || 0;
    for (const { listing, changes, line } of rows.filter(applies).sort((a, b) => dateOf(a) - dateOf(b))) {
      const { settings } = listing!;
      const error = objection(listing!, changes);
      if (error) {
        errors.push({ line, sku: settings.sku, code: "min_above_max", error });
        continue;
      }
      if (settings.buyCost === null && changes.buyCost !== undefined) created++;
      change(listing!, changes, now);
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
      const file = await readCostFile(context);
      const rows = checkRows(context.workspace, file);
      const errors = rows.flatMap(({ problem }) => problem ?? []);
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
    async (context) => importCosts.orAtOnce(context, await readCostFile(context)),
  ),
];
