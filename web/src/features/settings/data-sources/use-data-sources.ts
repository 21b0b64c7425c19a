/*
 * Loads the data sources with one query and derives the filtered groups, the counts and the
 * selected row from its response. The filters, the selection and the open features are local state
 * and not part of the query key, so changing them sends no request.
 */
import { useQuery } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { addOrRemoveKeys } from "#ui/add-or-remove-keys.ts";
import type { DataKind } from "#ui/money/data-kind-badge.tsx";
import { dataSourceKey, dataSourcePlane, groupDataSources } from "./data-sources.ts";

/** Until the user opens or closes a feature, only the first one is open. */
function getInitiallyOpenFeatures(groups: ReturnType<typeof groupDataSources> | undefined) {
  const features = groups ? [...groups.keys()] : [];
  return new Set(features.slice(0, 1));
}

export type DataSources = ReturnType<typeof useDataSources>;

export function useDataSources() {
  const { data, error, refetch } = useQuery({ queryKey: qk.dataSources, queryFn: endpoints.dataSources });
  const [kind, setKind] = useState<DataKind | null>(null);
  const [search, setSearch] = useState("");
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  // Stays undefined until the first toggle, so the default can follow the groups. After that the
  // user's set counts, even if it is empty.
  const [userOpenFeatures, setUserOpenFeatures] = useState<ReadonlySet<string>>();

  const groups = useMemo(() => data && groupDataSources(data, kind, search), [data, kind, search]);
  // Counted from the unfiltered rows, so the numbers don't move while the user filters.
  const counts = useMemo(
    () =>
      data && {
        all: data.length,
        byKind: Map.groupBy(data, ({ klass }) => klass),
        byPlane: Map.groupBy(data, dataSourcePlane),
      },
    [data],
  );

  const isFiltering = kind !== null || search.trim() !== "";
  const openFeatures = userOpenFeatures ?? getInitiallyOpenFeatures(groups);
  // A filter shows its matches in every feature, but leaves the stored set alone.
  const isOpen = (feature: string) => isFiltering || openFeatures.has(feature);

  return {
    error,
    refetch,
    groups,
    counts,
    kind,
    setKind,
    search,
    setSearch,
    selected: data?.find((row) => dataSourceKey(row) === selectedKey),
    select: setSelectedKey,
    isOpen,
    toggle: (feature: string) =>
      setUserOpenFeatures(addOrRemoveKeys(openFeatures, [feature], !isOpen(feature))),
  };
}
