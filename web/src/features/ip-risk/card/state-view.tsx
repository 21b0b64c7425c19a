/*
 * Renders one view for each state in which an assessment can't be shown: a placeholder while
 * loading, a request for approval, two hints that lead to settings, and an error with a retry. The
 * state's `kind` selects the view and tells TypeScript which other fields exist. The view never
 * starts a check itself; approving and retrying go back to the caller, which supplies the next
 * state.
 */
import { RefreshCw, ShieldCheck } from "lucide-react";
import type { ReactNode } from "react";
import { Button, buttonVariants } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Skeleton } from "#ui/status/skeleton.tsx";
import type { IpRiskCheckState } from "../use-ip-risk-check.ts";
import { IP_RISK_TEXTS } from "../vocabulary.ts";

interface IpRiskStateViewProps {
  /**
   * Callers have to handle `ready` before they render this view, so the switch needs no case for
   * it.
   */
  state: Exclude<IpRiskCheckState, { kind: "ready" }>;
  onApprove: () => void;
  onRetry: () => void;
}

/** Explains why there is no assessment, and how to get one. */
export function IpRiskStateView({ state, onApprove, onRetry }: IpRiskStateViewProps) {
  // There is no default case, so a new kind of state needs a case of its own here.
  switch (state.kind) {
    // The placeholders only suggest the shape of a card, so the `sr-only` text tells screen
    // readers in words what is going on.
    case "loading":
      return (
        <div aria-busy="true" className="grid gap-3">
          <span className="sr-only">{IP_RISK_TEXTS.loading}</span>
          <div className="flex gap-3">
            <Skeleton className="h-7 w-44" />
            <Skeleton className="h-7 w-16" />
          </div>
          <Skeleton className="h-4 w-4/5" />
          <Skeleton className="h-40" />
          <Skeleton className="h-3.5 w-64 max-w-full" />
        </div>
      );
    // `tokens` is null when the cost isn't known, and both the text and the button then use
    // wordings without a number. Because the comparison is with null, a cost of 0 still counts as
    // known.
    case "confirm":
      return (
        <Notice
          detail={
            state.tokens === null ? IP_RISK_TEXTS.noEstimate : IP_RISK_TEXTS.confirm(state.tokens, state.max)
          }
        >
          <Button variant="keepa" size="sm" onClick={onApprove}>
            <ShieldCheck aria-hidden="true" />
            {state.tokens === null ? IP_RISK_TEXTS.checkButton : IP_RISK_TEXTS.confirmButton(state.tokens)}
          </Button>
        </Notice>
      );
    case "disabled":
      return (
        <p className="text-copy text-ink-2">
          {IP_RISK_TEXTS.disabled}{" "}
          <Link href="/settings#ip-risk" className={buttonVariants({ variant: "link", size: "sm" })}>
            {IP_RISK_TEXTS.turnOn}
          </Link>
        </p>
      );
    case "keepa_off":
      return (
        <Notice role="status" title={IP_RISK_TEXTS.keepaOff} detail={state.reason}>
          <Button asChild size="sm">
            <Link href="/integrations">Integrations</Link>
          </Button>
        </Notice>
      );
    // `alert` has the failure announced at once, whereas `keepa_off` uses the more patient
    // `status`.
    case "error":
      return (
        <Notice role="alert" title={IP_RISK_TEXTS.error} detail={state.message}>
          <Button size="sm" onClick={onRetry}>
            <RefreshCw aria-hidden="true" />
            Try again
          </Button>
        </Notice>
      );
  }
}

interface NoticeProps {
  role?: "status" | "alert";
  title?: string;
  /**
   * Null leaves the paragraph out, so that the action follows the title directly.
   */
  detail: string | null;
  children: ReactNode;
}

const Notice = ({ role, title, detail, children }: NoticeProps) => (
  <div role={role} className="grid justify-items-start gap-3 text-copy">
    <div>
      {title && <p className="font-medium">{title}</p>}
      {detail && <p className="text-ink-2">{detail}</p>}
    </div>
    {children}
  </div>
);
