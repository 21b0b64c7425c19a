/*
 * Connects one text field of the offer draft to a labelled input. The value comes from `flow.form`
 * and each change goes back through `flow.set`, so the input keeps no copy. Errors are read from
 * `flow.visibleErrors`, and in Sleek, leaving the field calls `flow.reveal` for its name.
 * `AmountField` is the same field preset for money.
 */
import { type ComponentProps, type ReactNode, useId } from "react";
import type { FieldPathByValue } from "react-hook-form";
import { getCurrencySymbol } from "#shared/format.ts";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { useFieldElementRef } from "#ui/form/field-elements.ts";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import type { OfferDraft } from "../../offer-draft.ts";
import type { OfferFlow } from "../use-offer-draft.ts";

export interface SectionProps {
  flow: OfferFlow;
}

/** Sleek keeps spaces and shows errors when a field loses focus. Aura removes spaces and shows errors on submit. */
const INPUT_BEHAVIOR = byLayout(
  { trimsInput: false, showsErrorsOnBlur: true },
  { trimsInput: true, showsErrorsOnBlur: false },
);

interface OfferFieldProps
  extends SectionProps,
    Omit<ComponentProps<typeof UnitInput>, "name" | "value" | "onChange"> {
  /**
   * Limits the name to top-level draft fields that hold text, so `flow.form[name]` fits the input
   * and a typed string fits `flow.set`.
   */
  name: FieldPathByValue<OfferDraft, string> & keyof OfferDraft;
  label: string;
  hint?: ReactNode;
  optional?: boolean;
  /** Whether the field can contain several words. If so, spaces aren't trimmed while the user types. */
  allowsSpaces?: boolean;
  /**
   * Runs on every change, after any trimming. With uppercasing in Aura, " b0ab " becomes "b0ab"
   * and then "B0AB".
   */
  normalize?: (text: string) => string;
}

export function OfferField({
  flow,
  name,
  label,
  hint,
  optional,
  allowsSpaces,
  normalize = (text) => text,
  className,
  ...attributes
}: OfferFieldProps) {
  const id = useId();
  const error = flow.visibleErrors[name];
  const ref = useFieldElementRef(flow.fieldElements, name);
  // Order matters in the props below: `inputMode` precedes the spread so that callers can change
  // it, while the ref, value and handlers follow it and can't be replaced by a caller.
  return (
    <FormField label={label} htmlFor={id} hint={hint} error={error} optional={optional} className={className}>
      <UnitInput
        inputMode="text"
        {...attributes}
        ref={ref}
        {...fieldA11yProps(id, error, hint)}
        value={flow.form[name]}
        onChange={({ target: { value } }) =>
          flow.set({ [name]: normalize(INPUT_BEHAVIOR.trimsInput && !allowsSpaces ? value.trim() : value) })
        }
        onBlur={() => INPUT_BEHAVIOR.showsErrorsOnBlur && flow.reveal([name])}
      />
    </FormField>
  );
}

const AMOUNT_PROPS = byLayout<{ placeholder?: string }>({ placeholder: "0.00" }, {});

/**
 * A caller's props come last, so they can override the decimal keyboard, the currency prefix and
 * `optional`.
 */
export const AmountField = (props: OfferFieldProps) => (
  <OfferField
    prefix={getCurrencySymbol(useCurrency())}
    inputMode="decimal"
    optional
    placeholder={AMOUNT_PROPS.placeholder}
    {...props}
  />
);
