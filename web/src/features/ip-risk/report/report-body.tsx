/*
 * Forms the scrolling area of the report and owns the chart's zoom. When an event is chosen,
 * `showOnChart` stores its period and brings the chart into view; `resetZoom` clears it again. The
 * window controls are shown in every state, whereas the section list and the report need a
 * finished assessment, and other states go to `IpRiskStateView`.
 */
import { useCallback, useRef, useState } from "react";
import type { IpRiskEvent } from "#core/api/records/ip-risk.ts";
import { isMotionAllowed } from "#ui/hooks/use-motion.ts";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { IpRiskStateView } from "../card/state-view.tsx";
import type { Zoom } from "../seller-count/chart-model.ts";
import type { IpRiskCheck } from "../use-ip-risk-check.ts";
import { parseIpRiskTime } from "../wording/times.ts";
import { IpRiskOverview } from "./overview.tsx";
import { IpRiskSectionNav } from "./section-nav.tsx";
import { IpRiskWindowControls } from "./window-controls.tsx";

/** The scrollable part of the sheet. Closing the sheet resets the zoom. */
export function ReportBody({ check: { state, prefs, approve, retry } }: { check: IpRiskCheck }) {
  const root = useRef<HTMLDivElement>(null);
  const chart = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState<Zoom | null>(null);

  // Needs no dependencies, as it uses only refs and a state setter, so its identity stays the same
  // between renders.
  const showOnChart = useCallback(({ id, title, snippet }: IpRiskEvent) => {
    setZoom({ id, title, from: parseIpRiskTime(snippet.from), to: parseIpRiskTime(snippet.to) });
    chart.current?.scrollIntoView({ block: "center", behavior: isMotionAllowed() ? "smooth" : "auto" });
    // `preventScroll` keeps the focus from making its own jump, which would disturb the smooth
    // scroll started just before.
    chart.current?.focus({ preventScroll: true });
  }, []);

  function resetZoom() {
    setZoom(null);
    // The button that triggers this disappears with the zoom, so the focus moves to the chart and
    // isn't lost.
    chart.current?.focus({ preventScroll: true });
  }

  // `col-start-2` keeps the content in the wide column while the section list isn't rendered.
  return (
    <div ref={root} className="@container min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable]">
      <div className="grid gap-x-3 p-5 aura:px-6 @2xl:grid-cols-[8rem_minmax(0,1fr)]">
        {state.kind === "ready" && (
          <IpRiskSectionNav root={root} hasMoments={state.assessment.events.length > 0} />
        )}
        <div className="grid content-start gap-5 @2xl:col-start-2">
          <IpRiskWindowControls prefs={prefs} />
          {state.kind === "ready" ? (
            <RetryErrorBoundary contentName="the report">
              <IpRiskOverview
                assessment={state.assessment}
                onShow={showOnChart}
                zoom={zoom}
                onReset={resetZoom}
                chartRef={chart}
              />
            </RetryErrorBoundary>
          ) : (
            <IpRiskStateView state={state} onApprove={approve} onRetry={retry} />
          )}
        </div>
      </div>
    </div>
  );
}
