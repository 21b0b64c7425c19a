/*
 * Lays out the inputs for what a unit costs: the common ones in plain view and the rarer ones
 * behind a button. The collapsed part watches the form by itself to show how many of its costs are
 * set and to count its messages. Everything is written straight into the shared form, so these
 * components hold no values of their own, only whether the section is open.
 */
import { ChevronRight } from "lucide-react";
import { useWatch } from "react-hook-form";
import { SelectField } from "#ui/form/choice-fields.tsx";
import { FieldRows } from "#ui/form/field-rows.tsx";
import { FieldGrid } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { CalcField, type CalcForm, FieldsHeading, useErrorMessages } from "./calc-field.tsx";
import { countMessages, countMoreCosts, MORE_COST_FIELDS } from "./groups.ts";
import { useCollapsible } from "./use-collapsible.ts";

export const CostFields = ({ form }: { form: CalcForm }) => (
  <>
    <FieldGrid>
      <CalcField form={form} name="acquisition_cost" label="Cost price" prefix="$" />
      <CalcField form={form} name="acquisition_tax_pct" label="Sales tax on purchase" suffix="%" />
      <CalcField form={form} name="supplier_shipping" label="Supplier shipping" prefix="$" />
      <CalcField form={form} name="inbound_shipping" label="Inbound shipping to Amazon" prefix="$" />
      <CalcField form={form} name="prep_cost" label="Prep & labeling" prefix="$" />
    </FieldGrid>
    <MoreCosts form={form} />
  </>
);

/**
 * Watches the form here and not in CostFields, so that the common fields above don't render again
 * when one of these values changes.
 */
function MoreCosts({ form }: { form: CalcForm }) {
  // `compute` reduces the form values to a number, so this watch only triggers a render when the
  // count changes, not with every keystroke. The header shows it as "2 set", or lists what can be
  // found here if it's 0.
  const count = useWatch({ control: form.control, compute: countMoreCosts });
  // Decides on the explanation under "Custom costs", which disappears with the first row, even if
  // that row is still blank.
  const hasCustomCosts = useWatch({ control: form.control, name: "custom_costs" }).length > 0;
  // The custom costs are added by name, so that messages of their rows count along with those of
  // the fixed fields.
  const errorCount = countMessages([...MORE_COST_FIELDS, "custom_costs"], useErrorMessages(form));
  // Passes on whether something is set and whether something is wrong. Both matter because the
  // fields aren't rendered at all while the section is closed, so neither would be visible in
  // them.
  const [isOpen, toggle] = useCollapsible(count > 0, errorCount > 0);
  return (
    <div className="grid grid-cols-1 gap-4">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={toggle}
        className="group flex max-w-full items-center gap-1.5 justify-self-start whitespace-nowrap rounded-tag text-ink-2 text-label outline-focus hover:text-ink focus-visible:outline-2 focus-visible:outline-offset-2"
      >
        <ChevronRight
          aria-hidden="true"
          className="size-3.5 shrink-0 transition-[rotate] group-aria-expanded:rotate-90"
        />
        <span className="font-medium">More costs</span>
        <span className="truncate text-ink-3">
          {count > 0 ? `${count} set` : "advertising, returns, overheads, your own"}
        </span>
      </button>
      {isOpen && (
        <>
          <FieldGrid>
            <CalcField
              form={form}
              name="advertising_pct"
              label="Advertising"
              suffix="%"
              hint="Share of the sale price."
            />
            <CalcField form={form} name="advertising_per_unit" label="Advertising per unit" prefix="$" />
            <CalcField form={form} name="returns_allowance_pct" label="Returns allowance" suffix="%" />
            <CalcField form={form} name="overhead_per_unit" label="Misc fee per unit" prefix="$" />
            <CalcField
              form={form}
              name="misc_fee_pct"
              label="Misc fee"
              suffix="%"
              hint="Share of the cost price."
            />
          </FieldGrid>
          <FieldsHeading>Custom costs</FieldsHeading>
          {!hasCustomCosts && (
            <p className="text-ink-3 text-label">
              Anything else you pay per unit: bundling, polybags, insurance.
            </p>
          )}
          <FieldRows
            form={form}
            name="custom_costs"
            rowName="custom cost"
            newRow={{ label: "", amount: "", kind: "per_unit" }}
          >
            {(index) => <CustomCostRow form={form} index={index} />}
          </FieldRows>
        </>
      )}
    </div>
  );
}

/**
 * One custom cost, bound by its place in the list, as in `custom_costs.0.amount`. The amount has
 * no $ or % sign because its meaning depends on the kind: 4 is $4 as "per_unit", but $0.80 as
 * "pct_of_price" at a sale price of $20. Label and amount are both required, so a row that is
 * added and left blank counts as two errors.
 */
const CustomCostRow = ({ form, index }: { form: CalcForm; index: number }) => (
  <>
    <TextField form={form} name={`custom_costs.${index}.label`} label="Label" className="col-span-2" />
    <CalcField form={form} name={`custom_costs.${index}.amount`} label="Amount" />
    <SelectField
      form={form}
      name={`custom_costs.${index}.kind`}
      label="Applies as"
      options={[
        { value: "per_unit", label: "$ per unit" },
        { value: "pct_of_price", label: "% of price" },
      ]}
    />
  </>
);
