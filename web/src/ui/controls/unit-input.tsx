/*
 * Lays the unit text over the ends of an `Input` inside a positioned box, and pads the field so
 * that typed text doesn't run under it.
 */
import type { ComponentProps } from "react";
import { Input } from "./input.tsx";

interface UnitInputProps extends Omit<ComponentProps<typeof Input>, "prefix"> {
  prefix?: string;
  suffix?: string;
}

const UNIT_CLASS = "pointer-events-none absolute inset-y-0 flex items-center text-control text-ink-3";
/**
 * One `ch` per character plus a fixed gap: "USD" gives `calc(3ch + 1.125rem)`. Without a unit the
 * result is falsy, so that side gets no padding of its own.
 */
const getUnitPadding = (unit?: string) => unit && `calc(${unit.length}ch + 1.125rem)`;

/** A number field that shows its unit, such as "$" or "%". In a form, use `NumberField`. */
export const UnitInput = ({ prefix, suffix, ...attributes }: UnitInputProps) => (
  <div className="relative">
    {prefix && <span className={`${UNIT_CLASS} left-3`}>{prefix}</span>}
    <Input
      inputMode="decimal"
      autoComplete="off"
      style={{ paddingLeft: getUnitPadding(prefix), paddingRight: getUnitPadding(suffix) }}
      {...attributes}
    />
    {suffix && <span className={`${UNIT_CLASS} right-3`}>{suffix}</span>}
  </div>
);
