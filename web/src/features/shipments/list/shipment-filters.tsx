/*
 * Renders the filter bar of the shipment list and holds the rules for its values. The component
 * keeps no state: each control reads from the filters it is given and reports a complete new
 * filter object through onChange. The quick segments and the status facet edit the same status
 * field, so they stay in step. An empty string stands for an unset filter throughout.
 */
import type { ShipmentListFilters } from "#core/api/records/shipments.ts";
import { Input } from "#ui/controls/input.tsx";
import { DateRangeFilter } from "#ui/filter/date-range-filter.tsx";
import { type FacetDef, getChosenOptions } from "#ui/filter/facets.ts";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { TableViewOptions } from "#ui/table/table-view-options.tsx";

/**
 * Serves both as the starting value and as the target of "Clear". A new filter needs an empty
 * default here, or clearing would leave it out.
 */
export const NO_FILTERS: ShipmentListFilters = {
  q: "",
  status: "",
  mode: "",
  destination: "",
  since: "",
  until: "",
};

/**
 * Works because an unset filter is an empty string, which is falsy. A default such as "all" would
 * make the list count as filtered all the time.
 */
export const hasActiveFilters = (filters: ShipmentListFilters) => Object.values(filters).some(Boolean);

/** Lowercase values are plan stages. Uppercase values are Amazon's shipment statuses. */
const SHIPMENT_STATUS_FILTERS = [
  { value: "draft", label: "Drafts", isQuick: true },
  { value: "packing", label: "Choosing packing" },
  { value: "placement", label: "Choosing placement" },
  { value: "transport", label: "Choosing transport" },
  { value: "confirmed", label: "Ready to ship", isQuick: true },
  { value: "shipped", label: "Shipped", isQuick: true },
  { value: "IN_TRANSIT", label: "In transit", isQuick: true },
  { value: "RECEIVING", label: "Receiving", isQuick: true },
  { value: "CLOSED", label: "Closed", isQuick: true },
  { value: "cancelled", label: "Cancelled" },
];

/**
 * The "All" segment has the same empty value as an unset status, so it is the chosen one when no
 * status is set, and choosing it clears the status. A status without isQuick, such as "packing",
 * has no segment and can be chosen only in the facet.
 */
const QUICK_STATUS_FILTERS = [
  { value: "", label: "All" },
  ...SHIPMENT_STATUS_FILTERS.filter(({ isQuick }) => isQuick),
];

/**
 * The ids have to equal the field names of the filters, because the filter object itself is passed
 * as the facet values and changes are read back as status and mode.
 */
const FACETS: FacetDef[] = [
  { id: "status", label: "Status", kind: "single", options: SHIPMENT_STATUS_FILTERS },
  {
    id: "mode",
    label: "Shipping type",
    kind: "single",
    options: [
      { value: "SPD", label: "Small parcel (SPD)" },
      { value: "LTL", label: "LTL freight" },
    ],
  },
];

interface ShipmentFiltersProps {
  filters: ShipmentListFilters;
  onChange(filters: ShipmentListFilters): void;
}

export function ShipmentFilters({ filters, onChange }: ShipmentFiltersProps) {
  // Merges the changes into the filters of the current render. Two calls before the next render
  // would both start from the same object, and the second would undo the first. That is why status
  // and mode, and both ends of the date range, change in a single call.
  const changeFilters = (changes: Partial<ShipmentListFilters>) => onChange({ ...filters, ...changes });
  return (
    <FilterBar
      label="Shipment filters"
      search={{
        value: filters.q,
        onChange: (q) => changeFilters({ q }),
        placeholder: "Name, shipment ID (FBA…) or SKU",
        label: "Search shipments",
      }}
      facets={FACETS}
      values={filters}
      onFacetsChange={({ status, mode }) =>
        changeFilters({ status: getChosenOptions(status)[0] ?? "", mode: getChosenOptions(mode)[0] ?? "" })
      }
      filtered={hasActiveFilters(filters)}
      onClear={() => onChange(NO_FILTERS)}
      viewOptions={<TableViewOptions />}
      segments={
        <SegmentedFilter
          label="Shipment status"
          items={QUICK_STATUS_FILTERS}
          value={filters.status}
          onChange={(status) => changeFilters({ status })}
        />
      }
    >
      <Input
        aria-label="Destination warehouse"
        placeholder="Warehouse, e.g. YYZ5"
        autoComplete="off"
        spellCheck={false}
        className="h-7 w-44"
        value={filters.destination}
        onChange={({ target }) => changeFilters({ destination: target.value.toUpperCase() })}
      />
      <DateRangeFilter
        label="Created"
        value={{ from: filters.since || null, to: filters.until || null }}
        onChange={({ from, to }) => changeFilters({ since: from ?? "", until: to ?? "" })}
      />
    </FilterBar>
  );
}
