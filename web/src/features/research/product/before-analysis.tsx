/*
 * Holds what the product page can show while there is no analysis: a loading skeleton, a notice
 * that an analysis is running, a prompt to start one, and a failure message. The prompt and the
 * failure message share `AnalysisPendingFrame`, which arranges their text, sidebar and button like
 * a product page. None of these components starts an analysis by itself; they only call the
 * callback they were given when the user clicks.
 */
import { RotateCw } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "#ui/controls/button.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { KeepaReportButton } from "./keepa-report-button.tsx";
import { PRODUCT_TABS } from "./tabs/product-tabs.ts";

/**
 * The blocks have no text, so the visually hidden line is what tells screen reader users that the
 * product is loading.
 */
export const ProductPageSkeleton = () => (
  <div aria-busy="true" className="grid gap-page">
    <span className="sr-only">Loading product…</span>
    <div className="flex items-center gap-4">
      <Skeleton className="size-16 rounded-card" />
      <div className="grid flex-1 gap-2.5">
        <Skeleton className="h-6 w-3/5" />
        <Skeleton className="h-4 w-2/5" />
      </div>
    </div>
    <div className="flex gap-6 *:h-7 *:w-36">
      <Skeleton />
      <Skeleton />
      <Skeleton />
    </div>
    <Skeleton className="h-96 rounded-panel" />
    <Skeleton className="h-8" />
    <div className="grid grid-cols-2 gap-4 *:h-48 *:rounded-panel">
      <Skeleton />
      <Skeleton />
    </div>
  </div>
);

/**
 * Only the sentence is a live region. The skeleton stays outside it, so that its own loading text
 * isn't announced as part of the status.
 */
export const AnalysingNotice = ({ asin }: { asin: string }) => (
  <div className="grid gap-4">
    <p role="status" className="flex items-center gap-2 text-copy text-ink-2">
      <Spinner />
      Analysing {asin} with your Amazon seller account: catalog, offers, fees and eligibility…
    </p>
    <ProductPageSkeleton />
  </div>
);

/**
 * `onRun` is called only from the button, which keeps the promise in the text that the analysis
 * runs on a click. The stats are given labels without values, as there are no figures yet.
 */
export const RunAnalysisPrompt = ({ asin, onRun }: { asin: string; onRun: () => void }) => (
  <AnalysisPendingFrame
    asin={asin}
    note="Not analysed on Amazon yet: you opened it from a saved item or link without a confirmed source."
    main={
      <Panel title="Run an Amazon analysis?">
        <p className="max-w-[70ch] text-copy text-ink-2">
          An analysis looks up {asin} with your Amazon seller account: catalog, offers, fees and eligibility.
          It runs once, when you click, and is saved here for next time. After that, changing your cost or
          sale price re-prices the saved analysis without contacting Amazon.
        </p>
      </Panel>
    }
    sidebar={
      <VerdictFigure
        caption="Net profit per unit"
        unknownReason="Not analysed on Amazon yet"
        plane="amazon"
        size="sm"
        stats={[{ label: "ROI" }, { label: "Margin" }, { label: "Max cost" }]}
        verdict="unknown"
        verdictText="No verdict until the analysis runs"
      />
    }
    action={
      <Button type="button" variant="amazon" onClick={onRun}>
        Run Amazon analysis
      </Button>
    }
  />
);

interface AnalysisFailedNoticeProps {
  asin: string;
  /**
   * Any falsy value means that no cause is known, and a general sentence is shown instead of
   * `ErrorState`.
   */
  error: unknown;
  onRetry: () => void;
}

/**
 * `ErrorState` gets no `onRetry` here, because the button in the sidebar already does that.
 */
export const AnalysisFailedNotice = ({ asin, error, onRetry }: AnalysisFailedNoticeProps) => (
  <AnalysisPendingFrame
    asin={asin}
    note="Nothing about this product is shown until the analysis finishes."
    main={
      <Panel title="The Amazon analysis didn't finish">
        {error ? (
          <ErrorState dataName="the analysis" error={error} />
        ) : (
          <p className="text-copy text-ink-2">The analysis stopped before Amazon answered. Try again.</p>
        )}
      </Panel>
    }
    sidebar={
      <div>
        <p className="font-semibold text-ink text-section">No figures yet</p>
        <p className="mt-1 text-copy text-ink-2">Profit, ROI and Max cost appear here once Amazon answers.</p>
      </div>
    }
    action={
      <Button type="button" variant="amazon" onClick={onRetry}>
        <RotateCw aria-hidden="true" />
        Try again
      </Button>
    }
  />
);

interface AnalysisPendingFrameProps {
  /**
   * Serves as the page title, since the product's real title comes with the analysis, and also
   * identifies the product for the Keepa report.
   */
  asin: string;
  note: string;
  main: ReactNode;
  sidebar: ReactNode;
  /**
   * The main button of the state, placed above the Keepa report button, which is offered in both
   * states.
   */
  action: ReactNode;
}

const AnalysisPendingFrame = ({ asin, note, main, sidebar, action }: AnalysisPendingFrameProps) => (
  <div className="@container">
    <PageHeader title={asin} description={note} />
    <div className="grid items-start gap-4 @2xl:grid-cols-[minmax(0,1fr)_20rem]">
      <Surface aria-label="Buy decision" className="grid gap-4 @2xl:order-last">
        {sidebar}
        <div className="grid gap-2">
          {action}
          <KeepaReportButton asin={asin} />
        </div>
      </Surface>
      <div className="grid gap-3">
        <div aria-hidden="true" className="flex gap-5 font-medium text-control text-ink-3 opacity-60">
          {PRODUCT_TABS.slice(0, 4).map(({ key, label }) => (
            <span key={key}>{label}</span>
          ))}
        </div>
        {main}
      </div>
    </div>
  </div>
);
