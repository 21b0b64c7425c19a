import { queryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { isValidAsin } from "#ui/product/product-links.tsx";

const LOOKUP_PAUSE_MS = 300;
const MAX_SUGGESTIONS = 6;
const SAVED_PRODUCTS = { entity_type: "asin" } as const;

const savedAnalysisQuery = (asin: string) =>
  queryOptions({
    queryKey: ["calculator", "start-from", asin],
    queryFn: () => endpoints.product(asin),
    retry: false,
    // Don't cache the analysis. An outdated one would fill the form before the new one arrives.
    gcTime: 0,
  });

/**
 * Loads the saved analysis if the user types an ASIN. For any other text, suggests matching products that the user has
 * saved.
 */
export function useProductLookup(loadedAsin: string | null, onLoad: (analysis: ProductAnalysis) => void) {
  const [text, setText] = useState("");
  const searchText = text.trim().toUpperCase();
  const isAsin = isValidAsin(searchText);
  const isSettled = useDebouncedValue(searchText, LOOKUP_PAUSE_MS) === searchText;
  const shouldLookUp = isAsin && isSettled;
  const lookup = useQuery({ ...savedAnalysisQuery(searchText), enabled: shouldLookUp });
  /** The latest saved analysis of the form's product. The form is updated when this changes. */
  const latestAnalysis = useQuery({
    ...savedAnalysisQuery(loadedAsin ?? ""),
    enabled: loadedAsin !== null,
  }).data;

  const handleLoad = useEffectEvent(onLoad);
  useEffect(() => {
    if (lookup.data) handleLoad(lookup.data);
  }, [lookup.data]);
  useEffect(() => {
    if (latestAnalysis) handleLoad(latestAnalysis);
  }, [latestAnalysis]);

  const { data: savedItems = [] } = useQuery({ ...savedItemsQuery(SAVED_PRODUCTS), staleTime: 60_000 });
  // The map removes duplicates, because a product can be saved in several folders.
  const labelByAsin = new Map(savedItems.map(({ entity_key, label }) => [entity_key.toUpperCase(), label]));
  const matches = [...labelByAsin]
    .map(([asin, label]) => ({ asin, label: label || asin }))
    .filter(
      ({ asin, label }) =>
        asin !== loadedAsin && (asin.includes(searchText) || label.toUpperCase().includes(searchText)),
    );

  return {
    text,
    setText,
    isInvalid: searchText.length >= 10 && !isAsin,
    isLoading: lookup.isFetching,
    error: lookup.isFetching ? null : lookup.error,
    hasSavedProducts: labelByAsin.size > 0,
    suggestions: shouldLookUp ? [] : matches.slice(0, MAX_SUGGESTIONS),
    retry: () => void (isAsin && lookup.refetch()),
  };
}
