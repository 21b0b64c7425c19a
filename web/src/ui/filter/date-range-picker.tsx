/*
 * Offers two ways to choose a date range: a grid of presets and a form for typed dates. Both
 * report through `onPick`, and the picker never changes `value` itself. The form keeps its own
 * drafts, so unfinished text never reaches the caller.
 */
import { X } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import { Button } from "../controls/button.tsx";
import { Input } from "../controls/input.tsx";
import { Label } from "../controls/label.tsx";
import {
  ANY_DATE,
  DATE_RANGE_PRESETS,
  type DateRange,
  type DateRangePreset,
  matchDateRangePreset,
  presetDateRange,
  validateDateRange,
} from "./date-range.ts";

export interface DateRangePickerProps {
  value: DateRange;
  /** The meaning of the dates, such as "Created" or "Ordered". */
  label?: string;
  /**
   * The text of the button that clears the range.
   */
  emptyLabel?: string;
  /** The presets to show. They always appear in the order of `DATE_RANGE_PRESETS`. */
  presets?: readonly DateRangePreset[];
  /**
   * If false, the clear button is never shown, whatever the range is.
   */
  allowClear?: boolean;
  /**
   * Called with a preset's range, a valid typed range or `ANY_DATE`.
   */
  onPick: (range: DateRange) => void;
}

export function DateRangePicker({
  value,
  label = "Date",
  emptyLabel = "Any date",
  presets,
  allowClear = true,
  onPick,
}: DateRangePickerProps) {
  // Derived from the dates, because a `DateRange` doesn't record which preset it came from. Typed
  // dates that equal a preset therefore mark that preset as pressed.
  const currentPreset = matchDateRangePreset(value);
  return (
    <>
      <fieldset aria-label={`${label} presets`} className="grid grid-cols-3 gap-1">
        {DATE_RANGE_PRESETS.filter((preset) => presets?.includes(preset.value) ?? true).map((preset) => (
          <Button
            key={preset.value}
            type="button"
            size="sm"
            variant="plain"
            aria-pressed={preset.value === currentPreset}
            className="px-1 aria-pressed:bg-accent-soft aria-pressed:text-accent-text aura:px-1"
            onClick={() => onPick(presetDateRange(preset.value))}
          >
            {preset.label}
          </Button>
        ))}
      </fieldset>
      <CustomRange value={value} clearLabel={allowClear ? emptyLabel : undefined} onPick={onPick} />
    </>
  );
}

interface CustomRangeProps extends Pick<DateRangePickerProps, "value" | "onPick"> {
  /**
   * Undefined hides the clear button.
   */
  clearLabel: string | undefined;
}

function CustomRange({ value, clearLabel, onPick }: CustomRangeProps) {
  // Makes the ids of the fields, title and message unique, so that several pickers can be on one
  // page.
  const id = useId();
  // `value` is only read on the first render. A later change of it doesn't replace what is in the
  // fields.
  const [from, setFrom] = useState(value.from ?? "");
  const [to, setTo] = useState(value.to ?? "");
  // Delays errors until the first attempt to apply, so that a half-typed date such as "2025-0"
  // isn't reported at once. It's never reset, so later errors follow each keystroke.
  const [submitted, setSubmitted] = useState(false);
  const error = validateDateRange(from, to);
  const message = submitted ? error : undefined;

  const submit = (event: FormEvent) => {
    // Without this, the browser would submit the form and reload the page.
    event.preventDefault();
    setSubmitted(true);
    // A blank field becomes null, which leaves that side of the range open.
    const range = { from: from.trim() || null, to: to.trim() || null };
    // Two blank fields aren't an error, but there is nothing to apply either. Clearing a range is
    // left to its own button.
    if (!error && (range.from || range.to)) onPick(range);
  };

  // A plain function rather than a component. A component defined in here would be a new type on
  // each render, and its input would lose the focus after every keystroke. Both fields share one
  // message, so an error marks both as invalid.
  const renderField = (name: string, text: string, setText: (text: string) => void) => (
    <div className="grid gap-1">
      <Label htmlFor={`${id}-${name}`}>{name}</Label>
      <Input
        id={`${id}-${name}`}
        inputMode="numeric"
        placeholder="YYYY-MM-DD"
        autoComplete="off"
        maxLength={10}
        aria-invalid={message ? true : undefined}
        aria-describedby={message && `${id}-message`}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
    </div>
  );

  // `noValidate` leaves all checks to `validateDateRange`. When there is nothing to clear, an
  // empty `span` takes the button's place and keeps "Apply" at the right.
  return (
    <form
      aria-labelledby={`${id}-title`}
      noValidate
      onSubmit={submit}
      className="grid gap-2.5 border-rule border-t pt-3"
    >
      <h3 id={`${id}-title`} className="font-medium text-label">
        Custom range
      </h3>
      <div className="grid grid-cols-2 gap-2">
        {renderField("From", from, setFrom)}
        {renderField("To", to, setTo)}
      </div>
      {message && (
        <p id={`${id}-message`} role="alert" className="text-label text-negative">
          {message}
        </p>
      )}
      <div className="flex items-center justify-between">
        {clearLabel && (value.from || value.to) ? (
          <Button type="button" size="sm" variant="plain" className="-ml-2" onClick={() => onPick(ANY_DATE)}>
            <X aria-hidden="true" />
            {clearLabel}
          </Button>
        ) : (
          <span />
        )}
        <Button type="submit" size="sm" variant="primary">
          Apply
        </Button>
      </div>
    </form>
  );
}
