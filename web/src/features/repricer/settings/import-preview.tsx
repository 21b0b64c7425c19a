/*
 * Shows what an import would do before it is run: a summary sentence, warnings, a table of sample
 * rows and the list of problems. It works only from the preview passed in and sends nothing. A
 * single test for a min price above the max drives the coloured price cells, the check column and
 * the row marking, so these can't disagree.
 */
import type { CostImportPreview, CostImportRow } from "#core/api/records/repricer.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { type PlainColumn, PlainTable } from "#ui/table/plain-table.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import {
  COST_IMPORT_FIELDS,
  describePreview,
  describeProblem,
  describeRefusals,
  importRowMinAboveMax,
} from "./cost-import.ts";

const MAX_ROWS = 10;
/**
 * Further problems stay behind the toggle button until the user expands the list.
 */
const VISIBLE_PROBLEMS = 8;

export function ImportPreview({ preview }: { preview: CostImportPreview }) {
  const { status, refused, sample, errors } = preview;
  // Each problem is paired with its index, which later becomes the row key, because problems may
  // lack a line or SKU or be identical.
  const problems = useFirstRows([...errors.entries()], VISIBLE_PROBLEMS, "justify-self-start px-0");
  // Needs the full error list, since a row can be refused because of a reported problem even if
  // its own prices don't look inverted.
  const isRefused = (row: CostImportRow) => importRowMinAboveMax(row, errors);
  const columns: PlainColumn<CostImportRow>[] = [
    ...COST_IMPORT_FIELDS.map(({ key, label }) => ({
      header: label,
      // A missing value and an empty string both read "Not set". Only the two price cells turn red
      // on a refused row, since the other values aren't what is wrong.
      cell(row: CostImportRow) {
        const value = row[key] ?? "";
        if (value === "") return <MutedText>Not set</MutedText>;
        return (key === "min_price" || key === "max_price") && isRefused(row) ? (
          <StatusText tone="fail">{value}</StatusText>
        ) : (
          value
        );
      },
    })),
    {
      header: "Check",
      sticky: "end",
      // Looks only at the min and max; other problems are described in the list under the table.
      cell: (row) =>
        isRefused(row) ? (
          <StatusText
            tone="fail"
            title="Saving a min above the max is refused, so this row is left unchanged"
          >
            Min above max
          </StatusText>
        ) : (
          "OK"
        ),
    },
  ];
  return (
    <>
      <p aria-live="polite" className="font-medium">
        {describePreview(preview)}
      </p>
      {status === "failed" && (
        <Callout variant="down">
          Nothing in this file would be applied: no row matches a repricer listing it can change.
        </Callout>
      )}
      {refused > 0 && <Callout variant="caution">{describeRefusals(refused)}</Callout>}
      {sample.length > 0 && (
        <div className="max-h-80 overflow-y-auto rounded-card border border-edge">
          <PlainTable
            caption="First rows as they will be imported"
            columns={columns}
            rows={sample.slice(0, MAX_ROWS)}
            isMarked={isRefused}
          />
        </div>
      )}
      {errors.length > 0 && (
        <ul className="text-label text-negative">
          <RowsInView as="li" rows={problems.visibleRows} rowKey={([index]) => String(index)}>
            {([, problem], rowProps) => <li {...rowProps}>{describeProblem(problem)}</li>}
          </RowsInView>
        </ul>
      )}
      {problems.toggleButton}
    </>
  );
}
