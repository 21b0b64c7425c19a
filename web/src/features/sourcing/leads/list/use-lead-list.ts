/*
 * Loads the lead list with one query per plane and gives the page a single result, whether it
 * shows one plane or both merged. Small count requests feed the choice of plane, which decides the
 * queries that run and how their responses become a page. The last complete page is kept in state
 * to bridge the time until the next one arrives.
 */
import { useQuery } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { leadsQuery } from "#core/api/queries.ts";
import type { LeadFilterQuery, LeadListQuery, PlaneLead } from "#core/api/records/sourcing.ts";
import { planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { type LeadSort, toSortParam } from "./lead-filters.ts";
import { buildMergedPage, buildPlanePage, getRange, type LeadPage, type Paging } from "./lead-pages.ts";

/**
 * A shared constant, so that consumers get the same array on every render while nothing is loaded.
 */
const NO_LEADS: PlaneLead[] = [];

function useLeadCount(plane: DataPlane) {
  // The extra counts entry keeps this cache key apart from that of a list request with a limit of
  // 1.
  const query = useQuery({
    queryKey: qk.leads({ limit: 1, counts: true }, plane),
    queryFn: () => endpoints.leads({ limit: 1 }, plane),
  });
  return planeCount(query, ({ total }) => total);
}

const useLeads = (query: LeadListQuery, plane: DataPlane, enabled: boolean) =>
  useQuery({ ...leadsQuery(query, plane), enabled });

export type LeadList = ReturnType<typeof useLeadList>;

/** Loads one page of leads, from the chosen plane or from both as one list. */
export function useLeadList(filters: LeadFilterQuery, sort: LeadSort, { page, size }: Paging) {
  const counts = { amazon: useLeadCount("amazon"), keepa: useLeadCount("keepa") };
  const planeChoice = useRecordPlane(counts);
  const { plane, merged } = planeChoice;
  const source = merged ? ("both" as const) : plane;
  const planes: DataPlane[] = merged ? ["amazon", "keepa"] : [plane];

  // Page 2 (the third) with 50 leads requests limit 50 and offset 100 from one plane, but limit
  // 150 and offset 0 when merged.
  const query = { ...filters, sort: toSortParam(sort), ...getRange({ page, size }, merged) };
  // Hooks must run on every render, so both are called and the plane that isn't needed is
  // disabled.
  const queryByPlane = {
    amazon: useLeads(query, "amazon", source !== "keepa"),
    keepa: useLeads(query, "keepa", source !== "amazon"),
  };
  const queries = planes.map((key) => queryByPlane[key]);
  const amazonLeads = queryByPlane.amazon.data;
  const keepaLeads = queryByPlane.keepa.data;
  // The result must keep its identity while its inputs are unchanged. Line by line building on
  // every render would make the state update below repeat endlessly, so sort must be a stable
  // object too.
  const loadedPage = useMemo(() => {
    if (merged)
      return amazonLeads && keepaLeads && buildMergedPage(amazonLeads, keepaLeads, sort, { page, size });
    const planeLeads = plane === "amazon" ? amazonLeads : keepaLeads;
    return planeLeads && buildPlanePage(planeLeads, plane);
  }, [amazonLeads, keepaLeads, merged, plane, sort, page, size]);

  // Keep showing the previous page until the new one has completely loaded.
  const [lastPage, setLastPage] = useState<{ source: string; page: LeadPage }>();
  if (loadedPage && loadedPage !== lastPage?.page) setLastPage({ source, page: loadedPage });
  // A failed refetch doesn't count as an error while that plane still has data to show.
  const error =
    queries.find((planeQuery) => planeQuery.data === undefined && planeQuery.error)?.error ?? null;
  // A page from another source is never reused, so Amazon leads don't appear under Keepa during a
  // switch.
  const previousPage = lastPage?.source === source ? lastPage.page : undefined;
  const shownPage = loadedPage ?? (error ? undefined : previousPage);

  return {
    ...planeChoice,
    source,
    /** Identifies the request. Changes with the page, the sort order and the filters. */
    requestKey: JSON.stringify([source, query]),
    planes,
    counts,
    items: shownPage?.items ?? NO_LEADS,
    total: shownPage?.total ?? 0,
    stages: shownPage?.stages ?? null,
    roi: shownPage?.roi ?? { avg: null, count: 0 },
    isTruncated: shownPage?.isTruncated ?? false,
    /** False while a previous page is still shown. */
    isCurrent: loadedPage !== undefined,
    isLoading: !shownPage && !error,
    isFetching: queries.some(({ isFetching }) => isFetching),
    error,
    refetch() {
      for (const planeQuery of queries) void planeQuery.refetch();
    },
  };
}
