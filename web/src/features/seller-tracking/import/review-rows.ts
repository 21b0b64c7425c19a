import type { SellerImportPreview, SellerImportRow } from "#core/api/records/seller-tracking.ts";
import type { Tone } from "#ui/display/tone.tsx";
import { MOST_IMPORT_ENTRIES } from "../seller-lists.ts";

/** Edits and drops find a row by its key, which outlives a check. */
export interface ReviewRow extends SellerImportRow {
  key: number;
}

export interface Review extends SellerImportPreview {
  rows: ReviewRow[];
}

const IMPORT_ROW_STATUSES = new Map<string, { label: string; tone: Tone }>([
  ["ready", { label: "Ready", tone: "pass" }],
  ["invalid", { label: "Invalid", tone: "fail" }],
  ["duplicate", { label: "Duplicate", tone: "neutral" }],
  ["already_tracked", { label: "Already tracked", tone: "neutral" }],
  ["amazon", { label: "Amazon retail", tone: "warn" }],
]);

export const importStatusOf = (status: string) =>
  IMPORT_ROW_STATUSES.get(status) ?? { label: status, tone: "unknown" as const };

export const needsAttention = ({ status }: SellerImportRow) =>
  status !== "ready" && status !== "already_tracked";

let lastKey = 0;
const withKey = (row: SellerImportRow): ReviewRow => ({ ...row, key: ++lastKey });

/** Several answers as one list. */
export const joinPreviews = (answers: readonly SellerImportPreview[]): Review => ({
  rows: answers.flatMap(({ rows }) => rows.map(withKey)),
  room: Math.min(...answers.map(({ room }) => room ?? 0)),
  truncated: answers.some(({ truncated }) => truncated),
});

const lineOf = ({ input }: SellerImportRow) => input.trim() || "-";

/**
 * Has the rows read again, as many at a time as the service takes. Where it finds several entries in one row and
 * so cuts the list short, the halves are read by themselves.
 */
export async function checkRows(
  rows: readonly ReviewRow[],
  preview: (text: string) => Promise<SellerImportPreview>,
): Promise<Review> {
  async function read(part: readonly ReviewRow[]): Promise<SellerImportPreview[]> {
    const answer = part.length <= MOST_IMPORT_ENTRIES && (await preview(part.map(lineOf).join("\n")));
    if (answer && (!answer.truncated || part.length === 1)) return [answer];
    const cut = answer ? Math.ceil(part.length / 2) : MOST_IMPORT_ENTRIES;
    return [...(await read(part.slice(0, cut))), ...(await read(part.slice(cut)))];
  }
  const answers = await read(rows);
  const joined = joinPreviews(answers);
  // Each answer counts from 1.
  return answers.length > 1
    ? { ...joined, rows: joined.rows.map((row, index) => ({ ...row, line: index + 1 })) }
    : joined;
}

/** Which of the sent rows each answered one stands for: by its place where their numbers agree, else by its input. */
function originsOf(sent: readonly ReviewRow[], answered: readonly ReviewRow[]): (ReviewRow | undefined)[] {
  if (sent.length === answered.length) return [...sent];
  const byInput = Map.groupBy(sent, lineOf);
  return answered.map((row) => byInput.get(lineOf(row))?.shift());
}

/** The list after a check. Names, tags and notes stay, and so does all that was typed or dropped while it ran. */
export function applyCheck(
  sent: readonly ReviewRow[],
  answered: readonly ReviewRow[],
  current: readonly ReviewRow[],
): ReviewRow[] {
  const now = new Map(current.map((row) => [row.key, row]));
  const origins = originsOf(sent, answered);
  const paired = new Set(origins);
  const broken = sent.filter((row) => !paired.has(row));
  const replaced = new Set<ReviewRow>();

  return answered.flatMap((answer, index) => {
    const origin = origins[index];
    if (origin) {
      const row = now.get(origin.key);
      if (!row) return [];
      const { key, name, tags, notes } = row;
      return {
        ...answer,
        key,
        name,
        tags,
        notes,
        input: row.input === origin.input ? answer.input : row.input,
      };
    }
    // A piece of a row that was read as several.
    const whole = broken.find(({ input }) => input.includes(answer.input));
    const row = whole && now.get(whole.key);
    if (!whole || row?.input === whole.input) return answer;
    if (!row || replaced.has(row)) return [];
    replaced.add(row);
    return row;
  });
}
