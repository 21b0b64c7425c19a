import { useRef, useState } from "react";
import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import type {
  AmazonBrandSearchRequest,
  AmazonBrandSearchResult,
  BrandSearchHit,
  KeepaBrandSearchResult,
} from "#core/api/records/brands.ts";
import { categoryName } from "#features/sellers/keepa-category-picker.tsx";
import { useDiscoveryStatus } from "#features/sellers/use-discovery-status.ts";
import { useKeepaRequest } from "#features/sellers/use-keepa-request.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { useResultsInSight } from "#ui/page/use-results-in-sight.ts";
import {
  asCatalogHit,
  type BrandDiscoverInitial,
  type BrandSearchForm,
  chooseSource,
  keepaHits,
  type LastBrandSearch,
  mergeHits,
  modeOf,
} from "./brand-search.ts";

/** Keeps each response with its search. Paging continues that search, even if the form has changed. */
function useKeepaSearch() {
  const [shown, setShown] = useState<{ search: LastBrandSearch; answer: KeepaBrandSearchResult }>();
  const request = useKeepaRequest(
    {
      key: ["brands", "search"],
      send: ({ search, page }: { search: LastBrandSearch; page: number }, confirm) =>
        endpoints.searchBrandsKeepa({
          mode: modeOf(search),
          query: search.category ? (search.category.name ?? "") : search.query,
          category_id: search.category?.id ?? null,
          page,
          confirm,
        }),
    },
    (answer, { search }) => setShown({ search, answer }),
  );
  return { ...request, shown };
}

function useCatalogSearch() {
  const [shown, setShown] = useState<{
    query: string;
    answer: AmazonBrandSearchResult;
    rows: BrandSearchHit[];
  }>();
  const latest = useRef<AmazonBrandSearchRequest>(undefined);
  const isLatest = ({ query, page_token }: AmazonBrandSearchRequest) =>
    query === latest.current?.query && page_token === latest.current.page_token;
  const request = useWrite({
    send: endpoints.searchBrandsAmazon,
    fails: "Amazon catalog search failed. Try again in a minute.",
    onSuccess(answer, asked) {
      if (!isLatest(asked)) return;
      const hits = answer.hits.map(asCatalogHit);
      setShown((before) => ({
        query: asked.query,
        answer,
        rows: asked.page_token && before ? mergeHits(before.rows, hits) : hits,
      }));
    },
  });
  function run(query: string, page_token: string | null): void {
    latest.current = { query, page_token };
    request.run(latest.current);
  }
  return { run, shown, pending: request.running.some(isLatest) };
}

export type BrandSearchState = ReturnType<typeof useBrandSearch>;

export function useBrandSearch(initial: BrandDiscoverInitial) {
  const { status, hasKeepa, hasAmazon } = useDiscoveryStatus();
  const available = { keepa: hasKeepa, amazon: hasAmazon };
  const source = chooseSource(initial.source, available);
  const isKeepa = source === "keepa";

  const [filled, setFilled] = useState({ initial, form: initial });
  if (filled.initial !== initial) setFilled({ initial, form: initial });
  const form: BrandSearchForm = { ...filled.form, mode: isKeepa ? filled.form.mode : "name" };

  const [last, setLast] = useState<LastBrandSearch>();
  const keepa = useKeepaSearch();
  const catalog = useCatalogSearch();

  const keepaAnswer = isKeepa ? keepa.shown?.answer : undefined;
  const catalogAnswer = isKeepa ? undefined : catalog.shown?.answer;
  const inSight = useResultsInSight<HTMLDivElement>(keepaAnswer ?? catalogAnswer);

  function send(search: LastBrandSearch, page = 0): void {
    setLast(search);
    if (search.source === "keepa") void keepa.run({ search, page });
    else catalog.run(search.query, null);
  }

  function submitBrandSearch(text: string): void {
    const { mode, category } = form;
    if (!available[source]) return;
    function press(search: Parameters<typeof send>[0]): void {
      inSight.expect(true);
      send(search);
    }
    if (mode === "category" && category) press({ source, query: categoryName(category), category });
    else if (mode === "category") toast.error("Choose a category first");
    else if (text.trim().length < 2) toast.error("Enter at least two characters");
    else press({ source, query: text.trim(), category: null });
  }

  return {
    status,
    source,
    isAvailable: available[source],
    form,
    change: (changes: Partial<BrandSearchForm>) =>
      setFilled((now) => ({ ...now, form: { ...now.form, ...changes } })),
    submit: submitBrandSearch,
    last,
    searching: isKeepa ? keepa.pending : catalog.pending,
    /** The search that the rows belong to, or undefined before the first response. */
    answered: isKeepa ? keepa.shown?.search.query : catalog.shown?.query,
    hits: (isKeepa ? keepa.shown && keepaHits(keepa.shown.answer) : catalog.shown?.rows) ?? [],
    keepaAnswer,
    catalogAnswer,
    /** The ref for the element around the results. */
    area: inSight.area,
    goToPage: (page: number) => keepa.shown && send(keepa.shown.search, page),
    loadMore: () => catalog.shown && catalog.run(catalog.shown.query, catalog.shown.answer.next_page_token),
    tokenDialog: keepa.dialog,
  };
}
