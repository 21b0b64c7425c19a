/*
 * Collects the shipping mode, ready date, contact and pallets that Amazon needs to quote
 * transportation. useFreightForm creates the form handle apart from FreightForm, so the component
 * that calls it can read the values as well as pass the handle on for display. Submitting turns
 * the values into a request and runs the "transport-options" step. The mode decides which fields
 * are shown here, and toTransportRequest applies the same split to what is sent.
 */
import { Plus, Truck } from "lucide-react";
import { useFieldArray, useWatch } from "react-hook-form";
import { z } from "zod";
import { Button } from "#ui/controls/button.tsx";
import { CheckboxField, RadioField, SelectField } from "#ui/form/choice-fields.tsx";
import { Form } from "#ui/form/form.tsx";
import { DateField, NumberField, TextField } from "#ui/form/text-fields.tsx";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useShipmentDefaults } from "../preferences/use-shipment-settings.ts";
import {
  DEFAULT_PALLET,
  FREIGHT_CLASSES,
  type FreightValues,
  PALLET_FIELDS,
  toFreightValues,
  toTransportRequest,
} from "./freight-values.ts";
import { type StagePanelProps, StepButton, type StepControls } from "./step-button.tsx";

const SHIPPING_MODES = [
  { value: "SPD", label: "Small parcel (SPD)", hint: "Individual boxes by UPS, FedEx…" },
  { value: "LTL", label: "Less than truckload (LTL)", hint: "Pallets by freight carrier" },
] as const;

/** The form validates nothing itself. If Amazon refuses a value, the step fails with Amazon's message. */
export function useFreightForm({ plan, stepControls }: StagePanelProps): FormHandle<FreightValues> {
  // Undefined until the settings have loaded. In that case toFreightValues falls back to the
  // ship-from address of the plan.
  const defaultShipFrom = useShipmentDefaults().data?.ship_from;
  return useForm({
    unsavedName: "this shipment's freight",
    recordId: plan.id,
    schema: z.custom<FreightValues>(),
    defaults: toFreightValues(plan, defaultShipFrom),
    // Converts at the moment of submitting, so the form can hold plain strings for its inputs
    // while the request leaves out what the mode doesn't use.
    onSubmit: (values) => stepControls.runner.run("transport-options", toTransportRequest(values)),
  });
}

/**
 * The form handle comes from outside, so its values don't depend on this component staying
 * mounted.
 */
interface FreightFormProps {
  form: FormHandle<FreightValues>;
  stepControls: StepControls;
  /** Whether there are options to choose from. If so, requesting new ones is no longer the main action. */
  hasOptions: boolean;
}

export function FreightForm({ form, stepControls, hasOptions }: FreightFormProps) {
  // Subscribes to just these two fields: the mode switches the layout and the date enables the
  // button. Edits to other fields don't go through this subscription.
  const [mode, readyDate] = useWatch({ control: form.control, name: ["mode", "ready_to_ship"] });
  // For small parcels, the contact is marked optional and the freight class, declared value and
  // pallets are hidden. The button asks for a ready date in both modes, since an empty date
  // disables it.
  const isLtl = mode === "LTL";

  return (
    <Form form={form} className="grid gap-4">
      <RadioField
        form={form}
        name="mode"
        label="Shipping mode"
        options={SHIPPING_MODES}
        className="[&>div]:flex [&>div]:flex-wrap [&>div]:gap-x-8"
      />
      <div className="grid grid-cols-3 gap-3">
        <DateField form={form} name="ready_to_ship" label={isLtl ? "Freight ready date" : "Ready to ship"} />
        <TextField form={form} name="contact.name" label="Contact name" optional={!isLtl} />
        <TextField form={form} name="contact.phoneNumber" label="Contact phone" optional={!isLtl} />
        {isLtl && (
          <>
            <SelectField form={form} name="freight_class" label="Freight class" options={FREIGHT_CLASSES} />
            <NumberField form={form} name="declared_value" label="Declared value (USD)" optional />
          </>
        )}
      </div>
      {isLtl && <PalletFields form={form} />}
      <StepButton
        stepControls={stepControls}
        step="transport-options"
        variant={hasOptions ? "amazon" : "primary"}
        disabled={!readyDate}
        className="justify-self-start"
        onClick={form.submit}
      >
        <Truck aria-hidden="true" />
        Get transportation options
      </StepButton>
    </Form>
  );
}

function PalletFields({ form }: { form: FormHandle<FreightValues> }) {
  // The rows live in the form's own state under "pallets", so adding or removing one changes what
  // is submitted. Each row is keyed by the generated id and not by its index: after removing the
  // first of three, the other two keep their own inputs. Field names do use the index, because
  // they are paths into the array. Remove is disabled on the last row, so the user can't empty the
  // list.
  const { fields, append, remove } = useFieldArray({ control: form.control, name: "pallets" });
  return (
    <div className="grid gap-2">
      <h3 className="font-medium text-ink-2 text-label">Pallets (inches, pounds)</h3>
      {fields.map(({ id }, index) => (
        <div
          key={id}
          className="grid grid-cols-[repeat(5,minmax(0,6rem))_auto_auto] items-end justify-start gap-2"
        >
          {PALLET_FIELDS.map((field) => (
            <div key={field}>
              {index === 0 && (
                <span aria-hidden="true" className="mb-1 block text-ink-3 text-label capitalize">
                  {field}
                </span>
              )}
              <NumberField
                form={form}
                name={`pallets.${index}.${field}`}
                label={`Pallet ${index + 1} ${field}`}
                placeholder={field}
                hideLabel
              />
            </div>
          ))}
          <CheckboxField
            form={form}
            name={`pallets.${index}.stackable`}
            label="Stackable"
            className="h-field content-center px-2"
          />
          <Button
            type="button"
            variant="ghost"
            className="h-field"
            disabled={fields.length === 1}
            onClick={() => remove(index)}
          >
            Remove
          </Button>
        </div>
      ))}
      <Button type="button" size="sm" className="justify-self-start" onClick={() => append(DEFAULT_PALLET)}>
        <Plus aria-hidden="true" />
        Add pallet type
      </Button>
    </div>
  );
}
