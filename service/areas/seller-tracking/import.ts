import { z } from "zod";
import type {
  SellerImportPreview,
  SellerImportResult,
  SellerImportRow,
} from "#core/api/records/seller-tracking.ts";
import { MOST_IMPORT_ENTRIES, splitImportTags } from "#features/seller-tracking/seller-lists.ts";
import { withTags } from "#service/areas/sourcing/leads/leads.ts";
import { SECOND } from "#service/kernel/clock.ts";
import { flag } from "#service/kernel/fields.ts";
import { job } from "#service/kernel/jobs.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { post } from "#service/kernel/route.ts";
import { readRows, type TableRow } from "#service/kernel/tables.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { AMAZON } from "#service/world/sellers.ts";
import { countOf } from "#shared/format.ts";
import { NAME_LENGTH, sellerNotes, sellerTags, somePrefs } from "./fields.ts";
import { changeTracked } from "./record.ts";
import { IS_AMAZON, NOT_A_SELLER, readSellerInput } from "./seller-input.ts";
import { noRoomText, roomOf, startTracking, trackedOf, trackingOf } from "./tracked.ts";

type Entry = Pick<SellerImportRow, "line" | "input" | "name" | "notes"> & { tags: string[] };

const COLUMNS = [
  /^(seller|seller[ _]?id|id|link|url|storefront)$/i,
  /^(seller[ _]?)?name$/i,
  /^tags?$/i,
  /^notes?$/i,
];

const isColumn = (heading: string) => COLUMNS.some((name) => name.test(heading));

/** Converts the rows of an import to entries. If there is a header, the columns can be in any order. */
function entriesOf(rows: readonly TableRow[]): Entry[] {
  const named = COLUMNS.map((name) => rows[0]?.cells.findIndex((cell) => name.test(cell)) ?? -1);
  const hasHeader = named[0]! >= 0;
  return rows.slice(hasHeader ? 1 : 0).map(({ line, cells }) => {
    const [input = "", name, tags = "", notes] = hasHeader ? named.map((column) => cells[column]) : cells;
    return { line, input, name: name || null, tags: splitImportTags(tags), notes: notes || null };
  });
}

const isSeller = (word: string) => /[\d/]/.test(word) && readSellerInput(word) !== null;

/**
 * Splits pasted text into a row for each seller. Commas and spaces separate several sellers on a line. After a comma or
 * tab, text that isn't a seller describes the previous one.
 */
async function pastedRows(text: string): Promise<TableRow[]> {
  const lines = text.trim().split(/\r\n?|\n/);
  const first = lines[0]!.split(/[\t,;]/).map((cell) => cell.trim());
  const hasHeader = first.some((cell) => COLUMNS[0]!.test(cell)) && !first.some(isSeller);
  if (hasHeader && first.length > 1) return readRows(new Blob([text]), isColumn);

  return lines.flatMap((written, index) => {
    const cells = written.split(written.includes("\t") ? "\t" : ",").map((cell) => cell.trim());
    if (hasHeader && index === 0) return [];
    const rows: TableRow[] = [];
    for (const cell of cells) {
      const words = cell.match(/[^\s,]+/g) ?? [];
      const last = rows.at(-1);
      if (last && !isSeller(words[0] ?? "")) last.cells.push(cell);
      else rows.push(...words.map((word) => ({ line: index + 1, cells: [word] })));
    }
    return rows;
  });
}

