import { type QueryKey, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductAnalysis, RepriceQuery } from "#core/api/records/research.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";

const QUOTE_PAUSE_MS = 700;
const QUOTE_KEY = "exact-fees";

export type FeeQuoteState = "idle" | "pending" | "exact" | "failed";

export const isFeeQuoteKey = (key: QueryKey) => key.includes(QUOTE_KEY);

/** Whether these inputs need different fees from those in the analysis. */
export function needsFeeQuote({ fees }: Pick<ProductAnalysis, "fees">, query: RepriceQuery): boolean {
  const price = toNumberOrNull(query.sale_price) ?? 0;
  if (price > 0 && price !== toNumberOrNull(fees?.price)) return true;
  return fees != null && query.fulfillment === "FBA" && toNumberOrNull(fees.fulfillment_fee) === null;
}

/**
 * Returns the analysis with Amazon's exact fees for the inputs. Until these fees arrive, returns the saved analysis.
 */
export function useExactFeeQuote(
  asin: string,
  savedAnalysis: ProductAnalysis | null | undefined,
  query: RepriceQuery,
  { enabled }: { enabled: boolean },
) {
  const queryText = JSON.stringify(query);
  const isSettled = useDebouncedValue(queryText, QUOTE_PAUSE_MS) === queryText;
  // An analysis without fees has no figures at all, so it needs a quote even if the user hasn't changed anything.
  const isNeeded =
    savedAnalysis != null && (enabled || !savedAnalysis.fees) && needsFeeQuote(savedAnalysis, query);
  // The key changes with every keystroke, which cancels the previous quote.
  const quote = useQuery({
    queryKey: [...qk.productAll(asin), "analysis", QUOTE_KEY, savedAnalysis?.retrieved_at ?? null, queryText],
    queryFn: ({ signal }) => endpoints.refee(asin, query, signal),
    enabled: isNeeded && isSettled,
    staleTime: 10 * 60_000,
    retry: false,
    meta: { hasCost: true },
  });

  function getState(): FeeQuoteState {
    if (!isNeeded) return "idle";
    if (!isSettled || quote.isFetching) return "pending";
    if (quote.data) return "exact";
    return quote.isError ? "failed" : "pending";
  }
  const state = getState();
  return { data: state === "exact" ? quote.data : savedAnalysis, state, retry: () => void quote.refetch() };
}
