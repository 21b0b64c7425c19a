import { z } from "zod";
import type {
  RepricerBulkResult,
  RepricerCsvPreview,
  RepricerCsvPreviewRow,
} from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { COST_COLUMN_NAMES } from "#features/repricer/cost-columns.ts";
import { job } from "#service/kernel/jobs.ts";
import { faultyFirst } from "#service/kernel/lists.ts";
import { check } from "#service/kernel/plain-words.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import { typedBody, typedMoney } from "#service/kernel/typed-values.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { money } from "#service/shop/money.ts";
import { rowConflict } from "#service/shop/sku-owner.ts";
import {
  type Changes,
  change,
  costCents,
  differences,
  fixPrice,
  noteText,
  objection,
  priceCents,
  warningsOf,
} from "./changes.ts";
import { currencyOf, findListing, type Listing, listingsOf, NO_SUCH_LISTING } from "./listings.ts";
import { findStrategy, strategies } from "./strategies.ts";

const tally = <Result extends { ok: boolean }>(results: Result[]) => {
  const ok = results.filter((it) => it.ok).length;
  return { ok, failed: results.length - ok, results };
};

/** Null doesn't clear a limit here, because the page sends null for every empty input. */
const limit = typedMoney(priceCents)
  .nullish()
  .transform((cents) => cents ?? undefined);

const bulkFields = z.object({
  settings_ids: z.array(z.string()).min(1).max(5000),
  action: z.enum([
    "assign_strategy",
    "enable",
    "disable",
    "set_limits",
    "hyperdrive_on",
    "hyperdrive_off",
    "add_note",
  ]),
  strategy_id: z.string().nullish(),
  min_price: limit,
  max_price: limit,
  map_price: limit,
  note: noteText.nullish(),
});

function bulkEdit({ workspace, body, now, note }: Context): RepricerBulkResult {
  const sent = typedBody({ body }, bulkFields);
  if (sent.action === "assign_strategy" && !sent.strategy_id) refuse(422, "Choose a strategy.");
  const changes: Changes = {
    assign_strategy: { strategyId: sent.strategy_id },
    enable: { enabled: true },
    disable: { enabled: false },
    set_limits: { min: sent.min_price, max: sent.max_price, map: sent.map_price },
    hyperdrive_on: { priority: true },
    hyperdrive_off: { priority: false },
    add_note: { notes: sent.note ?? null },
  }[sent.action];
  const result = tally(
    sent.settings_ids.map((id) => {
      const listing = findListing(workspace, id);
      const error = listing ? objection(listing, changes) : NO_SUCH_LISTING;
      if (listing && !error) {
        change(listing, changes, now);
        if (sent.action === "enable" && listing.settings.fixed) fixPrice(listing, null, now, "manual");
      }
      return { settings_id: id, sku: listing?.settings.sku ?? null, ok: !error, error };
    }),
  );
  const { action, settings_ids } = sent;
  note({ details: { action, listings: settings_ids.length } });
  return result;
}

// Bulk edits with a CSV file

const COLUMNS = {
  sku: { named: /^(seller|m)sku$/ },
  asin: {},
  min: { named: COST_COLUMN_NAMES.min_price, holds: "amount" },
  max: { named: COST_COLUMN_NAMES.max_price, holds: "amount" },
  map: { named: COST_COLUMN_NAMES.map_price, holds: "amount" },
  cost: { named: COST_COLUMN_NAMES.buy_cost, holds: "amount" },
  strategy: { named: /^strategyname$/ },
  enabled: { named: /^repricing$/ },
  notes: { named: /^note$/ },
} satisfies Record<string, Column>;

type ColumnName = keyof typeof COLUMNS;

interface Sheet {
  channel: RepricerChannel;
  recognised: Partial<Record<ColumnName, string>>;
  rows: TableRecord<ColumnName>[];
}

async function readSheet({ workspace, body }: Context): Promise<Sheet> {
  const { csv, channel } = body(
    z.object({ csv: z.string(), channel: z.enum(["amazon", "walmart"]).default("amazon") }),
  );
  const { headings, records } = await readRecords(new Blob([csv]), COLUMNS, {
    country: workspace.marketplace.country,
    currency: currencyOf(workspace),
    mostRows: 5000,
  });
  if (!headings.sku) refuse(422, "The first line must name the columns, and one of them must be sku.");
  if (Object.keys(headings).every((it) => it === "sku" || it === "asin"))
    refuse(
      422,
      "Only the SKUs can be read. Call the other columns min, max, map, cost, strategy, enabled or notes.",
    );
  return { channel, recognised: headings, rows: records };
}

