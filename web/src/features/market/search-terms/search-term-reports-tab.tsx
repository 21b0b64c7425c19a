/*
 * Puts together the search terms tab: an introduction, the reports, and the request form for users
 * who can edit. The reports section loads the list, polls it while a report is processing, and
 * decides which finished report is shown. It owns the selection and the search text, and passes
 * both to the viewer and the list, so picking a report in either place has the same effect.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { isDone, isProcessing } from "../search-term-reports.ts";
import { ReportRequests } from "./report-requests.tsx";
import { ReportsPanel } from "./reports-panel.tsx";
import { SearchTermRowsViewer } from "./search-term-rows-viewer.tsx";

const REFRESH_MS = 30_000;
const DATA_NAME = "your search term reports";

/**
 * The error boundary surrounds only the reports, so a rendering error there leaves the request
 * form in place.
 */
export function SearchTermReportsTab() {
  const canRequest = useCanEdit();
  return (
    <div className="grid gap-4">
      <Panel title="What shoppers search for, from your own Amazon account">
        <p className="max-w-[110ch] text-copy text-ink-2">
          See the week's top search terms in your categories and how shoppers found, clicked and bought your
          own products. Amazon offers these reports to brand owners enrolled in Brand Registry; for other
          accounts Amazon declines the request, and this page says so instead of estimating.
        </p>
      </Panel>
      <RetryErrorBoundary contentName={DATA_NAME}>
        <ReportsSection canRequest={canRequest} />
      </RetryErrorBoundary>
      {canRequest && <ReportRequests />}
    </div>
  );
}

function ReportsSection({ canRequest }: { canRequest: boolean }) {
  const {
    data: reports,
    error,
    refetch,
  } = useQuery({
    queryKey: qk.searchTermReports,
    queryFn: endpoints.searchTermReports,
    // Polls only while the latest data has a report in process, and stops once none is left. A
    // failed refetch keeps the old data in the query state, so polling goes on and can recover
    // without a click on retry.
    refetchInterval: ({ state }) => (state.data?.some(isProcessing) ? REFRESH_MS : false),
  });
  // Undefined until the user picks a report, which lets the default below follow the list.
  const [selectedId, setSelectedId] = useState<string>();
  // Store the search text here, because a failed refetch unmounts the viewer.
  const [search, setSearch] = useState("");

  // Must come before the data check, because after a failed refetch both `error` and the old
  // `reports` are set. The hooks have to stay above these early returns.
  if (error) return <ErrorState error={error} dataName={DATA_NAME} onRetry={refetch} />;
  if (!reports) {
    return (
      <Panel aria-busy="true">
        <TableSkeleton rows={3} />
      </Panel>
    );
  }
  if (reports.length === 0) {
    return (
      <Panel title="Your reports">
        <EmptyState title="No search term reports yet">
          {canRequest
            ? "Request one below: Brand Analytics search terms for your categories, or Search Query Performance for up to 18 of your own ASINs. A finished report opens here with a search box. If your account isn't eligible, Amazon's refusal is shown instead."
            : "Nobody in this workspace has requested one yet. An owner or editor can request Brand Analytics search terms or Search Query Performance; finished reports open here."}
        </EmptyState>
      </Panel>
    );
  }

  const finishedReports = reports.filter(isDone);
  // Falls back to the first finished report if nothing is selected or the selected ID is no longer
  // among them. For A (processing), B and C (done), B is shown; once A is done, A takes over
  // unless the user has picked another.
  const shownReport = finishedReports.find(({ id }) => id === selectedId) ?? finishedReports[0];
  // The list gets the ID of the report actually shown, not `selectedId`, so the default report is
  // highlighted too.
  return (
    <>
      {shownReport && (
        <SearchTermRowsViewer
          report={shownReport}
          finishedReports={finishedReports}
          onSelect={setSelectedId}
          search={search}
          onSearch={setSearch}
        />
      )}
      <ReportsPanel reports={reports} shownId={shownReport?.id} onSelect={setSelectedId} />
    </>
  );
}
