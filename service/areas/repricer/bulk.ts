/*
 * Changes many repricer listings in one request, either with one action for a list of ids or with
 * a CSV sheet that holds separate values for each SKU. Both ways turn their input into
 * ListingChanges, ask findObjection about each listing and save through applyChanges, so a refused
 * listing doesn't stop the others. A sheet goes through readSheet and then checkRows, which saves
 * nothing and serves both the preview and the job. The apply route reads and checks the sheet in
 * its own request and takes nothing from an earlier preview.
 */
import { z } from "zod";
import type {
  RepricerBulkResult,
  RepricerCsvPreview,
  RepricerCsvPreviewRow,
} from "#core/api/records/repricer.ts";
import type { RepricerChannel } from "#core/api/records/repricer-strategies.ts";
import { COST_COLUMN_PATTERNS } from "#features/repricer/cost-columns.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { sortFaultyFirst } from "#service/kernel/lists.ts";
import { validate } from "#service/kernel/plain-words.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { type Context, post } from "#service/kernel/route.ts";
import { type Column, readRecords, type TableRecord } from "#service/kernel/tables.ts";
import { createTypedAmountSchema, parseTypedBody } from "#service/kernel/typed-values.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { centsToAmount } from "#service/shop/money.ts";
import { findRowConflict } from "#service/shop/sku-owner.ts";
import {
  applyChanges,
  clearFixedPrice,
  costCentsSchema,
  findObjection,
  getDifferences,
  getWarnings,
  type ListingChanges,
  noteSchema,
  priceCentsSchema,
} from "./changes.ts";
import {
  createCurrencyLookup,
  findListing,
  getRepricedListings,
  type Listing,
  NO_SUCH_LISTING,
} from "./listings.ts";
import { findStrategy, getStrategies } from "./strategies.ts";

/**
 * Failures are whatever isn't ok, so the two counts always add up to the number of results: 5
 * results with 3 ok give 2 failed.
 */
const summarizeResults = <Result extends { ok: boolean }>(results: Result[]) => {
  const ok = results.filter((it) => it.ok).length;
  return { ok, failed: results.length - ok, results };
};

/** Null doesn't clear a limit here, because the page sends null for every empty input. */
const limitField = createTypedAmountSchema(priceCentsSchema)
  .nullish()
  .transform((cents) => cents ?? undefined);

/**
 * Repeated ids aren't merged, so each one is handled and counted again. Values that the chosen
 * action doesn't use are accepted and ignored.
 */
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
  min_price: limitField,
  max_price: limitField,
  map_price: limitField,
  note: noteSchema.nullish(),
});

function applyBulkEdit({ workspace, parseBody, now, addAuditDetails }: Context): RepricerBulkResult {
  const request = parseTypedBody({ parseBody }, bulkFields);
  // Without this check, null would count as a real change and clear the strategy. A left-out id
  // would be dropped by getDifferences, and listings would report success with nothing changed.
  if (request.action === "assign_strategy" && !request.strategy_id) rejectRequest(422, "Choose a strategy.");
  // Limits left empty are undefined, which getDifferences drops, so set_limits with only a min
  // leaves the max and MAP as they are. A missing note becomes null and clears the current one.
  const changes: ListingChanges = {
    assign_strategy: { strategyId: request.strategy_id },
    enable: { enabled: true },
    disable: { enabled: false },
    set_limits: { min: request.min_price, max: request.max_price, map: request.map_price },
    hyperdrive_on: { priority: true },
    hyperdrive_off: { priority: false },
    add_note: { notes: request.note ?? null },
  }[request.action];
  const result = summarizeResults(
    request.settings_ids.map((id) => {
      const listing = findListing(workspace, id);
      // Checked right before saving and not for all ids up front, because an earlier id in the
      // same request may have taken the last place under a plan limit.
      const error = listing ? findObjection(listing, changes) : NO_SUCH_LISTING;
      if (listing && !error) {
        applyChanges(listing, changes, now);
        // A fixed price overrides the strategy, so enabling also removes it. This happens even if
        // the listing was already enabled and applyChanges had nothing to save.
        if (request.action === "enable" && listing.settings.fixed) clearFixedPrice(listing, now);
      }
      // An unknown id still gets a result, with a null SKU, so there is one result for each
      // requested id.
      return { settings_id: id, sku: listing?.settings.sku ?? null, ok: !error, error };
    }),
  );
  const { action, settings_ids } = request;
  // Counts the requested ids, including those that were refused.
  addAuditDetails({ details: { action, listings: settings_ids.length } });
  return result;
}

