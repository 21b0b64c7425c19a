/*
 * Renders the campaign form in groups: products, timing, exclusions and customers. Inputs are
 * bound to `form` by name, while `values` decides what else is shown, such as the include lists
 * and the day in the window figure. The timing bases, exclusions and customer options come from
 * the overview with their availability, so one that can't be used is still listed with its reason.
 * Options without a form field of their own share the `ReadOnlyOption` layout.
 */
import { type ReactNode, useId } from "react";
import type { ReviewOption, ReviewOverview } from "#core/api/records/reviews.ts";
import { findKnownValue } from "#ui/controls/select-options.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { RADIO_CLASS, SegmentedField, SelectField, SwitchField } from "#ui/form/choice-fields.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import type { FormHandle } from "#ui/form/use-form.ts";
import { REVIEW_WINDOW } from "../page/vocabulary.ts";
import { REVIEW_EXCLUSION_KEYS, type ReviewCampaignForm } from "./campaign-form.ts";
import { ReviewWindowFigure } from "./review-window-figure.tsx";

const { minDelay, maxDelay, defaultDelay } = REVIEW_WINDOW;

/**
 * `as const` keeps the values as the literal types “all” and “selected” instead of widening them
 * to `string`.
 */
const SCOPES = [
  { value: "all", label: "All SKUs" },
  { value: "selected", label: "Selected SKUs or ASINs" },
] as const;

interface CampaignFieldsProps {
  form: FormHandle<ReviewCampaignForm>;
  /**
   * The current values of the same form, for display only. Changes go through `form`.
   */
  values: ReviewCampaignForm;
  overview: ReviewOverview;
}

/**
 * The include lists show only for selected products, and `toCampaignInput` sends them as empty for
 * the other scope. An empty send day falls back to the default in the figure alone, because
 * `Number("")` is 0 and would be drawn as day 0; the field itself stays empty. The customer radios
 * are for display: they have no link to `form`, and each available option appears checked.
 * Unavailable timing bases can't be chosen in the select, so their reasons are listed below it.
 */
export const CampaignFields = ({
  form,
  values,
  overview: { bases, exclusions, targeting },
}: CampaignFieldsProps) => (
  <>
    <TextField form={form} name="name" label="Name" maxLength={120} placeholder="e.g. All FBA orders" />
    <FieldGroup title="Products">
      <SegmentedField
        form={form}
        name="scope"
        label="Which products"
        hideLabel
        options={SCOPES}
        className="w-80"
      />
      <div className="grid gap-3 sm:grid-cols-2 [&_textarea]:h-24">
        {values.scope === "selected" && (
          <>
            <TextareaField
              form={form}
              name="includeSkus"
              label="SKUs to include"
              hint="One per line, or separated by commas."
            />
            <TextareaField
              form={form}
              name="includeAsins"
              label="ASINs to include"
              hint="10-character ASINs."
            />
          </>
        )}
        <TextareaField form={form} name="excludeSkus" label="SKUs to exclude" optional />
        <TextareaField form={form} name="excludeAsins" label="ASINs to exclude" optional />
      </div>
    </FieldGroup>
    <FieldGroup title="When to send">
      <div className="grid gap-3 sm:grid-cols-2">
        <SelectField
          form={form}
          name="timing_basis"
          label="Count from"
          options={bases.map(({ key, label, available }) => ({
            value: key,
            label: available ? label : `${label} (not available)`,
            disabled: !available,
          }))}
        />
        <TextField
          form={form}
          name="delay_days"
          label="Send on day"
          type="number"
          min={minDelay}
          max={maxDelay}
          hint={`${minDelay}–${maxDelay} days after the order date`}
        />
      </div>
      {bases
        .filter(({ available }) => !available)
        .map(({ key, label, reason }) => (
          <p key={key} className="text-ink-3 text-label">
            <span className="text-ink">{label}:</span> {reason}
          </p>
        ))}
      <ReviewWindowFigure sendDay={values.delay_days === "" ? defaultDelay : Number(values.delay_days)} />
      <SwitchField
        form={form}
        name="send_now_if_in_window"
        label="Send now if already inside the window"
        hint="The next run sends requests for orders whose send day passed before you turned the campaign on, while Amazon's window may still be open. Off: the campaign skips them."
      />
    </FieldGroup>
    <FieldGroup title="Leave out">
      {exclusions.map((option) => (
        <ReviewExclusionRow key={option.key} form={form} option={option} />
      ))}
    </FieldGroup>
    <FieldGroup title="Customers" role="radiogroup">
      {targeting.map((option) => (
        <ReadOnlyOption key={option.key} option={option}>
          <input
            type="radio"
            readOnly
            tabIndex={-1}
            aria-label={option.label}
            checked={option.available}
            disabled={!option.available}
            className={RADIO_CLASS}
          />
        </ReadOnlyOption>
      ))}
    </FieldGroup>
  </>
);

function FieldGroup({
  title,
  role = "group",
  children,
}: {
  title: string;
  role?: "group" | "radiogroup";
  children: ReactNode;
}) {
  // Gives each group its own id, so that `aria-labelledby` ties a group to its own heading when
  // several are on the page.
  const id = useId();
  return (
    <div {...{ role, "aria-labelledby": id }} className="grid gap-3">
      <h3 id={id} className={GROUP_TITLE}>
        {title}
      </h3>
      {children}
    </div>
  );
}

/** An unavailable option is shown as off, but the form still keeps and sends its value. */
function ReviewExclusionRow({ form, option }: Pick<CampaignFieldsProps, "form"> & { option: ReviewOption }) {
  // Narrows the option's key from the overview to a name that the form has. Without a match there
  // is no field to bind, so the option falls through to the read-only row, as an unavailable one
  // does.
  const exclusionKey = findKnownValue(REVIEW_EXCLUSION_KEYS, option.key);
  if (exclusionKey && option.available)
    return <SwitchField form={form} name={exclusionKey} label={option.label} hint={option.note} />;
  return (
    <ReadOnlyOption option={option}>
      <Switch aria-label={option.label} checked={false} disabled={!option.available} />
    </ReadOnlyOption>
  );
}

/**
 * An available option is explained by its `note`, an unavailable one by its `reason`. The control
 * passed as `children` fills the narrow first column, and `col-start-2` puts the explanation under
 * the label instead of under the control.
 */
const ReadOnlyOption = ({
  option: { label, available, note, reason },
  children,
}: {
  option: ReviewOption;
  children: ReactNode;
}) => (
  <div
    className={`grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-2.5 text-copy ${available ? "text-ink" : "cursor-not-allowed text-ink-3"}`}
  >
    {children}
    {label}
    <span className="col-start-2 text-ink-3 text-label">{available ? note : reason}</span>
  </div>
);
