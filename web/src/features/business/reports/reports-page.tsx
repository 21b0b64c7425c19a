/*
 * Lays out the reports page: a type picker beside the options form, any error, and the preview.
 * The link's query fills the form once, and from then on a single state object from useReport
 * drives all the parts. The preview shows the last finished report, even while a newer one is
 * being built or after it has failed.
 */
import { useState } from "react";
import { useSearchParams } from "react-router";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { reportParamsFromUrl } from "../report-definition.ts";
import { ExportBar } from "./export-bar.tsx";
import { ReportOptionsForm } from "./options-form.tsx";
import { ReportView } from "./report-view.tsx";
import { ReportTypePicker } from "./type-picker.tsx";
import { type ReportState, useReport } from "./use-report.ts";

export function ReportsPage() {
  const [query] = useSearchParams();
  // The query is the builder's key, so opening another report link discards the old form and
  // preview and starts again from the new link.
  return (
    <>
      <PageHeader
        title="Reports"
        description="Pick a report, set its options, then export or save it."
        about="Build a report from data your workspace is authorized to use, then export it to CSV or Excel, or save it as a PDF. Estimates and coverage limits are labelled in every report."
      />
      <ReportBuilder key={String(query)} query={query} />
    </>
  );
}

function ReportBuilder({ query }: { query: URLSearchParams }) {
  // Parsed only on the first render. The options form compares its current values with this result
  // to tell whether the link's period is still in use.
  const [prefill] = useState(() => reportParamsFromUrl(query));
  const state = useReport(prefill);
  return (
    <div className="grid grid-cols-1 items-start gap-5 @5xl/main:grid-cols-[17.5rem_minmax(0,1fr)] @5xl/main:gap-8">
      <ReportTypePicker value={state.type} onChange={state.chooseType} />
      <div className="grid gap-4">
        <ReportOptionsForm state={state} prefill={prefill} />
        {state.failure !== undefined && <ErrorState error={state.failure} dataName="the report" />}
        <ReportPreview {...state} />
      </div>
    </div>
  );
}

/**
 * The order matters: a running build hides the other messages, and changed options take priority
 * over an earlier failure, because they are what keeps the actions off.
 */
function describePreview({ isBuilding, isStale, failure }: ReportState): string | undefined {
  if (isBuilding) {
    return "Generating the updated report… The preview below is the previous one; export, save and print are off until it's ready.";
  }
  if (isStale) {
    return "You changed the options. The preview below still shows the old ones: select Generate to update it. Export, save and print stay off until then.";
  }
  if (failure !== undefined)
    return "Couldn't generate the updated report. The preview below is the previous one.";
}

function ReportPreview(state: ReportState) {
  const { snapshot, isBuilding, isStale, failure } = state;
  // Checked before the other states so that a rebuild or a failure doesn't remove the previous
  // report.
  if (snapshot) {
    // The status paragraph stays in the page even when empty, so that screen readers announce text
    // that appears in it later. Being absolute while empty keeps it from taking up a gap in the
    // grid. The error boundary surrounds only the report, so the export bar survives if a section
    // can't be rendered.
    return (
      <>
        <ExportBar snapshot={snapshot} isDisabled={isBuilding || isStale} />
        <p role="status" className="text-copy text-warning empty:absolute">
          {describePreview(state)}
        </p>
        <RetryErrorBoundary contentName="the report">
          <ReportView report={snapshot.report} />
        </RetryErrorBoundary>
      </>
    );
  }
  // Only reached when there is no earlier report to keep on screen.
  if (isBuilding) {
    return (
      <div aria-busy="true" className="grid gap-4">
        <span className="sr-only">Building the report…</span>
        <Skeleton className="h-24" />
        <Skeleton className="h-80" />
      </div>
    );
  }
  // After a failed first build nothing is shown here, because the builder already displays the
  // error above.
  return (
    failure === undefined && (
      <Surface as="div" className="grid min-h-72 place-items-center">
        <EmptyState title="Choose a report, then Generate report">
          The preview appears here with every section, its data source and its coverage notes. Export it to
          CSV or Excel, save it as a PDF, or keep it in Saved.
        </EmptyState>
      </Surface>
    )
  );
}
