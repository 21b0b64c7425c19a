/*
 * Lays out several labeled figures as a description list, or shows one sentence instead if there
 * is nothing to report. `MetricLine` makes that choice with `allMetricsEmpty`, and otherwise
 * passes each item to `MetricLineItem`. That places the label, change and caption, and leaves the
 * value to `ItemFigure`, which may wrap it in a link or a button.
 */
import type { ReactNode } from "react";
import { Link } from "../controls/link.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { DeltaChip } from "./change.tsx";
import { isBlankValue, type MetricTone, TONE_CLASS, UnknownStat } from "./metric.tsx";

export interface MetricItem {
  /**
   * Serves as the React key, with the label as fallback, so items that share a label need their
   * own ids.
   */
  id?: string;
  label: string;
  /** If this is missing or empty, the item shows "Unknown". */
  value?: ReactNode;
  /**
   * Used only if the value is blank.
   */
  unknownReason?: string;
  tone?: MetricTone;
  /** The change since the previous period, in percent. */
  delta?: number | null;
  /** Whether a decrease is good. */
  invertDelta?: boolean;
  caption?: ReactNode;
  href?: string;
  onSelect?: () => void;
  /** Whether the item is selected. */
  active?: boolean;
  /** Whether the value counts as zero, whatever its text says. */
  empty?: boolean;
}

/** Matches values such as "$0.00", "0%" and "0 units". */
const ZERO_PATTERN = /^[-+$€£]*0+(\.0+)?%?[a-z]*$/i;

/**
 * Commas and spaces are removed before the match, so "0 units" is tested as "0units" and counts as
 * zero, while "$0.50" doesn't. The text inside a React element isn't examined, so such a value
 * needs `empty` to count as zero.
 */
export const isMetricEmpty = ({ value, empty }: Pick<MetricItem, "value" | "empty">): boolean =>
  empty ||
  isBlankValue(value) ||
  value === 0 ||
  (typeof value === "string" && ZERO_PATTERN.test(value.replace(/[,\s]/g, "")));

/**
 * An empty list is not "all empty", although `every` would return true for it.
 */
export const allMetricsEmpty = (items: readonly Pick<MetricItem, "value" | "empty">[]): boolean =>
  items.length > 0 && items.every(isMetricEmpty);

interface MetricLineProps {
  label: string;
  items: readonly MetricItem[];
  /** Replaces the figures if all of them are zero or unknown. */
  emptySentence?: ReactNode;
  /**
   * Shown after the figures as well as after the sentence that replaces them.
   */
  provenance?: ReactNode;
}

/** Several figures in a row, without cards. */
export const MetricLine = ({ label, items, emptySentence, provenance }: MetricLineProps) =>
  emptySentence && allMetricsEmpty(items) ? (
    <p data-slot="metric-line" data-empty="true" className="text-copy text-ink-2">
      {emptySentence} {provenance}
    </p>
  ) : (
    <div data-slot="metric-line" className="@container min-w-0">
      <dl
        aria-label={label}
        className="grid @3xl:flex @xl:grid-cols-3 grid-cols-2 @3xl:flex-wrap gap-x-6 gap-y-4 @3xl:sleek:gap-x-0"
      >
        {items.map((item) => (
          <MetricLineItem key={item.id ?? item.label} {...item} />
        ))}
      </dl>
      {provenance}
    </div>
  );

const MetricLineItem = ({ label, delta, invertDelta, caption, ...figure }: MetricItem) => (
  <div className="min-w-0 border-rule @3xl:sleek:px-6 @3xl:sleek:first:pl-0 @3xl:sleek:not-first:border-l">
    <dt className={`truncate ${LABEL_STYLE}`}>{label}</dt>
    <dd className="mt-0.5 flex flex-wrap items-baseline gap-x-2">
      <ItemFigure label={label} {...figure} />
      <DeltaChip delta={delta} invert={invertDelta} />
    </dd>
    {caption && <dd className="truncate text-ink-3 text-label">{caption}</dd>}
  </div>
);

const INTERACTIVE_CLASS =
  "-mx-1 rounded-tag px-1 text-left hover:bg-hover focus-visible:outline-2 outline-focus aria-pressed:bg-row-on";

/**
 * A zero is still shown as a figure here, since only blank values become "Unknown".
 */
function ItemFigure({ label, value, unknownReason, tone = "neutral", href, onSelect, active }: MetricItem) {
  const figure = isBlankValue(value) ? (
    <UnknownStat reason={unknownReason} />
  ) : (
    <span className={mergeClasses(FIGURE_STYLE, "text-section", TONE_CLASS[tone])}>{value}</span>
  );
  // A plain figure needs no more, as the `dt` names it. A link or button repeats the label for
  // screen readers, so that its own name isn't just a number.
  if (!href && !onSelect) return figure;
  const labeledFigure = (
    <>
      <span className="sr-only">{label}: </span>
      {figure}
    </>
  );
  // The link wins if an item has both `href` and `onSelect`, and `onSelect` is then not called.
  return href ? (
    <Link href={href} className={INTERACTIVE_CLASS}>
      {labeledFigure}
    </Link>
  ) : (
    <button type="button" aria-pressed={Boolean(active)} onClick={onSelect} className={INTERACTIVE_CLASS}>
      {labeledFigure}
    </button>
  );
}
