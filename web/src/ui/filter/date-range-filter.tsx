/*
 * Connects a button to a `DateRangePicker` in a popover. The caller owns the range, and this
 * component only keeps whether the popover is open. A range picked there goes to `onChange`, and
 * returns as `value` to update the button's text.
 */
import { CalendarDays } from "lucide-react";
import { useState } from "react";
import { Button, type ButtonSize } from "../controls/button.tsx";
import { useToday } from "../hooks/use-age.ts";
import { mergeClasses } from "../merge-classes.ts";
import { Popover, PopoverContent, PopoverTrigger } from "../overlay/popover.tsx";
import { type DateRange, dateRangeLabel } from "./date-range.ts";
import { DateRangePicker, type DateRangePickerProps } from "./date-range-picker.tsx";

/**
 * `onPick` is left out because the filter supplies its own, which also closes the popover. The
 * other picker options, such as `presets`, are passed through.
 */
interface DateRangeFilterProps extends Omit<DateRangePickerProps, "onPick"> {
  onChange: (range: DateRange) => void;
  size?: ButtonSize;
  disabled?: boolean;
  className?: string;
}

/** Filters a list by date. A button shows the range and opens a `DateRangePicker`. */
export function DateRangeFilter({
  value,
  onChange,
  label = "Date",
  emptyLabel = "Any date",
  size = "sm",
  disabled,
  className,
  ...pickerProps
}: DateRangeFilterProps) {
  const [open, setOpen] = useState(false);
  // `useToday` renders the button again when the day changes, because a range that was "Last 7
  // days" yesterday isn't today.
  const text = dateRangeLabel(value, emptyLabel, useToday());
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          type="button"
          size={size}
          disabled={disabled}
          aria-label={`${label}: ${text}`}
          className={mergeClasses("min-w-0 shrink", className)}
        >
          <CalendarDays aria-hidden="true" />
          <span className="truncate">{text}</span>
        </Button>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={label} className="w-88">
        <DateRangePicker
          {...pickerProps}
          value={value}
          label={label}
          emptyLabel={emptyLabel}
          onPick={(range) => {
            onChange(range);
            setOpen(false);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}
