/*
 * Shows the filter bar, date range filters and a list grouped by day, all without a server. A
 * query client of its own is filled with saved searches at import, and Demo provides it to
 * everything below. LeadsFilterBar owns the filter state and hands values and setters to
 * FilterBar; loading a saved search replaces those same values. The facet definitions, the saved
 * filters and EXTREME_FILTERS depend on each other through facet ids and lowercase option values.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { Download, Plus } from "lucide-react";
import { useState } from "react";
import { qk } from "#core/api/endpoints.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { ANY_DATE, type DateRange, presetDateRange } from "../filter/date-range.ts";
import { DateRangeFilter } from "../filter/date-range-filter.tsx";
import { groupByDay } from "../filter/day-groups.ts";
import type { FacetDef, FacetValues } from "../filter/facets.ts";
import { FilterBar } from "../filter/filter-bar.tsx";
import { SavedSearchesMenu } from "../filter/saved-searches-menu.tsx";
import { SegmentedFilter } from "../filter/segmented-filter.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Derives each value by lowercasing its label, so filters elsewhere must use that form, such as
 * "kitchen & dining accessories". Counts fall quickly with position: 1840, 920, 368, 184, and 22
 * for the tenth option, which gives a mix of large and small numbers.
 */
const createOptions = (...labels: string[]) =>
  labels.map((label, index) => ({
    value: label.toLowerCase(),
    label,
    count: Math.round(1840 / (index * index + 1)),
  }));

/**
 * The ids are the keys of FacetValues. In the values used here, a multi facet holds a list, a
 * single facet holds one string, and a range holds min and max as text. Brand has no options,
 * which covers a facet whose choices aren't known.
 */
const FACETS: FacetDef[] = [
  {
    id: "stage",
    label: "Stage",
    kind: "multi",
    options: createOptions("Discovered", "Researching", "Sourcing"),
  },
  { id: "channel", label: "Fulfillment", kind: "single", options: createOptions("FBA", "FBM", "Unknown") },
  { id: "margin", label: "Margin", kind: "range", unit: "percent" },
  { id: "price", label: "Price", kind: "range", unit: "money" },
  {
    id: "category",
    label: "Category",
    kind: "multi",
    options: createOptions(
      "Kitchen & Dining Accessories",
      "Tools",
      "Toys & Games",
      "Office",
      "Pet Supplies",
      "Garden",
      "Automotive",
      "Baby",
      "Musical Instruments",
      "Industrial & Scientific",
    ),
  },
  { id: "brand", label: "Brand", kind: "multi" },
];

/**
 * The null value stands for no stage filter and matches the initial state in LeadsFilterBar. Its
 * count is the sum of the others: 1840 + 920 + 184 + 0 = 2944.
 */
const STAGES = [
  { value: null, label: "All", count: 2944 },
  { value: "new", label: "New", count: 1840 },
  { value: "buying", label: "Buying", count: 920 },
  { value: "bought", label: "Bought", count: 184 },
  { value: "dropped", label: "Dropped", count: 0 },
];

/** Sample responses, because the gallery has no server. */
const queryClient = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } });
// The key must be the one for "leads", the kind passed to SavedSearchesMenu, or the menu won't
// find these entries. With an infinite staleTime the seeded data stays fresh, so mounting a reader
// doesn't trigger a refetch. The second search has a very long name to test wrapping, and its
// empty max leaves the margin open at the top.
queryClient.setQueryData<SavedSearch[]>(qk.saved("leads"), [
  { id: "1", name: "Weekly picks", kind: "leads", filters: { stage: ["discovered"], channel: "fba" } },
  {
    id: "2",
    name: "Kitchen leads above 15 % that nobody in the whole team has looked at since last spring",
    kind: "leads",
    filters: { margin: { min: "15", max: "" }, category: ["kitchen & dining accessories"] },
  },
]);

/**
 * The bar is fully controlled: text, facet values, dates and stage live here. "initial" is read
 * only on the first render, so a later change to that prop has no effect.
 */
