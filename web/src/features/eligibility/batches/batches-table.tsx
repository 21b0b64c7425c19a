/*
 * Renders the list of saved checks, one row for each, with its title, size and results. The parent
 * owns the selection: a row only reports that it was opened, and `selectedId` decides which row is
 * highlighted. `BatchCountsBar` presents the same counts as a coloured bar, a short visible text
 * and a separate text for screen readers.
 */
import type { EligibilityBatch, EligibilityState } from "#core/api/records/eligibility.ts";
import { formatInteger } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { Table, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { ELIGIBILITY_STATE_LABELS, ELIGIBILITY_STATES } from "../vocabulary.ts";
import { getBatchTitle, getSourceLabel } from "./batch-labels.ts";

interface BatchesTableProps {
  batches: EligibilityBatch[];
  /**
   * Null if no check is open; then no row matches.
   */
  selectedId: string | null;
  /**
   * Also called for the row that is already selected, so the parent decides whether that closes
   * it.
   */
  onOpen: (batch: EligibilityBatch) => void;
}

/** Hides the column in a narrow table, because the results need the space. */
const HIDDEN_IF_NARROW = "@max-md:hidden";

/**
 * An unfinished check shows the difference in its second line: 60 products with 25 checked gives
 * "35 not checked". The title can be truncated, so the button repeats it as a tooltip.
 */
export const BatchesTable = ({ batches, selectedId, onOpen }: BatchesTableProps) => (
  <Table aria-label="Bulk eligibility checks">
    <TableHeader>
      <TableRow>
        <TableHead>Check</TableHead>
        <TableHead numeric className={HIDDEN_IF_NARROW}>
          Products
        </TableHead>
        <TableHead className="w-1/2">Results</TableHead>
      </TableRow>
    </TableHeader>
    <TableRows rows={batches} rowKey={({ id }) => id} onRowOpen={onOpen}>
      {(batch, rowProps) => (
        <TableRow
          {...rowProps}
          data-state={batch.id === selectedId ? "selected" : undefined}
          className="cursor-pointer"
        >
          <TableCell className="w-2/5 min-w-36 max-w-0">
            <button
              type="button"
              data-by-key=""
              aria-pressed={batch.id === selectedId}
              title={getBatchTitle(batch)}
              onClick={() => onOpen(batch)}
              className="block max-w-full truncate rounded-tag text-left font-medium text-ink"
            >
              {getBatchTitle(batch)}
            </button>
            <span className="block whitespace-normal text-ink-3 text-label">
              {getSourceLabel(batch)}&nbsp;·{" "}
              <RelativeTime timestamp={batch.created_at} className="whitespace-nowrap" />
              {batch.checked < batch.total &&
                `\u00a0· ${formatInteger(batch.total - batch.checked)}\u00a0not\u00a0checked`}
            </span>
          </TableCell>
          <TableCell numeric className={HIDDEN_IF_NARROW}>
            {formatInteger(batch.total)}
          </TableCell>
          <TableCell>
            <BatchCountsBar batch={batch} />
          </TableCell>
        </TableRow>
      )}
    </TableRows>
  </Table>
);

/**
 * `not_checked` is transparent, so the unfinished share shows the track behind the bar.
 */
const ELIGIBILITY_BAR_TONES: Record<EligibilityState, string> = {
  eligible: "bg-positive",
  approval_required: "bg-warning",
  not_eligible: "bg-negative",
  unknown: "bg-ink-3",
  not_checked: "bg-transparent",
};

function BatchCountsBar({ batch: { counts, total } }: { batch: EligibilityBatch }) {
  // Leaves out states that are missing or zero. Filtering the shared list, not the keys of
  // `counts`, keeps the segments in the same order in each row.
  const presentStates = ELIGIBILITY_STATES.filter((state) => counts[state]);
  const formatStateCount = (state: EligibilityState) => formatInteger(counts[state] ?? 0);
  // The non-breaking space keeps the dot at the end of the previous count, so a line can only wrap
  // after it.
  const renderCount = (state: EligibilityState, label: string) => (
    <>
      {"\u00a0· "}
      <span>{`${formatStateCount(state)} ${label}`}</span>
    </>
  );
  // The width of a segment is its share of `total`: 15 of 60 gives 25%. `Math.max(1, total)`
  // prevents a division by zero for an empty check. The visible text names the first two results
  // even at zero, but the others only if they occur.
  return (
    <div className="relative grid min-w-28 gap-1.5">
      <div aria-hidden="true" className="flex h-1 overflow-hidden rounded-pill bg-track aura:h-1.5">
        {presentStates.map((state) => (
          <span
            key={state}
            className={ELIGIBILITY_BAR_TONES[state]}
            style={{ width: `${((counts[state] ?? 0) / Math.max(1, total)) * 100}%` }}
          />
        ))}
      </div>
      <span className="sr-only">
        {presentStates
          .map((state) => `${formatStateCount(state)} ${ELIGIBILITY_STATE_LABELS[state].toLowerCase()}`)
          .join(", ")}
      </span>
      <p aria-hidden="true" className="whitespace-normal text-ink-3 text-label *:whitespace-nowrap">
        <span className="font-medium text-ink">{formatStateCount("eligible")} can sell</span>
        {renderCount("approval_required", "need approval")}
        {presentStates.includes("not_eligible") && renderCount("not_eligible", "can't sell")}
        {presentStates.includes("unknown") && renderCount("unknown", "unknown")}
      </p>
    </div>
  );
}
