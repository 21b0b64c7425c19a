import { useState } from "react";
import { Contained } from "#ui/status/contained.tsx";
import { IpRiskCard } from "./card/ip-risk-card.tsx";
import { IpRiskStateView } from "./card/state-view.tsx";
import { IpRiskReportSheet } from "./report/report-sheet.tsx";
import { type IpRiskCheck, useIpRiskCheck } from "./use-ip-risk-check.ts";

interface IpRiskPanelProps {
  asin: string;
  /** An assessment that came with another answer. */
  embedded?: unknown;
  /** The check of a page that needs it too; else the panel runs its own. */
  ip?: IpRiskCheck;
  className?: string;
}

/** A product's IP risk in short, and the way to the whole report. */
export function IpRiskPanel({ asin, embedded, ip, className }: IpRiskPanelProps) {
  const own = useIpRiskCheck({ asin: ip ? null : asin, embedded });
  const check = ip ?? own;
  const { state } = check;
  const [open, setOpen] = useState(false);
  return (
    // A live region would stay within a screen reader's reach behind the open sheet.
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
