import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { FIELD_CLASS } from "./input.tsx";
import { useDisabled } from "./use-disabled.ts";

/** The look of a native select. */
export const SELECT_CLASS = `${FIELD_CLASS} ui-chevron h-field cursor-pointer truncate pr-9 pl-3`;

export const NativeSelect = ({ className, ...attributes }: ComponentProps<"select">) => (
  <select
    data-slot="native-select"
    className={mergeClasses(SELECT_CLASS, className)}
    {...useDisabled(attributes)}
  />
);

interface Option {
  value: unknown;
  label: ReactNode;
  disabled?: boolean;
}

export const Options = ({ of }: { of: readonly Option[] }) =>
  of.map(({ value, label, disabled }) => (
    <option key={String(value)} value={String(value)} disabled={disabled}>
      {label}
    </option>
  ));
