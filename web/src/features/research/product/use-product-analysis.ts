import { hashKey, type QueryClient, type QueryKey, useQueryClient } from "@tanstack/react-query";
import { useState } from "react";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { AnalyzeInput } from "#core/api/records/research.ts";
import type { PlaneLead } from "#core/api/records/sourcing.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useAmazonResearch } from "#ui/hooks/use-amazon-research.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { refresh } from "#ui/hooks/use-write.ts";
import { refusalOf } from "../refused-amount.ts";
import { useDecisionInputs } from "./decision/use-decision-inputs.ts";
import { isFeeQuoteKey, useExactFeeQuote } from "./decision/use-exact-fee-quote.ts";

const REPRICE_PAUSE_MS = 450;

export type ProductState = ReturnType<typeof useProductAnalysis>;

/**
 * Loads a product's analysis for the values typed on its page. Until the user changes them, they come from the URL or
 * the lead.
 */
export function useProductAnalysis(asin: string, lead?: PlaneLead | null) {
  const cache = useQueryClient();
  const address = useSearchParams();
  const [askFirst] = useState(address.get("run") === "ask");
  const inputs = useDecisionInputs(address, lead);
  const asked = useDebouncedValue(inputs.query, REPRICE_PAUSE_MS);
  const { cost, sale_price, fulfillment } = inputs.query;
  const vars: AnalyzeInput = { cost, sale_price, fulfillment };

  const research = useAmazonResearch({
    queryKey: qk.product(asin, asked),
    read: () => endpoints.product(asin, asked),
    run: (sent: AnalyzeInput) => endpoints.analyze(asin, sent),
    keyFor: (sent) => qk.product(asin, sent),
    onRun: (_analysis, sent) => dropOlderPricings(cache, qk.product(asin, sent)),
    refreshes: [...after.analysis, qk.eligibilityHistory(asin), qk.history(asin)],
    runKey: [...qk.productAll(asin), "analyze"],
    runOnOpen: !askFirst && { vars },
    keepPrevious: () => true,
  });
  const quote = useExactFeeQuote(asin, research.data, inputs.query, { enabled: inputs.changed });

  return {
    asin,
    askFirst,
    inputs,
    research,
    quote,
    analysis: quote.data,
    refused: { cost: refusalOf(research.error, "cost"), price: refusalOf(research.error, "sale_price") },
    updating: hashKey([asked]) !== hashKey([inputs.query]) || research.fetching,
    run: () => !research.running && research.run(vars),
  };
}

/**
 * After a new analysis, earlier figures are outdated. Refetches those on screen, and removes the others from the cache.
 */
function dropOlderPricings(cache: QueryClient, newest: QueryKey): void {
  const others = {
    queryKey: newest.slice(0, -1),
    predicate: ({ queryKey }: { queryKey: QueryKey }) =>
      !isFeeQuoteKey(queryKey) && hashKey(queryKey) !== hashKey(newest),
  };
  cache.removeQueries({ ...others, type: "inactive" });
  void refresh(cache, [others]);
}
