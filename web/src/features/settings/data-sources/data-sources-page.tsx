/*
 * Lays out the data sources page: the filters, an explanation of the classes, and the matching
 * sources in groups beside an inspector. The single `useDataSources` call in the panel supplies
 * the search, the class filter, the open groups and the selection, and the child components read
 * and change them through its result. When there is no group to list, a fallback shows the
 * loading, error or empty state instead.
 */
import { Button } from "#ui/controls/button.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { DataKindBadge } from "#ui/money/data-kind-badge.tsx";
import { SplitView } from "#ui/page/split-view.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { DataSourceDetails } from "./data-source-details.tsx";
import { DATA_KIND_TEXTS } from "./data-sources.ts";
import { FeatureGroup } from "./feature-group.tsx";
import { type DataSources, useDataSources } from "./use-data-sources.ts";

export const DataSourcesPage = () => (
  <SettingsFrame>
    <DataSourcesPanel />
  </SettingsFrame>
);

function DataSourcesPanel() {
  const sources = useDataSources();
  // `groups` is missing until there are rows to group, and an empty map when nothing matches.
  // `groups?.size` is falsy for both, and the fallback tells them apart. `selected` is separate
  // from `groups`, so the inspector can show a source whose row the filters hide, as long as some
  // other group is listed.
  const { groups, selected } = sources;
  return (
    <>
      <DataSourceFilters sources={sources} />
      <Disclosure summary="What the classes mean">
        <dl className="grid grid-cols-[repeat(auto-fill,minmax(15rem,1fr))] gap-x-6 gap-y-3 pl-5">
          {DATA_KIND_TEXTS.map(({ kind, label, explanation }) => (
            <div key={kind}>
              <dt>
                <DataKindBadge kind={kind}>{label}</DataKindBadge>
              </dt>
              <dd className="text-ink-3 text-label">{explanation}</dd>
            </div>
          ))}
        </dl>
      </Disclosure>
      {groups?.size ? (
        <SplitView
          storageKey="data-sources"
          defaultWidth={360}
          inspectorLabel="Source details"
          onClose={() => sources.select(null)}
          inspector={selected && <DataSourceDetails row={selected} />}
          list={
            <Surface as="div" padding="none" className="overflow-clip">
              {[...groups].map(([feature, rows]) => (
                <FeatureGroup key={feature} feature={feature} rows={rows} sources={sources} />
              ))}
            </Surface>
          }
        />
      ) : (
        <Surface as="div">
          <DataSourcesFallback sources={sources} />
        </Surface>
      )}
    </>
  );
}

/**
 * Before the rows load, `counts &&` leaves a class count undefined. Once they are loaded, a class
 * without rows gets 0, so unknown and none stay distinct. The "All" item has the value null, which
 * `groupDataSources` takes as no class filter.
 */
function DataSourceFilters({
  sources: { counts, search, setSearch, kind, setKind },
}: {
  sources: DataSources;
}) {
  // Null is a real key here: it holds the sources that belong to neither provider. A plane without
  // sources has no entry in the map and counts as 0.
  const countByPlane = (plane: "amazon" | "keepa" | null) => counts?.byPlane.get(plane)?.length ?? 0;
  // The line with the counts is a polite live region, so screen readers announce its changes
  // without breaking in. Its marks are decorative because the text beside them already names the
  // provider.
  return (
    <div className="grid gap-3">
      <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
        <FilterSearch
          label="Search data sources"
          placeholder="Search features, metrics, APIs"
          value={search}
          onChange={setSearch}
        />
        <p
          aria-live="polite"
          className="flex flex-wrap gap-x-4 text-ink-2 text-label *:flex *:items-center *:gap-1.5"
        >
          {counts && (
            <>
              <span>
                <PlaneMark plane="amazon" decorative essential />
                {countByPlane("amazon")} Amazon
              </span>
              <span>
                <PlaneMark plane="keepa" decorative essential />
                {countByPlane("keepa")} Keepa
              </span>
              <span>{countByPlane(null)} neither Amazon nor Keepa</span>
            </>
          )}
        </p>
      </div>
      <SegmentedFilter
        label="Filter by class"
        className="flex-wrap *:px-2! *:text-label!"
        hidesCounts
        value={kind}
        onChange={setKind}
        items={[
          { value: null, label: "All", count: counts?.all },
          ...DATA_KIND_TEXTS.map(({ kind, label }) => ({
            value: kind,
            label,
            count: counts && (counts.byKind.get(kind)?.length ?? 0),
          })),
        ]}
      />
    </div>
  );
}

function DataSourcesFallback({
  sources: { groups, error, refetch, setSearch, setKind },
}: {
  sources: DataSources;
}) {
  // Without groups, the cause is a failed or unfinished load, and only the error can tell which.
  // An empty map goes on to the empty state below, where a retry would be of no use but clearing
  // the filters may help.
  if (!groups)
    return error ? (
      <ErrorState dataName="the data sources" error={error} onRetry={refetch} />
    ) : (
      <TableSkeleton rows={8} />
    );
  // A row must pass both the search and the class filter, so resetting just one of them could
  // still leave the list empty.
  const clearFilters = () => {
    setSearch("");
    setKind(null);
  };
  return (
    <EmptyState
      title="No matching data sources"
      actions={
        <Button size="sm" variant="secondary" onClick={clearFilters}>
          Show every source
        </Button>
      }
    >
      Clear the search or the class filter.
    </EmptyState>
  );
}