// Bulk edits with a CSV file

const COLUMNS = {
  sku: { headingPattern: /^(seller|m)sku$/ },
  asin: {},
  min: { headingPattern: COST_COLUMN_PATTERNS.min_price, type: "amount" },
  max: { headingPattern: COST_COLUMN_PATTERNS.max_price, type: "amount" },
  map: { headingPattern: COST_COLUMN_PATTERNS.map_price, type: "amount" },
  cost: { headingPattern: COST_COLUMN_PATTERNS.buy_cost, type: "amount" },
  strategy: { headingPattern: /^strategyname$/ },
  enabled: { headingPattern: /^repricing$/ },
  notes: { headingPattern: /^note$/ },
} satisfies Record<string, Column>;

type ColumnName = keyof typeof COLUMNS;

interface Sheet {
  channel: RepricerChannel;
  recognised: Partial<Record<ColumnName, string>>;
  rows: TableRecord<ColumnName>[];
}

async function readSheet({ workspace, parseBody }: Context): Promise<Sheet> {
  const { csv, channel } = parseBody(
    z.object({ csv: z.string(), channel: z.enum(["amazon", "walmart"]).default("amazon") }),
  );
  const { headings, records } = await readRecords(new Blob([csv]), COLUMNS, {
    country: workspace.marketplace.country,
    currency: createCurrencyLookup(workspace),
    maxRows: 5000,
  });
  if (!headings.sku) rejectRequest(422, "The first line must name the columns, and one of them must be sku.");
  // The asin column only helps to find conflicts and changes nothing, so a sheet with just these
  // two columns could never change a listing.
  if (Object.keys(headings).every((it) => it === "sku" || it === "asin"))
    rejectRequest(
      422,
      "Only the SKUs can be read. Call the other columns min, max, map, cost, strategy, enabled or notes.",
    );
  return { channel, recognised: headings, rows: records };
}

/**
 * Keeps undefined apart from false, so that formatChanges leaves out an unchanged setting but
 * shows "no" for one that is turned off.
 */
function formatYesNo(value: boolean | undefined): string | undefined {
  if (value === undefined) return undefined;
  return value ? "yes" : "no";
}

/** Formats the changes for display. */
function formatChanges(workspace: Workspace, changes: ListingChanges): Record<string, string> {
  const { min = null, max = null, map = null, buyCost = null, strategyId, enabled, notes } = changes;
  const texts = {
    min_price: centsToAmount(min),
    max_price: centsToAmount(max),
    map_price: centsToAmount(map),
    buy_cost_override: centsToAmount(buyCost),
    strategy_id: findStrategy(workspace, strategyId)?.name,
    enabled: formatYesNo(enabled),
    notes,
  };
  const formattedChanges: Record<string, string> = {};
  // Fields without a text are left out. The names that remain, such as min_price for min, are also
  // what applySheetJob reports as changed.
  for (const [name, text] of Object.entries(texts)) if (text) formattedChanges[name] = text;
  return formattedChanges;
}

type CheckedRow = RepricerCsvPreviewRow & { listing?: Listing; requestedChanges: ListingChanges };

/**
 * Compares every row with the listings as they are before anything is saved. A row without errors
 * must have a listing, because applySheetJob then uses it without checking.
 */
