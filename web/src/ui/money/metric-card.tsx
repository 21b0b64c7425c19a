import type { ReactNode } from "react";
import { byLayout } from "../by-layout.tsx";
import { Sparkline } from "../chart/sparkline.tsx";
import { ExplainText, UnknownValue } from "../explain.tsx";
import { GlowingEffect } from "../glowing-effect.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { LABEL_STYLE } from "../text-styles.ts";
import { ChangeBadge } from "./change.tsx";
import { METRIC_PANEL_CLASS } from "./metric.tsx";
import { STAT_SIZES } from "./stat-card.tsx";

const Glow = byLayout(
  (): ReactNode => null,
  () => <GlowingEffect spread={40} proximity={64} inactiveZone={0.01} borderWidth={2} />,
);

interface MetricCardProps {
  label: ReactNode;
  value?: ReactNode;
  /** Explains the label. */
  hint?: ReactNode;
  /** In percent against the period before; with `invertChange` a fall is good. */
  change?: number | null;
  invertChange?: boolean;
  footer?: ReactNode;
  /** Why there can be no value. */
  unavailable?: ReactNode;
  size?: keyof typeof STAT_SIZES;
  /** The values of a trend line, or something drawn in its place. */
  spark?: readonly number[] | ReactNode;
  /** Leaves out the card's surface. */
  plain?: boolean;
  glow?: boolean;
}

export const MetricCard = ({
  label,
  value,
  hint,
  change,
  invertChange,
  footer,
  unavailable,
  size = "md",
  spark,
  plain = false,
  glow = false,
}: MetricCardProps) => (
  <div
    data-slot="metric-card"
    className={mergeClasses(
      "grid min-w-0 content-start items-baseline gap-x-2 gap-y-1",
      "sleek:grid-cols-[minmax(0,1fr)_auto] aura:grid-cols-[auto_minmax(0,1fr)]",
      !plain && `${METRIC_PANEL_CLASS} p-4 aura:p-5`,
    )}
  >
    {glow && !plain && <Glow />}
    <div className={`col-span-2 col-start-1 row-start-1 truncate sleek:pr-16 ${LABEL_STYLE}`}>
      <ExplainText why={hint}>{label}</ExplainText>
    </div>
    {unavailable ? (
      <div className="col-span-2">
        <div className={mergeClasses(STAT_SIZES.sm, "text-ink-3")}>Unavailable</div>
        <p className="text-ink-3 text-label">{unavailable}</p>
      </div>
    ) : (
      <>
        <div
          className={mergeClasses(
            STAT_SIZES[size],
            "sleek:row-start-2",
            spark ? "sleek:col-start-2" : "sleek:col-span-2",
          )}
        >
          {value ?? <UnknownValue />}
        </div>
        <div className="flex sleek:col-span-2 sleek:col-start-1 sleek:row-start-1 sleek:justify-self-end">
          <ChangeBadge change={change} invert={invertChange} />
        </div>
        {spark && (
          <div className="min-w-0 self-end sleek:col-start-1 sleek:row-start-2 aura:col-span-2">
            {isValues(spark) ? <Sparkline data={spark} className="h-10" /> : spark}
          </div>
        )}
      </>
    )}
    {footer && <div className="col-span-2 text-ink-3 text-label">{footer}</div>}
  </div>
);

const isValues = (spark: MetricCardProps["spark"]): spark is readonly number[] =>
  Array.isArray(spark) && spark.every((value) => typeof value === "number");
