/*
 * Renders the controls for choosing a period, and optionally a comparison and a chart step. The
 * bar doesn't store the period: a choice goes out through a callback, and the page passes the new
 * range back as a prop. Only a half-typed date is held locally, inside its field, until it is
 * complete. The current layout decides which dates a new custom period gets, whether a missing
 * date is an error and whether controls without a value appear.
 */
import { type ComponentProps, useId, useState } from "react";
import { Input } from "../controls/input.tsx";
import { NativeSelect } from "../controls/native-select.tsx";
import { SegmentSwitch } from "../controls/segment-switch.tsx";
import { getDayFromNow, presetDateRange } from "../filter/date-range.ts";
import { byLayout } from "../layout/by-layout.tsx";
import { mergeClasses } from "../merge-classes.ts";
import {
  allowedChartSteps,
  CHART_STEPS,
  type ChartStep,
  COMPARISON_OPTIONS,
  type Comparison,
  type PeriodPreset,
  PROFIT_PERIOD_PRESETS,
  type ProfitPeriod,
} from "./profit-period.ts";

/**
 * Both dates are present here, unlike in a ProfitPeriod, where either may be missing.
 */
type PeriodDates = Required<Pick<ProfitPeriod, "start" | "end">>;

/** Returns the 30-day period that ends on this day. */
const getPeriodUntil = (end: string): PeriodDates => ({
  start: presetDateRange("30d", new Date(`${end}T12:00`)).from!,
  end,
});

interface LayoutBehavior {
  /** Returns the initial dates of a custom period. */
  getCustomDates: (range: ProfitPeriod) => PeriodDates;
  /** Whether a missing date is shown as an error immediately. */
  requiresDates: boolean;
  /** Whether to show a control that has no value yet. */
  showsUnsetControls: boolean;
  /**
   * Names the switch for the chart steps, also for screen readers.
   */
  stepLabel: string;
}

/**
 * The first set is for sleek, the second for aura.
 */
const LAYOUT_BEHAVIOR = byLayout<LayoutBehavior>(
  {
    // Keeps the dates only as a pair. If either is missing, the period becomes the 30 days up to
    // today.
    getCustomDates: ({ start, end }) => (start && end ? { start, end } : getPeriodUntil(getDayFromNow())),
    requiresDates: true,
    showsUnsetControls: false,
    stepLabel: "Chart step",
  },
  {
    // Keeps whichever date exists. A start without an end runs until today, and an end without a
    // start gets the 30 days before it: March 31, 2024 gives a start of March 2.
    getCustomDates: ({ start, end = getDayFromNow() }) => (start ? { start, end } : getPeriodUntil(end)),
    requiresDates: false,
    showsUnsetControls: true,
    stepLabel: "Granularity",
  },
);

interface PeriodBarProps {
  range: ProfitPeriod;
  onRange: (range: ProfitPeriod) => void;
  compare?: Comparison;
  /**
   * Without this handler the comparison is left out, even if compare has a value.
   */
  onCompare?: (compare: Comparison) => void;
  granularity?: ChartStep;
  /**
   * Without this handler the switch for the chart steps is left out.
   */
  onGranularity?: (step: ChartStep) => void;
  className?: string;
}

/**
 * Lets the user choose the period for a page with profit figures, and optionally a comparison and the granularity of
 * the charts.
 */
export function PeriodBar({
  range,
  onRange,
  compare,
  onCompare,
  granularity,
  onGranularity,
  className,
}: PeriodBarProps) {
  // Read during rendering rather than once on import, so that the bar follows the layout in use.
  const { getCustomDates, showsUnsetControls, stepLabel } = LAYOUT_BEHAVIOR;
  const allowedSteps = allowedChartSteps(range);
  // A fixed preset is sent without dates, which removes those of an earlier custom period.
  // "custom" needs dates at once, so the layout derives them from the current range.
  const choosePreset = (preset: PeriodPreset) =>
    onRange(preset === "custom" ? { preset, ...getCustomDates(range) } : { preset });

  return (
    <div
      data-slot="period-bar"
      className={mergeClasses(
        "flex min-w-0 flex-wrap items-center gap-x-3 gap-y-2 aura:justify-between @max-3xl/main:gap-x-2",
        className,
      )}
    >
      <SegmentSwitch
        label="Period"
        value={range.preset}
        onChange={choosePreset}
        options={PROFIT_PERIOD_PRESETS.map(({ value, label, short }) => ({
          value,
          label: short,
          title: label,
        }))}
      />
      {range.preset === "custom" && <CustomDateFields range={range} onRange={onRange} />}
      <div className="flex flex-wrap items-center gap-3">
        {onCompare && (compare || showsUnsetControls) && (
          <NativeSelect
            aria-label="Compare with"
            value={compare ?? "previous"}
            onChange={(event) => onCompare(event.target.value as Comparison)}
            className="field-sizing-content w-auto"
          >
            {COMPARISON_OPTIONS.map(({ value, label }) => (
              <option key={value} value={value}>
                {value === "none" ? label : `vs ${label.toLowerCase()}`}
              </option>
            ))}
          </NativeSelect>
        )}
        {onGranularity && (granularity || showsUnsetControls) && (
          <SegmentSwitch
            label={stepLabel}
            value={granularity}
            onChange={onGranularity}
            options={CHART_STEPS.map(({ value, label }) => {
              // A step that doesn't fit the period stays visible but disabled, with the reason in
              // its title: for 30 days, that is the monthly step.
              const disabled = !allowedSteps.includes(value);
              return {
                value,
                label,
                title: disabled ? `${label} isn't available for this range` : label,
                disabled,
              };
            })}
          />
        )}
      </div>
    </div>
  );
}

