import { endpoints, qk } from "#core/api/endpoints.ts";
import { buildBrandsCsv } from "#features/sellers/brands-csv.ts";
import { useListAnswer, useListFilters } from "#ui/hooks/use-list.ts";
import { useExistingPage } from "#ui/table/use-existing-page.ts";
import { saveCsvText } from "../parts/brand-actions.ts";
import {
  BRAND_PAGE_SIZE,
  type BrandList,
  brandFiltersToQuery,
  countActiveBrandFilters,
  hasInvalidBrandFilter,
} from "./brand-filters.ts";

export type ObservedBrands = ReturnType<typeof useObservedBrands>;

export function useObservedBrands(initial: BrandList) {
  const controls = useListFilters(initial, { typed: ["q"] });
  const { q, filters, sort, desc, page } = controls.asked;
  const isInvalid = hasInvalidBrandFilter(filters);
  const query = {
    q: q.trim() || undefined,
    ...brandFiltersToQuery(filters),
    sort,
    desc,
    page: page + 1,
    page_size: BRAND_PAGE_SIZE,
  };
  const list = useListAnswer(controls.asked, {
    // If a filter is invalid, this query is disabled, so the previous results stay on screen.
    queryKey: qk.brands(isInvalid ? { isInvalid } : query),
    queryFn: () => endpoints.brands(query),
    enabled: !isInvalid,
  });
  const { answer, shown } = list;
  const rows = answer?.items ?? [];
  const pastEnd = useExistingPage({
    page,
    pageSize: BRAND_PAGE_SIZE,
    total: answer?.total ?? 0,
    count: rows.length,
    onPage: controls.setPage,
  });
  const updating = list.updating && !isInvalid;

  return {
    controls,
    list,
    rows,
    isInvalid,
    updating,
    loading: list.loading || pastEnd,
    page: isInvalid ? shown.page : page,
    filtered: shown.q !== "" || countActiveBrandFilters(shown.filters) > 0,
    canExport: rows.length > 0 && !updating,
    exportPage: () =>
      answer &&
      saveCsvText(`zanquill-brands-page-${shown.page + 1}.csv`, buildBrandsCsv(rows, answer.coverage_note)),
  };
}
