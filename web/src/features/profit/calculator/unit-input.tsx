/*
 * Wraps the shared input to show a unit inside it, with padding that keeps the text clear of the
 * unit.
 */
import type { ComponentProps } from "react";
import { Input } from "#ui/input.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";

/**
 * The inherited `prefix` is left out so that it can be redeclared with a narrower type.
 */
interface UnitInputProps extends Omit<ComponentProps<typeof Input>, "prefix"> {
  prefix?: "$";
  suffix?: string;
}

/**
 * Clicks pass through the unit to the input underneath.
 */
const UNIT = "pointer-events-none absolute inset-y-0 flex items-center text-control text-ink-3";

/** A field for a number, with its unit in it. */
export const UnitInput = ({ prefix, suffix, className, ...attributes }: UnitInputProps) => (
  <div className="relative">
    {prefix && <span className={`${UNIT} left-3`}>{prefix}</span>}
    <Input
      inputMode="decimal"
      autoComplete="off"
      className={mergeClasses(prefix && "pl-6.5", className)}
      style={suffix ? { paddingRight: `calc(${suffix.length}ch + 1.25rem)` } : undefined}
      {...attributes}
    />
    {suffix && <span className={`${UNIT} right-3`}>{suffix}</span>}
  </div>
);
