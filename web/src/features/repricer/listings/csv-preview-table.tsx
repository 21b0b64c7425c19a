/*
 * Shows each row of a checked CSV with its planned changes and one status. Before applying, the
 * status comes from the check; afterwards the outcome for the same row number replaces it. The
 * rows always come from the preview, so the table keeps its order and content when the results
 * arrive.
 */
import type {
  RepricerCsvPreview,
  RepricerCsvPreviewRow,
  RepricerCsvResult,
} from "#core/api/records/repricer.ts";
import { TONE_TEXT_CLASS, type Tone } from "#ui/display/tone.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { repricerLabel } from "../parts/vocabulary.ts";

/**
 * Strips the suffixes of the field name before looking up its label, so `strategy_id` is looked up
 * as `strategy`. An empty object joins to an empty string, which becomes "No changes".
 */
const formatChanges = (changes: RepricerCsvPreviewRow["changes"]) =>
  Object.entries(changes)
    .map(
      ([field, value]) =>
        `${repricerLabel(field.replace("_override", "").replace("_id", ""))}: ${String(value)}`,
    )
    .join(" · ") || "No changes";

/**
 * The order of the checks sets the priority: an apply result beats the check, and errors beat
 * warnings. A row with two errors and a warning shows just the errors, joined with "; ".
 */
function getRowStatus(
  { errors, warnings }: RepricerCsvPreviewRow,
  result?: RepricerCsvResult["results"][number],
): [Tone, string | null] {
  if (result?.ok)
    return ["pass", result.changed.length > 0 ? `Updated (${result.changed.length})` : "Updated"];
  // Reached only when the row's result isn't ok, because the successful case has returned above.
  if (result) return ["fail", result.error];
  if (errors.length > 0) return ["fail", errors.join("; ")];
  return warnings.length > 0 ? ["warn", warnings.join("; ")] : ["pass", "Ready"];
}

export function RepricerCsvPreviewTable({
  preview,
  result,
}: {
  preview: RepricerCsvPreview;
  result?: RepricerCsvResult;
}) {
  // Without a result this is an empty map, so each lookup gives undefined and the status falls
  // back to the check. The key is the row number rather than the SKU, which can be missing.
  const resultByRow = new Map(result?.results.map((it) => [it.row, it]));
  return (
    <section
      aria-label="Checked rows"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
      tabIndex={0}
      className="max-h-[46vh] overflow-y-auto rounded-card border border-edge"
    >
      <Table resizableColumns={false} className="table-fixed">
        <TableCaption className="sr-only">Bulk edit rows</TableCaption>
        <TableHeader>
          <TableRow>
            <TableHead className="w-16">Row</TableHead>
            <TableHead className="w-52">SKU</TableHead>
            <TableHead>Changes</TableHead>
            <TableHead className="w-64">{result ? "Result" : "Check"}</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          <RowsInView as="tr" rows={preview.rows} rowKey={({ row }) => String(row)}>
            {(row, rowProps) => {
              // The lookup uses the row's own number, not its position in the list.
              const [tone, message] = getRowStatus(row, resultByRow.get(row.row));
              return (
                <TableRow {...rowProps}>
                  <TableCell className="text-ink-3">{row.row}</TableCell>
                  <TableCell className="truncate">{row.sku || "No SKU"}</TableCell>
                  <TableCell className="whitespace-normal">{formatChanges(row.changes)}</TableCell>
                  <TableCell className={`whitespace-normal ${TONE_TEXT_CLASS[tone]}`}>{message}</TableCell>
                </TableRow>
              );
            }}
          </RowsInView>
        </TableBody>
      </Table>
    </section>
  );
}