function checkRows(workspace: Workspace, { channel, rows }: Sheet): CheckedRow[] {
  // Limited to the sheet's channel, so a SKU that is only listed on the other channel is reported
  // as not found.
  const channelListings = getRepricedListings(workspace).filter((it) => it.settings.channel === channel);
  const listingBySku = new Map(channelListings.map((it) => [it.settings.sku, it]));
  // Ignores case, and spaces around the saved name: a cell with "fast lane" finds a strategy saved
  // as " Fast Lane ".
  const strategyField = z.string().transform((name, context) => {
    const matchingStrategy = getStrategies(workspace).find(
      (it) => it.channel === channel && it.name.trim().toLowerCase() === name.toLowerCase(),
    );
    // The issue makes the validation fail, so the undefined id returned below becomes an error and
    // isn't mistaken for an empty cell.
    if (!matchingStrategy) context.addIssue(`This channel has no strategy named “${name}”`);
    return matchingStrategy?.id;
  });
  const lineBySku = new Map<string, number>();

  return rows.map(({ line, originalValues, values, error }) => {
    const sku = originalValues.sku ?? "";
    // A row that couldn't be read gets only the reader's error. It returns before its SKU is
    // remembered, so a later row with the same SKU isn't a duplicate.
    if (!values) return { row: line, sku, changes: {}, errors: [error], warnings: [], requestedChanges: {} };
    const listing = listingBySku.get(sku);
    const errors: string[] = [];
    if (!sku) errors.push("The SKU is missing");
    else if (!listing) errors.push("No repriced listing on this channel has this SKU");
    // The first row with a SKU keeps its claim, even if it has other errors. With the same SKU on
    // rows 2, 5 and 9, both 5 and 9 point to row 2.
    if (listing && lineBySku.has(sku)) errors.push(`Row ${lineBySku.get(sku)} already has this SKU`);
    else lineBySku.set(sku, line);

    // An empty cell gives undefined and so leaves the setting unchanged; a sheet can't clear a
    // value that way. A bad cell also gives undefined, but adds an error that keeps the whole row
    // from being applied.
    const readCell = <Value>(column: ColumnName, schema: z.ZodType<Value>) => {
      const result = values[column] ? validate(schema, values[column]) : undefined;
      if (result?.error) errors.push(`${column}: ${result.error.issues[0]!.message}`);
      return result?.data;
    };
    const requestedChanges: ListingChanges = {
      min: readCell("min", priceCentsSchema),
      max: readCell("max", priceCentsSchema),
      map: readCell("map", priceCentsSchema),
      buyCost: readCell("cost", costCentsSchema),
      strategyId: readCell("strategy", strategyField),
      enabled: readCell("enabled", z.stringbool("Write yes or no")),
      notes: readCell("notes", noteSchema),
    };
    // Only one reason is reported here, and a conflict between the SKU and the ASIN comes before
    // an objection to the values.
    const reason =
      findRowConflict(workspace, sku, originalValues.asin) ??
      (listing && findObjection(listing, requestedChanges));
    if (reason) errors.push(reason);
    // With a listing, only real differences are shown, so a min equal to the current one is left
    // out. Without one there is nothing to compare with, and all readable values appear.
    return {
      row: line,
      sku,
      changes: formatChanges(
        workspace,
        listing ? getDifferences(listing, requestedChanges) : requestedChanges,
      ),
      errors,
      warnings: listing ? getWarnings(listing, requestedChanges) : [],
      listing,
      requestedChanges,
    };
  });
}

/**
 * All rows are checked before the first one is saved. If a plan has one optimiser place left and
 * two rows ask for it, both pass checkRows, then the first takes the place and the second is
 * refused.
 */
const applySheetJob = defineJob("repricer.csv-apply", 2000, ({ workspace, now }, sheet: Sheet) => ({
  result: summarizeResults(
    checkRows(workspace, sheet).map(({ row, listing, requestedChanges, errors }) => {
      // Check again, because earlier rows may have used up a plan limit.
      const error = errors.join("; ") || findObjection(listing!, requestedChanges);
      // applyChanges returns only what differed, so a row that matches the current values is ok
      // with an empty list.
      const changed = error
        ? []
        : Object.keys(formatChanges(workspace, applyChanges(listing!, requestedChanges, now)));
      return { row, ok: !error, changed, error };
    }),
  ),
}));

const BULK_EDIT = { permission: "repricer.configure", audit: "repricer.bulk_edit" } as const;

export const bulkRoutes = [
  post("/repricer/listings/bulk", BULK_EDIT, applyBulkEdit),
  post(
    "/repricer/listings/csv/preview",
    { permission: "repricer.preview", audit: false },
    async (context): Promise<RepricerCsvPreview> => {
      const sheet = await readSheet(context);
      // Drops the two internal fields, so that the response holds only what belongs in a preview
      // row.
      const rows = checkRows(context.workspace, sheet).map(
        ({ listing: _, requestedChanges: __, ...row }) => row,
      );
      const invalid = rows.filter(({ errors }) => errors.length > 0).length;
      return {
        rows: sortFaultyFirst(rows),
        valid: rows.length - invalid,
        invalid,
        recognised: sheet.recognised,
      };
    },
  ),
  post("/repricer/listings/csv/apply", BULK_EDIT, async (context) => {
    const sheet = await readSheet(context);
    context.addAuditDetails({ details: { action: "csv", listings: sheet.rows.length } });
    return applySheetJob.runImmediately(context, sheet);
  }),
];
