import type { SearchTermReport } from "#core/api/records/market.ts";
import { formatDateTime, formatInteger } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { RowActions, RowButtons } from "#ui/table/row-actions.tsx";
import { TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { TableRows } from "#ui/table/table-rows.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import {
  isDone,
  isSearchQueryPerformance,
  reportsDescription,
  statusOf,
  truncationOf,
  weekOf,
} from "../search-term-reports.ts";

interface ReportsPanelProps {
  reports: SearchTermReport[];
  shownId?: string;
  onSelect: (id: string) => void;
}

const idOf = ({ id }: SearchTermReport) => id;

export const ReportsPanel = ({ reports, shownId, onSelect }: ReportsPanelProps) => (
  <Panel
    flush
    aria-label="Reports"
    title="Your reports"
    description={reportsDescription(reports)}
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
      <TableRows rows={reports} rowKey={idOf} onRowOpen={(report) => isDone(report) && onSelect(report.id)}>
        {(report, marks) => {
          const isShown = report.id === shownId;
          const show = isDone(report) && { label: "Show rows", onSelect: () => onSelect(report.id) };
          return (
            <RowActions
              actions={{
                menu: [show],
                buttons: [show && { ...show, pressed: isShown, variant: isShown ? "subtle" : "plain" }],
              }}
            >
              <TableRow
                {...marks}
                data-state={isShown ? "selected" : undefined}
                className={show ? "cursor-pointer" : "cursor-default"}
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

const NOTE = "max-w-80 text-ink-3 text-meta";

function ReportCells({ report }: { report: SearchTermReport }) {
  const { word, tone } = statusOf(report);
  const asins = report.asins.join(", ");
  return (
    <>
      <TableCell className="whitespace-normal py-1.5">
        {isSearchQueryPerformance(report) ? "Search Query Performance" : "Brand Analytics search terms"}
        {asins && (
          <p title={asins} className={`line-clamp-2 font-mono ${NOTE}`}>
            {asins}
          </p>
        )}
      </TableCell>
      <TableCell className="whitespace-normal">{weekOf(report)}</TableCell>
      <TableCell className="whitespace-normal py-1.5">
        <StatusText tone={tone}>{word}</StatusText>
        {report.error && !isDone(report) && <p className={NOTE}>{report.error}</p>}
        {report.status === "not_eligible" && (
          <p className={NOTE}>Amazon offers this report to brand owners enrolled in Brand Registry.</p>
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

function RowCount({ report }: { report: SearchTermReport }) {
  if (!isDone(report)) return <Muted>Not ready</Muted>;
  const count = formatInteger(report.rows?.length ?? 0);
  const cut = truncationOf(report);
  if (!cut) return count;
  return (
    <span title={`The first ${cut.kept} of ${cut.total} rows are kept`}>
      {count} of {cut.total}
    </span>
  );
}
