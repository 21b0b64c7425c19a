/*
 * Lays out the buy cost, supplier, purchase date and expiration of one plan item as a grid of
 * labelled fields. Each value is either an editor or plain text: the first three depend on
 * canEditCosts, the expiration on canEditItem alone. Typed values leave through onEdit one field
 * at a time, while a selected supplier leaves through onChange.
 */
import { useQuery } from "@tanstack/react-query";
import { type ReactNode, useId } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { getAmbiguityError, getCurrencyError } from "#ui/controls/typed-number.ts";
import { CommitInput } from "#ui/form/commit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useCurrency, useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { Well } from "#ui/page/surface.tsx";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import type { ItemChoices, SaveItemField } from "../parts/use-plan-writes.ts";
import { parseCost } from "./parse-cost.ts";

/**
 * The details panel, the quantity fields and the owners popover share these props, so the row can
 * build one object and spread it into all three.
 */
export interface ItemProps {
  item: PlanItem;
  canEditItem: boolean;
  /** Saves a typed value. */
  onEdit: SaveItemField;
  /** Saves a selected option. */
  onChange(choices: ItemChoices): void;
}

export function ItemDetails({
  item,
  canEditItem,
  canEditCosts,
  onEdit,
  onChange,
}: ItemProps & { canEditCosts: boolean }) {
  const { seller_sku: sku, unit_cost, supplier_id, supplier_name, purchase_date, expiration } = item;
  // Only someone who can edit costs needs the list, as the read-only text comes from the item's
  // own supplier_name. The empty default keeps the select usable until the list is there.
  const { data: suppliers = [] } = useQuery({
    queryKey: qk.suppliers,
    queryFn: endpoints.suppliers,
    enabled: canEditCosts,
  });
  const formatMoney = useMoneyFormatter();
  const currency = useCurrency();
  // The empty string stands for "no supplier" among the options, and the select's onChange turns
  // it back into null before saving.
  const supplierOptions = [
    { value: "", label: "No supplier" },
    ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
  ];
  // Without this, a supplier that the list lacks, or that hasn't loaded yet, would leave the
  // select with a value that matches no option. The push is harmless to the cached list, because
  // supplierOptions is a new array in each render.
  if (supplier_id && !suppliers.some(({ id }) => id === supplier_id))
    supplierOptions.push({ value: supplier_id, label: supplier_name ?? "Supplier" });

  return (
    <Well padding="sm" className="grid grid-cols-2 gap-3 @2xl:grid-cols-4">
      <DetailField
        label="Buy cost per unit"
        editable={canEditCosts}
        text={formatMoney(unit_cost) ?? "Not set"}
      >
        {(id) => (
          <CommitInput
            id={id}
            aria-label={`Buy cost per unit of ${sku}`}
            placeholder="0.00"
            inputMode="decimal"
            value={unit_cost}
            isValid={(text) => parseCost(text, currency) !== null}
            errorMessage={(text) =>
              getAmbiguityError(text) ?? getCurrencyError(text, currency) ?? "Enter an amount like 12.50"
            }
            onCommit={(text) => {
              // The cost stays a string, so its decimals aren't rounded: "$1,045.50" in dollars is
              // sent as "1045.50". For null this answers false, and onEdit isn't called.
              const cost = parseCost(text, currency);
              return cost !== null && onEdit("unit_cost", cost);
            }}
          />
        )}
      </DetailField>
      <DetailField label="Supplier" editable={canEditCosts} text={supplier_name ?? "No supplier"}>
        {(id) => (
          <ChoiceSelect
            id={id}
            aria-label={`Supplier of ${sku}`}
            options={supplierOptions}
            value={supplier_id ?? ""}
            onChange={(supplierId) => onChange({ supplier_id: supplierId || null })}
          />
        )}
      </DetailField>
      <DetailField label="Bought on" editable={canEditCosts} text={purchase_date ?? "Not set"}>
        {(id) => (
          <CommitInput
            id={id}
            type="date"
            aria-label={`Purchase date of ${sku}`}
            value={purchase_date}
            errorMessage="Use a valid date"
            onCommit={(date) => date !== "" && onEdit("purchase_date", date)}
          />
        )}
      </DetailField>
      <DetailField label="Expires" editable={canEditItem} text={expiration ?? "None"}>
        {(id) => (
          <CommitInput
            id={id}
            type="date"
            aria-label={`Expiration of ${sku}`}
            value={expiration}
            errorMessage="Use a valid date"
            onCommit={(date) => onEdit("expiration", date || null)}
          />
        )}
      </DetailField>
    </Well>
  );
}

interface DetailProps {
  label: string;
  editable: boolean;
  /** Shown instead of the field if it can't be edited. */
  text: string;
  children(id: string): ReactNode;
}

/**
 * Children is a function because the id is made here and has to reach both the label and the
 * control. In read-only mode it isn't called, so no control mounts and the label points at
 * nothing.
 */
function DetailField({ label, editable, text, children }: DetailProps) {
  const id = useId();
  return (
    <FormField label={label} htmlFor={editable ? id : undefined}>
      {editable ? children(id) : <p className="text-ink">{text}</p>}
    </FormField>
  );
}
