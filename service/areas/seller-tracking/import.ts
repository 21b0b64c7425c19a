/*
 * Starts tracking many sellers at once, from pasted text or an uploaded file. The two preview
 * routes turn their input into table rows, then into entries, and give each entry a status without
 * starting to track it. The import route takes rows in its request, classifies them again against
 * the current tracked sellers, and then creates, updates or skips each one. Preview and import
 * share `classifyEntries`, so they follow the same rules, but their results can differ if the
 * tracked sellers change in between.
 */
import { z } from "zod";
import type {
  SellerImportPreview,
  SellerImportResult,
  SellerImportRow,
} from "#core/api/records/seller-tracking.ts";
import { MAX_IMPORT_ENTRIES, splitImportTags } from "#features/seller-tracking/seller-lists.ts";
import { mergeTags } from "#service/areas/sourcing/leads/leads.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { defineJob } from "#service/kernel/jobs.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { post } from "#service/kernel/route.ts";
import { readRows, type TableRow } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { formatCount } from "#shared/format.ts";
import { MAX_NAME_LENGTH, partialPrefsSchema, sellerNotesSchema, sellerTagsSchema } from "./fields.ts";
import { applySellerChanges, type SellerRecord } from "./record.ts";
import { AMAZON_SELLER_MESSAGE, INVALID_SELLER_MESSAGE, parseSellerInput } from "./seller-input.ts";
import {
  formatLimitMessage,
  getRemainingCapacity,
  getTrackedSellers,
  getTracking,
  startTracking,
} from "./tracked.ts";

type ImportEntry = Pick<SellerImportRow, "line" | "input" | "name" | "notes"> & { tags: string[] };

/**
 * Also used on its own: a first row counts as a header only if one of its cells matches this
 * pattern.
 */
const SELLER_COLUMN = /^(seller|seller[ _]?id|id|link|url|storefront)$/i;
/** Matches the column headings, in the order that the columns have if there is no header. */
const COLUMN_PATTERNS = [SELLER_COLUMN, /^(seller[ _]?)?name$/i, /^tags?$/i, /^notes?$/i];

const isColumnHeading = (heading: string) => COLUMN_PATTERNS.some((pattern) => pattern.test(heading));

/** Converts the rows of an import to entries. If there is a header, the columns can be in any order. */
function toEntries(rows: readonly TableRow[]): ImportEntry[] {
  // A column without a heading gets -1, and reading `cells[-1]` gives undefined, so its default
  // applies. For example, the header "Tags, Seller ID" gives [1, -1, 0, -1], and the row "toys, X"
  // then has the input "X", the tags "toys", and no name or notes.
  const columnIndexes = COLUMN_PATTERNS.map(
    (pattern) => rows[0]?.cells.findIndex((cell) => pattern.test(cell)) ?? -1,
  );
  const hasHeader = rows[0]?.cells.some((cell) => SELLER_COLUMN.test(cell)) ?? false;
  return rows.slice(hasHeader ? 1 : 0).map(({ line, cells }) => {
    const [input = "", name, tags = "", notes] = hasHeader
      ? columnIndexes.map((column) => cells[column])
      : cells;
    return { line, input, name: name || null, tags: splitImportTags(tags), notes: notes || null };
  });
}

/**
 * The digit or slash is required so that a plain word in a name or a note isn't taken for a
 * seller, even if `parseSellerInput` would accept it.
 */
const isSellerIdOrLink = (word: string) => /[\d/]/.test(word) && parseSellerInput(word) !== null;

/**
 * Splits pasted text into a row for each seller. Commas and spaces separate several sellers on a line. After a comma or
 * tab, text that isn't a seller describes the previous one.
 */
