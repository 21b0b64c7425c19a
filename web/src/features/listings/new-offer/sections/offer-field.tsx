import { type ComponentProps, type ReactNode, useId } from "react";
import type { FieldPathByValue } from "react-hook-form";
import { currencySign } from "#shared/format.ts";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { usePlace } from "#ui/form/places.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import type { OfferDraft } from "../../offer-draft.ts";
import type { OfferFlow } from "../use-offer-draft.ts";

export interface SectionProps {
  flow: OfferFlow;
}

/** Sleek keeps spaces and shows errors when a field loses focus. Aura removes spaces and shows errors on submit. */
const TYPING = byLayout({ trims: false, revealsOnLeave: true }, { trims: true, revealsOnLeave: false });

interface OfferFieldProps
  extends SectionProps,
    Omit<ComponentProps<typeof UnitInput>, "name" | "value" | "onChange"> {
  name: FieldPathByValue<OfferDraft, string> & keyof OfferDraft;
  label: string;
  hint?: ReactNode;
  optional?: boolean;
  /** Whether the field can contain several words. If so, spaces aren't trimmed while the user types. */
  words?: boolean;
  clean?: (text: string) => string;
}

export function OfferField({
  flow,
  name,
  label,
  hint,
  optional,
  words,
  clean = (text) => text,
  className,
  ...attributes
}: OfferFieldProps) {
  const id = useId();
  const error = flow.shown[name];
  const ref = usePlace(flow.places, name);
  return (
    <FormField label={label} htmlFor={id} hint={hint} error={error} optional={optional} className={className}>
      <UnitInput
        inputMode="text"
        {...attributes}
        ref={ref}
        {...fieldA11yProps(id, error, hint)}
        value={flow.form[name]}
        onChange={({ target: { value } }) =>
          flow.set({ [name]: clean(TYPING.trims && !words ? value.trim() : value) })
        }
        onBlur={() => TYPING.revealsOnLeave && flow.reveal([name])}
      />
    </FormField>
  );
}

const AMOUNT = byLayout<{ placeholder?: string }>({ placeholder: "0.00" }, {});

export const AmountField = (props: OfferFieldProps) => (
  <OfferField
    prefix={currencySign(useCurrency())}
    inputMode="decimal"
    optional
    placeholder={AMOUNT.placeholder}
    {...props}
  />
);
