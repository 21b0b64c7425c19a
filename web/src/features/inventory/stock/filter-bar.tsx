/*
 * Draws the inventory filters as a toolbar: search, channel, hidden SKUs and stock status, with a
 * slot for the eligibility controls. It keeps no filter state. Each control reports a single
 * changed field, which is merged into the current filters, and the parent receives the complete
 * object through onChange.
 */
import { type ReactNode, useId } from "react";
import { formatInteger } from "#shared/format.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { Toolbar, ToolbarGroup, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import { INVENTORY_STOCK_STATUSES, SEARCH_PLACEHOLDER } from "../data/inventory-texts.ts";
import type { InventoryFilters, StatusFilter } from "../data/rows.ts";

const INVENTORY_CHANNEL_FILTERS = [
  { value: "all", label: "All channels" },
  { value: "FBA", label: "FBA" },
  { value: "FBM", label: "FBM" },
] as const;

/**
 * The order here is the order of the segments. The last five take their labels from
 * INVENTORY_STOCK_STATUSES, so a label changed there changes here too. "as const" keeps the values
 * as literals, which the StatusFilter type requires.
 */
const INVENTORY_STATUS_FILTERS: { value: StatusFilter; label: string }[] = [
  { value: "all", label: "All" },
  { value: "reorder", label: "Reorder now" },
  ...(["out_of_stock", "low", "healthy", "overstock", "no_sales"] as const).map((value) => ({
    value,
    label: INVENTORY_STOCK_STATUSES[value].label,
  })),
];

interface InventoryFilterBarProps {
  filters: InventoryFilters;
  onChange: (filters: InventoryFilters) => void;
  /**
   * Needs an entry for every status, because each segment looks up its own count.
   */
  counts: Record<StatusFilter, number>;
  /**
   * Shown only above zero: 3 gives "Show hidden (3)", and 0 leaves the label without a number.
   */
  hiddenCount: number;
  /** The eligibility controls. */
  children: ReactNode;
}

export function InventoryFilterBar({
  filters,
  onChange,
  counts,
  hiddenCount,
  children,
}: InventoryFilterBarProps) {
  // Links the label to its switch with an id that stays unique even if the bar is rendered twice.
  const switchId = useId();
  // Fields that aren't in changes are passed on as they are. With status "low" and channel "all",
  // choosing FBA sends status "low" and channel "FBA".
  const updateFilters = (changes: Partial<InventoryFilters>) => onChange({ ...filters, ...changes });
  return (
    <Toolbar label="Inventory filters" className="@container/filters gap-y-1.5">
      <ToolbarGroup label="Search" grow className="max-w-88 basis-44">
        <FilterSearch
          label="Search inventory"
          placeholder={SEARCH_PLACEHOLDER}
          value={filters.search}
          onChange={(search) => updateFilters({ search })}
        />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup label="Channel and hidden SKUs" className="gap-3">
        <SegmentedFilter
          label="Channel"
          items={INVENTORY_CHANNEL_FILTERS}
          value={filters.channel}
          onChange={(channel) => updateFilters({ channel })}
        />
        <label htmlFor={switchId} className="flex items-center gap-2 pr-2 text-control text-ink-2">
          <Switch
            id={switchId}
            size="sm"
            checked={filters.showHidden}
            onCheckedChange={(showHidden) => updateFilters({ showHidden })}
          />
          Show hidden{hiddenCount > 0 && ` (${formatInteger(hiddenCount)})`}
        </label>
      </ToolbarGroup>
      <ToolbarGroup label="Eligibility and buy costs" className="ml-auto gap-1">
        {children}
      </ToolbarGroup>
      <div className="flex min-w-0 basis-full">
        <SegmentedFilter
          label="Status"
          items={INVENTORY_STATUS_FILTERS.map((item) => ({ ...item, count: counts[item.value] }))}
          value={filters.status}
          onChange={(status) => updateFilters({ status })}
        />
      </div>
    </Toolbar>
  );
}