async function parsePastedText(text: string): Promise<TableRow[]> {
  const lines = text.trim().split(/\r\n?|\n/);
  const firstCells = lines[0]!.split(/[\t,;]/).map((cell) => cell.trim());
  // A real seller in the first line rules out a header, because skipping that line would lose the
  // seller.
  const hasHeader = firstCells.some((cell) => SELLER_COLUMN.test(cell)) && !firstCells.some(isSellerIdOrLink);
  // Several headings mean a table, so `readRows` parses the whole text. A single heading is only
  // skipped below, and the other lines can still hold several sellers each.
  if (hasHeader && firstCells.length > 1) return readRows(new Blob([text]), isColumnHeading);

  return lines.flatMap((line, index) => (hasHeader && index === 0 ? [] : parseLine(line, index + 1)));
}

function parseLine(line: string, lineNumber: number): TableRow[] {
  const rows: TableRow[] = [];
  // If there is a tab, commas no longer separate cells, so a description can contain them.
  for (const cell of line.split(line.includes("\t") ? "\t" : ",")) {
    const words = cell.match(/[^\s,]+/g) ?? [];
    const previousRow = rows.at(-1);
    // If X and Y are sellers, "X Y, Toy Shop" gives the rows [X] and [Y, "Toy Shop"], so the name
    // goes to Y only. An empty cell is added too, which keeps later cells in their columns:
    // "X,,toys" has no name but has a tag. At the start of a line there is no previous row, so
    // each word becomes a row, even one that turns out to be invalid.
    if (previousRow && !isSellerIdOrLink(words[0] ?? "")) previousRow.cells.push(cell.trim());
    else rows.push(...words.map((word) => ({ line: lineNumber, cells: [word] })));
  }
  return rows;
}

/**
 * Gives each entry a status, in the order received. Tracked sellers are read once at the start, so
 * the statuses describe the state before an import changes anything. The type parameter keeps
 * extra fields of the entries in the result.
 */
function classifyEntries<InputEntry extends ImportEntry>(
  workspace: Workspace,
  entries: readonly InputEntry[],
): (InputEntry & SellerImportRow)[] {
  const idBySeller = new Map(getTrackedSellers(workspace).map(({ sellerId, id }) => [sellerId, id]));
  const lineBySeller = new Map<string, number>();
  return entries.map((entry) => {
    const { seller_id = null, marketplace_id = null } = parseSellerInput(entry.input) ?? {};
    const competitor_id = idBySeller.get(seller_id ?? "") ?? null;
    const createRow = (status: SellerImportRow["status"], reason: string | null) => ({
      ...entry,
      seller_id,
      marketplace_id,
      competitor_id,
      status,
      reason,
    });
    if (!seller_id) return createRow("invalid", INVALID_SELLER_MESSAGE);
    if (seller_id === AMAZON.id) return createRow("amazon", AMAZON_SELLER_MESSAGE);
    // This comes before the check for tracked sellers, so a tracked seller that is listed twice is
    // updated once, and its second row is a duplicate.
    if (lineBySeller.has(seller_id))
      return createRow("duplicate", `The same seller as line ${lineBySeller.get(seller_id)}.`);
    lineBySeller.set(seller_id, entry.line);
    return competitor_id
      ? createRow("already_tracked", "You already track this seller.")
      : createRow("ready", null);
  });
}

const createPreview = (workspace: Workspace, entries: readonly ImportEntry[]): SellerImportPreview => ({
  rows: classifyEntries(workspace, entries.slice(0, MAX_IMPORT_ENTRIES)),
  room: getRemainingCapacity(workspace),
  truncated: entries.length > MAX_IMPORT_ENTRIES,
});

/**
 * Accepts up to four times as many rows as a preview shows. Names have no length limit here
 * because the job shortens them.
 */
const importSchema = z.object({
  rows: z
    .array(
      z.object({
        input: z.string().max(2000),
        name: z.string().trim().nullable().default(null),
        tags: sellerTagsSchema.default([]),
        notes: sellerNotesSchema.default(null),
      }),
    )
    .max(4 * MAX_IMPORT_ENTRIES),
  storefront: z.boolean().default(true),
  tags: sellerTagsSchema.default([]),
  prefs: partialPrefsSchema.nullish(),
  update_existing: flag,
});

