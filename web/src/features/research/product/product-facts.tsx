/*
 * Shows three headline figures for a product: whether the seller can list it, its sales rank, and
 * the estimated units sold per month. Eligibility and rank come straight from the analysis that
 * the page passes in. The sales figure prefers Keepa's answer, which the hook below requests
 * separately, and otherwise uses the estimate in the analysis. A missing rank or sales figure
 * appears as an unknown value with a reason, so that it can't be mistaken for zero.
 */
import { useQuery } from "@tanstack/react-query";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import type { ProductAnalysis } from "#core/api/records/research.ts";
import { EligibilityBadge } from "#features/eligibility/eligibility-badge.tsx";
import { describeMonthlySales, describeSalesEstimate } from "#features/keepa/monthly-sales.ts";
import { provenanceNoteText } from "#features/profit/product-helpers.ts";
import { formatInteger } from "#shared/format.ts";
import { Metric, SummaryBand } from "#ui/display/figure.tsx";
import { ExplainText, UnknownValue } from "#ui/overlay/explain.tsx";
import { usePlaneStatus } from "#ui/product/data-plane.tsx";
import { topPercentText } from "./product-format.ts";

export function ProductFacts({
  analysis: { asin, quick_info: quickInfo, sales_estimate },
}: {
  analysis: ProductAnalysis;
}) {
  const keepaSales = useKeepaMonthlySales(asin);
  // The analysis's own estimate fills in while the Keepa request is pending, so the figure can
  // change once Keepa answers.
  const sales = keepaSales ?? describeSalesEstimate(sales_estimate, quickInfo.est_monthly_sales);
  const rank = formatInteger(quickInfo.bsr);
  return (
    // These figures are smaller than on other pages, because the decision below is more important.
    <SummaryBand label="Product facts" className="gap-x-8 **:data-[slot=figure]:text-section *:*:[dd]:mt-0">
      <Metric
        label="Eligibility"
        hint="Whether your seller account can list this ASIN as new, according to the connected source."
        value={<EligibilityBadge status={quickInfo.eligibility} className="font-semibold text-section" />}
      />
      <Metric
        label="Sales rank"
        hint="Best Sellers Rank (BSR) is a rank, not a sales rate. A lower number means it sold better recently compared with others in its category."
        value={rank ? `#${rank}` : <UnknownValue why="No rank reported" />}
        detail={
          rank && [topPercentText(quickInfo.bsr_pct_top), quickInfo.bsr_category].filter(Boolean).join(" in ")
        }
      />
      <Metric
        label="Sales per month"
        hint="Estimated units per month across all sellers. It's an estimate, not a measurement or a forecast of your own sales."
        value={
          sales?.value ?? (
            <UnknownValue
              why={provenanceNoteText(sales_estimate.provenance.note, "No sales estimate available")}
            />
          )
        }
        detail={sales?.detail && <ExplainText why={keepaSales?.title}>{sales.detail}</ExplainText>}
      />
    </SummaryBand>
  );
}

/** Returns null if Keepa is off or doesn't respond. */
function useKeepaMonthlySales(asin: string) {
  const isKeepaOn = usePlaneStatus().keepa === "on";
  // Each request has a cost, so an answer is reused for 30 minutes and a failed request isn't
  // repeated.
  const { data } = useQuery({
    queryKey: keepaKeys.summary(asin),
    queryFn: () => keepaApi.summary([asin]),
    enabled: isKeepaOn,
    staleTime: 30 * 60_000,
    retry: false,
    meta: { hasCost: true },
  });
  // Turning Keepa off stops new requests but leaves cached data in place, hence the second check.
  // Only the row's ASIN is converted to upper case, so callers must pass `asin` in upper case
  // already.
  return isKeepaOn ? describeMonthlySales(data?.rows.find((row) => row.asin.toUpperCase() === asin)) : null;
}
