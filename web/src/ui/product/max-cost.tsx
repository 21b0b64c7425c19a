/*
 * Shows the cases in which a product has no max cost. `NoMaxCostMark` chooses by the state's kind
 * and uses `MaxCostNoneBadge` for "none", with the reason either in a tooltip or written below.
 */
import type { ReactNode } from "react";
import { StatusText } from "../display/tone.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText, UnknownValue } from "../overlay/explain.tsx";
import type { MaxCostState } from "./max-cost-state.ts";

interface MaxCostNoneBadgeProps {
  reason?: string | null;
  /** Shows the reason in a tooltip. */
  tooltip?: boolean;
  className?: string;
  children?: ReactNode;
}

export const MAX_COST_NONE_TEXT = "None at this price";

/**
 * The reason is used only with `tooltip`. Otherwise the caller has to show it, as the `line` form
 * below does.
 */
export const MaxCostNoneBadge = ({
  reason,
  tooltip = false,
  className,
  children = MAX_COST_NONE_TEXT,
}: MaxCostNoneBadgeProps) => (
  <StatusText tone="fail" data-max-cost="none" className={className}>
    {tooltip ? <ExplainText why={reason}>{children}</ExplainText> : children}
  </StatusText>
);

interface NoMaxCostMarkProps {
  d: MaxCostState;
  /** Shows the reason below the badge instead of in a tooltip. */
  line?: boolean;
  /**
   * Shortens the badge to "None". It has no effect together with `line`.
   */
  short?: boolean;
  /**
   * Applies only to the `line` form.
   */
  align?: "start" | "end";
  className?: string;
  reasonClassName?: string;
}

/** Shows why there is no max cost: it's unknown, or no cost meets the seller's minimums. */
export function NoMaxCostMark({
  d,
  line = false,
  short = false,
  align = "start",
  className,
  reasonClassName,
}: NoMaxCostMarkProps) {
  // A known cost renders nothing, so the caller shows the value itself.
  if (d.kind === "known") return null;
  if (d.kind === "unknown") return <UnknownValue why={d.reason} className={className} />;
  if (!line) {
    // Passing undefined as the children, not null, lets the badge fall back to
    // `MAX_COST_NONE_TEXT`.
    return (
      <MaxCostNoneBadge reason={d.reason} tooltip className={className}>
        {short ? "None" : undefined}
      </MaxCostNoneBadge>
    );
  }
  return (
    <span
      className={mergeClasses("inline-flex flex-col", align === "end" && "items-end text-right", className)}
    >
      <MaxCostNoneBadge reason={d.reason} />
      <span
        data-testid="max-cost-none-why"
        className={mergeClasses("text-ink-3 text-label", reasonClassName)}
      >
        {d.reason}
      </span>
    </span>
  );
}
