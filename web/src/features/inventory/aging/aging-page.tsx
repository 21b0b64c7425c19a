/*
 * Shows the aging report for stock held at Amazon and lets the user request a new one. A query
 * loads the report, and the request names the same query key, so the returned status drives both
 * the button and the polling. The flags derived from the report and the error choose the sections
 * to show. Several can appear together, such as the pending notice above the previous figures.
 */
import { useQuery } from "@tanstack/react-query";
import { RefreshCw } from "lucide-react";
import { useId } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Button, type ButtonSize } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { useWrite, type Write } from "#ui/hooks/use-write.ts";
import { CurrencyProvider } from "#ui/money/money-currency.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Callout, CalloutDescription } from "#ui/status/callout.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { ConnectionNeeded, EmptyState, ErrorState } from "#ui/status/states.tsx";
import { rewordInventoryNotes } from "../data/inventory-texts.ts";
import { getConnectionError } from "../data/use-inventory.ts";
import { InventorySubNav } from "../parts/inventory-frame.tsx";
import { NumbersExplainer } from "../parts/numbers-explainer.tsx";
import { AgeBucketChart } from "./age-bucket-chart.tsx";
import { AGING_NOTES } from "./aging.ts";
import { AgingFigures } from "./aging-figures.tsx";
import { AgingTable } from "./aging-table.tsx";

/**
 * Sets the polling interval and also feeds the "check again every 30 seconds" text, so the two
 * stay in step.
 */
const AGING_POLL_MS = 30_000;

export function InventoryAgingPage() {
  const {
    data: report,
    error,
    refetch,
  } = useQuery({
    queryKey: qk.aging,
    queryFn: endpoints.inventoryAging,
    // Gives 30,000 while the report is pending and false otherwise, which stops the polling as
    // soon as a ready or failed report arrives. Without data the status is undefined, so a failed
    // first load isn't polled either.
    refetchInterval: ({ state }) => state.data?.status === "pending" && AGING_POLL_MS,
  });
  const request = useWrite({
    send: () => endpoints.refreshInventoryAging(),
    updatesQuery: qk.aging,
    // The service may answer with a report that is no longer pending, so the message depends on
    // the returned status.
    successMessage: ({ status }) =>
      status === "pending" ? "Report requested from Amazon" : "Aging report updated",
    // A connection error yields false here because the page shows it as a ConnectionNeeded block,
    // read from `request.error` below. Other errors use the service's message or the fallback
    // text.
    errorMessage: (error) =>
      !getConnectionError(error) && getServiceMessage(error, "Couldn't request a new report"),
  });
  const reportAge = useAge(report?.as_of);
  const connectionError = getConnectionError(request.error);
  const isPending = report?.status === "pending";
  // Independent of the status, so rows from an earlier report stay visible while a new one is
  // pending or after it failed.
  const hasRows = report !== undefined && report.rows.length > 0;
  // A pending report without rows isn't empty: the notice replaces the empty state after the first
  // request. A failed report without rows does count as empty, so the failure notice and the empty
  // state appear together.
  const isEmpty = report !== undefined && !hasRows && !isPending;
  // An error ends the loading state even without data, and ErrorState takes over. If a later read
  // fails, the loaded report stays on screen, since both branches need `report` to be missing.
  const isLoading = !report && !error;

  return (
    <CurrencyProvider currency={report?.currency}>
      <PageHeader
        title="Inventory aging"
        about="How long your stock has been sitting at Amazon, what it's worth, and what storage will cost next month. Older stock costs more to store."
        primaryAction={
          !isLoading && !isEmpty && <RequestReportButton request={request} isPending={isPending} />
        }
        tabs={<InventorySubNav note={reportAge && `Report created ${reportAge}`} />}
      />
      <div className="grid gap-4">
        {connectionError && (
          <ConnectionNeeded capability={connectionError.capability} reason={connectionError.reason} />
        )}
        {isPending && (
          <Callout role="status" variant="amazon">
            Amazon is preparing your report. This usually takes a few minutes. We'll check again every{" "}
            {AGING_POLL_MS / 1000} seconds
            {hasRows && "; the figures below are from the previous report"}.
          </Callout>
        )}
        {report?.status === "failed" && (
          <Callout variant="down">
            <CalloutDescription className="max-w-none text-ink">
              Amazon couldn't produce the report. Request a new one; if it keeps failing, check the Amazon
              connection in <Link href="/integrations">Integrations</Link>.
            </CalloutDescription>
          </Callout>
        )}
        {isLoading && (
          <>
            <LoadingBlock className="h-60" />
            <TableSkeleton rows={6} />
          </>
        )}
        {!report && error && <ErrorState dataName="the aging report" error={error} onRetry={refetch} />}
        {isEmpty && (
          <EmptyState
            title="No aging report yet"
            actions={<RequestReportButton request={request} size="sm" />}
          >
            This page shows how old your stock at Amazon is, so you can clear slow sellers before long-term
            storage fees kick in. Request the report from Amazon; it usually arrives within a few minutes.
          </EmptyState>
        )}
        {hasRows && (
          <>
            <AgingFigures report={report} />
            <NumbersExplainer notes={[...AGING_NOTES, ...rewordInventoryNotes(report.notes)]} />
            <Panel title="Units by age" description="Stock over 180 days old starts costing extra to store.">
              <AgeBucketChart buckets={report.buckets} />
            </Panel>
            <Panel
              title="Age by SKU"
              description="Sorted by units over a year old. Amber means 181–365 days, red means over a year."
              flush
            >
              <AgingTable rows={report.rows} />
            </Panel>
          </>
        )}
      </div>
    </CurrencyProvider>
  );
}

/**
 * The header and the empty state both place this button, but not at the same time: the header
 * leaves it out while `isEmpty` is true. Both get the same write, so they share its pending state.
 */
interface RequestReportButtonProps {
  request: Pick<Write, "run" | "pending">;
  /** Whether Amazon is preparing a report. */
  isPending?: boolean;
  /**
   * Also picks the alignment: with a size the button sits at the start, as in the empty state, and
   * without one at the end, as in the header.
   */
  size?: ButtonSize;
}

function RequestReportButton({ request, isPending = false, size }: RequestReportButtonProps) {
  // Ties the note to the button through `aria-describedby`, so a screen reader gives the reason
  // for the disabled state.
  const noteId = useId();
  const { me } = useAuth();
  // While `me` is missing this is false, so no viewer note appears, but the button stays disabled
  // through `!me`.
  const isViewer = me?.role === "viewer";
  // Covers the short request itself and the longer wait for Amazon. The label changes to "Report
  // requested" just for the wait.
  const isBusy = isPending || request.pending;
  return (
    <div className={size ? "grid justify-items-start gap-1" : "grid justify-items-end gap-1"}>
      <Button
        variant="amazon"
        size={size}
        loading={isBusy}
        disabled={!me || isViewer || isBusy}
        aria-describedby={isViewer ? noteId : undefined}
        onClick={() => request.run()}
      >
        <RefreshCw aria-hidden="true" />
        {isPending ? "Report requested" : "Request new report"}
      </Button>
      {isViewer && (
        <p id={noteId} className="text-ink-3 text-label">
          Viewers can't request reports. Ask an analyst, admin or owner.
        </p>
      )}
    </div>
  );
}
