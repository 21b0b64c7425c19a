/*
 * Renders a SKU's buy costs: a form to add one, the list of those recorded, and a form for the
 * default extra costs. All three get the same row and mutations from the tab's props, so a running
 * request in one is visible to the page. Saved defaults flow back through the refreshed row, and
 * the add form uses them as its starting texts. Typed text is parsed by the schemas both for the
 * live figures and for enabling the buttons.
 */
import { Plus, Trash2, Upload } from "lucide-react";
import { useId, useState } from "react";
import { formatDate, formatInteger, toNumberOrNull } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { DateField, NumberField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { getEdits } from "#ui/form/values.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { useCurrency, useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { useSkuCostLots } from "../data/use-inventory.ts";
import {
  calculateLandedCost,
  createBuyCostSchema,
  createExtraCostsSchema,
  EXTRA_COST_FIELDS,
  getDefaultExtraCosts,
  getInitialBuyCost,
} from "./buy-cost-form.ts";
import { type FormTabProps, SkuSection } from "./sku-section.tsx";

/**
 * The import button only calls back, so the import itself is the parent's concern. The remaining
 * props go unchanged to all three parts.
 */
export const SkuBuyCostsTab = ({ onImport, ...tabProps }: FormTabProps & { onImport: () => void }) => (
  <>
    <SkuSection
      title="Add a buy cost"
      aside={
        <Button variant="plain" size="sm" className="-mr-2.5" onClick={onImport}>
          <Upload aria-hidden="true" />
          Import buy costs
        </Button>
      }
    >
      <AddBuyCostForm {...tabProps} />
    </SkuSection>
    <SkuSection title="Buy costs" aside="Newest first">
      <BuyCostList {...tabProps} />
    </SkuSection>
    <Disclosure summary="Default extra costs per unit">
      <DefaultCostsForm {...tabProps} />
    </Disclosure>
  </>
);

function AddBuyCostForm({ row, mutations: { addLot }, renderInFooter }: FormTabProps) {
  // Ties the submit button to its form by id, since the button is handed to renderInFooter and may
  // end up outside the form element.
  const formId = useId();
  const currency = useCurrency();
  // The schema depends on the currency, and the same one is used for validation, for the button
  // and, through calculateLandedCost, for the preview.
  const schema = createBuyCostSchema(currency);
  const formatMoney = useMoneyFormatter();
  // New default costs only apply the next time the form opens.
  const [defaults] = useState(() => getInitialBuyCost(row));
  // The record is the SKU, identified by its seller_sku, while every submission creates a new buy
  // cost for it.
  const form = useForm({
    unsavedName: "this SKU",
    recordId: row.seller_sku,
    schema,
    defaults,
    validateOn: "change",
    // The lot is the schema's output, so units is a number here. The SKU and the ASIN come from
    // the row and not from any field. A rejected request reaches the form, because runAsync
    // returns the promise.
    send: (lot) => addLot.runAsync({ seller_sku: row.seller_sku, asin: row.asin, ...lot }),
    errorMessage: false,
    // Keep the date, the supplier and the extra costs for the next purchase.
    getNextValues: (lot) => ({ ...lot, units: "", unit_cost: "" }),
  });
  // Watching all values renders the form again as the user types, which keeps the landed cost and
  // the button's state current.
  const values = form.watch();
  const { extras, landedUnitCost } = calculateLandedCost(values, currency);

  // The button is disabled while a request runs, which prevents adding the same purchase twice,
  // and as long as the schema refuses the values. The extras stay visible in the summary when the
  // section is closed, so prefilled costs aren't overlooked.
  return (
    <Form id={formId} form={form} className="grid gap-4">
      <div className="grid grid-cols-3 gap-3">
        <NumberField form={form} name="units" label="Units" inputMode="numeric" />
        <NumberField form={form} name="unit_cost" label="Unit cost" />
        <DateField form={form} name="acquired_on" label="Bought on" />
      </div>
      <Disclosure
        summary={
          <>
            Extra costs per unit and supplier{" "}
            <span className="ml-1 text-ink-3">{extras ? `+${formatMoney(extras)}` : "none"}</span>
          </>
        }
      >
        <div className="grid grid-cols-4 gap-3">
          {EXTRA_COST_FIELDS.map(({ key, label }) => (
            <NumberField key={key} form={form} name={`extra_costs.${key}`} label={label} placeholder="0.00" />
          ))}
        </div>
        <TextField form={form} name="supplier" label="Supplier" optional />
      </Disclosure>
      <p className={landedUnitCost === null ? "text-ink-3" : "font-medium"}>
        {landedUnitCost === null
          ? "Landed cost appears once you enter a unit cost"
          : `Landed cost ${formatMoney(landedUnitCost)} per unit`}
      </p>
      {renderInFooter(
        <SubmitButton
          form={form}
          formId={formId}
          disabled={addLot.pending || !schema.safeParse(values).success}
        >
          <Plus aria-hidden="true" />
          Add buy cost
        </SubmitButton>,
      )}
    </Form>
  );
}

function BuyCostList({ row, mutations: { deleteLot } }: FormTabProps) {
  const formatMoney = useMoneyFormatter();
  // Loaded separately for this SKU, because the row doesn't carry its individual purchases.
  const { data: lots, error, refetch } = useSkuCostLots(row.seller_sku);
  // The error takes the place of the list only if nothing has been loaded. After a failed refetch,
  // the known buy costs stay visible.
  if (!lots && error) return <ErrorState dataName="the buy costs" error={error} onRetry={refetch} />;
  // Covers two cases that must not be confused: no data yet shows "Loading…", while an empty list
  // shows the hint to add a cost.
  if (!lots?.length) {
    return (
      <p className="text-ink-3">
        {lots
          ? "No buy costs yet. Add what you paid so value, profit and ROI can be worked out."
          : "Loading…"}
      </p>
    );
  }
  // The first figure of an entry is the landed cost, and the split into unit cost and extras
  // appears only when the extras are neither missing nor zero. One pending removal disables the
  // remove buttons of all entries, since they share the same mutation.
  return (
    <ul ref={enableRowNavigation}>
      {lots.map((lot) => (
        <li key={lot.id} className="flex items-center justify-between gap-3 border-rule border-t py-2">
          <div className="min-w-0">
            <p>
              {formatInteger(lot.units)} × {formatMoney(lot.landed_unit_cost)}
              {Boolean(toNumberOrNull(lot.extra_unit_cost)) && (
                <MutedText>{` (${formatMoney(lot.unit_cost)} + ${formatMoney(lot.extra_unit_cost)} extras)`}</MutedText>
              )}
            </p>
            <p className="truncate text-ink-3 text-label">
              {formatDate(lot.acquired_on)}
              {lot.supplier && `, ${lot.supplier}`}
            </p>
          </div>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`Remove the ${formatDate(lot.acquired_on)} buy cost`}
            disabled={deleteLot.pending}
            // Ignore the second click of a double-click: it would hit the next row, which has moved up.
            onClick={({ detail }) => detail < 2 && deleteLot.run(lot.id)}
          >
            <Trash2 aria-hidden="true" />
          </Button>
        </li>
      ))}
    </ul>
  );
}

