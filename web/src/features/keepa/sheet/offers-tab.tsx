/*
 * Shows a product's price statistics above a chart of its offer counts, both taken from the same
 * analysis.
 */
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { isIpRiskAssessment } from "#features/ip-risk/settings.ts";
import { KeepaPanel } from "./keepa-panel.tsx";
import { KeepaTimeRangePanel } from "./keepa-time-range-panel.tsx";
import { KeepaPriceStats } from "./price-stats.tsx";

/**
 * The events of the IP risk are marked in the chart only if `ip_risk` holds an actual assessment.
 * Otherwise `marks` is undefined and the chart has none.
 */
export const OffersTab = ({ analysis }: { analysis: KeepaProductAnalysis }) => (
  <>
    <KeepaPanel
      id="price-stats-title"
      title="Price statistics"
      description="Each series: the current price, then the historical average with its range and volatility per window."
      flush
    >
      <KeepaPriceStats analysis={analysis} />
    </KeepaPanel>
    <KeepaTimeRangePanel
      title="Offer counts over time"
      series={analysis.series}
      keys={["COUNT_NEW", "COUNT_NEW_FBA", "COUNT_NEW_FBM", "COUNT_USED"]}
      marks={isIpRiskAssessment(analysis.ip_risk) ? analysis.ip_risk.events : undefined}
    />
  </>
);
