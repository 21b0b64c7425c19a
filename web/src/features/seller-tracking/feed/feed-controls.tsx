/*
 * Provides the filter toolbar of the product feed and the switch for its charts. The toolbar holds
 * no state: it shows `values` and reports each change through `set`. The chart switch takes no
 * props, because it reads and writes its setting through the functions in the chart settings
 * module.
 */
import { useId } from "react";
import { Label } from "#ui/controls/label.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import type { ListFilters } from "#ui/hooks/use-list.ts";
import { Toolbar, ToolbarGroup, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import { ToolbarSelect } from "../parts/toolbar-select.tsx";
import {
  FEED_AMAZON_OPTIONS,
  FEED_ELIGIBILITY_OPTIONS,
  FEED_SORT_OPTIONS,
  FEED_STATE_OPTIONS,
  type FeedFilters,
} from "./feed-texts.ts";
import { setFeedKeepaCharts, useFeedKeepaCharts } from "./use-keepa-charts.ts";

/**
 * `noteId` is the id of an element that describes the eligibility filter. The toolbar only refers
 * to it, so the caller has to render that element.
 */
interface FeedToolbarProps {
  filters: ListFilters<FeedFilters>;
  hasEligibility: boolean;
  noteId: string;
}

/**
 * Each control passes just its own field to `set`, so `set` must merge the change into the other
 * filters. The seller isn't among these controls; it is another field of the same filters. The
 * eligibility select appears only with `hasEligibility`, and hiding it doesn't reset its value.
 */
export const FeedToolbar = ({ filters: { values, set }, hasEligibility, noteId }: FeedToolbarProps) => (
  <Toolbar label="Product filters">
    <ToolbarGroup label="Search" grow>
      <FilterSearch
        label="Search products"
        placeholder="Title, brand or ASIN"
        value={values.q}
        onChange={(q) => set({ q })}
      />
    </ToolbarGroup>
    <div className="@max-[780px]:hidden">
      <ToolbarSeparator />
    </div>
    <ToolbarGroup label="Sort and filters">
      <ToolbarSelect
        label="Sort products"
        options={FEED_SORT_OPTIONS}
        value={values.sort}
        onChange={(sort) => set({ sort })}
      />
      <ToolbarSelect
        label="Product state"
        options={FEED_STATE_OPTIONS}
        value={values.state}
        onChange={(state) => set({ state })}
      />
      <ToolbarSelect
        label="Amazon on the listing"
        options={FEED_AMAZON_OPTIONS}
        value={values.amazon}
        onChange={(amazon) => set({ amazon })}
      />
      {hasEligibility && (
        <ToolbarSelect
          label="Your eligibility"
          describedBy={noteId}
          options={FEED_ELIGIBILITY_OPTIONS}
          value={values.eligibility}
          onChange={(eligibility) => set({ eligibility })}
        />
      )}
    </ToolbarGroup>
  </Toolbar>
);

/**
 * The switch and its label share a generated id, and the note's id is derived from it, so the
 * references stay unique if the switch is rendered more than once. The note changes with the
 * setting, since having charts on costs tokens.
 */
export function ChartSwitch() {
  const isOn = useFeedKeepaCharts();
  const id = useId();
  return (
    <div className="flex items-center gap-2.5 px-1">
      <Switch
        id={id}
        size="sm"
        aria-describedby={`${id}-note`}
        checked={isOn}
        onCheckedChange={setFeedKeepaCharts}
      />
      <Label htmlFor={id}>Charts</Label>
      <p id={`${id}-note`} className="text-ink-3 text-label">
        {isOn
          ? "Charts load from Keepa for the products you scroll to, not the whole page (about 1 Keepa token each, kept for a day)."
          : "Charts are off: turn them on to see price and rank history beside each product."}
      </p>
    </div>
  );
}
