import { isValidElement, type ReactElement, type ReactNode } from "react";
import { Sparkline } from "../chart/sparkline.tsx";
import { GlowingEffect } from "../display/glowing-effect.tsx";
import { LABEL_STYLE, STAT_SIZES } from "../display/text-styles.ts";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText, UnknownValue } from "../overlay/explain.tsx";
import { ChangeBadge } from "./change.tsx";
import { METRIC_PANEL_CLASS } from "./metric.tsx";

const Glow = byLayout(
  (): ReactNode => null,
  () => <GlowingEffect spread={40} proximity={64} inactiveZone={0.01} borderWidth={2} />,
);

interface MetricCardProps {
  label: ReactNode;
  value?: ReactNode;
  /** An explanation of the label, shown in a tooltip. */
  hint?: ReactNode;
  /** The change since the previous period, in percent. With `invertChange`, a decrease is good. */
  change?: number | null;
  invertChange?: boolean;
  footer?: ReactNode;
  /** The reason why there is no value. */
  unavailable?: ReactNode;
  size?: keyof typeof STAT_SIZES;
  /** The values of a trend line, or an element to show in its place. */
  spark?: readonly (number | null)[] | ReactElement;
  /** Leaves out the card's background and border. */
  plain?: boolean;
  glow?: boolean;
}

/** A single figure on a card, with its change and an optional trend line. */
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
      "min-w-0 content-start items-baseline gap-x-2 gap-y-1",
      "aura:flex aura:flex-wrap sleek:grid sleek:grid-cols-[minmax(0,1fr)_auto]",
      !plain && `${METRIC_PANEL_CLASS} p-4 aura:p-5`,
    )}
  >
    {glow && !plain && <Glow />}
    <div
      className={`basis-full truncate sleek:col-span-2 sleek:col-start-1 sleek:row-start-1 sleek:pr-20 ${LABEL_STYLE}`}
    >
      <ExplainText why={hint}>{label}</ExplainText>
    </div>
    {unavailable ? (
      <div className="sleek:col-span-2">
        <div className={mergeClasses(STAT_SIZES.sm, "text-ink-3")}>Unavailable</div>
        <p className="text-ink-3 text-label">{unavailable}</p>
      </div>
    ) : (
      <>
        <div
          className={mergeClasses(
            STAT_SIZES[size],
            "min-w-0 sleek:row-start-2",
            spark ? "sleek:col-start-2" : "sleek:col-span-2",
          )}
        >
          {value ?? <UnknownValue />}
        </div>
        <div className="flex sleek:col-span-2 sleek:col-start-1 sleek:row-start-1 sleek:justify-self-end">
          <ChangeBadge change={change} invert={invertChange} />
        </div>
        {spark && (
          <div className="min-w-0 self-end sleek:col-start-1 sleek:row-start-2 aura:basis-full">
            {isValidElement(spark) ? spark : <Sparkline data={spark} className="h-10" />}
          </div>
        )}
      </>
    )}
    {footer && <div className="basis-full text-ink-3 text-label sleek:col-span-2">{footer}</div>}
  </div>
);
