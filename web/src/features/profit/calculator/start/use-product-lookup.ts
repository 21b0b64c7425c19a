import { queryOptions, useQuery } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { isValidAsin } from "#ui/product/product-links.tsx";

const LOOKUP_PAUSE_MS = 300;
const MOST_SUGGESTIONS = 6;
const SAVED_PRODUCTS = { entity_type: "asin" } as const;

const storedAnalysis = (asin: string) =>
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
export function useProductLookup(loaded: string | null, onLoad: (analysis: ProductAnalysis) => void) {
  const [text, setText] = useState("");
  const typed = text.trim().toUpperCase();
  const isAsin = isValidAsin(typed);
  const isSettled = useDebouncedValue(typed, LOOKUP_PAUSE_MS) === typed;
  const isAsked = isAsin && isSettled;
  const lookup = useQuery({ ...storedAnalysis(typed), enabled: isAsked });
  /** The latest saved analysis of the form's product. The form is updated when this changes. */
  const newer = useQuery({ ...storedAnalysis(loaded ?? ""), enabled: loaded !== null }).data;

  const load = useEffectEvent(onLoad);
  useEffect(() => {
    if (lookup.data) load(lookup.data);
  }, [lookup.data]);
  useEffect(() => {
    if (newer) load(newer);
  }, [newer]);

  const { data: saved = [] } = useQuery({ ...savedItemsQuery(SAVED_PRODUCTS), staleTime: 60_000 });
  // The map removes duplicates, because a product can be saved in several folders.
  const products = new Map(saved.map(({ entity_key, label }) => [entity_key.toUpperCase(), label]));
  const matches = [...products]
    .map(([asin, label]) => ({ asin, label: label || asin }))
    .filter(
      ({ asin, label }) => asin !== loaded && (asin.includes(typed) || label.toUpperCase().includes(typed)),
    );

  return {
    text,
    setText,
    isInvalid: typed.length >= 10 && !isAsin,
    isLoading: lookup.isFetching,
    error: lookup.isFetching ? null : lookup.error,
    hasSaved: products.size > 0,
    suggestions: isAsked ? [] : matches.slice(0, MOST_SUGGESTIONS),
    lookAgain: () => void (isAsin && lookup.refetch()),
  };
}
