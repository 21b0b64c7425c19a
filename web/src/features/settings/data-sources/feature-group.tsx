/*
 * Renders one feature as a section whose heading button opens and closes a table of its sources.
 * Neither the open state nor the selection is kept here: both are read from `sources` on each
 * render, and clicks go back through `sources.toggle` and `sources.select`. A click on a row
 * passes on its key, or null if the row is already selected, so a second click closes the details.
 */
import { ChevronRight, PanelRight } from "lucide-react";
import { useId } from "react";
import type { DataSourceRow } from "#core/api/records/settings.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { ROW_OPTIONS } from "../parts/rows.ts";
import { DataSourceClassLabel, DataSourcePlaneMark } from "./data-source-details.tsx";
import { dataSourceKey, freshnessText } from "./data-sources.ts";
import type { DataSources } from "./use-data-sources.ts";

interface FeatureGroupProps {
  feature: string;
  /**
   * Holds the rows that match the current filters, so the metric count in the heading follows the
   * filters too. Metric names must be unique within one feature, because `row.metric` alone is the
   * React key.
   */
  rows: DataSourceRow[];
  sources: DataSources;
}

export function FeatureGroup({ feature, rows, sources }: FeatureGroupProps) {
  // Joins the heading button to the region it controls. The region stays in the page while closed,
  // so `aria-controls` has a target, but the table inside is rendered only while the group is
  // open.
  const regionId = useId();
  // Can be true without a click on this heading, because a search opens the groups that have
  // matches.
  const isOpen = sources.isOpen(feature);
  // Selection is tested with `===` on the row object, so `sources.selected` has to be the same
  // object as the one in `rows`; a copy with equal fields wouldn't be marked. The chevron turns
  // with the button's `aria-expanded` attribute and needs no state of its own.
  return (
    <section aria-label={feature} className="border-rule not-first:border-t">
      <h2>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={regionId}
          onClick={() => sources.toggle(feature)}
          className="flex w-full items-center gap-2 px-panel py-3 text-left font-semibold text-copy text-ink hover:bg-hover focus-visible:-outline-offset-2"
        >
          <ChevronRight
            aria-hidden="true"
            className="size-4 text-ink-3 transition-transform in-aria-expanded:rotate-90"
          />
          {feature}{" "}
          <span className="ml-auto font-normal text-ink-3 text-label">
            {formatCount(rows.length, "metric")}
          </span>
        </button>
      </h2>
      <div id={regionId} hidden={!isOpen} className="px-2 pb-2">
        {isOpen && (
          <Table
            aria-label={feature}
            density={ROW_OPTIONS.density}
            className="**:data-kind:whitespace-normal [&_td]:whitespace-normal! [&_td]:px-2! [&_td]:py-1.5! [&_th]:px-2!"
          >
            <TableHeader>
              <TableRow>
                <TableHead>Metric</TableHead>
                <TableHead className="w-[20%]">Class</TableHead>
                <TableHead className="w-[15%]">Data from</TableHead>
                <TableHead className="w-[24%]">Source and operation</TableHead>
                <TableHead priority="medium" className="w-[15%]">
                  Freshness
                </TableHead>
                <TableHead resizable={false} className="w-px">
                  <span className="sr-only">Details</span>
                </TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {rows.map((row) => (
                <SourceRow
                  key={row.metric}
                  row={row}
                  isSelected={row === sources.selected}
                  onSelect={sources.select}
                />
              ))}
            </TableBody>
          </Table>
        )}
      </div>
    </section>
  );
}

interface SourceRowProps {
  row: DataSourceRow;
  /**
   * Decides the row's `aria-current`, the button's pressed state and its "Show" or "Hide" wording,
   * and whether a click selects or clears. `|| undefined` leaves `aria-current` out instead of
   * writing it as false.
   */
  isSelected: boolean;
  /**
   * Takes the key from `dataSourceKey` and not the row itself; null clears the selection.
   */
  onSelect(key: string | null): void;
}

/** The button inside the row needs no handler, because its clicks reach the row. */
const SourceRow = ({ row, isSelected, onSelect }: SourceRowProps) => (
  <TableRow
    aria-current={isSelected || undefined}
    className="cursor-pointer"
    onClick={() => onSelect(isSelected ? null : dataSourceKey(row))}
  >
    <TableCell className="font-medium text-ink">{row.metric}</TableCell>
    <TableCell>
      <DataSourceClassLabel row={row} />
    </TableCell>
    <TableCell>
      <DataSourcePlaneMark row={row} />
    </TableCell>
    <TableCell>
      {row.source}
      {row.operation && (
        <div className="wrap-anywhere line-clamp-2 text-ink-3 text-label">{row.operation}</div>
      )}
    </TableCell>
    <TableCell priority="medium" className="text-ink-2">
      {freshnessText(row.freshness)}
    </TableCell>
    <TableCell>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-pressed={isSelected}
        aria-label={`${isSelected ? "Hide" : "Show"} authorization, coverage, retention and cost for ${row.metric}`}
      >
        <PanelRight aria-hidden="true" />
      </Button>
    </TableCell>
  </TableRow>
);
