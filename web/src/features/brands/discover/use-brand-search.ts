/*
 * Runs brand searches against Keepa or the Amazon catalog and offers both through one state
 * object, BrandSearchState. Submitting checks the form, records the search and hands it to the
 * hook for the current source. Each hook keeps its own last response, and the returned object
 * exposes the current source's. Both hooks are called on every render, as React's rules require.
 * Keepa pages replace one another, while catalog pages build up into one list.
 */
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
import { useScrollToResults } from "#ui/page/use-scroll-to-results.ts";
import {
  type BrandDiscoverInitial,
  type BrandSearchForm,
  chooseSource,
  getKeepaHits,
  getSearchMode,
  type LastBrandSearch,
  mergeHits,
  toCatalogHit,
} from "./brand-search.ts";

/** Keeps each response with its search. Paging continues that search, even if the form has changed. */
function useKeepaSearch() {
  // Changes only on success, so the earlier rows stay in place while another search runs or if it
  // fails.
  const [result, setResult] = useState<{ search: LastBrandSearch; response: KeepaBrandSearchResult }>();
  const request = useKeepaRequest(
    {
      key: ["brands", "search"],
      // A category search sends the category's own name, or an empty string if it has none. It
      // doesn't send search.query, which holds the display text from categoryName.
      send: ({ search, page }: { search: LastBrandSearch; page: number }, confirm) =>
        endpoints.searchBrandsKeepa({
          mode: getSearchMode(search),
          query: search.category ? (search.category.name ?? "") : search.query,
          category_id: search.category?.id ?? null,
          page,
          confirm,
        }),
    },
    (response, { search }) => setResult({ search, response }),
  );
  return {
    ...request,
    result,
    query: result?.search.query,
    hits: result ? getKeepaHits(result.response) : [],
  };
}

function useCatalogSearch() {
  const [result, setResult] = useState<{
    query: string;
    response: AmazonBrandSearchResult;
    rows: BrandSearchHit[];
  }>();
  // A ref, so that onSuccess sees the newest request even when its callback comes from an earlier
  // render.
  const latestRequest = useRef<AmazonBrandSearchRequest>(undefined);
  // The token is compared as well as the query, because two pages of the same search differ only
  // in their token.
  const isLatest = ({ query, page_token }: AmazonBrandSearchRequest) =>
    query === latestRequest.current?.query && page_token === latestRequest.current.page_token;
  const request = useWrite({
    send: endpoints.searchBrandsAmazon,
    errorMessage: "Amazon catalog search failed. Try again in a minute.",
    onSuccess(response, sentRequest) {
      // Drops the answer to a request that has been replaced. If "acme" is still loading when
      // "zeta" is sent, the late "acme" rows must not overwrite those for "zeta".
      if (!isLatest(sentRequest)) return;
      const hits = response.hits.map(toCatalogHit);
      // A page token means the response continues the rows already held, so they are merged.
      // Without one it is a new search, and its hits replace the old rows.
      setResult((previous) => ({
        query: sentRequest.query,
        response,
        rows: sentRequest.page_token && previous ? mergeHits(previous.rows, hits) : hits,
      }));
    },
  });
  // The ref is set before the request starts, so that isLatest already recognizes it as the
  // current one.
  function run(query: string, page_token: string | null = null): void {
    latestRequest.current = { query, page_token };
    request.run(latestRequest.current);
  }
  // Only the latest request counts as pending, so the loading state ends with it even if a
  // replaced one is still running.
  return {
    run,
    result,
    query: result?.query,
    hits: result?.rows ?? [],
    pending: request.pendingInputs.some(isLatest),
  };
}

export type BrandSearchState = ReturnType<typeof useBrandSearch>;

export function useBrandSearch(initial: BrandDiscoverInitial) {
  const { status, hasKeepa, hasAmazon } = useDiscoveryStatus();
  const available = { keepa: hasKeepa, amazon: hasAmazon };
  // Worked out on each render, so the source can change when the discovery status changes.
  const source = chooseSource(initial.source, available);
  const isKeepa = source === "keepa";

  const [formState, setFormState] = useState({ initial, form: initial });
  // Resets the form during rendering when the caller passes a different initial object, so the old
  // values are never painted. The check is by identity: a new object with equal values also
  // discards the user's edits, so the caller must keep it stable.
  if (formState.initial !== initial) setFormState({ initial, form: initial });
  // Only the exposed mode is forced to "name" for Amazon. The stored mode survives and applies
  // again if the source returns to Keepa.
  const form: BrandSearchForm = { ...formState.form, mode: isKeepa ? formState.form.mode : "name" };

  const [lastSearch, setLastSearch] = useState<LastBrandSearch>();
  const keepaSearch = useKeepaSearch();
  const catalogSearch = useCatalogSearch();

  const currentSearch = isKeepa ? keepaSearch : catalogSearch;
  const resultsScroll = useScrollToResults<HTMLDivElement>(currentSearch.result?.response);

  function runSearch(search: LastBrandSearch, page = 0): void {
    setLastSearch(search);
    if (search.source === "keepa") void keepaSearch.run({ search, page });
    else catalogSearch.run(search.query);
  }

  // Announces the results before the search starts. Paging calls runSearch or the catalog hook
  // directly and so skips this step.
  function startSearch(search: LastBrandSearch): void {
    resultsScroll.expectResults({ isUserStarted: true });
    runSearch(search);
  }

  function submitBrandSearch(text: string): void {
    // The name box can submit too, so disabling the Search button isn't enough to stop a search on
    // an unavailable source.
    if (!available[source]) return;
    if (form.mode === "category") {
      const { category } = form;
      if (category) startSearch({ source, query: categoryName(category), category });
      else toast.error("Choose a category first");
      return;
    }
    // The length is checked after trimming, so " a " counts as one character and is rejected.
    const query = text.trim();
    if (query.length < 2) toast.error("Enter at least two characters");
    else startSearch({ source, query, category: null });
  }

  return {
    status,
    source,
    isAvailable: available[source],
    form,
    updateForm: (changes: Partial<BrandSearchForm>) =>
      setFormState((current) => ({ ...current, form: { ...current.form, ...changes } })),
    submit: submitBrandSearch,
    lastSearch,
    isSearching: currentSearch.pending,
    /** The search that the rows belong to, or undefined before the first response. */
    shownQuery: currentSearch.query,
    hits: currentSearch.hits,
    keepaResult: isKeepa ? keepaSearch.result?.response : undefined,
    catalogResult: isKeepa ? undefined : catalogSearch.result?.response,
    /** The ref for the element around the results. */
    resultsRef: resultsScroll.resultsRef,
    // Does nothing before the first Keepa response. Because it goes through runSearch, the search
    // being paged also becomes lastSearch again, and so the one that gets saved.
    goToPage: (page: number) => keepaSearch.result && runSearch(keepaSearch.result.search, page),
    // Repeats the query of the rows shown with the token of their last response. A null token
    // would start that query from its first page; CatalogFooter shows its button only when there
    // is a token.
    loadMore: () =>
      catalogSearch.result &&
      catalogSearch.run(catalogSearch.result.query, catalogSearch.result.response.next_page_token),
    tokenDialog: keepaSearch.dialog,
  };
}
