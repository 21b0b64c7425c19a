/*
 * Edits the limits and costs of a listing, and derives a min and max from a profit target. One
 * form state holds all of the fields, but two separate writes save them: the submit button stores
 * manual limits and costs, while applying the target stores the rule and clears the manual min and
 * max. The target must be calculated first, and the result can be applied only while it still
 * matches the typed values. Both writes go through one helper and differ in how they turn form
 * values into a request body.
 */
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type {
  LimitsPreviewRequest,
  RepricerListingChanges,
  RepricerListingDetail,
} from "#core/api/records/repricer.ts";
import { Button } from "#ui/controls/button.tsx";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { Form } from "#ui/form/form.tsx";
import { type Edit, sendEdit } from "#ui/form/read-then-write.ts";
import { MoneyField, NumberField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { isSame } from "#ui/form/values.ts";
import { useCurrencyLabelFormatter } from "#ui/money/money-currency.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { isInverted } from "../parts/is-inverted.ts";
import { useRepricerPreview, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { describeSending, repricerLabel, repricerMoney } from "../parts/vocabulary.ts";
import { UNSAVED_NAMES } from "./can-send-price.ts";
import {
  getProfitTarget,
  isMinAboveMax,
  type LimitValues,
  toLimitsPreviewRequest,
  toLimitValues,
  toListingChanges,
  toTargetChanges,
} from "./limit-values.ts";
import { LimitsPreviewBlock } from "./limits-preview.tsx";

/**
 * The values are the kinds stored in the limit rule, so renaming one changes what is saved. The
 * labels are passed through the currency label formatter before they are shown.
 */
const MIN_KINDS = [
  { value: "roi", label: "ROI %" },
  { value: "margin", label: "Margin %" },
  { value: "profit", label: "Profit $" },
] as const;

/**
 * Extends the kinds for the min, so a kind added there is offered for the max as well. Choosing
 * "none" disables the value field, and the request then carries a null max_value whatever text is
 * left in that field.
 */
const MAX_KINDS = [
  { value: "multiple_of_min", label: "A multiple of min" },
  ...MIN_KINDS,
  { value: "none", label: "No automatic max" },
] as const;

/** Accepts any values, because the service validates the amounts. */
const LIMITS_SCHEMA = z.custom<LimitValues>();

type LimitsForm = ReturnType<typeof useLimitsForm>;

/** Saves the limits and costs. Also calculates limits from a profit target, and saves those separately. */
function useLimitsForm({ settings, automation }: RepricerListingDetail) {
  const { id } = settings;
  // This is the target as stored, not as typed. It is compared with the edited target to choose
  // the success message, and it replaces the edited target in the result of an ordinary save.
  const savedTarget = getProfitTarget(toLimitValues(settings));
  const savedMessage = `Limits and costs saved. ${describeSending(automation, "Zanquill recalculated the price and sent nothing.")}`;
  // The reader converts the stored listing with toLimitValues, so that it has the same shape as
  // both sides of the edit. toBody decides what is written: toListingChanges leaves out
  // limit_rule, whereas toTargetChanges sends it, sets min_price and max_price to null and leaves
  // out map_price.
  const saveLimits = (edit: Edit<LimitValues>, toBody: (values: LimitValues) => RepricerListingChanges) =>
    sendEdit(
      id,
      edit,
      () => repricerApi.listing(id).then(toLimitValues),
      (values) => repricerApi.updateListing(id, toBody(values)),
    );
  // The ordinary save doesn't store the target, so the message says so if the user has changed it.
  // With a stored min_value of "30" and a typed "40", the longer message appears; with "30" in
  // both, the short one does.
  const updateLimits = useRepricerWrite({
    send: (edit: Edit<LimitValues>) => saveLimits(edit, toListingChanges),
    successMessage: (_, { edited }) =>
      isSame(getProfitTarget(edited), savedTarget)
        ? savedMessage
        : `${savedMessage} The profit target hasn't changed. To change it, calculate again, then choose “Use the profit target”.`,
    errorMessage: "Not saved",
  });
  // Runs outside the form's own submit, so the form doesn't learn of its success by itself.
  // applyTarget brings the fields up to date afterwards.
  const saveTarget = useRepricerWrite({
    send: (edit: Edit<LimitValues>) => saveLimits(edit, toTargetChanges),
    successMessage: "Min and max now follow the profit target.",
    errorMessage: "Not saved",
  });
  const preview = useRepricerPreview(
    (request: LimitsPreviewRequest) => repricerApi.limitsPreview(id, request),
    "Couldn't calculate",
  );
  // send resolves to the edited values with the stored target put back, which already has the
  // shape of the form, so toSavedValues returns it unchanged. A successful save also clears the
  // preview, because that was calculated before the save. The text for a failure comes from
  // updateLimits, and errorMessage is off here.
  const form = useForm({
    unsavedName: UNSAVED_NAMES.limits,
    recordId: id,
    schema: LIMITS_SCHEMA,
    defaults: toLimitValues(settings),
    // This doesn't save the profit target, so its fields still count as edited.
    send: (edited, original) =>
      updateLimits.runAsync({ edited, original }).then(() => ({ ...edited, ...savedTarget })),
    toSavedValues: (stored) => stored,
    errorMessage: false,
    onSuccess: preview.clear,
  });

  function applyTarget(): void {
    // The copy records the values as they are sent. The success handler compares the form with it
    // to find the fields edited while the request was running, so it must not change along with
    // the form.
    const edited = { ...form.getValues() };
    /** Shows the stored values in the saved fields, except in those that the user has edited again since. */
    const onSuccess = () => {
      // map_price is skipped because this write doesn't send it, and resetting it would discard an
      // unsaved edit. For example, if buy_cost was sent as "5" and the user has typed "6" since,
      // it stays "6", while a min_price that hasn't been touched since is reset.
      for (const name of Object.keys(edited) as (keyof LimitValues)[])
        if (name !== "map_price" && form.getValues(name) === edited[name]) form.resetField(name);
      preview.clear();
    };
    saveTarget.run({ edited, original: toLimitValues(settings) }, { onSuccess });
  }

  // Subscribes to the whole form, so the checks for inverted limits and for an outdated preview
  // run again as the user types. The cast is needed because useWatch types its result as partial.
  const values = useWatch({ control: form.control }) as LimitValues;
  return { form, values, preview, applyTarget, isSaving: updateLimits.pending };
}

export function LimitsAndCostsForm({ detail }: { detail: RepricerListingDetail }) {
  const { settings } = detail;
  const { effective_costs: costs, computed_limits: effectiveLimits } = settings;
  const { canWrite } = useRepricerRole();
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  const limitsForm = useLimitsForm(detail);
  const { form, values, isSaving } = limitsForm;
  const fieldProps = { form, disabled: !canWrite };
  // Looks at the typed values, unlike the first callout, which looks at the effective limits
  // already stored. It can therefore block a save before the stored limits are affected.
  const hasInvertedLimits = isInverted(values.min_price, values.max_price);
  // Decides whether the texts point to inventory lots as the source of costs. On other channels
  // the hint asks the user to enter the buy cost here.
  const hasLots = settings.channel === "amazon";
  // Explains an empty field whose limit still applies. If no manual min is stored but the
  // effective min is 14.20, the min field shows this text; with a stored manual min, or with no
  // effective one, it shows none.
  const getPlaceholder = (limit: "min_price" | "max_price") =>
    !settings[limit] && effectiveLimits?.[limit] ? "From the profit target" : undefined;

  // The target fields are placed after the form element and share its state through the form
  // object. Their buttons are thus separate from the submit button, and calculating doesn't save.
  return (
    <div className="grid gap-4 text-copy">
      {isInverted(effectiveLimits?.min_price, effectiveLimits?.max_price) && (
        <Callout variant="caution">
          The effective min ({effectiveLimits?.min_price}) is above the max ({effectiveLimits?.max_price}), so
          this listing isn't repriced. Lower the min or its profit target, or raise the max.
        </Callout>
      )}
      {settings.enabled && !(effectiveLimits?.min_price && effectiveLimits.max_price) && (
        <Callout variant="caution">This listing isn't repriced until it has both a min and a max.</Callout>
      )}
      <Form form={form} className="grid grid-cols-3 gap-x-3 gap-y-3.5">
        <MoneyField
          {...fieldProps}
          name="min_price"
          label="Min price"
          placeholder={getPlaceholder("min_price")}
          hint="Never below this"
        />
        <MoneyField
          {...fieldProps}
          name="max_price"
          label="Max price"
          placeholder={getPlaceholder("max_price")}
        />
        <MoneyField
          {...fieldProps}
          name="map_price"
          label="MAP"
          hint="Never below, even a fixed price"
          optional
        />
        {hasLots && (
          <p className="col-span-full mt-1 border-rule border-t pt-3.5 text-ink-3 text-label">
            Costs come from your inventory lots unless you override them here.
          </p>
        )}
        <MoneyField
          {...fieldProps}
          name="buy_cost"
          label="Buy cost (per unit)"
          placeholder={hasLots ? "From inventory" : undefined}
          hint={
            costs && costs.buy_cost !== null
              ? `From ${repricerLabel(costs.buy_cost_source)}: ${repricerMoney(costs.buy_cost, settings.currency)}`
              : `Unknown: ${hasLots ? "add a cost lot in Inventory or " : ""}enter it here`
          }
        />
        <MoneyField
          {...fieldProps}
          name="additional_costs"
          label="Additional costs (per unit)"
          placeholder={hasLots ? "From inventory" : undefined}
          hint="Prep, labels, inbound freight"
        />
        <NumberField {...fieldProps} name="referral_pct" label="Referral fee %" placeholder="e.g. 15" />
        <MoneyField {...fieldProps} name="fba_fee" label="FBA fee" />
        <MoneyField
          {...fieldProps}
          name="fba_fee_low_price"
          label="Low-price FBA fee"
          hint={formatCurrencyLabel("Items under $10")}
          optional
        />
        <MoneyField {...fieldProps} name="fbm_shipping_cost" label="FBM shipping you pay" optional />
        {hasInvertedLimits && (
          <Callout variant="down" className="col-span-full">
            The min price is above the max price: it can't be saved like this.
          </Callout>
        )}
        {canWrite && (
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={isSaving || hasInvertedLimits}
            className="col-span-full justify-self-start"
          >
            Save limits and costs
          </Button>
        )}
      </Form>

      <ProfitTargetFields limitsForm={limitsForm} />
    </div>
  );
}

/** Calculates the min and the max from a profit target. The user can then apply the target. */
function ProfitTargetFields({ limitsForm }: { limitsForm: LimitsForm }) {
  const { form, values, preview, applyTarget } = limitsForm;
  const { canWrite } = useRepricerRole();
  const formatCurrencyLabel = useCurrencyLabelFormatter();
  // The type parameter keeps the literal type of each value, which a plain string type would
  // widen. The comma after it is required in a TSX file, where the parser would otherwise read a
  // JSX tag.
  const formatOptionLabel = <Value,>(kind: { value: Value; label: string }) => ({
    ...kind,
    label: formatCurrencyLabel(kind.label),
  });
  const calculatedLimits = preview.latest?.data;
  // Compares requests instead of form values, so edits that don't enter the calculation leave the
  // preview current. Changing map_price has no effect, nor does changing max_value while max_kind
  // is "none", because the request then holds null for it. Changing buy_cost does make the preview
  // outdated.
  const isPreviewCurrent = isSame(preview.latest?.input, toLimitsPreviewRequest(values));
  // Just the min has to be present, because a rule with the max kind "none" is a valid choice.
  const hasUsableLimits =
    calculatedLimits && calculatedLimits.min_price !== null && !isMinAboveMax(calculatedLimits);
  // The two selects and the final button depend on write access, but the amounts and Calculate
  // don't, so a user who can only read can still try other targets. An outdated result stays
  // visible, with the final button disabled until the user calculates again.
  return (
    <>
      <PanelSubhead className="mt-2 -mb-3">Min and max from a profit target</PanelSubhead>
      <div className="grid grid-cols-[3fr_2fr_3fr_2fr_auto] items-end gap-3">
        <SelectField
          form={form}
          disabled={!canWrite}
          name="min_kind"
          label="Min from"
          options={MIN_KINDS.map(formatOptionLabel)}
        />
        <NumberField form={form} name="min_value" label="Target" />
        <SelectField
          form={form}
          disabled={!canWrite}
          name="max_kind"
          label="Max from"
          options={MAX_KINDS.map(formatOptionLabel)}
        />
        <NumberField form={form} name="max_value" label="Value" disabled={values.max_kind === "none"} />
        <Button
          loading={preview.pending}
          disabled={preview.pending}
          onClick={() => preview.load(toLimitsPreviewRequest(form.getValues()))}
          className="h-field"
        >
          Calculate
        </Button>
      </div>
      <div aria-live="polite" className="grid gap-3 empty:absolute">
        {calculatedLimits && <LimitsPreviewBlock preview={calculatedLimits} />}
      </div>
      {canWrite && hasUsableLimits && (
        <Button
          onClick={applyTarget}
          disabled={!isPreviewCurrent}
          title={isPreviewCurrent ? undefined : "Calculate again first: the costs or the target have changed"}
          className="justify-self-start"
        >
          Use the profit target (clears manual min/max)
        </Button>
      )}
    </>
  );
}