/** Formats the changes for display. */
function described(workspace: Workspace, changes: Changes): Record<string, string> {
  const { min = null, max = null, map = null, buyCost = null, strategyId, enabled, notes } = changes;
  const all = {
    min_price: money(min),
    max_price: money(max),
    map_price: money(map),
    buy_cost_override: money(buyCost),
    strategy_id: findStrategy(workspace, strategyId)?.name,
    enabled: enabled === undefined ? undefined : enabled ? "yes" : "no",
    notes,
  };
  return Object.fromEntries(Object.entries(all).flatMap(([name, value]) => (value ? [[name, value]] : [])));
}

type CheckedRow = RepricerCsvPreviewRow & { listing?: Listing; wanted: Changes };

function checkRows(workspace: Workspace, { channel, rows }: Sheet): CheckedRow[] {
  const bySku = new Map(
    listingsOf(workspace).flatMap((it) => (it.settings.channel === channel ? [[it.settings.sku, it]] : [])),
  );
  const strategy = z.string().transform((name, context) => {
    const named = strategies(workspace).find(
      (it) => it.channel === channel && it.name.trim().toLowerCase() === name.toLowerCase(),
    );
    if (!named) context.addIssue(`This channel has no strategy named “${name}”`);
    return named?.id;
  });
  const firstLines = new Map<string, number>();

  return rows.map(({ line, written, values, refused }) => {
    const sku = written.sku ?? "";
    if (!values) return { row: line, sku, changes: {}, errors: [refused], warnings: [], wanted: {} };
    const listing = bySku.get(sku);
    const errors = listing
      ? []
      : [sku ? "No repriced listing on this channel has this SKU" : "The SKU is missing"];
    if (listing && firstLines.has(sku)) errors.push(`Row ${firstLines.get(sku)} already has this SKU`);
    else firstLines.set(sku, line);

    const read = <Value>(column: ColumnName, schema: z.ZodType<Value>) => {
      const result = values[column] ? check(schema, values[column]) : undefined;
      if (result?.error) errors.push(`${column}: ${result.error.issues[0]!.message}`);
      return result?.data;
    };
    const wanted: Changes = {
      min: read("min", priceCents),
      max: read("max", priceCents),
      map: read("map", priceCents),
      buyCost: read("cost", costCents),
      strategyId: read("strategy", strategy),
      enabled: read("enabled", z.stringbool("Write yes or no")),
      notes: read("notes", noteText),
    };
    const reason = rowConflict(workspace, sku, written.asin) ?? (listing && objection(listing, wanted));
    if (reason) errors.push(reason);
    return {
      row: line,
      sku,
      changes: described(workspace, listing ? differences(listing, wanted) : wanted),
      errors,
      warnings: listing ? warningsOf(listing, wanted) : [],
      listing,
      wanted,
    };
  });
}

const applySheet = job("repricer.csv-apply", 2000, ({ workspace, now }, sheet: Sheet) => ({
  result: tally(
    checkRows(workspace, sheet).map(({ row, listing, wanted, errors }) => {
      // Check again, because earlier rows may have used up a plan limit.
      const error = errors.join("; ") || objection(listing!, wanted);
      const changed = error ? [] : Object.keys(described(workspace, change(listing!, wanted, now)));
      return { row, ok: !error, changed, error };
    }),
  ),
}));

const BULK_EDIT = { right: "repricer.configure", audit: "repricer.bulk_edit" } as const;

export const bulkRoutes = [
  post("/repricer/listings/bulk", BULK_EDIT, bulkEdit),
  post(
    "/repricer/listings/csv/preview",
    { right: "repricer.preview", audit: false },
    async (context): Promise<RepricerCsvPreview> => {
      const sheet = await readSheet(context);
      const rows = checkRows(context.workspace, sheet).map(({ listing: _, wanted: __, ...row }) => row);
      const invalid = rows.filter(({ errors }) => errors.length > 0).length;
      return { rows: faultyFirst(rows), valid: rows.length - invalid, invalid, recognised: sheet.recognised };
    },
  ),
  post("/repricer/listings/csv/apply", BULK_EDIT, async (context) => {
    const sheet = await readSheet(context);
    context.note({ details: { action: "csv", listings: sheet.rows.length } });
    return applySheet.orAtOnce(context, sheet);
  }),
];
