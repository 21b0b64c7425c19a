/*
 * Lays out the fields of the approval form, for new and existing records alike. The form handle
 * comes from the parent, which also validates and saves, so nothing is stored here. Only the scope
 * and the checklist are watched, because they alone change what is displayed: the scope picks the
 * label and hint of the field beside it, and an empty checklist in a new record brings up a note.
 */
import type { ReactNode } from "react";
import { useWatch } from "react-hook-form";
import type { ApprovalScope } from "#core/api/records/eligibility.ts";
import { CheckboxField, SelectField } from "#ui/form/choice-fields.tsx";
import { FieldRows } from "#ui/form/field-rows.tsx";
import { DateField, TextareaField, TextField } from "#ui/form/text-fields.tsx";
import type { FormHandle } from "#ui/form/use-form.ts";
import { getHomeMarketplace, marketplaceHost } from "#ui/product/product-links.tsx";
import type { ApprovalFormValues } from "./approval-form.ts";
import { APPROVAL_STATE_BADGES, APPROVAL_STATES, getScopeLabel } from "./approval-record.ts";

/**
 * The const assertion keeps the literal types. Without it, the values would widen to string and no
 * longer fit the scope type.
 */
const APPROVAL_SCOPE_OPTIONS = (["asin", "brand", "category"] as const).map((value) => ({
  value,
  label: getScopeLabel(value),
}));

/**
 * Uses the badge labels, so a state has the same name here as in the filters and on its badge.
 */
const STATE_OPTIONS = APPROVAL_STATES.map((value) => ({ value, label: APPROVAL_STATE_BADGES[value].label }));

/**
 * Each entry is spread into the text field, so its keys must be names of that field's props.
 * Choosing "category", for example, turns the label into "Category" and the hint into a category
 * name.
 */
const SCOPE_VALUE_TEXTS: Record<ApprovalScope, { label: string; hint: string }> = {
  asin: { label: "ASIN", hint: "e.g. B0SB000001" },
  brand: { label: "Brand name", hint: "e.g. Lumen Trail" },
  category: { label: "Category", hint: "e.g. Grocery & Gourmet" },
};

interface ApprovalFieldsProps {
  form: FormHandle<ApprovalFormValues>;
  /**
   * Decides whether the scope can be edited and which explanations appear.
   */
  isNew: boolean;
  /**
   * Takes the place of the standard hint under the notes. Any falsy value brings the standard hint
   * back.
   */
  notesHint: ReactNode;
}

export function ApprovalFields({ form, isNew, notesHint }: ApprovalFieldsProps) {
  // The values come back in the order of the names, so the two lists must match.
  const [scope, checklist] = useWatch({ control: form.control, name: ["scope", "checklist"] });
  // Used only for the placeholder of the link field, so that the example fits the home
  // marketplace. It doesn't restrict which link can be entered.
  const marketplaceDomain = marketplaceHost(getHomeMarketplace());
  // Shared by the scope and its value, so both are locked together once the record exists. The
  // request body for a change contains neither of them.
  const scopeFieldProps = { form, disabled: !isNew };
  // Checklist rows count from 0 in field names and from 1 in labels, so checklist.0.label is "Step
  // 1". Each step is a text area of one row, and its Enter key is suppressed so that typing can't
  // add a line break.
  return (
    <>
      <div className="grid grid-cols-[9rem_1fr] gap-3">
        <SelectField {...scopeFieldProps} name="scope" label="Scope" options={APPROVAL_SCOPE_OPTIONS} />
        <TextField {...scopeFieldProps} name="scope_value" {...SCOPE_VALUE_TEXTS[scope]} />
      </div>
      <p className="text-ink-2 text-label">
        <strong className="font-medium text-ink">Approval never transfers between scopes.</strong> Approval
        for a brand doesn't cover other brands in the category, and an ASIN approval doesn't cover the brand.
        {!isNew && " Scope can't be changed after creation; add a new record for a different scope."}
      </p>
      <SelectField form={form} name="state" label="State" options={STATE_OPTIONS} />
      <TextField
        form={form}
        name="approval_link"
        type="url"
        label="Seller Central link"
        optional
        placeholder={`https://sellercentral.${marketplaceDomain}/…`}
        hint="The approval request page in Seller Central, so you can jump back to it."
      />
      <div className="grid grid-cols-2 gap-3">
        <DateField form={form} name="expires_on" label="Expires on" optional />
        <DateField form={form} name="remind_on" label="Remind me on" optional />
      </div>
      <fieldset className="min-w-0">
        <legend className="mb-1.5 font-medium text-ink-2 text-label">Checklist</legend>
        {isNew && checklist.length === 0 && (
          <p className="mb-2 text-ink-3 text-label">
            Leave empty to start with the recommended steps, or add your own.
          </p>
        )}
        <FieldRows form={form} name="checklist" rowName="step" newRow={{ label: "", done: false }} hideLabels>
          {(index) => (
            <div className="col-span-2 flex items-start">
              <CheckboxField
                form={form}
                name={`checklist.${index}.done`}
                label={`Step ${index + 1} done`}
                hideLabel
                className="mt-2"
              />
              <TextareaField
                form={form}
                name={`checklist.${index}.label`}
                label={`Step ${index + 1}`}
                hideLabel
                rows={1}
                onKeyDown={(event) => event.key === "Enter" && event.preventDefault()}
                className="flex-1 [&_textarea]:min-h-8 [&_textarea]:py-1.5"
              />
            </div>
          )}
        </FieldRows>
      </fieldset>
      <TextareaField
        form={form}
        name="notes"
        label="Notes"
        optional
        rows={4}
        hint={notesHint || "Case IDs, contacts, what Amazon asked for."}
        className="[&_textarea]:min-h-24"
      />
    </>
  );
}
