/*
 * Holds the logic of the cost import that needs no UI: the importable fields, the header parser,
 * the test for a min price above the max, and the sentences shown for previews, problems and
 * results. The functions keep no state between calls and work only on their arguments. The header
 * names feed the column choices, while the other functions read what the preview and import
 * requests return.
 */
import { detectSeparator } from "#core/api/read-csv.ts";
import type {
  CostImportPreview,
  CostImportProblem,
  CostImportResult,
  CostImportRow,
} from "#core/api/records/repricer.ts";
import { formatCount, formatInteger, joinWithDots } from "#shared/format.ts";
import { isCostColumn } from "../cost-columns.ts";
import { isInverted } from "../parts/is-inverted.ts";

export const COST_IMPORT_FIELDS = [
  { key: "sku", label: "SKU" },
  { key: "asin", label: "ASIN" },
  { key: "buy_cost", label: "Buy cost (per unit)" },
  { key: "additional_costs", label: "Additional costs (per unit)" },
  { key: "min_price", label: "Min price" },
  { key: "max_price", label: "Max price" },
  { key: "map_price", label: "MAP" },
  { key: "date", label: "Date (cost history)" },
];

/**
 * Matches a quoted stretch, with its closing quote optional so that an unclosed one runs to the
 * end of the text. Sharing a global pattern is fine with `replace`, which restarts it from the
 * beginning on each call.
 */
const QUOTED_TEXT = /"((?:""|[^"])*)"?/g;

/** Returns the column names of a CSV. */
export function readCsvHeader(text: string): string[] {
  const [firstLine = ""] = text.split("\n", 1);
  // `trim` also removes a byte order mark and a carriage return.
  const line = firstLine.trim();
  // Detected from the trimmed line, with isCostColumn helping to judge the candidates.
  const separator = detectSeparator(line, isCostColumn);
  /** Matches one column name, which can only contain separators inside quotes. */
  const namePattern = new RegExp(`(?:"(?:""|[^"])*"?|[^"${separator}])+`, "g");
  // Each match loses its outer quotes and has doubled ones reduced: "Say ""hi""" becomes Say "hi".
  // Empty names are dropped, so a position in the result isn't a column number; callers have to
  // refer to columns by name. Repeated names are kept.
  return (line.match(namePattern) ?? [])
    .map((name) => name.replace(QUOTED_TEXT, (_, inner: string) => inner.replaceAll('""', '"')).trim())
    .filter(Boolean);
}

const isMinAboveMaxError = ({ code, error }: CostImportProblem) =>
  code === "min_above_max" || /above the max/i.test(error ?? "");

export function importRowMinAboveMax(row: CostImportRow, errors: readonly CostImportProblem[]): boolean {
  const key = row.line === null || row.line === undefined ? "sku" : "line";
  const isAboutRow = (problem: CostImportProblem) =>
    Boolean(problem[key]) && String(problem[key]) === String(row[key]);
  return (
    isInverted(row.min_price, row.max_price) ||
    errors.some((problem) => isAboutRow(problem) && isMinAboveMaxError(problem))
  );
}

/**
 * Parts whose condition is false are passed on as false. Zero rows or zero matches are still
 * stated, while the other counts appear only above zero.
 */
export const describePreview = ({ rows, matched, unmatched, refused, errors }: CostImportPreview) =>
  joinWithDots(
    rows !== undefined && `${formatInteger(rows)} rows read`,
    typeof matched === "number" && `${formatInteger(matched)} match your listings`,
    unmatched > 0 && `${formatInteger(unmatched)} SKUs not found`,
    refused > 0 && `${formatInteger(refused)} would be refused`,
    errors.length > 0 && `${formatInteger(errors.length)} with problems`,
  );

export const describeRefusals = (refused: number) =>
  `${formatCount(refused, "row")} would be refused: the min price would be above the max price. ` +
  (refused === 1
    ? "Fix it in the file, or it stays unchanged."
    : "Fix them in the file, or they stay unchanged.");

export function describeProblem(problem: CostImportProblem): string {
  const { line, sku, error } = problem;
  const prefix = line ? `Line ${line}${sku ? ` (${sku})` : ""}: ` : "";
  return prefix + (error || JSON.stringify(problem));
}

/**
 * Any status other than "failed" reports the counts, so a partly successful import reads like
 * "Imported: 1 updated, 0 new, 1 problem."
 */
export function describeImportResult({ status, updated, created, errors }: CostImportResult): string {
  const problems = formatCount(errors.length, "problem");
  return status === "failed"
    ? `Nothing was imported: ${problems} (see Recent imports).`
    : `Imported: ${formatInteger(updated)} updated, ${formatInteger(created)} new, ${problems}.`;
}
