import { useQueries } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { after, endpoints, qk } from "#core/api/endpoints.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { createSeatStore } from "#core/session/seat-store.ts";
import { costInputState } from "#features/profit/product-helpers.ts";
import { nullIfNotRun } from "#ui/hooks/use-amazon-research.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { refusalOf } from "../refused-amount.ts";
import { useTypedHere } from "../use-typed-here.ts";

const TYPING_PAUSE_MS = 450;

type ByAsin<Value> = Partial<Record<string, Value>>;
type Batch = { asin: string; cost: string | null }[];

export type Comparison = ReturnType<typeof useComparison>;
export type ComparedProduct = Comparison["products"][number];

/**
 * Loads the saved analyses of several products, at the costs typed under them. A product without an analysis gets one
 * automatically, but only once.
 */
export function useComparison(asins: readonly string[]) {
  const { typed, settled, setCost } = useTypedCosts();
  const queryOf = (asin: string) => costInputState(settled[asin] !== undefined, settled[asin] ?? "").query;
  const reads = useQueries({
    queries: asins.map((asin) => ({
      queryKey: qk.product(asin, queryOf(asin)),
      queryFn: () => endpoints.product(asin, queryOf(asin)).catch(nullIfNotRun),
    })),
  });

  // Keeps the last figures on screen while those for a new cost load.
  const [last, setLast] = useState<ByAsin<ProductAnalysis | null>>({});
  const news = asins.flatMap((asin, i) => {
    const { data } = reads[i]!;
    return data === undefined || data === last[asin] ? [] : [[asin, data] as const];
  });
  if (news.length > 0) setLast({ ...last, ...Object.fromEntries(news) });

  const products = asins.map((asin, i) => {
    const { data, error, isFetching } = reads[i]!;
    const analysis = data === undefined ? last[asin] : data;
    const refusal = refusalOf(error, "cost");
    return {
      asin,
      /** Null if the product was never analyzed. */
      analysis,
      cost: costInputState(typed[asin] !== undefined, typed[asin] ?? "", analysis?.quick_info.cost_price),
      /** Whether the figures are for a different cost than the one in the field. */
      isOutdated: data === undefined || typed[asin] !== settled[asin],
      isFetching,
      /**
       * The service's error for the cost, shown at its field. It's separate from `error`, which replaces the whole
       * table.
       */
      refusal,
      error: data === undefined && !isFetching && !refusal ? error : null,
    };
  });

  const batch = useWrite({
    key: ["products", "compare", "analyze"],
    send: analyzeAll,
    refreshes: (sent) => [
      ...after.analysis,
      ...sent.flatMap(({ asin }) => [[...qk.productAll(asin), "analysis"], qk.eligibilityHistory(asin)]),
    ],
    waitsForRefresh: true,
  });
  const [tried, setTried] = useState<readonly string[]>([]);
  function analyse(these: readonly string[]): void {
    setTried([...tried, ...these]);
    batch.run(these.map((asin) => ({ asin, cost: queryOf(asin).cost ?? null })));
  }

  const missing = products.filter(({ analysis }) => analysis === null);
  const due = missing.filter(
    ({ asin, isFetching, isOutdated }) => !tried.includes(asin) && !isFetching && !isOutdated,
  );
  const isDue = due.length > 0 && !batch.pending;
  const analyseDue = useEffectEvent(() => analyse(due.map(({ asin }) => asin)));
  useLayoutEffect(() => {
    if (isDue) analyseDue();
  }, [isDue]);

  return {
    products,
    setCost,
    missing: missing.map(({ asin }) => asin),
    analysing: batch.pending,
    /** Whether the missing analyses may still arrive. */
    isAwaited: batch.pending || missing.some(({ asin, isFetching }) => isFetching || !tried.includes(asin)),
    analyseAll: () => !batch.pending && analyse(asins),
    readAgain() {
      for (const read of reads) void read.refetch();
    },
  };
}

/** Waits for all requests, and then throws the first error if there is one. */
async function analyzeAll(batch: Batch): Promise<void> {
  const outcomes = await Promise.allSettled(batch.map(({ asin, cost }) => endpoints.analyze(asin, { cost })));
  const failure = outcomes.find((outcome) => outcome.status === "rejected");
  if (failure) throw failure.reason;
}

const typedCosts = createSeatStore<Record<string, ByAsin<string>>>({});

/** Debounces each field separately. Otherwise, typing in one field would delay the figures for another. */
function useTypedCosts() {
  const [typed, setTyped] = useTypedHere(typedCosts, () => ({}));
  const [settled, setSettled] = useState(typed);
  const timers = useRef(new Map<string, ReturnType<typeof setTimeout>>()).current;
  useEffect(() => () => timers.forEach(clearTimeout), [timers]);

  function setCost(asin: string, text: string): void {
    const withText = (costs: ByAsin<string>) => ({ ...costs, [asin]: text });
    setTyped(withText);
    clearTimeout(timers.get(asin));
    timers.set(
      asin,
      setTimeout(() => setSettled(withText), TYPING_PAUSE_MS),
    );
  }
  return { typed, settled, setCost };
}
