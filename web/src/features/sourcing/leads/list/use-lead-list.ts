import { useQuery } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { leadsQuery } from "#core/api/queries.ts";
import type { LeadFilterQuery, LeadListQuery, PlaneLead } from "#core/api/records/sourcing.ts";
import { planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { type LeadSort, sortText } from "./lead-filters.ts";
import { type LeadPage, mergedPage, type Paging, pageOfPlane, rangeOf } from "./lead-pages.ts";

const NO_LEADS: PlaneLead[] = [];

function useLeadCount(plane: DataPlane) {
  const read = useQuery({
    queryKey: qk.leads({ limit: 1, counts: true }, plane),
    queryFn: () => endpoints.leads({ limit: 1 }, plane),
  });
  return planeCount(read, ({ total }) => total);
}

const useLeads = (query: LeadListQuery, plane: DataPlane, enabled: boolean) =>
  useQuery({ ...leadsQuery(query, plane), enabled });

export type LeadList = ReturnType<typeof useLeadList>;

/** Loads one page of leads, from the chosen plane or from both as one list. */
export function useLeadList(filters: LeadFilterQuery, sort: LeadSort, { page, size }: Paging) {
  const counts = { amazon: useLeadCount("amazon"), keepa: useLeadCount("keepa") };
  const choice = useRecordPlane(counts);
  const { plane, merged } = choice;
  const source = merged ? ("both" as const) : plane;
  const planes: DataPlane[] = merged ? ["amazon", "keepa"] : [plane];

  const query = { ...filters, sort: sortText(sort), ...rangeOf({ page, size }, merged) };
  const byPlane = {
    amazon: useLeads(query, "amazon", source !== "keepa"),
    keepa: useLeads(query, "keepa", source !== "amazon"),
  };
  const reads = planes.map((one) => byPlane[one]);
  const [first, second] = reads.map(({ data }) => data);
  const answered = useMemo(() => {
    if (!merged) return first && pageOfPlane(first, plane);
    return first && second && mergedPage(first, second, sort, { page, size });
  }, [first, second, merged, plane, sort, page, size]);

  // Keep showing the previous page until the new one has completely loaded.
  const [last, setLast] = useState<{ source: string; answered: LeadPage }>();
  if (answered && answered !== last?.answered) setLast({ source, answered });
  const error = reads.find((read) => read.data === undefined && read.error)?.error ?? null;
  const shown = answered ?? (!error && last?.source === source ? last.answered : undefined);

  return {
    ...choice,
    source,
    /** Identifies the request. Changes with the page, the sort order and the filters. */
    question: JSON.stringify([source, query]),
    planes,
    counts,
    items: shown?.items ?? NO_LEADS,
    total: shown?.total ?? 0,
    stages: shown?.stages ?? null,
    roi: shown?.roi ?? { avg: null, count: 0 },
    truncated: shown?.truncated ?? false,
    /** False while a previous page is still shown. */
    isCurrent: answered !== undefined,
    isLoading: !shown && !error,
    isFetching: reads.some(({ isFetching }) => isFetching),
    error,
    refetch() {
      for (const read of reads) void read.refetch();
    },
  };
}
