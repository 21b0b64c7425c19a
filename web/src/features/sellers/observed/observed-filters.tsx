/*
 * Renders the two rows of controls that narrow the observed sellers list. Filter state lives with
 * the caller: a control shows its entry in `values` and passes only its own key to `set`, and
 * nothing here sends a request. `list` is used just for the seller count, so the toolbar can stay
 * on screen while results load or fail. Text that can't be parsed is kept and marked invalid
 * rather than rejected.
 */
import { X } from "lucide-react";
import { useId } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { isInvalidNumber, NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { FilterChoice } from "#ui/filter/filter-choice.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import type { ListFilters } from "#ui/hooks/use-list.ts";
import { Toolbar } from "#ui/page/toolbar.tsx";
import { FilterInput, SellerCount } from "../parts/list-controls.tsx";
import { isFiltered, type SellerList } from "../parts/use-seller-list.ts";
import { parseAsin } from "../seller-search.ts";
import {
  FULFILLMENTS,
  NO_FILTERS,
  type OBSERVED_DEFAULTS,
  OBSERVED_SORTS,
  PERIODS,
} from "./observed-sellers.ts";

const ROW_STYLE = "flex basis-full flex-wrap items-center gap-1";

interface ObservedFiltersProps {
  /**
   * The controls use `values` so that they follow every keystroke, while the tab builds its query
   * from `debouncedValues`.
   */
  filters: ListFilters<typeof OBSERVED_DEFAULTS>;
  list: SellerList;
}

/**
 * "Clear filters" writes `NO_FILTERS`, which has no `days` or `sort`, so the period and the order
 * survive a clear and never make the button appear. Turning off "Include Amazon" does make it
 * appear, because that filter is on by default.
 */
export function ObservedFilters({ filters: { values, set }, list }: ObservedFiltersProps) {
  // The tab runs the same check on the debounced text and disables its query when it fails. An
  // unreadable ASIN is only marked here and doesn't stop the query. `|| undefined` removes
  // `aria-invalid` from a valid field instead of writing "false".
  const isMinProductsInvalid = isInvalidNumber(values.minProducts);
  return (
    <Toolbar role="search" label="Filter observed sellers">
      <div className={ROW_STYLE}>
        <FilterSearch
          label="Search sellers"
          placeholder="Seller ID, name or seller profile link"
          value={values.search}
          onChange={(search) => set({ search })}
        />
        <FilterChoice
          label="Period"
          options={PERIODS}
          value={values.days}
          onChange={(days) => set({ days })}
        />
        <FilterChoice
          label="Sort sellers"
          options={OBSERVED_SORTS}
          value={values.sort}
          onChange={(sort) => set({ sort })}
        />
        <SellerCount list={list} />
        {isFiltered(values, NO_FILTERS) && (
          <Button type="button" variant="plain" size="sm" onClick={() => set(NO_FILTERS)}>
            <X aria-hidden="true" />
            Clear filters
          </Button>
        )}
      </div>
      <div className={ROW_STYLE}>
        <FilterInput label="Brand" value={values.brand} onChange={(brand) => set({ brand })} />
        <FilterInput
          label="ASIN"
          className="w-32"
          aria-invalid={(values.asin.trim() !== "" && !parseAsin(values.asin)) || undefined}
          value={values.asin}
          onChange={(asin) => set({ asin })}
        />
        <FilterInput
          label="Minimum products"
          placeholder="Min products"
          inputMode="numeric"
          aria-invalid={isMinProductsInvalid || undefined}
          title={isMinProductsInvalid ? NUMBER_OR_BLANK_MESSAGE : undefined}
          value={values.minProducts}
          onChange={(minProducts) => set({ minProducts })}
        />
        <FilterChoice
          label="Fulfillment"
          options={FULFILLMENTS}
          value={values.fulfillment}
          onChange={(fulfillment) => set({ fulfillment })}
        />
        <FilterSwitch
          label="Tracked only"
          checked={values.trackedOnly}
          onChange={(trackedOnly) => set({ trackedOnly })}
        />
        <FilterSwitch
          label="Include Amazon"
          checked={values.includeAmazon}
          onChange={(includeAmazon) => set({ includeAmazon })}
        />
      </div>
    </Toolbar>
  );
}

function FilterSwitch({
  label,
  checked,
  onChange,
}: {
  label: string;
  checked: boolean;
  onChange: (isChecked: boolean) => void;
}) {
  // The toolbar renders this component twice, so each instance needs its own ID to tie its label
  // to its switch.
  const id = useId();
  return (
    <div className="flex h-8 items-center gap-2 pl-2">
      <Switch id={id} size="sm" checked={checked} onCheckedChange={onChange} />
      <Label htmlFor={id}>{label}</Label>
    </div>
  );
}
