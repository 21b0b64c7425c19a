import { useQuery } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { DataKind } from "#ui/money/data-kind-badge.tsx";
import { withKeys } from "#ui/with-keys.ts";
import { dataSourceKey, dataSourcePlane, groupDataSources } from "./data-sources.ts";

export type DataSources = ReturnType<typeof useDataSources>;

export function useDataSources() {
  const { data, error, refetch } = useQuery({ queryKey: qk.dataSources, queryFn: endpoints.dataSources });
  const [kind, setKind] = useState<DataKind | null>(null);
  const [search, setSearch] = useState("");
  const [selectedKey, select] = useState<string | null>(null);
  const [remembered, setRemembered] = useState<ReadonlySet<string>>();

  const groups = useMemo(() => data && groupDataSources(data, kind, search), [data, kind, search]);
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
  const opened = remembered ?? new Set([...(groups?.keys() ?? [])].slice(0, 1));
  const isOpen = (feature: string) => isFiltering || opened.has(feature);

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
    select,
    isOpen,
    toggle: (feature: string) => setRemembered(withKeys(opened, [feature], !isOpen(feature))),
  };
}
