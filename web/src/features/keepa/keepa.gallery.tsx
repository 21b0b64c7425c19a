import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { useState } from "react";
import { ApiError } from "#core/api/api-error.ts";
import { keepaKeys } from "#core/api/operations/keepa.ts";
import type { KeepaAnalysisMeta, KeepaSeries, KeepaSeriesMap } from "#core/api/records/keepa.ts";
import { Button } from "#ui/controls/button.tsx";
import { ALL_YEARS, pointsOf } from "#ui/gallery/histories.ts";
import { Specimen } from "#ui/gallery/specimen.tsx";
import { KeepaDisclaimer, KeepaOffNotice, KeepaTokenLine } from "./keepa-notices.tsx";
import { KeepaTimeRangePanel } from "./sheet/keepa-time-range-panel.tsx";
import { useKeepaTokenConfirm } from "./use-keepa-token-confirm.tsx";

const seriesOf = (
  label: string,
  unit: KeepaSeries["unit"],
  figure: Parameters<typeof pointsOf>[1],
): KeepaSeries => ({
  label,
  unit,
  points: pointsOf(ALL_YEARS, figure).map(([at, value]) => [new Date(at).toISOString(), value]),
});

const SERIES: KeepaSeriesMap = {
  BUY_BOX_SHIPPING: seriesOf("Buy Box", "dollars", "price"),
  AMAZON: seriesOf("Amazon", "dollars", "amazonPrice"),
  SALES: seriesOf("Sales rank", "rank", "rank"),
  COUNT_NEW: seriesOf("New offers", "count", "offerCount"),
  COUNT_NEW_FBA: seriesOf("FBA offers", "count", "fbaCount"),
};

async function expensiveRequest(tokens: number, confirmed: boolean): Promise<KeepaAnalysisMeta> {
  if (confirmed) return { cached: false, tokens_consumed: tokens, tokens_left: 18_750 };
  throw new ApiError("conflict", 409, "", { detail: { code: "confirm_tokens", estimate: tokens } });
}

function Tokens() {
  const [meta, setMeta] = useState<KeepaAnalysisMeta>({ cached: true, cached_at: "2026-10-01T08:30:00Z" });
  const { run, dialog } = useKeepaTokenConfirm({ key: ["gallery"], send: expensiveRequest }, setMeta);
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

const keepaOff = new QueryClient({ defaultOptions: { queries: { staleTime: Infinity, gcTime: Infinity } } });
keepaOff.setQueryData(keepaKeys.status, { available: false, reason: "No Keepa key is set up." });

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
      <Tokens />
    </Specimen>
    <Specimen name="Notices">
      <div className="grid w-full gap-3">
        <QueryClientProvider client={keepaOff}>
          <KeepaOffNotice />
          <KeepaOffNotice summary="With Keepa you can search the whole catalog by price, demand and competition." />
        </QueryClientProvider>
        <KeepaDisclaimer />
      </div>
    </Specimen>
  </>
);

export default { title: "Keepa", order: 200, Demo };
