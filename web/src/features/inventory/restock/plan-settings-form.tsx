/*
 * Shows the restock plan in one line that unfolds into a form for changing it. The numbers of the
 * plan become texts for the inputs, the schema checks those texts against the limits in
 * PLAN_SETTING_FIELDS, and saving sends the edited values together with the original ones as
 * numbers. The summary line and the form's defaults both come from the plan that the page passes
 * in.
 */
import { z } from "zod";
import type { RestockPlanSettings } from "#core/api/records/inventory.ts";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FieldGrid, Form, SubmitButton } from "#ui/form/form.tsx";
import { NumberField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { PLAN_SETTING_FIELDS } from "../plan-settings.ts";

/**
 * The pattern runs before the conversion, because Number("") would be 0 and could pass where the
 * minimum is 0. Empty text, "-5" and "2.5" therefore fail. With limits of 0 and 180, "0" and "180"
 * pass and "181" fails.
 */
const createSettingSchema = ({ min, max }: { min: number; max: number }) =>
  z.string().regex(/^\d+$/).transform(Number).pipe(z.number().min(min).max(max));

const schema = z.object({
  lead_days: createSettingSchema(PLAN_SETTING_FIELDS.lead_days),
  target_days: createSettingSchema(PLAN_SETTING_FIELDS.target_days),
  alert_days: createSettingSchema(PLAN_SETTING_FIELDS.alert_days),
  low_stock_units: createSettingSchema(PLAN_SETTING_FIELDS.low_stock_units),
  overstock_days: createSettingSchema(PLAN_SETTING_FIELDS.overstock_days),
});

/**
 * Taken from the schema, so the inputs follow its key order, and a setting added there gets an
 * input too.
 */
const SETTING_NAMES = schema.keyof().options;

/**
 * Does no checking, and empty text would become 0. It is used for the unedited values, which
 * started as numbers of the plan.
 */
const toPlanSettings = (texts: z.input<typeof schema>): RestockPlanSettings => ({
  lead_days: Number(texts.lead_days),
  target_days: Number(texts.target_days),
  alert_days: Number(texts.alert_days),
  low_stock_units: Number(texts.low_stock_units),
  overstock_days: Number(texts.overstock_days),
});

interface PlanSettingsProps {
  plan: RestockPlanSettings;
  save: InventoryMutations["savePreferences"];
}

/**
 * The summary reads the plan and not the form, so typing doesn't change it. It changes once a new
 * plan is passed in.
 */
export const PlanSettingsDisclosure = ({ plan, save }: PlanSettingsProps) => (
  <Panel aria-label="Plan settings" className="px-panel py-3">
    <Disclosure
      summary={
        <span className="flex flex-wrap gap-x-3">
          <span className="font-semibold text-ink">Plan settings</span>
          <span>
            {plan.lead_days}-day lead, {plan.target_days}-day cover, {plan.alert_days}-day alert window
          </span>
          <span className="text-accent-text group-open/disclosure:hidden">Edit</span>
        </span>
      }
    >
      <PlanSettingsForm plan={plan} save={save} />
    </Disclosure>
  </Panel>
);

function PlanSettingsForm({ plan, save }: PlanSettingsProps) {
  const form = useForm({
    unsavedName: "your restock defaults",
    recordId: "restock defaults",
    schema,
    defaults: {
      lead_days: String(plan.lead_days),
      target_days: String(plan.target_days),
      alert_days: String(plan.alert_days),
      low_stock_units: String(plan.low_stock_units),
      overstock_days: String(plan.overstock_days),
    },
    // The original values go along with the edited ones, so that the save has both sides of the
    // change.
    send: (edited, uneditedValues) => save.runAsync({ edited, original: toPlanSettings(uneditedValues) }),
    errorMessage: false,
  });
  // Checks all five texts at once, so one bad field disables the save button even if the edit was
  // made in another. Clearing Cover, for example, leaves "", which fails the pattern.
  const isValid = schema.safeParse(form.watch()).success;

  return (
    <Form form={form} className="grid gap-4">
      <FieldGrid className="grid-cols-5">
        {SETTING_NAMES.map((name) => (
          <NumberField
            key={name}
            form={form}
            name={name}
            label={PLAN_SETTING_FIELDS[name].label}
            hint={PLAN_SETTING_FIELDS[name].help}
            inputMode="numeric"
          />
        ))}
      </FieldGrid>
      <div className="flex items-center justify-between gap-4">
        <p className="text-ink-3 text-label">Per-SKU overrides are on each SKU's Sourcing tab.</p>
        <SubmitButton form={form} size="sm" disabled={!isValid || !form.isDirty}>
          Save plan settings
        </SubmitButton>
      </div>
    </Form>
  );
}
