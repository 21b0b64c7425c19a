import { type QueryKey, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductAnalysis, RepriceQuery } from "#core/api/records/research.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";

const QUOTE_PAUSE_MS = 700;
const QUOTES = "exact-fees";

export type FeeQuoteState = "idle" | "pending" | "exact" | "failed";

export const isFeeQuoteKey = (key: QueryKey) => key[3] === QUOTES;

/** Whether these inputs need different fees from those in the analysis. */
export function needsFeeQuote({ fees }: Pick<ProductAnalysis, "fees">, body: RepriceQuery): boolean {
  const price = toNumberOrNull(body.sale_price) ?? 0;
  if (price > 0 && price !== toNumberOrNull(fees?.price)) return true;
  return fees != null && body.fulfillment === "FBA" && toNumberOrNull(fees.fulfillment_fee) === null;
}

/**
 * Returns the analysis with Amazon's exact fees for the inputs. Until these fees arrive, returns the saved analysis.
 */
export function useExactFeeQuote(
  asin: string,
  kept: ProductAnalysis | null | undefined,
  body: RepriceQuery,
  { enabled }: { enabled: boolean },
) {
  const text = JSON.stringify(body);
  const isSettled = useDebouncedValue(text, QUOTE_PAUSE_MS) === text;
  // An analysis without fees has no figures at all, so it needs a quote even if the user hasn't changed anything.
  const isNeeded = kept != null && (enabled || !kept.fees) && needsFeeQuote(kept, body);
  // The key changes with every keystroke, which cancels the previous quote.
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
