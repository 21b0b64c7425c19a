/*
 * Stacks three risk views of one analysis: IP enforcement, findings over a chosen period, and the
 * make-up of the product risk score. The data comes from the `analysis` prop, and the period comes
 * from a hook.
 */
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { mergeFindingSections } from "#features/ip-risk/findings.ts";
import { IpRiskPanel } from "#features/ip-risk/ip-risk-panel.tsx";
import { RiskAnalysisList } from "#features/ip-risk/risk-analysis-list.tsx";
import { useSellerHistoryPeriod } from "#features/ip-risk/use-seller-history-period.ts";
import { ScoreBreakdown } from "../rows/keepa-facts.tsx";
import { KeepaPanel } from "./keepa-panel.tsx";
import { ProductRiskBadge } from "./product-risk-badge.tsx";

export function RiskTab({ analysis }: { analysis: KeepaProductAnalysis }) {
  // Only the risk analysis list receives the period and its setter here. The other two panels take
  // no period from this component.
  const { period, setPeriod } = useSellerHistoryPeriod();
  // One object feeds the whole last panel: score and level for the badge, `parts` for the
  // breakdown and `note` for the footer.
  const { risk } = analysis;
  return (
    <>
      <KeepaPanel
        id="ip-risk-title"
        title="IP enforcement risk"
        description="Patterns in Keepa's seller history that resemble enforcement, and the reported-complaints list."
      >
        <IpRiskPanel asin={analysis.asin} embedded={analysis.ip_risk} />
      </KeepaPanel>
      <KeepaPanel
        id="risk-analysis-title"
        title="Risk analysis"
        description="Price, demand and listing risks over the chosen period."
      >
        <RiskAnalysisList
          sections={mergeFindingSections(analysis.risk_analysis)}
          period={period}
          onPeriodChange={setPeriod}
        />
      </KeepaPanel>
      <KeepaPanel
        id="risk-title"
        title="Product risk"
        description="How the score is put together."
        actions={<ProductRiskBadge {...risk} />}
        footer={risk.note}
      >
        <ScoreBreakdown kind="risk" parts={risk.parts} />
      </KeepaPanel>
    </>
  );
}
