import { useQueries } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type { Decimal } from "#core/api/records/common.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { createWorkspaceStore } from "#core/session/workspace-store.ts";
import { costInputState } from "#features/profit/product-helpers.ts";
import { nullIfNotRun } from "#ui/hooks/use-amazon-research.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { findAmountError } from "../amount-error.ts";
import { useHistoryState } from "../use-history-state.ts";

const TYPING_PAUSE_MS = 450;

type ByAsin<Value> = Partial<Record<string, Value>>;
type Batch = { asin: string; cost: string | null }[];

export type Comparison = ReturnType<typeof useComparison>;
export type ComparedProduct = Comparison["products"][number];

/** `editedCost` is undefined until the user edits the field. */
function getCostState(editedCost: string | undefined, savedCost?: Decimal | null) {
  const isEdited = editedCost !== undefined;
  return costInputState(isEdited, editedCost ?? "", savedCost);
}

/**
 * Loads the saved analyses of several products, at the costs typed under them. A product without an analysis gets one
 * automatically, but only once.
 */
export function useComparison(asins: readonly string[]) {
  const { costByAsin, debouncedCosts, setCost } = useCosts();
  const getCostQuery = (asin: string) => getCostState(debouncedCosts[asin]).query;
  const queries = useQueries({
    queries: asins.map((asin) => ({
      queryKey: qk.product(asin, getCostQuery(asin)),
      queryFn: () => endpoints.product(asin, getCostQuery(asin)).catch(nullIfNotRun),
    })),
  });

  // Keeps the last figures on screen while those for a new cost load.
  const [lastAnalyses, setLastAnalyses] = useState<ByAsin<ProductAnalysis | null>>({});
  const loadedAnalyses = { ...lastAnalyses };
  for (const [i, asin] of asins.entries()) {
    const { data } = queries[i]!;
    if (data !== undefined) loadedAnalyses[asin] = data;
  }
  if (asins.some((asin) => loadedAnalyses[asin] !== lastAnalyses[asin])) setLastAnalyses(loadedAnalyses);

  const products = asins.map((asin, i) => {
    const { data, error, isFetching } = queries[i]!;
    const analysis = data === undefined ? lastAnalyses[asin] : data;
    const costError = findAmountError(error, "cost");
    return {
      asin,
      /** Null if the product was never analyzed. */
      analysis,
      cost: getCostState(costByAsin[asin], analysis?.quick_info.cost_price),
      /** Whether the figures are for a different cost than the one in the field. */
      isOutdated: data === undefined || costByAsin[asin] !== debouncedCosts[asin],
      isFetching,
      /**
       * The service's error for the cost, shown at its field. It's separate from `error`, which replaces the whole
       * table.
       */
      costError,
      error: data === undefined && !isFetching && !costError ? error : null,
    };
  });

  const automaticAnalysis = useAutomaticAnalysis(products, (asin) => getCostQuery(asin).cost ?? null);
  return {
    ...automaticAnalysis,
    products,
    setCost,
    refetchAll() {
      for (const query of queries) void query.refetch();
    },
  };
}

interface AnalyzedProduct {
  asin: string;
  analysis: ProductAnalysis | null | undefined;
  isFetching: boolean;
  isOutdated: boolean;
}

/** Analyzes the products that were never analyzed, but each of them only once. */
function useAutomaticAnalysis(
  products: readonly AnalyzedProduct[],
  getCost: (asin: string) => string | null,
) {
  const batchAnalysis = useWrite({
    key: ["products", "compare", "analyze"],
    send: requestAnalyses,
    invalidates: (items) => [
      ...affectedBy.analysis,
      ...items.flatMap(({ asin }) => [[...qk.productAll(asin), "analysis"], qk.eligibilityHistory(asin)]),
    ],
    awaitsRefetch: true,
  });
  const [attemptedAsins, setAttemptedAsins] = useState<readonly string[]>([]);
  function analyzeProducts(requestedProducts: readonly AnalyzedProduct[]): void {
    const asins = requestedProducts.map(({ asin }) => asin);
    setAttemptedAsins([...attemptedAsins, ...asins]);
    batchAnalysis.run(asins.map((asin) => ({ asin, cost: getCost(asin) })));
  }

  const missingProducts = products.filter(({ analysis }) => analysis === null);
  const dueProducts = missingProducts.filter(
    ({ asin, isFetching, isOutdated }) => !attemptedAsins.includes(asin) && !isFetching && !isOutdated,
  );
  const shouldAnalyze = dueProducts.length > 0 && !batchAnalysis.pending;
  const analyzeDueProducts = useEffectEvent(() => analyzeProducts(dueProducts));
  useLayoutEffect(() => {
    if (shouldAnalyze) analyzeDueProducts();
  }, [shouldAnalyze]);

  return {
    missingAsins: missingProducts.map(({ asin }) => asin),
    isAnalyzing: batchAnalysis.pending,
    /** Whether the missing analyses may still arrive. */
    isAnalysisPending:
      batchAnalysis.pending ||
      missingProducts.some(({ asin, isFetching }) => isFetching || !attemptedAsins.includes(asin)),
    analyzeAgain: () => !batchAnalysis.pending && analyzeProducts(products),
  };
}

/** Waits for all requests, and then throws the first error if there is one. */
async function requestAnalyses(batch: Batch): Promise<void> {
  const outcomes = await Promise.allSettled(batch.map(({ asin, cost }) => endpoints.analyze(asin, { cost })));
  const failure = outcomes.find((outcome) => outcome.status === "rejected");
  if (failure) throw failure.reason;
}

const costStore = createWorkspaceStore<Record<string, ByAsin<string>>>({});

/** Debounces each field separately. Otherwise, typing in one field would delay the figures for another. */
function useCosts() {
  const [costByAsin, setCostByAsin] = useHistoryState(costStore, () => ({}));
  const [debouncedCosts, setDebouncedCosts] = useState(costByAsin);
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>()).current;
  useEffect(() => () => timers.forEach(clearTimeout), [timers]);

  function setCost(asin: string, text: string): void {
    const updateCosts = (costs: ByAsin<string>) => ({ ...costs, [asin]: text });
    setCostByAsin(updateCosts);
    clearTimeout(timers.get(asin));
    timers.set(
      asin,
      setTimeout(() => setDebouncedCosts(updateCosts), TYPING_PAUSE_MS),
    );
  }
  return { costByAsin, debouncedCosts, setCost };
}
