import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { ExplainText, UnknownValue } from "../overlay/explain.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "./text-styles.ts";
import { TONE_TEXT_CLASS } from "./tone.tsx";

export type FigureTone = "neutral" | "positive" | "negative" | "caution";

const SIZES = {
  hero: `${FIGURE_STYLE} text-hero max-sm:text-display`,
  primary: `${FIGURE_STYLE} text-stat`,
  inline: "font-medium text-copy text-ink",
  secondary: "text-copy text-ink-2",
};

const TONES: Record<FigureTone, string> = {
  neutral: "",
  positive: TONE_TEXT_CLASS.pass,
  negative: TONE_TEXT_CLASS.fail,
  caution: TONE_TEXT_CLASS.warn,
};

interface FigureProps {
  value: ReactNode;
  /** Shown before the prefix, in the same size as the value. */
  sign?: string;
  prefix?: ReactNode;
  suffix?: ReactNode;
  size?: keyof typeof SIZES;
  tone?: FigureTone;
  className?: string;
}

const isWord = (unit: ReactNode) => typeof unit === "string" && /^\p{L}{2}/u.test(unit);

/** Shows a number with its unit, or "Unknown" if there is no value. */
export function Figure({
  value,
  sign,
  prefix,
  suffix,
  size = "inline",
  tone = "neutral",
  className,
}: FigureProps) {
  const isLarge = size === "hero" || size === "primary";
  const unitClass = mergeClasses(
    "font-medium",
    isLarge ? "text-[0.68em]" : "text-[0.85em]",
    tone === "neutral" && "text-ink-3",
  );
  const isUnknown = value === undefined || value === null || value === "";
  return (
    <span
      data-slot="figure"
      data-tone={tone === "neutral" ? undefined : tone}
      className={mergeClasses("whitespace-nowrap lining-nums", SIZES[size], TONES[tone], className)}
    >
      {isUnknown ? (
        <UnknownValue />
      ) : (
        <>
          {sign}
          {prefix != null && (
            <span data-pos="pre" className={`mr-[0.08em] ${unitClass}`}>
              {prefix}
            </span>
          )}
          {value}
          {suffix != null && (
            <span className={mergeClasses(isWord(suffix) ? "ml-[0.3em]" : "ml-[0.1em]", unitClass)}>
              {suffix}
            </span>
          )}
        </>
      )}
    </span>
  );
}

interface MetricProps extends Omit<FigureProps, "size"> {
  label: ReactNode;
  /** An explanation of the label. */
  hint?: ReactNode;
  /** A line of small text below the number. */
  detail?: ReactNode;
  hero?: boolean;
  children?: ReactNode;
}

/** A number with a label, for a `SummaryBand`. */
export const Metric = ({
  label,
  hint,
  detail,
  hero = false,
  className,
  children,
  ...figure
}: MetricProps) => (
  <div
    data-slot={hero ? "hero-metric" : "metric"}
    data-hero={hero || undefined}
    className={mergeClasses("min-w-0", hero && "max-sm:col-span-2 sm:pr-6", className)}
  >
    <dt className={LABEL_STYLE}>
      <ExplainText why={hint}>{label}</ExplainText>
    </dt>
    {/* Beside a larger number, use the same line height, so that all numbers share a baseline. */}
    <dd className="mt-1 [:has(>[data-hero])>*>&]:text-hero">
      <Figure size={hero ? "hero" : "primary"} {...figure} />
    </dd>
    {detail && <dd className="mt-0.5 text-ink-3 text-label">{detail}</dd>}
    {children}
  </div>
);

/** The most important number of a `SummaryBand`, in a larger size. */
export const HeroMetric = (props: Omit<MetricProps, "hero">) => <Metric hero {...props} />;

interface SummaryBandProps extends ComponentProps<"dl"> {
  label: string;
}

/** The key numbers at the top of a page. Each child is a `Metric`. */
export const SummaryBand = ({ label, className, ...attributes }: SummaryBandProps) => (
  <dl
    data-slot="summary-band"
    aria-label={label}
    className={mergeClasses(
      "flex flex-wrap gap-x-[clamp(28px,4vw,52px)] gap-y-4.5 max-sm:grid max-sm:grid-cols-2",
      className,
    )}
    {...attributes}
  />
);
