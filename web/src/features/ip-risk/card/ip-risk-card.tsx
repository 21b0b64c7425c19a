/*
 * Lays out one assessment as a card: headline and buttons at the top, findings in the middle, cost
 * and disclaimer at the bottom. Two layouts share the markup, and the presence of `findings`
 * decides between them. The older one adds the category, index, main indicators and confidence,
 * which the newer one leaves out. The card holds no state of the check itself; it passes clicks to
 * its callbacks and relies on the caller to say when a refresh is running.
 */
import { PanelRightOpen, RefreshCw } from "lucide-react";
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { useTimeBasedValue } from "#ui/hooks/use-age.ts";
import { IpRiskCategoryChip } from "../category-chip.tsx";
import { formatIpRiskIndex, IP_RISK_TEXTS, ipRiskSensitivityLabel } from "../vocabulary.ts";
import { indicatorSummary } from "../wording/figures.ts";
import { getWindowLabel, IP_RISK_OFFER_COVERAGE_LABELS, topIndicators } from "../wording/labels.ts";
import { ipRiskTimeTexts } from "../wording/times.ts";
import { IpRiskFindingList } from "./finding-list.tsx";
import { DataConfidenceMeter, RiskIndex, StrengthMeter } from "./marks.tsx";

interface IpRiskCardProps {
  assessment: IpRiskAssessment;
  onDetails: () => void;
  /**
   * Without this callback the Recheck button isn't rendered, so a caller that can't refresh just
   * leaves it out.
   */
  onRefresh?: () => void;
  /**
   * Disables the Recheck button while it is true, so that a second click can't start another
   * check. The caller has to reset it.
   */
  isRefreshing?: boolean;
}

/**
 * Shows an assessment's headline and findings. Older assessments have no findings, so the card shows their category and
 * index above the headline.
 */
export function IpRiskCard({ assessment, onDetails, onRefresh, isRefreshing }: IpRiskCardProps) {
  const { category, confidence } = assessment;
  // Only a missing `findings` field marks an older assessment. An empty array is truthy, so it
  // counts as the newer layout, and the card then has a headline but no list.
  const isOlder = !assessment.findings;
  // With too little data, a fixed text replaces the assessment's own headline, the main indicators
  // are held back, and up to three reasons for the low confidence are listed.
  const lacksData = category === "insufficient_data";
  // Kept in a variable because its place depends on the layout: beside the buttons for newer
  // assessments, and below that row for older ones, where the category and index take its place.
  const headline = (
    <p className="max-w-prose text-ink">{lacksData ? IP_RISK_TEXTS.insufficient : assessment.headline}</p>
  );
  return (
    <div data-category={category} className="grid gap-3 text-copy">
      <div className="flex flex-wrap-reverse items-end gap-x-6 gap-y-2">
        <div className="flex min-h-7 flex-1 basis-64 flex-wrap items-center gap-x-4 gap-y-1">
          {isOlder ? <IpRiskCategoryChip category={category} label={assessment.category_label} /> : headline}
          {isOlder && formatIpRiskIndex(assessment) && <RiskIndex assessment={assessment} />}
        </div>
        <div className="ml-auto flex gap-1">
          {onRefresh && (
            <Button variant="ghost" size="sm" disabled={isRefreshing} onClick={onRefresh}>
              <RefreshCw
                aria-hidden="true"
                className={isRefreshing ? "motion-safe:animate-spin" : undefined}
              />
              Recheck
            </Button>
          )}
          <Button size="sm" aria-haspopup="dialog" onClick={onDetails}>
            {IP_RISK_TEXTS.details}
            <PanelRightOpen aria-hidden="true" />
          </Button>
        </div>
      </div>
      {isOlder && headline}
      {isOlder && !lacksData && <MainIndicators assessment={assessment} />}
      <IpRiskFindingList assessment={assessment} />
      {isOlder && (
        <p className="flex flex-wrap items-center gap-x-4 gap-y-1 text-ink-2 text-label">
          <DataConfidenceMeter confidence={confidence} />
          {typeof confidence.coverage_pct === "number" && (
            <span>{confidence.coverage_pct}% of the window observed</span>
          )}
          <span>{IP_RISK_OFFER_COVERAGE_LABELS[confidence.offer_coverage]}</span>
        </p>
      )}
      {lacksData && <BulletList items={confidence.reasons?.slice(0, 3)} className="text-ink-2 text-label" />}
      <div className="grid gap-1 text-ink-3">
        <IpRiskCostLine assessment={assessment} />
        <p className="text-meta">{assessment.disclaimer}</p>
      </div>
    </div>
  );
}

function MainIndicators({ assessment }: { assessment: IpRiskAssessment }) {
  const indicators = topIndicators(assessment);
  // The list has a label of its own, so it is dropped as a whole when there are no indicators to
  // show.
  if (indicators.length === 0) return null;
  return (
    <ul aria-label="Main indicators" className="divide-y divide-rule">
      {indicators.map((indicator) => (
        <li key={indicator.key} className="flex items-baseline py-2">
          <StrengthMeter strength={indicator.strength} />
          <p className="flex flex-1 flex-wrap items-baseline justify-between gap-x-4">
            {indicator.title}
            <span className="text-ink-3 text-label">{indicatorSummary(indicator)}</span>
          </p>
        </li>
      ))}
    </ul>
  );
}

/**
 * Puts the window, sensitivity, age and cost on one line. A cached result shows a fixed text in
 * place of the number of tokens spent.
 */
function IpRiskCostLine({ assessment }: { assessment: IpRiskAssessment }) {
  const { exact } = ipRiskTimeTexts(assessment.computed_at);
  // The relative time goes out of date while the card stays open, so it is read through a hook
  // instead of once per render. When the hook has no value, the line shows the exact time, which
  // is in the tooltip either way.
  const age = useTimeBasedValue(() => ipRiskTimeTexts(assessment.computed_at).relative);
  const { cached, tokens_spent } = assessment.cost;
  return (
    <p title={`Analysed ${exact}`} className="text-label">
      {joinWithDots(
        getWindowLabel(assessment),
        ipRiskSensitivityLabel(assessment.sensitivity),
        `analysed ${age ?? exact}`,
        cached ? IP_RISK_TEXTS.cached : `${formatCount(tokens_spent, "token")} spent`,
      )}
    </p>
  );
}