function classified<Given extends Entry>(
  workspace: Workspace,
  entries: readonly Given[],
): (Given & SellerImportRow)[] {
  const tracked = new Map(trackedOf(workspace).map(({ sellerId, id }) => [sellerId, id]));
  const lines = new Map<string, number>();
  return entries.map((entry) => {
    const { seller_id = null, marketplace_id = null } = readSellerInput(entry.input) ?? {};
    const competitor_id = tracked.get(seller_id ?? "") ?? null;
    const as = (status: SellerImportRow["status"], reason: string | null) => ({
      ...entry,
      seller_id,
      marketplace_id,
      competitor_id,
      status,
      reason,
    });
    if (!seller_id) return as("invalid", NOT_A_SELLER);
    if (seller_id === AMAZON.id) return as("amazon", IS_AMAZON);
    if (lines.has(seller_id)) return as("duplicate", `The same seller as line ${lines.get(seller_id)}.`);
    lines.set(seller_id, entry.line);
    return competitor_id ? as("already_tracked", "You already track this seller.") : as("ready", null);
  });
}

const preview = (workspace: Workspace, entries: readonly Entry[]): SellerImportPreview => ({
  rows: classified(workspace, entries.slice(0, MOST_IMPORT_ENTRIES)),
  room: roomOf(workspace),
  truncated: entries.length > MOST_IMPORT_ENTRIES,
});

const importRequest = z.object({
  rows: z
    .array(
      z.object({
        input: z.string().max(2000),
        name: z.string().trim().nullable().default(null),
        tags: sellerTags.default([]),
        notes: sellerNotes.default(null),
      }),
    )
    .max(4 * MOST_IMPORT_ENTRIES),
  storefront: z.boolean().default(true),
  tags: sellerTags.default([]),
  prefs: somePrefs.nullish(),
  update_existing: flag,
});

const importSellers = job(
  "seller-tracking.import",
  3 * SECOND,
  ({ workspace, now }, request: z.output<typeof importRequest>) => {
    const result: Required<SellerImportResult> = { created: 0, updated: 0, skipped: [], competitor_ids: [] };
    const prefs = request.prefs ?? {};
    for (const row of classified(
      workspace,
      request.rows.map((row, index) => ({ ...row, line: index + 1 })),
    )) {
      const name = row.name?.slice(0, NAME_LENGTH) || null;
      const tags = withTags(row.tags, request.tags);
      const known = row.status === "already_tracked" && trackingOf(workspace).sellers.get(row.competitor_id!);
      if (known && request.update_existing) {
        const notes =
          !row.notes || known.notes?.includes(row.notes)
            ? known.notes
            : [known.notes, row.notes].filter(Boolean).join("\n");
        changeTracked(
          known,
          { name: known.name ?? name, tags: withTags(known.tags, tags), notes, prefs },
          now,
        );
        result.updated++;
        result.competitor_ids.push(known.id);
      } else if (row.status !== "ready") result.skipped.push(row);
      else if (roomOf(workspace) === 0) result.skipped.push({ ...row, reason: noRoomText(workspace) });
      else {
        const given = { sellerId: row.seller_id!, name, tags, notes: row.notes, prefs: { ...prefs } };
        result.competitor_ids.push(
          startTracking(workspace, { ...given, isWatched: request.storefront, isImported: true }).id,
        );
        result.created++;
      }
    }
    return result;
  },
);

const PREVIEW = { right: "work", audit: false } as const;

export const importRoutes = [
  post("/keepa/competitors/import/preview", PREVIEW, async ({ workspace, body }) => {
    const entries = entriesOf(await pastedRows(body(z.object({ text: z.string() })).text));
    // A line can contain several sellers, but each entry needs its own number.
    return preview(
      workspace,
      entries.map((entry, index) => ({ ...entry, line: index + 1 })),
    );
  }),
  post("/keepa/competitors/import/preview-file", PREVIEW, async ({ workspace, upload }) => {
    const file = upload();
    if (!/\.(csv|tsv|txt|xlsx)$/i.test(file.name)) refuse(422, "Upload a CSV, TSV, TXT or XLSX file.");
    return preview(workspace, entriesOf(await readRows(file, isColumn)));
  }),
  post("/keepa/competitors/import", { right: "work", audit: "tracked_seller.import" }, (member) => {
    const request = member.body(importRequest);
    member.note({ target: countOf(request.rows.length, "seller") });
    return importSellers.orAtOnce(member, request);
  }),
];
