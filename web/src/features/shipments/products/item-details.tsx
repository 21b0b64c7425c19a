import { useQuery } from "@tanstack/react-query";
import { type ReactNode, useId } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { PlanItem } from "#core/api/records/shipments.ts";
import { foreignMoney, unclearMoney } from "#ui/controls/typed-number.ts";
import { CommitInput } from "#ui/form/commit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useCurrency, useMoneyFormatter } from "#ui/money/money-currency.tsx";
import { Well } from "#ui/page/surface.tsx";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import type { EditItem, ItemChoices } from "../parts/use-plan-writes.ts";
import { typedCost } from "./typed-cost.ts";

export interface ItemProps {
  item: PlanItem;
  canEditItem: boolean;
  /** Saves a typed value. */
  onEdit: EditItem;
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
  const { data: suppliers = [] } = useQuery({
    queryKey: qk.suppliers,
    queryFn: endpoints.suppliers,
    enabled: canEditCosts,
  });
  const money = useMoneyFormatter();
  const currency = useCurrency();
  const choices = [
    { value: "", label: "No supplier" },
    ...suppliers.map(({ id, name }) => ({ value: id, label: name })),
  ];
  if (supplier_id && !suppliers.some(({ id }) => id === supplier_id))
    choices.push({ value: supplier_id, label: supplier_name ?? "Supplier" });

  return (
    <Well padding="sm" className="grid grid-cols-2 gap-3 @2xl:grid-cols-4">
      <Detail label="Buy cost per unit" editable={canEditCosts} text={money(unit_cost) ?? "Not set"}>
        {(id) => (
          <CommitInput
            id={id}
            aria-label={`Buy cost per unit of ${sku}`}
            placeholder="0.00"
            inputMode="decimal"
            value={unit_cost}
            isReadable={(typed) => typedCost(typed, currency) !== null}
            request={(typed) =>
              unclearMoney(typed) ?? foreignMoney(typed, currency) ?? "Enter an amount like 12.50"
            }
            onCommit={(typed) => {
              const cost = typedCost(typed, currency);
              return cost !== null && onEdit("unit_cost", cost);
            }}
          />
        )}
      </Detail>
      <Detail label="Supplier" editable={canEditCosts} text={supplier_name ?? "No supplier"}>
        {(id) => (
          <ChoiceSelect
            id={id}
            aria-label={`Supplier of ${sku}`}
            options={choices}
            value={supplier_id ?? ""}
            onChange={(chosen) => onChange({ supplier_id: chosen || null })}
          />
        )}
      </Detail>
      <Detail label="Bought on" editable={canEditCosts} text={purchase_date ?? "Not set"}>
        {(id) => (
          <CommitInput
            id={id}
            type="date"
            aria-label={`Purchase date of ${sku}`}
            value={purchase_date}
            request="Use a valid date"
            onCommit={(date) => date !== "" && onEdit("purchase_date", date)}
          />
        )}
      </Detail>
      <Detail label="Expires" editable={canEditItem} text={expiration ?? "None"}>
        {(id) => (
          <CommitInput
            id={id}
            type="date"
            aria-label={`Expiration of ${sku}`}
            value={expiration}
            request="Use a valid date"
            onCommit={(date) => onEdit("expiration", date || null)}
          />
        )}
      </Detail>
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

function Detail({ label, editable, text, children }: DetailProps) {
  const id = useId();
  return (
    <FormField label={label} htmlFor={editable ? id : undefined}>
      {editable ? children(id) : <p className="text-ink">{text}</p>}
    </FormField>
  );
}
