/*
 * Lays out single figures with a label, an optional change and small text, and arranges several of
 * them in a row. A blank value is replaced by an unknown state that receives `unknownReason`, so
 * callers can pass missing data straight through. The cards and the row share no state.
 */
import { type ReactNode, useId } from "react";
import { LABEL_STYLE, STAT_SIZES } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText } from "../overlay/explain.tsx";
import { CARD_STYLE } from "../page/surface.tsx";
import { DeltaChip } from "./change.tsx";
import { isBlankValue, type MetricTone, TONE_CLASS, UnknownStat } from "./metric.tsx";

interface StatCardProps {
  label: ReactNode;
  value?: ReactNode;
  /**
   * Used only if `value` is blank.
   */
  unknownReason?: string;
  /** The change since the previous period, in percent. With `invertDelta`, a decrease is good. */
  delta?: number | null;
  invertDelta?: boolean;
  /** Small text under the value. */
  sub?: ReactNode;
  /** An explanation of the label, shown in a tooltip. */
  hint?: ReactNode;
  tone?: MetricTone;
  size?: keyof typeof STAT_SIZES;
  /** Shows the figure on its own card. */
  frame?: boolean;
  align?: "start" | "end";
  /** The id of the label. */
  id?: string;
}

/**
 * The line under the value appears if there is small text or a change. The change is compared with
 * null, so a change of 0% still shows the line.
 */
export function StatCard({
  label,
  value,
  unknownReason,
  delta,
  invertDelta,
  sub,
  hint,
  tone = "neutral",
  size = "md",
  frame = false,
  align = "start",
  id,
}: StatCardProps) {
  const generatedId = useId();
  // `useId` runs even if the caller passes an id, because hooks must run on every render. The id
  // links the label to the group around the value, so that a screen reader announces them
  // together.
  const labelId = id ?? generatedId;
  return (
    <div
      data-slot="stat"
      data-size={size}
      className={mergeClasses("min-w-0", frame && `${CARD_STYLE} p-4`, align === "end" && "text-right")}
    >
      <div id={labelId} className={`truncate ${LABEL_STYLE}`}>
        <ExplainText why={hint}>{label}</ExplainText>
      </div>
      <div
        role="group"
        aria-labelledby={labelId}
        className={mergeClasses("mt-1", STAT_SIZES[size], TONE_CLASS[tone])}
      >
        {isBlankValue(value) ? <UnknownStat reason={unknownReason} /> : value}
      </div>
      {(sub || delta != null) && (
        <div
          className={mergeClasses(
            "mt-0.5 flex min-w-0 items-baseline gap-1.5 text-ink-3 text-label",
            align === "end" && "justify-end",
          )}
        >
          <DeltaChip delta={delta} invert={invertDelta} />
          <span className="truncate">{sub}</span>
        </div>
      )}
    </div>
  );
}

interface StatRowProps {
  /** The name of the group for screen readers. */
  label?: string;
  children: ReactNode;
}

/**
 * The column count follows the width of the outer container, not of the window, so a row in a
 * narrow panel keeps two columns on a wide screen. The group role is set only together with a
 * label, because a group without a name tells screen readers nothing.
 */
export const StatRow = ({ label, children }: StatRowProps) => (
  <div className="@container min-w-0">
    <div
      data-slot="stat-row"
      {...(label && { role: "group", "aria-label": label })}
      className={mergeClasses(
        "grid @3xl:flex @xl:grid-cols-3 grid-cols-2 @3xl:flex-wrap gap-x-6 @3xl:gap-x-0 gap-y-4",
        "@3xl:*:min-w-36 @3xl:*:flex-1 @3xl:*:px-6 @3xl:*:first:pl-0 @3xl:*:last:pr-0",
      )}
    >
      {children}
    </div>
  </div>
);