function LeadsFilterBar({ initial = {} }: { initial?: FacetValues }) {
  const [text, setText] = useState("");
  const [values, setValues] = useState(initial);
  const [created, setCreated] = useState<DateRange>(presetDateRange("30d"));
  const [stage, setStage] = useState<string | null>(null);
  return (
    <FilterBar
      className="w-full"
      search={{ value: text, onChange: setText, placeholder: "Search leads" }}
      facets={FACETS}
      values={values}
      onFacetsChange={setValues}
      maxVisibleFacets={3}
      onClear={() => {
        setText("");
        // Resets to no filters, not to "initial", so the bar that starts with EXTREME_FILTERS ends
        // up without facet values too.
        setValues({});
      }}
      views={
        <SavedSearchesMenu
          kind="leads"
          current={{ ...values }}
          onLoad={(saved) => setValues(saved as FacetValues)}
        />
      }
      exportMenu={
        <Button size="sm">
          <Download aria-hidden="true" />
          Export
        </Button>
      }
      actions={
        <Button size="sm" variant="primary">
          <Plus aria-hidden="true" />
          Add lead
        </Button>
      }
      segments={<SegmentedFilter label="Stage" items={STAGES} value={stage} onChange={setStage} />}
    >
      <DateRangeFilter label="Created" value={created} onChange={setCreated} />
    </FilterBar>
  );
}

/**
 * Only the first filter shows the shared state. The others have fixed values that cover a preset,
 * a range across New Year, a range without a start and a disabled filter.
 */
function DateRangeFilters() {
  const [range, setRange] = useState<DateRange>(ANY_DATE);
  return (
    <>
      <DateRangeFilter value={range} onChange={setRange} />
      <DateRangeFilter label="Ordered" value={presetDateRange("qtd")} onChange={setRange} />
      <DateRangeFilter value={{ from: "2024-12-20", to: "2025-01-05" }} onChange={setRange} />
      <DateRangeFilter value={{ from: null, to: "2024-03-09" }} onChange={setRange} />
      <DateRangeFilter disabled value={ANY_DATE} emptyLabel="Any order date" onChange={setRange} />
    </>
  );
}

const HOUR = 3_600_000;
/**
 * Each entry is an age in hours and a text, newest first: 0.1 is six minutes ago and 24 * 40 is 40
 * days ago. The hours also serve as React keys, so they must differ within a day.
 */
const EVENTS = [
  [0.1, "Price of Oak cutting board fell by 4%"],
  [0.2, "Two sellers joined Oak cutting board"],
  [26, "Desk lamp is out of stock"],
  [24 * 40, "Desk lamp has a new rank"],
] as const;

/**
 * Ages become timestamps at render time, so the list stays recent whenever it is opened. The
 * grouping depends on the clock: shortly after midnight, the entries from 6 and 12 minutes ago can
 * fall on different days.
 */
const DayGroups = () => (
  <div className="grid gap-4">
    {groupByDay(EVENTS, ([hours]) => new Date(Date.now() - hours * HOUR).toISOString()).map((group) => (
      <section key={group.key}>
        <h3 className="font-medium text-ink-2 text-label">
          {group.label} · {formatInteger(group.items.length)}
        </h3>
        {group.items.map(([hours, text]) => (
          <p key={hours}>{text}</p>
        ))}
      </section>
    ))}
  </div>
);

/**
 * Pushes the bar to its limits: every stage is selected, the brand isn't among any options, and
 * the bounds are beyond normal numbers. Number("1e400") is Infinity, and the minimum is far
 * outside the safe integer range.
 */
const EXTREME_FILTERS: FacetValues = {
  stage: ["discovered", "researching", "sourcing"],
  margin: { min: "-99999999999999999999", max: "1e400" },
  category: ["kitchen & dining accessories", "tools"],
  brand: ["a brand that no longer has any rows to show here"],
};

/**
 * The nearest provider wins in React, so everything in here reads the seeded client, even inside
 * another QueryClientProvider.
 */
const Demo = () => (
  <QueryClientProvider client={queryClient}>
    <Specimen name="Filter bar">
      <LeadsFilterBar />
    </Specimen>
    <Specimen name="Many filters">
      <LeadsFilterBar initial={EXTREME_FILTERS} />
    </Specimen>
    <Specimen name="Only a search">
      <FilterBar
        className="w-full"
        search={{ value: "", onChange() {}, placeholder: "Search suppliers", slash: false }}
      />
    </Specimen>
    <Specimen name="Date range">
      <DateRangeFilters />
    </Specimen>
    <Specimen name="Days in a list">
      <DayGroups />
    </Specimen>
  </QueryClientProvider>
);

export default { title: "Filters", order: 102, Demo };