function DefaultCostsForm({ row, mutations: { saveSettings } }: FormTabProps) {
  // The same schema as for the extra costs of a purchase, so both forms accept the same amounts.
  const schema = createExtraCostsSchema(useCurrency());
  // The defaults are read from the row on every render here, whereas the add form keeps the ones
  // it opened with.
  const form = useForm({
    unsavedName: "this SKU",
    recordId: row.seller_sku,
    schema,
    defaults: getDefaultExtraCosts(row),
    validateOn: "change",
    send(costs, uneditedValues) {
      // The values to compare with are still typed text, while the costs are already parsed.
      // Parsing both with one schema keeps a difference in notation from counting as an edit.
      const { prep, labeling, freight, other } = getEdits(costs, schema.safeParse(uneditedValues).data);
      // The form's short names are mapped to the service's field names here. A new extra cost
      // needs an entry in this mapping as well as in the schema, the field list and the starting
      // values.
      return saveSettings.runAsync({
        seller_sku: row.seller_sku,
        prep_cost: prep,
        labeling_cost: labeling,
        freight_cost: freight,
        other_cost: other,
      });
    },
    errorMessage: false,
  });
  // Checked on each change, so the button reacts before anything is submitted. Blank fields don't
  // block it if the money schema accepts them, because no extra cost is made required here.
  const isValid = schema.safeParse(form.watch()).success;

  return (
    <Form form={form} aria-label="Default extra costs per unit" className="-mt-2 grid gap-3">
      <p className="text-ink-3 text-label">
        Filled in for every new buy cost of this SKU, and used in projected ROI.
      </p>
      <div className="grid grid-cols-4 gap-3">
        {EXTRA_COST_FIELDS.map(({ key, label }) => (
          <NumberField key={key} form={form} name={key} label={label} placeholder="0.00" />
        ))}
      </div>
      <SubmitButton
        form={form}
        variant="secondary"
        size="sm"
        className="justify-self-end"
        disabled={!isValid || saveSettings.pending}
      >
        Save defaults
      </SubmitButton>
    </Form>
  );
}
