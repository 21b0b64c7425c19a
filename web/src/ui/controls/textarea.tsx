/*
 * Styles a native textarea like the other fields. It grows with its text from a minimum of 5rem,
 * and the attributes from useDisabled are applied last.
 */
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { FIELD_CLASS } from "./input.tsx";
import { DISABLED_TEXT_ATTRIBUTES, useDisabled } from "./use-disabled.ts";

export const Textarea = ({ className, ...attributes }: ComponentProps<"textarea">) => (
  <textarea
    data-slot="textarea"
    className={mergeClasses(FIELD_CLASS, "field-sizing-content min-h-20 resize-none px-3 py-2", className)}
    {...useDisabled(attributes, { overrides: DISABLED_TEXT_ATTRIBUTES })}
  />
);
