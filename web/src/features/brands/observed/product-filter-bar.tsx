/*
 * Draws the controls that filter and sort a brand's products, without keeping any state of its
 * own. Each control shows a value from the filters and sort props and reports a change to the
 * parent, which passes the new values back. A change to one filter sends the complete filters
 * object, not just the changed part. The Clear button appears only while some filter differs from
 * its default, and it leaves the sort order alone.
 */
import { X } from "lucide-react";
import { useId } from "react";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { Button } from "#ui/controls/button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FilterChoice } from "#ui/filter/filter-choice.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { Toolbar } from "#ui/page/toolbar.tsx";
import {
  ANY_FILTER_VALUE,
  hasActiveFilters,
  NO_PRODUCT_FILTERS,
  PRODUCT_SORTS,
  type ProductFilters,
} from "./observed-products.ts";

/**
 * The values "yes" and "no" must be the ones that toAmazonChoice returns, or the choice would
 * match no product.
 */
const AMAZON_CHOICES = [
  [ANY_FILTER_VALUE, "Amazon: any"],
  ["no", "Amazon not selling"],
  ["yes", "Amazon sells it"],
] as const;

/**
 * The value "unchecked" stands for a missing eligibility: filterProducts puts it in place of null
 * or an empty string before comparing.
 */
const ELIGIBILITY_CHOICES = [
  [ANY_FILTER_VALUE, "Eligibility: any"],
  ["eligible", "Eligible"],
  ["restricted", "Restricted"],
  ["unchecked", "Not checked"],
] as const;

/**
 * Each key names a field of ProductFilters and is used both to read and to update it. The const
 * assertion keeps the keys as literal types, which filters[key] needs. The rest of each entry,
 * apart from the label, is spread onto the input.
 */
const LIMIT_FIELDS = [
  { key: "minPrice", label: "Minimum price", placeholder: "Min $", inputMode: "decimal" },
  { key: "maxPrice", label: "Maximum price", placeholder: "Max $", inputMode: "decimal" },
  { key: "maxOffers", label: "Maximum offers", placeholder: "Max offers", inputMode: "numeric" },
] as const;

interface ProductFilterBarProps {
  /**
   * Used only to collect the subcategories. Passing filtered products would remove the other
   * subcategories from the choice.
   */
  products: readonly ObservedBrandProduct[];
  /**
   * The limits in here are the text as typed, so a half-typed number stays in its input unchanged.
   */
  filters: ProductFilters;
  onFilters: (filters: ProductFilters) => void;
  sort: string;
  onSort: (sort: string) => void;
}

export function ProductFilterBar({ products, filters, onFilters, sort, onSort }: ProductFilterBarProps) {
  // Links the checkbox to its label with an id that stays unique if the page has several filter
  // bars.
  const id = useId();
  // Spreading the current filters first keeps the other choices and the key order that
  // hasActiveFilters relies on.
  const updateFilters = (changes: Partial<ProductFilters>) => onFilters({ ...filters, ...changes });
  // Returning an empty array from flatMap drops products without a subcategory, and the Set
  // removes duplicates: "Mugs", null, "Bowls", "Mugs" becomes "Bowls", "Mugs".
  const subcategories = [...new Set(products.flatMap(({ subcategory }) => subcategory || []))].sort();
  return (
    <Toolbar role="group" label="Filter products">
      <div className="flex min-w-0 basis-full flex-wrap items-center gap-1 *:first:basis-48">
        <FilterSearch
          label="Search products"
          placeholder="Search title or ASIN"
          value={filters.search}
          onChange={(search) => updateFilters({ search })}
        />
        <FilterChoice
          label="Subcategory"
          options={[
            [ANY_FILTER_VALUE, "All subcategories"],
            ...subcategories.map((name) => [name, name] as const),
          ]}
          value={filters.subcategory}
          onChange={(subcategory) => updateFilters({ subcategory })}
        />
        <FilterChoice
          label="Amazon presence"
          options={AMAZON_CHOICES}
          value={filters.amazon}
          onChange={(amazon) => updateFilters({ amazon })}
        />
        <FilterChoice
          label="Your eligibility"
          options={ELIGIBILITY_CHOICES}
          value={filters.eligibility}
          onChange={(eligibility) => updateFilters({ eligibility })}
        />
      </div>
      <div className="flex basis-full flex-wrap items-center gap-1">
        {LIMIT_FIELDS.map(({ key, label, ...inputProps }) => (
          <Input
            key={key}
            {...inputProps}
            aria-label={label}
            className={key === "maxOffers" ? "h-8 w-27 rounded-pill" : "h-8 w-20 rounded-pill"}
            value={filters[key]}
            onChange={({ target }) => updateFilters({ [key]: target.value })}
          />
        ))}
        <label htmlFor={id} className="flex items-center gap-2 px-2 text-control text-ink-2">
          <Checkbox
            id={id}
            checked={filters.hasHistory}
            onCheckedChange={(checked) => updateFilters({ hasHistory: checked === true })}
          />
          Has price history
        </label>
        <FilterChoice
          label="Sort products"
          options={PRODUCT_SORTS.map(({ key, label }) => [key, label])}
          value={sort}
          onChange={onSort}
        />
        {hasActiveFilters(filters) && (
          <Button variant="plain" size="sm" onClick={() => onFilters(NO_PRODUCT_FILTERS)}>
            <X aria-hidden="true" />
            Clear
          </Button>
        )}
      </div>
    </Toolbar>
  );
}
