/*
 * Draws one product of a shipment plan as a list item, with its quantities, its owners, a summary
 * line and a panel of costs and dates that opens below. The editors get the item that
 * useItemAutosave returns, while the title, badges and summary read the item that was passed in.
 * Typed values are saved through useSaveItemField, selected options through the autosave's run.
 * One closing part links the panel's inputs to the button that closes it, so unsaved text can hold
 * the panel open.
 */
import { ChevronDown, Printer, Trash2 } from "lucide-react";
import { memo, useId, useState } from "react";
import type { CostLotState, ItemPrep } from "#core/api/records/shipments.ts";
import { confirmClose } from "#core/session/leaving.ts";
import { prepCategoryLabel, prepTypeLabel } from "#features/listings/amazon-names.ts";
import { getUsedConditionLabel } from "#features/listings/offer-terms.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { findOptionLabel } from "#ui/controls/select-options.ts";
import { parseNumber } from "#ui/controls/typed-number.ts";
import { Badge } from "#ui/display/badge.tsx";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { CommitInput } from "#ui/form/commit-input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { ClosingPartContext, useClosingPart } from "#ui/hooks/use-leave-guard.ts";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import { parseCount } from "../parts/parse-count.ts";
import { FeaturedOfferPrice } from "../parts/plan-parts.tsx";
import { useDeleteItem, useItemAutosave, useSaveItemField } from "../parts/use-plan-writes.ts";
import { getShortChoices, PREP_OWNERS } from "../shipment-choices.ts";
import { ItemDetails, type ItemProps } from "./item-details.tsx";

interface PlanItemRowProps extends Pick<ItemProps, "item" | "canEditItem"> {
  planId: string;
  canEditCosts: boolean;
  onPrint(itemIds: string[]): void;
}

/**
 * The memo skips a render only while every prop is the same by reference. A parent that passes a
 * new onPrint function each time would redraw all its rows.
 */
export const PlanItemRow = memo(function PlanItemRow({
  planId,
  item,
  canEditItem,
  canEditCosts,
  onPrint,
}: PlanItemRowProps) {
  const { seller_sku: sku, quantity } = item;
  const [currentItem, itemUpdate] = useItemAutosave(planId, item);
  const onEdit = useSaveItemField(planId, item);
  const remove = useDeleteItem(planId, item);
  const [isOpen, setOpen] = useState(false);
  // The same object goes to confirmClose and, through ClosingPartContext, to the panel. That
  // limits the question to this row's panel; the quantity fields above it lie outside the context.
  const unsavedInput = useClosingPart();
  const toggle = async () => {
    // Only closing asks, because it unmounts ItemDetails together with whatever is typed there. If
    // the answer is no, the panel stays mounted and keeps its text.
    if (isOpen && !(await confirmClose(unsavedInput))) return;
    // The value comes from the render that was clicked. Two clicks while the question is open
    // therefore both end in "closed" instead of cancelling each other out.
    setOpen(!isOpen);
  };

  // Typed fields call onEdit with one field and its value, whereas selects call onChange with an
  // object of choices. Swapping the two would break both, as their arguments differ.
  const itemProps = { item: currentItem, canEditItem, onEdit, onChange: itemUpdate.run };

  return (
    <li className="grid gap-2 border-rule border-t px-panel py-3 text-copy">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <p className="font-medium text-ink">
            <OneLineTitle>{item.title ?? sku}</OneLineTitle>
          </p>
          <p className="text-ink-3 text-label">
            {joinWithDots(getUsedConditionLabel(item.condition), sku, item.asin)} ·{" "}
            {item.fnsku ?? <span className="text-warning">no FNSKU yet</span>}
          </p>
        </div>
        <FeaturedOfferPrice compact price={item.list_price} />
      </div>
      {item.prep?.prepCategory && <PrepBadge prep={item.prep} />}
      <div className="flex flex-wrap items-center gap-x-5 gap-y-2">
        <QuantityFields {...itemProps} />
        <OwnersPopover {...itemProps} />
        <div className="-mr-1.5 ml-auto flex">
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`Costs and dates of ${sku}`}
            aria-expanded={isOpen}
            title="Costs and dates"
            onClick={toggle}
          >
            <ChevronDown aria-hidden="true" className={isOpen ? "rotate-180" : undefined} />
          </Button>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`Print ${quantity} FNSKU labels for ${sku}`}
            title="Print FNSKU labels"
            disabled={!item.fnsku}
            onClick={() => onPrint([item.id])}
          >
            <Printer aria-hidden="true" />
          </Button>
          {canEditItem && (
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={`Remove ${sku}`}
              loading={remove.pending}
              onClick={() => remove.run()}
            >
              <Trash2 aria-hidden="true" />
            </Button>
          )}
        </div>
      </div>
      <p className="flex flex-wrap gap-x-4 text-ink-2 text-label empty:hidden">
        {item.packed > 0 && item.packed !== quantity && (
          <span className="text-warning">
            {formatInteger(item.packed)} of {formatInteger(quantity)} packed
          </span>
        )}
        {item.unit_cost != null && (
          <span>
            Cost <MoneyAmount v={item.unit_cost} />
          </span>
        )}
        {item.supplier_name && <span>{item.supplier_name}</span>}
        {item.expiration && <span>Expires {item.expiration}</span>}
        {item.cost_lot && <CostLotBadge lot={item.cost_lot} />}
      </p>
      <ClosingPartContext value={unsavedInput}>
        {isOpen && <ItemDetails {...itemProps} canEditCosts={canEditCosts} />}
      </ClosingPartContext>
    </li>
  );
});

