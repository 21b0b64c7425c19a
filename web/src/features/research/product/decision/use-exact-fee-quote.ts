import { type QueryKey, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductAnalysis, RepriceQuery } from "#core/api/records/research.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";

const QUOTE_PAUSE_MS = 700;
const QUOTES = "exact-fees";

export type FeeQuoteState = "idle" | "pending" | "exact" | "failed";

export const isFeeQuoteKey = (key: QueryKey) => key[3] === QUOTES;

/** Whether Amazon would charge other fees than those that the analysis holds, if it holds any. */
export function needsFeeQuote({ fees }: Pick<ProductAnalysis, "fees">, body: RepriceQuery): boolean {
  const price = toNumberOrNull(body.sale_price) ?? 0;
  if (price > 0 && price !== toNumberOrNull(fees?.price)) return true;
  return fees != null && body.fulfillment === "FBA" && toNumberOrNull(fees.fulfillment_fee) === null;
}

/** The analysis with Amazon's own fees for the inputs, once they are there; until then the kept one. */
export function useExactFeeQuote(
  asin: string,
  kept: ProductAnalysis | null | undefined,
  body: RepriceQuery,
  { enabled }: { enabled: boolean },
) {
  const text = JSON.stringify(body);
  const isSettled = useDebouncedValue(text, QUOTE_PAUSE_MS) === text;
  // Without any fees there are no figures to begin with.
  const isNeeded = kept != null && (enabled || !kept.fees) && needsFeeQuote(kept, body);
  // The key follows the typing at once: that cancels the quote for what stood there before.
  const quote = useQuery({
    queryKey: [...qk.productAll(asin), "analysis", QUOTES, kept?.retrieved_at ?? null, text],
    queryFn: ({ signal }) => endpoints.refee(asin, body, signal),
    enabled: isNeeded && isSettled,
    staleTime: 600_000,
    retry: false,
    meta: { costs: true },
  });

  function stateNow(): FeeQuoteState {
    if (!isNeeded) return "idle";
    if (!isSettled || quote.isFetching) return "pending";
    return quote.data ? "exact" : quote.isError ? "failed" : "pending";
  }
  const state = stateNow();
  return { data: state === "exact" ? quote.data : kept, state, retry: () => void quote.refetch() };
}
