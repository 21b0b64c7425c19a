/*
 * Renders the filter bar above the listings, with search, facets, Buy Box segments and saved
 * views. These controls keep no filter state of their own: they read the shared `table` and write
 * back to it, and the facets are translated on the way by the functions of the table model. Saved
 * views are created, renamed and deleted through separate requests, and the active view changes
 * only after a request succeeds.
 */
import { repricerApi } from "#core/api/operations/repricer.ts";
import type { RepricerView } from "#core/api/records/repricer.ts";
import { FilterBar } from "#ui/filter/filter-bar.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { createRecordReader, sendEdit } from "#ui/form/read-then-write.ts";
import { ViewsMenu } from "#ui/overlay/views-menu.tsx";
import { TableViewOptions } from "#ui/table/table-view-options.tsx";
import { useRepricerStrategies } from "../parts/queries.ts";
import { useRepricerWrite } from "../parts/requests.ts";
import {
  buyBoxSegments,
  DEFAULT_REPRICER_FILTERS,
  fromRepricerFacetValues,
  repricerFacetDefs,
  toRepricerFacetValues,
} from "./table-model.ts";
import type { RepricerTable } from "./use-repricer-table.ts";

/**
 * Clearing the filters keeps `buy_box`, because that is chosen in the segments and not in the
 * facets. Marketplaces, strategies and segment counts come from requests, so the bar also has to
 * work while they are undefined.
 */
export function ListingsToolbar({ table }: { table: RepricerTable }) {
  const {
    filters,
    setFilters,
    list: { data },
  } = table;
  const strategies = useRepricerStrategies().data;
  return (
    <FilterBar
      label="Listing filters"
      search={{
        value: filters.q,
        onChange: table.setSearch,
        placeholder: "Search SKU, ASIN, title or note",
        label: "Search the repricer",
      }}
      facets={repricerFacetDefs(data?.marketplaces ?? [], strategies ?? [])}
      maxVisibleFacets={4}
      values={toRepricerFacetValues(filters)}
      onFacetsChange={(values) => setFilters(fromRepricerFacetValues(values, filters))}
      onClear={() => setFilters({ ...DEFAULT_REPRICER_FILTERS, buy_box: filters.buy_box })}
      views={<SavedViews table={table} />}
      viewOptions={<TableViewOptions />}
      segments={
        <SegmentedFilter
          label="Buy Box status"
          items={buyBoxSegments(data?.counts)}
          value={filters.buy_box}
          onChange={(buy_box) => setFilters({ ...filters, buy_box })}
        />
      }
    />
  );
}

function SavedViews({
  table: { views, filters, sort, columns, activeViewId, setActiveViewId, applyView },
}: {
  table: RepricerTable;
}) {
  const savedViews = views.data ?? [];
  // The ids come from the menu, which is built from this same list, so a view is expected to be
  // found. Any other caller must make sure of that, because the `!` checks nothing at run time.
  const getView = (id: string) => savedViews.find((view) => view.id === id)!;
  const create = useRepricerWrite({
    send: repricerApi.createView,
    successMessage: (_, { name }) => `Saved the view “${name}”.`,
    // The id comes from the service, so the new view can become the active one only now.
    onSuccess: ({ id }) => setActiveViewId(id),
    errorMessage: "Couldn't save the view",
  });
  const rename = useRepricerWrite({
    // An update takes the name, the default flag and the config together, so a rename has to send
    // all three. Only the name comes from the user's input; the other two come from the record
    // that `sendEdit` passes in, not from the list on screen.
    send: ({ id, name }: Pick<RepricerView, "id" | "name">) =>
      sendEdit(
        id,
        { edited: { ...getView(id), name }, original: getView(id) },
        createRecordReader(repricerApi.views, id, (view) => view),
        ({ is_default, config }) => repricerApi.updateView(id, { name, is_default, config }),
      ),
    successMessage: (_, { name }) => `Renamed the view to “${name}”.`,
  });
  const remove = useRepricerWrite({
    // Takes the whole view and not just its id, so that the message can still name it after it is
    // gone.
    send: ({ id }: RepricerView) => repricerApi.deleteView(id),
    successMessage: (_, { name }) => `Deleted the view “${name}”.`,
    // Compares with the view that is active when the deletion finishes. If the user has applied
    // another view in the meantime, that one stays active.
    onSuccess: (_, { id }) => setActiveViewId((active) => (active === id ? null : active)),
  });
  return (
    <ViewsMenu
      views={savedViews.map(({ id, name, is_default }) => ({ id, name, isDefault: is_default }))}
      loading={views.isLoading}
      error={views.isLoadingError}
      activeId={activeViewId}
      onApply={(id) => applyView(getView(id))}
      onSave={(name, { isDefault }) =>
        create.runAsync({ name, is_default: isDefault, config: { filters, sort, columns } })
      }
      savePending={create.pending}
      onRename={(id, name) => rename.runAsync({ id, name })}
      onDelete={(id) => remove.run(getView(id))}
      defaultOption="Open the repricer with this view"
      copy={{
        save: "Save the current view…",
        saveDescription: "Filters, sort and visible columns, saved for you (teammates keep their own).",
        namePlaceholder: "Losing the Buy Box",
      }}
    />
  );
}
