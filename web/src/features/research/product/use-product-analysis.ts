/*
 * Connects the values typed on a product page to its stored analysis, to new runs of that analysis
 * and to an exact fee quote. Reads use a debounced copy of the values, so typing doesn't send a
 * request per keystroke, while runs and the quote take the current values. When a run finishes,
 * the other cached entries for the same product are refetched or removed, so figures from before
 * and after the run don't mix.
 */
import { hashKey, type QueryClient, type QueryKey, useQueryClient } from "@tanstack/react-query";
import { useState } from "react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { AnalyzeInput } from "#core/api/records/research.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useAmazonResearch } from "#ui/hooks/use-amazon-research.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { refetchQueries } from "#ui/hooks/use-write.ts";
import { findAmountError } from "../amount-error.ts";
import { useDecisionInputs } from "./decision/use-decision-inputs.ts";
import { isFeeQuoteKey, useExactFeeQuote } from "./decision/use-exact-fee-quote.ts";

const REPRICE_PAUSE_MS = 450;

export type ProductPageState = ReturnType<typeof useProductAnalysis>;

/**
 * Loads a product's analysis for the values typed on its page. Until the user changes them, they come from the URL or
 * the lead.
 */
export function useProductAnalysis(asin: string, lead?: PlaneLead | null) {
  const queryClient = useQueryClient();
  const searchParams = useSearchParams();
  // State keeps the value from the first render, so a later change to the URL doesn't alter it
  // while the page stays mounted.
  const [askFirst] = useState(searchParams.get("run") === "ask");
  const inputs = useDecisionInputs(searchParams, lead);
  const debouncedQuery = useDebouncedValue(inputs.query, REPRICE_PAUSE_MS);
  // Compares by content, because two query objects with equal values can still be different
  // objects.
  const isDebouncing = hashKey([debouncedQuery]) !== hashKey([inputs.query]);
  const { cost, sale_price, fulfillment } = inputs.query;
  const analysisInput: AnalyzeInput = { cost, sale_price, fulfillment };

  const research = useAmazonResearch({
    queryKey: qk.product(asin, debouncedQuery),
    read: () => endpoints.product(asin, debouncedQuery),
    run: (input: AnalyzeInput) => endpoints.analyze(asin, input),
    keyFor: (input) => qk.product(asin, input),
    onRun: (_analysis, input) => invalidateOlderAnalyses(queryClient, qk.product(asin, input)),
    invalidates: [...affectedBy.analysis, qk.eligibilityHistory(asin), qk.history(asin)],
    runKey: [...qk.productAll(asin), "analyze"],
    runOnOpen: !askFirst && { vars: analysisInput },
    keepPrevious: () => true,
  });
  const quote = useExactFeeQuote(asin, research.data, inputs.query, { enabled: inputs.hasChanges });

  return {
    asin,
    askFirst,
    inputs,
    research,
    quote,
    analysis: quote.data,
    amountErrors: {
      cost: findAmountError(research.error, "cost"),
      price: findAmountError(research.error, "sale_price"),
    },
    isUpdating: isDebouncing || research.fetching,
    // Does nothing during a run, so a second click can't start another.
    run: () => !research.running && research.run(analysisInput),
  };
}

/**
 * After a new analysis, earlier figures are outdated. Refetches those on screen, and removes the others from the cache.
 */
function invalidateOlderAnalyses(queryClient: QueryClient, newestKey: QueryKey): void {
  // The inputs are the last part of the key. Without them, the key is a prefix that matches the
  // product's entries for any inputs.
  const keyWithoutInputs = newestKey.slice(0, -1);
  const filters = {
    queryKey: keyWithoutInputs,
    // The prefix also matches the result that was just stored and the fee quotes, so both are
    // excluded here.
    predicate: ({ queryKey }: { queryKey: QueryKey }) =>
      !isFeeQuoteKey(queryKey) && hashKey(queryKey) !== hashKey(newestKey),
  };
  // Inactive entries have no mounted component reading them, so removing them takes nothing off
  // the screen.
  queryClient.removeQueries({ ...filters, type: "inactive" });
  void refetchQueries(queryClient, [filters]);
}
