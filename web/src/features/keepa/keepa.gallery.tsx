/*
 * Builds the gallery page for the Keepa components out of sample data, so that the specimens can
 * be viewed without spending tokens. The histories come from generated series, the token demo
 * swaps the request for a local function that asks for confirmation first, and the notices read a
 * status that is placed in a query client of their own. That client is filled while the module
 * loads, before anything renders.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { useState } from "react";
import { ApiError } from "#core/api/api-error.ts";
import { keepaKeys } from "#core/api/operations/keepa.ts";
import type { KeepaAnalysisMeta, KeepaSeries, KeepaSeriesMap } from "#core/api/records/keepa.ts";
import { Button } from "#ui/controls/button.tsx";
import { FULL_HISTORY, toPoints } from "#ui/gallery/histories.ts";
import { Specimen } from "#ui/gallery/specimen.tsx";
import { KeepaDisclaimer, KeepaOffNotice, KeepaTokenLine } from "./keepa-notices.tsx";
import { KeepaTimeRangePanel } from "./sheet/keepa-time-range-panel.tsx";
import { useKeepaTokenConfirm } from "./use-keepa-token-confirm.tsx";

/**
 * Turns one figure of the sample history into a series. Each point's time becomes an ISO string,
 * while its value passes through unchanged.
 */
const createSeries = (
  label: string,
  unit: KeepaSeries["unit"],
  figure: Parameters<typeof toPoints>[1],
): KeepaSeries => ({
  label,
  unit,
  points: toPoints(FULL_HISTORY, figure).map(([time, value]) => [new Date(time).toISOString(), value]),
});

const SERIES: KeepaSeriesMap = {
  BUY_BOX_SHIPPING: createSeries("Buy Box", "dollars", "price"),
  AMAZON: createSeries("Amazon", "dollars", "amazonPrice"),
  SALES: createSeries("Sales rank", "rank", "rank"),
  COUNT_NEW: createSeries("New offers", "count", "offerCount"),
  COUNT_NEW_FBA: createSeries("FBA offers", "count", "fbaCount"),
};

/**
 * Stands in for a costly request. Unconfirmed, run(1250) is rejected with a 409 whose detail has
 * the code "confirm_tokens" and the estimate 1250; confirmed, it resolves with 1250 tokens
 * consumed. Because the function is async, the throw reaches the caller as a rejected promise.
 */
async function sendExpensiveRequest(tokens: number, isConfirmed: boolean): Promise<KeepaAnalysisMeta> {
  if (isConfirmed) return { cached: false, tokens_consumed: tokens, tokens_left: 18_750 };
  throw new ApiError("conflict", 409, "", { detail: { code: "confirm_tokens", estimate: tokens } });
}

function TokenDemo() {
  // Starts with a cached result, so the token line has something to show before the first run.
  const [meta, setMeta] = useState<KeepaAnalysisMeta>({ cached: true, cached_at: "2026-10-01T08:30:00Z" });
  const { run, dialog } = useKeepaTokenConfirm({ key: ["gallery"], send: sendExpensiveRequest }, setMeta);
  return (
    <>
      <Button variant="keepa" onClick={() => run(1250)}>
        Run an expensive search
      </Button>
      <KeepaTokenLine meta={meta} />
      {dialog}
    </>
  );
}

/**
 * Infinite times keep the seeded status from going stale, which would trigger a refetch on mount,
 * and from being dropped while no component uses it.
 */
const keepaOffClient = new QueryClient({
  defaultOptions: { queries: { staleTime: Infinity, gcTime: Infinity } },
});
// This has to use the shared status key, because a query finds its cached data by key alone.
keepaOffClient.setQueryData(keepaKeys.status, { available: false, reason: "No Keepa key is set up." });

const Demo = () => (
  <>
    <Specimen name="Histories">
      <div className="grid w-full gap-3">
        <KeepaTimeRangePanel
          series={SERIES}
          title="Price history"
          keys={["AMAZON", "BUY_BOX_SHIPPING", "SALES"]}
        />
        <KeepaTimeRangePanel series={SERIES} title="Sales rank" keys={["SALES"]} />
        <KeepaTimeRangePanel series={SERIES} title="Offer counts" keys={["COUNT_NEW", "COUNT_NEW_FBA"]} />
      </div>
    </Specimen>
    <Specimen name="Tokens">
      <TokenDemo />
    </Specimen>
    <Specimen name="Notices">
      <div className="grid w-full gap-3">
        <QueryClientProvider client={keepaOffClient}>
          <KeepaOffNotice />
          <KeepaOffNotice summary="With Keepa you can search the whole catalog by price, demand and competition." />
        </QueryClientProvider>
        <KeepaDisclaimer />
      </div>
    </Specimen>
  </>
);

export default { title: "Keepa", order: 200, Demo };
