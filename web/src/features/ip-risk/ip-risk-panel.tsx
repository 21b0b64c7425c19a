import { useState } from "react";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { IpRiskCard } from "./card/ip-risk-card.tsx";
import { IpRiskStateView } from "./card/state-view.tsx";
import { IpRiskReportSheet } from "./report/report-sheet.tsx";
import { type IpRiskCheck, useIpRiskCheck } from "./use-ip-risk-check.ts";

interface IpRiskPanelProps {
  asin: string;
  /** An assessment that was included in another response. */
  embedded?: unknown;
  /** The page's own check, if it has one. Otherwise, the panel runs a check itself. */
  pageCheck?: IpRiskCheck;
  className?: string;
}

/** Summarizes a product's IP risk, with a button for the full report. */
export function IpRiskPanel({ asin, embedded, pageCheck, className }: IpRiskPanelProps) {
  const ownCheck = useIpRiskCheck({ asin: pageCheck ? null : asin, embedded });
  const check = pageCheck ?? ownCheck;
  const { state } = check;
  const [isOpen, setOpen] = useState(false);
  return (
    // While the sheet is open, screen readers shouldn't announce changes behind it.
    <div aria-live={isOpen ? undefined : "polite"} className={className}>
      {state.kind === "ready" ? (
        <RetryErrorBoundary contentName="the IP risk">
          <IpRiskCard
            assessment={state.assessment}
            isRefreshing={state.isRefreshing}
            onRefresh={check.refresh}
            onDetails={() => setOpen(true)}
          />
        </RetryErrorBoundary>
      ) : (
        <IpRiskStateView state={state} onApprove={check.approve} onRetry={check.retry} />
      )}
      <IpRiskReportSheet asin={asin} check={check} open={isOpen} onOpenChange={setOpen} />
    </div>
  );
}
