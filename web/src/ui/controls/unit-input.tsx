import type { ComponentProps } from "react";
import { Input } from "./input.tsx";

interface UnitInputProps extends Omit<ComponentProps<typeof Input>, "prefix"> {
  prefix?: string;
  suffix?: string;
}

const UNIT = "pointer-events-none absolute inset-y-0 flex items-center text-control text-ink-3";
const roomFor = (unit?: string) => unit && `calc(${unit.length}ch + 1.125rem)`;

/** A number field that shows its unit, such as "$" or "%". In a form, use `NumberField`. */
export const UnitInput = ({ prefix, suffix, ...attributes }: UnitInputProps) => (
  <div className="relative">
    {prefix && <span className={`${UNIT} left-3`}>{prefix}</span>}
    <Input
      inputMode="decimal"
      autoComplete="off"
      style={{ paddingLeft: roomFor(prefix), paddingRight: roomFor(suffix) }}
      {...attributes}
    />
    {suffix && <span className={`${UNIT} right-3`}>{suffix}</span>}
  </div>
);
