/*
 * Renders the toolbar that searches, filters and sorts the tracked sellers. The parent owns the
 * filter; each control reports just the field that it changed. In the filter, an empty string
 * means "no restriction", while the dropdowns use a separate option value for it, so tag and
 * status are converted in both directions. The sort keys defined here are also used by the table's
 * sortable headers.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { formatCount } from "#shared/format.ts";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { Toolbar, ToolbarGroup, ToolbarSeparator, ToolbarSpacer } from "#ui/page/toolbar.tsx";
import { ToolbarSelect } from "../parts/toolbar-select.tsx";

/**
 * Pairs of sort key and label. `as const` keeps the keys literal, and `SellerSort` is derived from
 * them, so a new pair extends the type as well.
 */
const TRACKED_SELLER_SORTS = [
  ["added", "Recently added last"],
  ["name", "Name"],
  ["new_7d", "Most new products"],
  ["removed_7d", "Most removed products"],
  ["last_check", "Last checked"],
  ["storefront_size", "Storefront size"],
  ["rating_pct", "Highest rating"],
  ["rating_count", "Most reviews"],
] as const;

export type SellerSort = (typeof TRACKED_SELLER_SORTS)[number][0];
export const DEFAULT_SORT: SellerSort = "added";

/** Tags are trimmed before they are stored, so no tag can have this value. */
const ALL_OPTION = " all ";

const STATUSES = [
  [ALL_OPTION, "Any status"],
  ["active", "Active"],
  ["paused", "Paused"],
] as const;

/**
 * An empty `tag` or `status` means that all sellers match; the option value " all " never gets in
 * here.
 */
export interface SellerFilter {
  q: string;
  tag: string;
  status: string;
  sort: SellerSort;
}

interface SellerFiltersProps {
  filter: SellerFilter;
  /**
   * Receives only the changed field, such as `{ tag: "" }`, so the parent has to merge it into the
   * current filter.
   */
  onChange: (changes: Partial<SellerFilter>) => void;
  /**
   * At 0 the text is left out, but its space remains.
   */
  count: number;
}

export function SellerFilters({ filter: { q, tag, status, sort }, onChange, count }: SellerFiltersProps) {
  // Empty until the tags load. A tag selected before then, such as "vip", is listed as "vip (0)"
  // for that time.
  const { data: tagCounts = [] } = useQuery({ queryKey: qk.trackingTags, queryFn: endpoints.trackingTags });
  // The selected tag stays in the list, even if no seller has it anymore.
  const tagOptions =
    !tag || tagCounts.some((it) => it.tag === tag) ? tagCounts : [...tagCounts, { tag, sellers: 0 }];
  const toFilterValue = (value: string) => (value === ALL_OPTION ? "" : value);
  return (
    <Toolbar label="Seller filters">
      <ToolbarGroup label="Search" grow>
        <FilterSearch
          label="Search tracked sellers"
          placeholder="Name, seller ID, tag or note"
          value={q}
          onChange={(q) => onChange({ q })}
        />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup label="Filters and sort">
        <ToolbarSelect
          label="Tag"
          options={[
            [ALL_OPTION, "All tags"],
            ...tagOptions.map((it) => [it.tag, `${it.tag} (${it.sellers})`] as const),
          ]}
          value={tag || ALL_OPTION}
          onChange={(value) => onChange({ tag: toFilterValue(value) })}
        />
        <ToolbarSelect
          label="Status"
          options={STATUSES}
          value={status || ALL_OPTION}
          onChange={(value) => onChange({ status: toFilterValue(value) })}
        />
        <ToolbarSelect
          label="Sort"
          options={TRACKED_SELLER_SORTS}
          value={sort}
          onChange={(sort) => onChange({ sort })}
        />
      </ToolbarGroup>
      <ToolbarSpacer />
      {/* Reserves the space while a list loads. Otherwise, the controls would move with every keystroke. */}
      <span className="ml-auto min-w-22 pr-3 text-right text-ink-3 text-label">
        {count > 0 && formatCount(count, "seller")}
      </span>
    </Toolbar>
  );
}