/**
 * The row draws this only for an item with a prep category. Types follow the category after a dot
 * and are joined with commas; without types, the dot is left out too. The default covers
 * undefined, not null.
 */
const PrepBadge = ({ prep: { prepCategory, prepTypes = [] } }: { prep: ItemPrep }) => (
  <Badge variant={prepCategory === "UNKNOWN" ? "caution" : "outline"}>
    Prep: {prepCategoryLabel(prepCategory)}
    {prepTypes.length > 0 && ` · ${prepTypes.map(prepTypeLabel).join(", ")}`}
  </Badge>
);

/**
 * Any status other than "in_sync" and "missing" is shown as a difference, so a new status would
 * end up there as well. Two differences "a" and "b" read "Cost lot differs: a; b".
 */
function CostLotBadge({ lot: { status, differences = [] } }: { lot: CostLotState }) {
  if (status === "in_sync") return <StatusText tone="pass">In cost lots</StatusText>;
  const isMissing = status === "missing";
  const differencesText = differences.join("; ");
  return (
    <StatusText
      tone="warn"
      title={isMissing ? "Someone deleted this product's cost lot in Profit Analytics" : differencesText}
    >
      {isMissing ? "Cost lot deleted" : `Cost lot differs: ${differencesText}`}
    </StatusText>
  );
}

/**
 * Shows the units and the case pack, as fields if the item can be edited and as plain text
 * otherwise.
 */
function QuantityFields({ item, canEditItem, onEdit }: ItemProps) {
  const { quantity, units_per_box, boxes } = item;
  // Used in read-only mode. 12 units in each of 4 boxes read "12 × 4"; if either number is null or
  // 0, the text is "none", since half a case pack says nothing.
  const casePackText = units_per_box && boxes ? `${units_per_box} × ${boxes}` : "none";
  // A function that is called, not a component. A component defined here would be a new type in
  // every render, so React would remount the inputs and lose the focus and the typed text. The
  // name serves both as the key to read from the item and as the field to save.
  const renderField = (name: "quantity" | "units_per_box" | "boxes", label: string, placeholder?: string) => (
    <CommitInput
      aria-label={`${label} of ${item.seller_sku}`}
      placeholder={placeholder}
      inputMode="numeric"
      className="h-7 w-18 px-2 text-right tabular-nums"
      value={item[name]}
      isValid={(text) => parseNumber(text, ",", ".") !== null}
      errorMessage="Enter a number"
      onCommit={(text) => {
        // The comparison with null matters: a plain truth test would treat a count of 0 as nothing
        // to send.
        const count = parseCount(text);
        return count !== null && onEdit(name, count);
      }}
    />
  );
  return (
    <>
      <div className="flex items-center gap-2">
        <span className="text-ink-3 text-label">Units</span>
        {canEditItem ? renderField("quantity", "Units") : formatInteger(quantity)}
      </div>
      <div className="flex items-center gap-1.5">
        <span className="mr-0.5 text-ink-3 text-label">Case</span>
        {canEditItem ? (
          <>
            {renderField("units_per_box", "Units per box", "per box")}
            <MutedText>×</MutedText>
            {renderField("boxes", "Boxes", "boxes")}
          </>
        ) : (
          casePackText
        )}
      </div>
    </>
  );
}

/**
 * Built once when the module loads, and shared by the button text and both selects of every row.
 */
const OWNER_SHORT_LABELS = getShortChoices(PREP_OWNERS);
/**
 * An owner without a matching option is shown by its raw value, so the button never reads
 * "undefined".
 */
const getOwnerName = (owner: string) => findOptionLabel(OWNER_SHORT_LABELS, owner) ?? owner;

/**
 * The order here is the order in the button text and in the popover. With "as const" the field
 * names stay literal types, which lets item[field] be checked against the item.
 */
const OWNER_FIELDS = [
  { field: "prep_owner", name: "Prep", question: "Who preps it" },
  { field: "label_owner", name: "Label", question: "Who labels it" },
] as const;

/**
 * Lets the user choose who preps and who labels the product. If the item can't be edited, the
 * button is disabled but still shows both owners. A choice sends only the field that changed, so
 * the other owner isn't written again.
 */
function OwnersPopover({ item, canEditItem, onChange }: ItemProps) {
  // One id serves both selects: the field name is appended to it, which keeps the two apart and
  // ties each label to its own select.
  const id = useId();
  const text = OWNER_FIELDS.map(({ field, name }) => `${name}: ${getOwnerName(item[field])}`).join(" · ");
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          size="sm"
          aria-label={`${text} for ${item.seller_sku}`}
          disabled={!canEditItem}
          className="font-normal"
        >
          {text}
        </Button>
      </PopoverTrigger>
      <PopoverContent aria-label={`Owners of ${item.seller_sku}`} align="start" className="w-56">
        {OWNER_FIELDS.map(({ field, name, question }) => (
          <FormField key={field} label={question} htmlFor={id + field}>
            <ChoiceSelect
              id={id + field}
              aria-label={`${name} owner of ${item.seller_sku}`}
              options={OWNER_SHORT_LABELS}
              value={item[field]}
              onChange={(owner) => onChange({ [field]: owner })}
            />
          </FormField>
        ))}
      </PopoverContent>
    </Popover>
  );
}