/** Updates a tracked seller with its row in an import. The name and the notes that it already has are kept. */
function updateTrackedSeller(
  seller: SellerRecord,
  { name, tags, notes }: Pick<SellerRecord, "name" | "tags" | "notes">,
  prefs: SellerRecord["prefs"],
  now: number,
): void {
  // Notes that the seller's text already contains aren't added again, so repeating an import
  // doesn't make them grow. "Fast" is left out if the notes say "Fast shipper", but is added on a
  // new line if they say "Slow".
  const hasNewNotes = notes && !seller.notes?.includes(notes);
  const changes = {
    name: seller.name ?? name,
    tags: mergeTags(seller.tags, tags),
    notes: hasNewNotes ? [seller.notes, notes].filter(Boolean).join("\n") : seller.notes,
    prefs,
  };
  applySellerChanges(seller, changes, now);
}

const importSellers = defineJob(
  "seller-tracking.import",
  3 * SECOND,
  ({ workspace, now }, request: z.output<typeof importSchema>) => {
    const result: Required<SellerImportResult> = { created: 0, updated: 0, skipped: [], competitor_ids: [] };
    // These are only the preferences that the request sets. For a tracked seller,
    // `applySellerChanges` merges them over the existing ones.
    const prefs = request.prefs ?? {};
    const entries = request.rows.map((row, index) => ({ ...row, line: index + 1 }));
    for (const row of classifyEntries(workspace, entries)) {
      const fields = {
        name: row.name?.slice(0, MAX_NAME_LENGTH) || null,
        tags: mergeTags(row.tags, request.tags),
        notes: row.notes,
      };
      // Updates come before the capacity check, so they still work when no more sellers can be
      // added. Without `update_existing`, a tracked seller falls through to the skipped rows.
      if (row.status === "already_tracked" && request.update_existing) {
        const seller = getTracking(workspace).sellers.get(row.competitor_id!)!;
        updateTrackedSeller(seller, fields, prefs, now);
        result.updated++;
        result.competitor_ids.push(seller.id);
      } else if (row.status !== "ready") {
        result.skipped.push(row);
      } else if (getRemainingCapacity(workspace) === 0) {
        // Capacity is read again for each new seller, because the ones created earlier in this
        // loop count too. The skipped row keeps the status "ready", and only its reason tells that
        // the limit was reached.
        result.skipped.push({ ...row, reason: formatLimitMessage(workspace) });
      } else {
        // Each seller gets its own copy of the preferences, so that they don't share one object.
        // With `storefront` off, the seller is tracked but has no scheduled checks.
        const seller = startTracking(workspace, {
          ...fields,
          sellerId: row.seller_id!,
          prefs: { ...prefs },
          isWatched: request.storefront,
          isImported: true,
        });
        result.created++;
        result.competitor_ids.push(seller.id);
      }
    }
    return result;
  },
);

const PREVIEW_ACCESS = { permission: "work", audit: false } as const;

export const importRoutes = [
  post("/keepa/competitors/import/preview", PREVIEW_ACCESS, async ({ workspace, parseBody }) => {
    const entries = toEntries(await parsePastedText(parseBody(z.object({ text: z.string() })).text));
    // A line can contain several sellers, but each entry needs its own number.
    return createPreview(
      workspace,
      entries.map((entry, index) => ({ ...entry, line: index + 1 })),
    );
  }),
  post("/keepa/competitors/import/preview-file", PREVIEW_ACCESS, async ({ workspace, getUpload }) => {
    const file = getUpload();
    if (!/\.(csv|tsv|txt|xlsx)$/i.test(file.name)) rejectRequest(422, "Upload a CSV, TSV, TXT or XLSX file.");
    return createPreview(workspace, toEntries(await readRows(file, isColumnHeading)));
  }),
  post("/keepa/competitors/import", { permission: "work", audit: "tracked_seller.import" }, (context) => {
    const request = context.parseBody(importSchema);
    // Counts all rows of the request, including those that the job then skips.
    context.addAuditDetails({ target: formatCount(request.rows.length, "seller") });
    return importSellers.runImmediately(context, request);
  }),
];
