import type { ClipboardEvent, ComponentProps, KeyboardEvent } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { useCurrency } from "../money/money-currency.tsx";
import { convertPastedNumber } from "./typed-number.ts";
import { DISABLED_TEXT_ATTRIBUTES, useDisabled } from "./use-disabled.ts";

/** The look of all text fields, except for their height. */
export const FIELD_CLASS = [
  "w-full min-w-0 rounded-field bg-field text-control text-ink inset-ring inset-ring-line outline-none aura:text-body",
  "transition-[box-shadow,background-color] placeholder:text-ink-3 hover:inset-ring-line-2",
  "focus-visible:inset-ring-accent focus-visible:ring-3 focus-visible:ring-focus/25",
  "disabled:cursor-not-allowed sleek:disabled:opacity-50 aura:disabled:bg-well aura:disabled:opacity-60",
  "aria-invalid:inset-ring-negative aura:aria-invalid:ring-3 aura:aria-invalid:ring-negative/20",
].join(" ");

/**
 * If pasted text is too long for the field, removes spaces and invisible characters from its start. Text from web pages
 * can contain them, and the field would cut off the end of the text instead. In number fields, also converts numbers to
 * the notation that the fields expect.
 */
function handlePaste(event: ClipboardEvent<HTMLInputElement>, currency?: string | null): void {
  const { maxLength, inputMode } = event.currentTarget;
  const text = event.clipboardData.getData("text/plain");
  const isTooLong = maxLength >= 0 && text.length > maxLength;
  const trimmedText = isTooLong ? text.replace(/^[\s\p{Cf}]+/u, "") : text;
  const cleanText = inputMode === "decimal" ? convertPastedNumber(trimmedText, currency) : trimmedText;
  if (cleanText !== text && document.execCommand("insertText", false, cleanText)) event.preventDefault();
}

/** Replaces the decimal comma that the number pad types in some countries, because the fields expect a point. */
function handleDecimalKey(event: KeyboardEvent<HTMLInputElement>): void {
  const { inputMode, type } = event.currentTarget;
  const isDecimalComma = event.code === "NumpadDecimal" && event.key === ",";
  const expectsPoint = inputMode === "decimal" && type === "text";
  if (isDecimalComma && expectsPoint && document.execCommand("insertText", false, "."))
    event.preventDefault();
}

/** A text field that isn't part of a form. In a form, use `TextField`. */
export function Input({ className, ...attributes }: ComponentProps<"input">) {
  const currency = useCurrency();
  return (
    <input
      data-slot="input"
      onPaste={(event) => handlePaste(event, currency)}
      onKeyDownCapture={handleDecimalKey}
      className={mergeClasses(
        FIELD_CLASS,
        "h-field px-3 file:mr-3 file:h-full file:border-0 file:border-line file:border-r file:bg-transparent file:pr-3 file:font-medium file:text-ink file:text-inherit",
        className,
      )}
      {...useDisabled(attributes, { overrides: DISABLED_TEXT_ATTRIBUTES })}
    />
  );
}
