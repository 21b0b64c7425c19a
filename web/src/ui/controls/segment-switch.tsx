/*
 * Renders options as connected radio buttons, of which only one can be reached with Tab. Clicks
 * and arrow keys both go through selectValue, which reports a new choice to the caller. The
 * component stores no choice itself, so the highlight moves only when the caller passes the new
 * value.
 */
import type { KeyboardEvent, ReactNode } from "react";
import { SEGMENT, SEGMENT_GROUP } from "../display/text-styles.ts";
import { ARROW_STEPS } from "../keyboard/focus.ts";
import { hasModifier } from "../keyboard/page-keys.ts";
import { mergeClasses } from "../merge-classes.ts";
import { BareButton } from "./bare-button.tsx";

interface SegmentSwitchProps<Value extends string> {
  label: string;
  options: readonly {
    value: Value;
    label: ReactNode;
    title?: string;
    disabled?: boolean;
    className?: string;
  }[];
  /**
   * If it matches no option, none is marked as chosen.
   */
  value: string | null | undefined;
  /**
   * Not called for the current value or while busy.
   */
  onChange: (value: Value) => void;
  /** Whether a choice is being saved. During the save, the control keeps the focus, but ignores other choices. */
  busy?: boolean;
  className?: string;
}

/**
 * A row of connected buttons for choosing one of a few options. It works like a radio group: Tab stops at it only once,
 * and the arrow keys change the choice.
 */
export function SegmentSwitch<Value extends string>({
  label,
  options,
  value,
  onChange,
  busy,
  className,
}: SegmentSwitchProps<Value>) {
  const enabledOptions = options.filter(({ disabled }) => !disabled);
  // Falls back to the first enabled option if the chosen one is missing or disabled, since the row
  // couldn't be reached with Tab otherwise.
  const tabStop = enabledOptions.find((option) => option.value === value) ?? enabledOptions[0];
  const selectValue = (next: Value) => !busy && next !== value && onChange(next);

  function handleArrowKey(event: KeyboardEvent<HTMLElement>, currentOption: (typeof options)[number]) {
    const offset = ARROW_STEPS[event.key];
    if (!offset || hasModifier(event.nativeEvent)) return;
    // Comes before the busy check, so that arrow keys don't scroll during a save either.
    event.preventDefault();
    // Skips disabled options and wraps around. With three enabled options, a step of 1 from index
    // 2 gives 3 % 3 = 0, the first, and a step of -1 from index 0 gives -1, which at() reads as
    // the last.
    const next = enabledOptions.at((enabledOptions.indexOf(currentOption) + offset) % enabledOptions.length);
    if (busy || !next) return;
    // Looks up the index in options, not enabledOptions, because disabled options have buttons
    // too. This relies on no label containing a button of its own.
    event.currentTarget.parentElement?.querySelectorAll("button")[options.indexOf(next)]?.focus();
    selectValue(next.value);
  }

  return (
    <div
      role="radiogroup"
      aria-label={label}
      aria-busy={busy || undefined}
      data-slot="segment-switch"
      className={mergeClasses(SEGMENT_GROUP, "max-w-full overflow-x-auto [scrollbar-width:none]", className)}
    >
      {options.map((option) => (
        <BareButton
          key={option.value}
          type="button"
          role="radio"
          aria-checked={option.value === value}
          {...(busy && { "aria-disabled": true })}
          disabled={option.disabled}
          title={option.title}
          tabIndex={option === tabStop ? 0 : -1}
          data-state={option.value === value ? "active" : undefined}
          onClick={() => selectValue(option.value)}
          onKeyDown={(event) => handleArrowKey(event, option)}
          className={mergeClasses(
            SEGMENT,
            "shrink-0 focus-visible:-outline-offset-2 disabled:opacity-40",
            option.className,
          )}
        >
          {option.label}
        </BareButton>
      ))}
    </div>
  );
}
