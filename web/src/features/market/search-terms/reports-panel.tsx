/*
 * Lists the requested reports with their week, status, request time and row count, and lets the
 * user pick which finished one to show. It holds no state: the parent passes the reports and the
 * shown ID, and gets the chosen ID back through `onSelect`. Whether a report is done decides
 * nearly everything about its row, from the actions and the cursor to the count.
 */
import type { SearchTermReport } from "#core/api/records/market.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import { TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import {
  describeReports,
  formatWeek,
  getReportStatus,
  getTruncation,
  isDone,
  isSearchQueryPerformance,
} from "../search-term-reports.ts";

interface ReportsPanelProps {
  /**
   * Holds reports in every status, not just finished ones.
   */
  reports: SearchTermReport[];
  /**
   * The report whose rows are on screen, even if the user hasn't picked one. Undefined while no
   * report is finished.
   */
  shownId?: string;
  /**
   * Called only with the ID of a finished report: both the row click and the action check `isDone`
   * first.
   */
  onSelect: (id: string) => void;
}

const getId = ({ id }: SearchTermReport) => id;

export const ReportsPanel = ({ reports, shownId, onSelect }: ReportsPanelProps) => (
  <Panel
    flush
    aria-label="Reports"
    title="Your reports"
    description={describeReports(reports)}
    actions={<Badge>{formatInteger(reports.length)}</Badge>}
  >
    <MarketTable aria-label="Reports">
      <TableHeader>
        <TableRow>
          <TableHead>Report</TableHead>
          <TableHead>Week</TableHead>
          <TableHead>Status</TableHead>
          <TableHead>Requested</TableHead>
          <TableHead numeric>Rows</TableHead>
          <TableHead resizable={false}>
            <span className="sr-only">Actions</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableRows rows={reports} rowKey={getId} onRowOpen={(report) => isDone(report) && onSelect(report.id)}>
        {(report, rowProps) => {
          const isShown = report.id === shownId;
          // False for an unfinished report. The same value fills the menu, is extended with the
          // pressed look for the button, and selects the cursor, so these can't disagree about
          // whether the row opens.
          const showAction = isDone(report) && { label: "Show rows", onSelect: () => onSelect(report.id) };
          return (
            <RowActions
              actions={{
                menu: [showAction],
                buttons: [
                  showAction && { ...showAction, pressed: isShown, variant: isShown ? "subtle" : "plain" },
                ],
              }}
            >
              <TableRow
                {...rowProps}
                data-state={isShown ? "selected" : undefined}
                className={showAction ? "cursor-pointer" : "cursor-default"}
              >
                <ReportCells report={report} />
              </TableRow>
            </RowActions>
          );
        }}
      </TableRows>
    </MarketTable>
  </Panel>
);

const NOTE_STYLE = "max-w-80 text-ink-3 text-meta";

/**
 * Returns six cells, which must stay in the order of the six headings in `ReportsPanel`.
 * `RowButtons` takes no props here; its actions are given to the `RowActions` around the row.
 */
function ReportCells({ report }: { report: SearchTermReport }) {
  const { label, tone } = getReportStatus(report);
  // A report without ASINs gives an empty string, which also hides the paragraph below.
  const asins = report.asins.join(", ");
  return (
    <>
      <TableCell className="whitespace-normal py-1.5">
        {isSearchQueryPerformance(report) ? "Search Query Performance" : "Brand Analytics search terms"}
        {asins && (
          <p title={asins} className={`line-clamp-2 font-mono ${NOTE_STYLE}`}>
            {asins}
          </p>
        )}
      </TableCell>
      <TableCell className="whitespace-normal">{formatWeek(report)}</TableCell>
      <TableCell className="whitespace-normal py-1.5">
        <StatusText tone={tone}>{label}</StatusText>
        {report.error && !isDone(report) && <p className={NOTE_STYLE}>{report.error}</p>}
        {report.status === "not_eligible" && (
          <p className={NOTE_STYLE}>Amazon offers this report to brand owners enrolled in Brand Registry.</p>
        )}
      </TableCell>
      <TableCell>{formatDateTime(report.requested_at)}</TableCell>
      <TableCell numeric>
        <RowCount report={report} />
      </TableCell>
      <TableCell>
        <RowButtons />
      </TableCell>
    </>
  );
}

/**
 * Shows the plain count, or "60 of 200" if a report with 200 rows was cut to its first 60. The
 * tooltip then explains the limit.
 */
function RowCount({ report }: { report: SearchTermReport }) {
  // Comes first so that an unfinished report doesn't look like a finished one with 0 rows.
  if (!isDone(report)) return <MutedText>Not ready</MutedText>;
  // A finished report may come without `rows`, which counts as 0.
  const count = formatInteger(report.rows?.length ?? 0);
  const truncation = getTruncation(report);
  if (!truncation) return count;
  return (
    <span title={`The first ${truncation.limit} of ${truncation.total} rows are kept`}>
      {count} of {truncation.total}
    </span>
  );
}
