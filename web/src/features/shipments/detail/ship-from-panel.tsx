/*
 * Shows the ship-from address of a plan and lets the user change it while the plan is still an
 * editable draft. The address can be replaced in one click with the saved default, or typed in
 * AddressForm. Both ways write to the plan through the same write options. After a typed address
 * is saved, the panel can also store it as the default for new drafts. The panel owns the open
 * state and the checkbox, while the form owns the text being edited.
 */
import { type ReactNode, useState } from "react";
import { z } from "zod";
import { shipmentsApi } from "#core/api/operations/shipments.ts";
import type { ShipFromAddress, ShipmentPlan } from "#core/api/records/shipments.ts";
import { marketplaceName } from "#features/listings/amazon-names.ts";
import { Button } from "#ui/controls/button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Section } from "#ui/page/section.tsx";
import { Fact, FactsList } from "#ui/page/surface.tsx";
import { LabeledCheckbox } from "../parts/labeled-checkbox.tsx";
import { usePlanWriteOptions } from "../parts/use-plan-writes.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import {
  type AddressInput,
  getMissingFields,
  REQUIRED_MESSAGE,
  toAddressInput,
  toShipFromAddress,
} from "../preferences/defaults-form.ts";
import { SAVE_DEFAULTS_OPTIONS, useShipmentDefaults } from "../preferences/use-shipment-settings.ts";

/** How messages refer to unsaved edits in the address form. */
export const UNSAVED_ADDRESS_NAME = "this address";

/**
 * Drives both the form's inputs and the comparison in sameShipFrom, so a field added here takes
 * part in both. The keys must stay literal types, hence "as const", because they index the address
 * and name the form fields. The required flag only goes to the input; the schema decides what
 * blocks saving.
 */
const SHIP_FROM_PANEL_FIELDS = [
  { key: "name", label: "Name", required: true, maxLength: 50 },
  { key: "addressLine1", label: "Address", required: true, maxLength: 180 },
  { key: "addressLine2", label: "Address line 2", required: false, maxLength: 60 },
  { key: "city", label: "City", required: true, maxLength: 50 },
  { key: "stateOrProvinceCode", label: "State or province", required: false, maxLength: 50 },
  { key: "postalCode", label: "Postal code", required: true, maxLength: 50 },
  { key: "countryCode", label: "Country code (US)", required: true, maxLength: 50 },
  { key: "phoneNumber", label: "Phone", required: true, maxLength: 50 },
] as const;

/**
 * The order here is the order in which the parts are joined for display. Empty parts are skipped,
 * so no stray commas appear.
 */
const LOCATION_FIELDS = [
  "addressLine1",
  "addressLine2",
  "city",
  "stateOrProvinceCode",
  "countryCode",
] as const;

/**
 * A missing field equals an empty one, so an address without addressLine2 matches one where it is
 * "". Without a second address the result is false, which keeps the default address on offer for a
 * draft that has none.
 */
const sameShipFrom = (a: Partial<ShipFromAddress>, b: Partial<ShipFromAddress> | null) =>
  b !== null && SHIP_FROM_PANEL_FIELDS.every(({ key }) => (a[key] ?? "") === (b[key] ?? ""));

/**
 * An address without a name counts as no address, even if other fields are filled in.
 */
const getNamedAddress = (address: Partial<ShipFromAddress> | null | undefined) =>
  address?.name ? address : null;

/**
 * Shared by the default address button and the form, so both update the plan in the same way.
 */
const useAddressWriteOptions = (planId: string) =>
  usePlanWriteOptions(planId, (ship_from: Partial<ShipFromAddress>) =>
    shipmentsApi.update(planId, { ship_from }),
  );

