/*
 * Edits the brand filters in a popover and passes them on only when the form is submitted.
 * `BrandFiltersPopover` owns the open state and the count on its button, while `BrandFiltersForm`
 * owns an unsaved draft. The form draws one field for each entry of `BRAND_FILTER_KEYS`, and
 * submitting sends the whole draft through `onApply` and closes the popover.
 */
import { SlidersHorizontal } from "lucide-react";
import { useId, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { isInvalidNumber, NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { BarPopover } from "#ui/filter/bar-popover.tsx";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import {
  AMAZON_OPTIONS,
  BRAND_FILTER_KEYS,
  type BrandFilters,
  countActiveBrandFilters,
  DEFAULT_BRAND_FILTERS,
} from "./brand-filters.ts";

/**
 * Typed as `BrandFilters` so that a new filter without a label fails to compile. The values here
 * are labels, and their order doesn't matter, because the form follows `BRAND_FILTER_KEYS`.
 */
const LABELS: BrandFilters = {
  category: "Main category",
  minProducts: "Min known ASINs",
  maxProducts: "Max known ASINs",
  minPrice: "Min avg price ($)",
  maxPrice: "Max avg price ($)",
  maxAvgOffers: "Max avg offers",
  amazon: "Amazon on listings",
  minFba: "Min FBA %",
  maxFba: "Max FBA %",
  maxBsr: "Max median sales rank",
  maxVariation: "Max price variation %",
  minOpportunity: "Min opportunity (0–10)",
};

interface BrandFiltersProps {
  filters: BrandFilters;
  categories: readonly string[];
  onApply: (filters: BrandFilters) => void;
}

export function BrandFiltersPopover({ onApply, ...formProps }: BrandFiltersProps) {
  const [open, setOpen] = useState(false);
  // Counts the applied filters, not the draft, so the number changes only after Apply.
  const activeCount = countActiveBrandFilters(formProps.filters);
  return (
    <BarPopover
      label="Filters"
      open={open}
      onOpenChange={setOpen}
      className="flex max-h-(--radix-popover-content-available-height) w-104 flex-col"
      button={
        <Button size="sm" variant={activeCount > 0 ? "primary" : "quiet"}>
          <SlidersHorizontal aria-hidden="true" />
          {activeCount > 0 ? `Filters (${activeCount})` : "Filters"}
        </Button>
      }
    >
      <BrandFiltersForm
        {...formProps}
        onApply={(filters) => {
          onApply(filters);
          // Closes even when a number is invalid, because nothing here checks the draft.
          setOpen(false);
        }}
      />
    </BarPopover>
  );
}

/** Users can apply invalid numbers too, but the list doesn't update until the numbers are corrected. */
function BrandFiltersForm({ filters, categories, onApply }: BrandFiltersProps) {
  const formId = useId();
  // The applied filters only seed the draft. If they change while the form is mounted, the draft
  // doesn't follow.
  const [draft, setDraft] = useState(filters);
  // Adds the selected category, because `categories` is empty until the list loads and might not
  // contain it. The select would otherwise have no option for its own value. The set removes the
  // duplicate, and the blank name is dropped because "Any category" stands for it.
  const categoryNames = new Set([...categories, filters.category].filter(Boolean));
  // A key with an entry here becomes a select, and the others become text inputs.
  const optionsByField: Partial<Record<keyof BrandFilters, readonly { value: string; label: string }[]>> = {
    category: [
      { value: "", label: "Any category" },
      ...Array.from(categoryNames, (name) => ({ value: name, label: name })),
    ],
    amazon: AMAZON_OPTIONS,
  };

  // Called as a function and not used as a component. A component defined here would be a new type
  // on each render, so the inputs would remount and lose focus while typing.
  function renderField(key: keyof BrandFilters) {
    const id = `${formId}-${key}`;
    const options = optionsByField[key];
    // Selects are skipped, because values such as "any" or a category name aren't meant to be
    // numbers.
    const error = !options && isInvalidNumber(draft[key]) ? NUMBER_OR_BLANK_MESSAGE : undefined;
    const controlProps = {
      ...fieldA11yProps(id, error),
      id,
      value: draft[key],
      // Copies the draft, because after Clear it is the shared `DEFAULT_BRAND_FILTERS` object,
      // which must not be changed.
      onChange: ({ target }: { target: { value: string } }) => setDraft({ ...draft, [key]: target.value }),
    };
    return (
      <FormField
        key={key}
        label={LABELS[key]}
        htmlFor={id}
        error={error}
        className={key === "category" ? "col-span-2" : undefined}
      >
        {options ? (
          <NativeSelect {...controlProps}>
            <SelectOptions options={options} />
          </NativeSelect>
        ) : (
          <Input {...controlProps} inputMode="decimal" autoComplete="off" />
        )}
      </FormField>
    );
  }

  return (
    <form
      aria-label="Brand filters"
      className="flex min-h-0 flex-col gap-3"
      onSubmit={(event) => {
        // Stops the browser from submitting the form and reloading the page. Clear only resets the
        // draft, so it too needs this submit to reach the list.
        event.preventDefault();
        onApply(draft);
      }}
    >
      <div className="-m-1 grid grid-cols-2 items-start gap-x-3 gap-y-2 overflow-y-auto p-1">
        {BRAND_FILTER_KEYS.map(renderField)}
        <p className="col-span-2 text-ink-3 text-label">
          Sales, revenue and review filters aren't offered: no authorized data source provides them.
        </p>
      </div>
      <div className="flex justify-end gap-2">
        <Button type="button" size="sm" variant="ghost" onClick={() => setDraft(DEFAULT_BRAND_FILTERS)}>
          Clear
        </Button>
        <Button type="submit" size="sm" variant="primary">
          Apply filters
        </Button>
      </div>
    </form>
  );
}
