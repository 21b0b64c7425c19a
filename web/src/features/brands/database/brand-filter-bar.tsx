/*
 * Renders the search box, sort controls, filters and the save and export actions for the list of
 * observed brands. It keeps no state of its own: it shows `controls.values` and reports changes
 * through `controls.set`. The categories and the export action come from the same `brandList`, so
 * the bar and the table stay in step.
 */
import { ArrowDown, ArrowUp, Download } from "lucide-react";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { Button } from "#ui/controls/button.tsx";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { FilterChoice } from "#ui/filter/filter-choice.tsx";
import { BRAND_SORT_OPTIONS, DEFAULT_BRAND_FILTERS, toSavedBrandList } from "./brand-filters.ts";
import { BrandFiltersPopover } from "./brand-filters-popover.tsx";
import type { ObservedBrandList } from "./use-observed-brands.ts";

export function BrandFilterBar({
  brandList: { controls, list, canExport, exportPage },
}: {
  brandList: ObservedBrandList;
}) {
  // The inputs show `values`, but the save button is given `controls.debouncedValues`, so the two
  // can differ for a moment while the user types.
  const { values, set } = controls;
  const { q, filters, sort, desc, page } = values;
  return (
    <FilterBar
      label="Brand filters"
      search={{
        value: q,
        // Leaves out the page, so new text starts at the first page. A shorter result might not
        // reach the page the user was on.
        onChange: (q) => set({ q }),
        placeholder: "Brand names",
        label: "Search brand names",
      }}
      onClear={() => set({ q: "", filters: DEFAULT_BRAND_FILTERS })}
      actions={
        <>
          <SaveToFolderButton label="Save search" item={toSavedBrandList(controls.debouncedValues)} />
          <Button size="sm" disabled={!canExport} onClick={exportPage}>
            <Download aria-hidden="true" />
            Export
          </Button>
        </>
      }
    >
      <FilterChoice
        label="Sort brands"
        options={Object.entries(BRAND_SORT_OPTIONS)}
        value={sort}
        onChange={(sort) => set({ sort })}
      />
      <Button
        size="icon-sm"
        aria-label={desc ? "Sort descending (click for ascending)" : "Sort ascending (click for descending)"}
        title={desc ? "Highest first" : "Lowest first"}
        // Passing the page keeps it. Otherwise, `set` returns to the first page.
        onClick={() => set({ desc: !desc, page })}
      >
        {desc ? <ArrowDown aria-hidden="true" /> : <ArrowUp aria-hidden="true" />}
      </Button>
      <BrandFiltersPopover
        filters={filters}
        categories={list.data?.categories ?? []}
        onApply={(filters) => set({ filters })}
      />
    </FilterBar>
  );
}