export function ShipFromPanel({ plan }: { plan: ShipmentPlan }) {
  const { canDraft } = useShipmentRoles();
  const defaults = useShipmentDefaults().data;
  const applyDefault = useWrite(useAddressWriteOptions(plan.id));
  // Only ship_from is passed in when this runs, so it goes through a partial update that reads the
  // defaults as well as saving them.
  const saveDefault = useWrite({
    send: createPartialUpdate("/shipments/defaults", shipmentsApi.defaults, shipmentsApi.saveDefaults),
    ...SAVE_DEFAULTS_OPTIONS,
  });
  const [isOpen, setOpen] = useState(false);
  // Set when the form closes, so that the button that replaces it takes the keyboard focus. It
  // starts as false, or the button would grab the focus when the page loads.
  const [wasOpen, setWasOpen] = useState(false);
  // Lives in the panel rather than the form, so the user's choice survives closing and reopening
  // the form.
  const [shouldSaveDefault, setShouldSaveDefault] = useState(true);

  const planAddress = getNamedAddress(plan.ship_from);
  const defaultAddress = getNamedAddress(defaults?.ship_from);
  const addLabel = defaultAddress ? "Type another" : "Add the address";
  // All four conditions must hold. They are also checked while the form is open, so a plan that
  // becomes locked in the meantime switches back to the read-only facts.
  const canEdit = canDraft && plan.stage === "draft" && plan.origin === "draft" && !plan.locked_reason;

  function close() {
    setOpen(false);
    setWasOpen(true);
  }

  // The default button is hidden once the draft already has that address. The form starts with the
  // draft's address, or else the default. Its result is stored as the default only if the box is
  // checked and the defaults have loaded.
  return (
    <Section
      id="ship-from"
      eyebrow="Ship from"
      headingAs="h2"
      actions={
        canEdit &&
        !isOpen && (
          <>
            {defaultAddress && !sameShipFrom(defaultAddress, planAddress) && (
              <Button
                size="xs"
                disabled={applyDefault.pending}
                onClick={() => applyDefault.run(defaultAddress)}
              >
                Use my default address
              </Button>
            )}
            <Button
              size="xs"
              variant="plain"
              className="-my-1"
              autoFocus={wasOpen}
              onClick={() => setOpen(true)}
            >
              {planAddress ? "Change" : addLabel}
            </Button>
          </>
        )
      }
    >
      {canEdit && isOpen ? (
        <AddressForm
          planId={plan.id}
          initialAddress={planAddress ?? defaultAddress}
          onSaved={(ship_from) => shouldSaveDefault && defaults && saveDefault.run({ ship_from })}
          onClose={close}
        >
          <LabeledCheckbox checked={shouldSaveDefault} disabled={!defaults} onChange={setShouldSaveDefault}>
            Use for every new draft
          </LabeledCheckbox>
        </AddressForm>
      ) : (
        <FactsList ruled className="-mt-1.5">
          <Fact
            label="Address"
            valueClassName="wrap-anywhere"
            detail={
              planAddress &&
              LOCATION_FIELDS.map((key) => planAddress[key])
                .filter(Boolean)
                .join(", ")
            }
          >
            {planAddress?.name ?? (
              <StatusText tone="warn">No ship-from address on this draft yet.</StatusText>
            )}
          </Fact>
          <Fact label="Marketplace">{marketplaceName(plan.marketplace_id)}</Fact>
          <Fact label="Shipping">{plan.shipping_mode === "LTL" ? "LTL freight" : "Small parcel"}</Fact>
        </FactsList>
      )}
    </Section>
  );
}

/**
 * The custom type accepts any value, so the only check is for missing fields, each reported at its
 * own input. The conversion runs only if no issue was added, so it can count on the required
 * fields being filled.
 */
const addressSchema = z
  .custom<AddressInput>()
  .superRefine((address, context) => {
    for (const key of getMissingFields(address))
      context.addIssue({ code: "custom", path: [key], message: REQUIRED_MESSAGE });
  })
  .transform(toShipFromAddress);

interface AddressFormProps {
  planId: string;
  initialAddress: Partial<ShipFromAddress> | null;
  /**
   * Receives the address after the plan was saved, not while the user is typing.
   */
  onSaved(address: ShipFromAddress): void;
  onClose(): void;
  children: ReactNode;
}

function AddressForm({ planId, initialAddress, onSaved, onClose, children }: AddressFormProps) {
  // Computed once when the form opens. Otherwise a refreshed plan or late defaults would change
  // the starting values under the user's edits.
  const [defaults] = useState(() => toAddressInput(initialAddress));
  const form = useForm({
    unsavedName: UNSAVED_ADDRESS_NAME,
    recordId: planId,
    schema: addressSchema,
    defaults,
    ...useAddressWriteOptions(planId),
    // The saved address is spread last, so the service's version of a field wins over the typed
    // one, and fields it doesn't return keep the typed value.
    onSuccess: ({ ship_from }, address) => onSaved({ ...address, ...ship_from }),
    closeView: onClose,
  });
  // The first field takes the focus when the form opens. Cancel needs type "button", because a
  // button in a form submits it by default.
  return (
    <Form form={form} className="grid gap-3">
      {SHIP_FROM_PANEL_FIELDS.map(({ key, label, required, maxLength }, index) => (
        <TextField
          key={key}
          form={form}
          name={key}
          label={label}
          required={required}
          maxLength={maxLength}
          autoFocus={index === 0}
        />
      ))}
      {children}
      <div className="flex gap-2">
        <SubmitButton form={form} size="sm">
          Save address
        </SubmitButton>
        <Button type="button" size="sm" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
      </div>
    </Form>
  );
}
