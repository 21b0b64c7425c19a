import { useWatch } from "react-hook-form";
import { z } from "zod";
import { repricerApi } from "#core/api/operations/repricer.ts";
import type {
  LimitsQuestion,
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
import { useInCurrency } from "#ui/money/money-currency.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { isInverted } from "../parts/is-inverted.ts";
import { useRepricerPreview, useRepricerRole, useRepricerWrite } from "../parts/requests.ts";
import { repricerLabel, repricerMoney, sendingText } from "../parts/vocabulary.ts";
import {
  isMinAboveMax,
  type LimitValues,
  limitsQuestion,
  limitValuesOf,
  saveBody,
  targetBody,
  targetOf,
} from "./limit-values.ts";
import { LimitsPreviewBlock } from "./limits-preview.tsx";
import { UNSAVED } from "./may-send-price.ts";

const MIN_KINDS = [
  { value: "roi", label: "ROI %" },
  { value: "margin", label: "Margin %" },
  { value: "profit", label: "Profit $" },
] as const;

const MAX_KINDS = [
  { value: "multiple_of_min", label: "A multiple of min" },
  ...MIN_KINDS,
  { value: "none", label: "No automatic max" },
] as const;

/** Accepts any values, because the service validates the amounts. */
const AS_TYPED = z.custom<LimitValues>();

export function LimitsAndCostsForm({ detail: { settings, automation } }: { detail: RepricerListingDetail }) {
  const { id, effective_costs: costs, computed_limits: enforced } = settings;
  const { canWrite } = useRepricerRole();
  const hasLots = settings.channel === "amazon";
  const placeholderOf = (limit: "min_price" | "max_price") =>
    !settings[limit] && enforced?.[limit] ? "From the profit target" : undefined;
  const target = targetOf(limitValuesOf(settings));
  const saved = `Limits and costs saved. ${sendingText(automation, "Zanquill recalculated the price and sent nothing.")}`;
  const inCurrency = useInCurrency();
  const withSign = <Value,>(kind: { value: Value; label: string }) => ({
    ...kind,
    label: inCurrency(kind.label),
  });
  const sendLimits = (edit: Edit<LimitValues>, bodyOf: (values: LimitValues) => RepricerListingChanges) =>
    sendEdit(
      id,
      edit,
      () => repricerApi.listing(id).then(limitValuesOf),
      (values) => repricerApi.updateListing(id, bodyOf(values)),
    );
  const update = useRepricerWrite({
    send: (edit: Edit<LimitValues>) => sendLimits(edit, saveBody),
    says: (_, { edited }) =>
      isSame(targetOf(edited), target)
        ? saved
        : `${saved} The profit target hasn't changed. To change it, calculate again, then choose “Use the profit target”.`,
    fails: "Not saved",
  });
  const setRule = useRepricerWrite({
    send: (edit: Edit<LimitValues>) => sendLimits(edit, targetBody),
    says: "Min and max now follow the profit target.",
    fails: "Not saved",
  });
  const preview = useRepricerPreview(
    (question: LimitsQuestion) => repricerApi.limitsPreview(id, question),
    "Couldn't calculate",
  );
  const form = useForm({
    unsaved: UNSAVED.limits,
    record: id,
    schema: AS_TYPED,
    defaults: limitValuesOf(settings),
    send: (edited, before) => update.runAsync({ edited, before }).then(() => ({ ...edited, ...target })),
    saved: (stored) => stored,
    fails: false,
    onSuccess: preview.drop,
  });
  const values = useWatch({ control: form.control }) as LimitValues;
  const isCrossed = isInverted(values.min_price, values.max_price);
  const field = { form, disabled: !canWrite };
  const answer = preview.shown?.answer;
  const isCalculated = isSame(preview.shown?.input, limitsQuestion(values));
  function followTarget() {
    const edited = { ...form.getValues() };
    const onSuccess = () => {
      for (const name of Object.keys(edited) as (keyof LimitValues)[])
        if (name !== "map_price" && form.getValues(name) === edited[name]) form.resetField(name);
      preview.drop();
    };
    setRule.run({ edited, before: limitValuesOf(settings) }, { onSuccess });
  }

  return (
    <div className="grid gap-4 text-copy">
      {isInverted(enforced?.min_price, enforced?.max_price) && (
        <Callout variant="caution">
          The effective min ({enforced?.min_price}) is above the max ({enforced?.max_price}), so this listing
          isn't repriced. Lower the min or its profit target, or raise the max.
        </Callout>
      )}
      {settings.enabled && !(enforced?.min_price && enforced.max_price) && (
        <Callout variant="caution">This listing isn't repriced until it has both a min and a max.</Callout>
      )}
      <Form form={form} className="grid grid-cols-3 gap-x-3 gap-y-3.5">
        <MoneyField
          {...field}
          name="min_price"
          label="Min price"
          placeholder={placeholderOf("min_price")}
          hint="Never below this"
        />
        <MoneyField {...field} name="max_price" label="Max price" placeholder={placeholderOf("max_price")} />
        <MoneyField {...field} name="map_price" label="MAP" hint="Never below, even a fixed price" optional />
        {hasLots && (
          <p className="col-span-full mt-1 border-rule border-t pt-3.5 text-ink-3 text-label">
            Costs come from your inventory lots unless you override them here.
          </p>
        )}
        <MoneyField
          {...field}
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
          {...field}
          name="additional_costs"
          label="Additional costs (per unit)"
          placeholder={hasLots ? "From inventory" : undefined}
          hint="Prep, labels, inbound freight"
        />
        <NumberField {...field} name="referral_pct" label="Referral fee %" placeholder="e.g. 15" />
        <MoneyField {...field} name="fba_fee" label="FBA fee" />
        <MoneyField
          {...field}
          name="fba_fee_low_price"
          label="Low-price FBA fee"
          hint={inCurrency("Items under $10")}
          optional
        />
        <MoneyField {...field} name="fbm_shipping_cost" label="FBM shipping you pay" optional />
        {isCrossed && (
          <Callout variant="down" className="col-span-full">
            The min price is above the max price: it can't be saved like this.
          </Callout>
        )}
        {canWrite && (
          <Button
            type="submit"
            variant="primary"
            loading={update.pending}
            disabled={update.pending || isCrossed}
            className="col-span-full justify-self-start"
          >
            Save limits and costs
          </Button>
        )}
      </Form>

      <PanelSubhead className="mt-2 -mb-3">Min and max from a profit target</PanelSubhead>
      <div className="grid grid-cols-[3fr_2fr_3fr_2fr_auto] items-end gap-3">
        <SelectField {...field} name="min_kind" label="Min from" options={MIN_KINDS.map(withSign)} />
        <NumberField form={form} name="min_value" label="Target" />
        <SelectField {...field} name="max_kind" label="Max from" options={MAX_KINDS.map(withSign)} />
        <NumberField form={form} name="max_value" label="Value" disabled={values.max_kind === "none"} />
        <Button
          loading={preview.pending}
          disabled={preview.pending}
          onClick={() => preview.ask(limitsQuestion(form.getValues()))}
          className="h-field"
        >
          Calculate
        </Button>
      </div>
      <div aria-live="polite" className="grid gap-3 empty:absolute">
        {answer && <LimitsPreviewBlock preview={answer} />}
      </div>
      {canWrite && answer && answer.min_price !== null && !isMinAboveMax(answer) && (
        <Button
          onClick={followTarget}
          disabled={!isCalculated}
          title={isCalculated ? undefined : "Calculate again first: the costs or the target have changed"}
          className="justify-self-start"
        >
          Use the profit target (clears manual min/max)
        </Button>
      )}
    </div>
  );
}