/**
 * Shows the two dates of a custom period and one message for both. Each field changes its own date
 * and copies the rest of the range, so the preset and the other date survive.
 */
function CustomDateFields({ range, onRange }: Pick<PeriodBarProps, "range" | "onRange">) {
  // Links labels and message to the fields with ids that stay unique if the page has several bars.
  const id = useId();
  const { start, end } = range;
  // Days are written as year-month-day with leading zeros, so comparing them as text follows the
  // calendar. Equal dates are fine: that is a period of one day.
  const isReversed = Boolean(start && end && start > end);
  const isMissing = !start || !end;
  // A reversed period is an error in either layout, but a missing date only where the layout
  // requires dates.
  const isError = isReversed || (isMissing && LAYOUT_BEHAVIOR.requiresDates);
  // Both fields share these attributes, since the message concerns the pair. An undefined value
  // leaves the attribute out, so a field never points to a message that isn't there.
  const fieldProps = {
    "aria-invalid": isError || undefined,
    "aria-describedby": isError || isMissing ? `${id}-note` : undefined,
    className: "w-36",
  };
  return (
    <div className="flex flex-wrap items-center gap-2 text-copy text-ink-2 sleek:order-last sleek:basis-full">
      <label htmlFor={`${id}-start`}>From</label>
      <DayInput
        {...fieldProps}
        id={`${id}-start`}
        day={start}
        max={end}
        onDayChange={(day) => onRange({ ...range, start: day })}
      />
      <label htmlFor={`${id}-end`}>to</label>
      <DayInput
        {...fieldProps}
        id={`${id}-end`}
        day={end}
        min={start}
        onDayChange={(day) => onRange({ ...range, end: day })}
      />
      {(isError || isMissing) && (
        <p
          id={`${id}-note`}
          role={isError ? "alert" : "status"}
          className={isError ? "text-negative" : undefined}
        >
          {isReversed
            ? "The start date must be on or before the end date."
            : "Choose both a start and an end date."}
        </p>
      )}
    </div>
  );
}

/**
 * Other input attributes are passed on after the field's own, so a value, onChange or onBlur among
 * them would replace the handling of half-typed dates.
 */
interface DayInputProps extends ComponentProps<"input"> {
  day: string | undefined;
  onDayChange: (day: string | undefined) => void;
}

/**
 * A date field that ignores half-typed years. While the user types 2024, the browser reports the years 2, 20 and 202.
 */
function DayInput({ day = "", onDayChange, ...attributes }: DayInputProps) {
  // Holds a date with a half-typed year and takes precedence over day. Without it, the controlled
  // field would jump back to the old date after the first digit.
  const [incompleteDate, setIncompleteDate] = useState<string>();
  return (
    <Input
      type="date"
      value={incompleteDate ?? day}
      onChange={({ target: { value } }) => {
        // Compares as text: "0202-03-01" sorts before "1000" and is incomplete, while "2023-03-01"
        // isn't. A cleared field doesn't count as incomplete, so the date can be removed.
        const isIncomplete = value !== "" && value < "1000";
        // A complete or cleared date ends the local state, and the field shows the day from its
        // parent again.
        setIncompleteDate(isIncomplete ? value : undefined);
        // Reports a cleared field as undefined, which is how a range marks a missing date.
        if (!isIncomplete) onDayChange(value || undefined);
      }}
      onBlur={() => setIncompleteDate(undefined)}
      {...attributes}
    />
  );
}
