import { useState } from "react";
import { Contained } from "#ui/status/contained.tsx";
import { IpRiskCard } from "./card/ip-risk-card.tsx";
import { IpRiskStateView } from "./card/state-view.tsx";
import { IpRiskReportSheet } from "./report/report-sheet.tsx";
import { type IpRiskCheck, useIpRiskCheck } from "./use-ip-risk-check.ts";

interface IpRiskPanelProps {
  asin: string;
  /** An assessment that was included in another response. */
  embedded?: unknown;
  /** The page's own check, if it has one. Otherwise, the panel runs a check itself. */
  ip?: IpRiskCheck;
  className?: string;
}

/** Summarizes a product's IP risk, with a button for the full report. */
export function IpRiskPanel({ asin, embedded, ip, className }: IpRiskPanelProps) {
  const own = useIpRiskCheck({ asin: ip ? null : asin, embedded });
  const check = ip ?? own;
  const { state } = check;
  const [open, setOpen] = useState(false);
  return (
    // While the sheet is open, screen readers shouldn't announce changes behind it.
    <div aria-live={open ? undefined : "polite"} className={className}>
      {state.kind === "ready" ? (
        <Contained thing="the IP risk">
          <IpRiskCard
            assessment={state.assessment}
            refreshing={state.refreshing}
            onRefresh={check.refresh}
            onDetails={() => setOpen(true)}
          />
        </Contained>
      ) : (
        <IpRiskStateView state={state} onApprove={check.approve} onRetry={check.retry} />
      )}
      <IpRiskReportSheet asin={asin} ip={check} open={open} onOpenChange={setOpen} />
    </div>
  );
}
