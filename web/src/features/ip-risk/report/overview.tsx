/*
 * Lays out the loaded report as one long column: overall verdict, data confidence, events, the
 * seller-count chart, sellers, Buy Box, brand, other explanations and limits. It holds no state,
 * so each section reads its slice of the one assessment object. Event sections call `onShow`, the
 * parent turns that into a new `zoom`, and the zoom comes back down to the chart, whose button
 * calls `onReset`. Whether the assessment carries `findings` decides which overall block and which
 * event section appear. Two helpers at the end turn raw statistics and check metadata into text.
 */
import type { Ref } from "react";
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import { IpRiskFindingList } from "../card/finding-list.tsx";
import { Likelihood, RiskIndex } from "../card/marks.tsx";
import { IpRiskCategoryChip } from "../category-chip.tsx";
import type { Zoom } from "../seller-count/chart-model.ts";
import { SellerCountChart } from "../seller-count/seller-count-chart.tsx";
import { formatIpRiskNumber } from "../wording/figures.ts";
import {
  getConfidenceLabel,
  getWindowLabel,
  IP_RISK_OFFER_COVERAGE_LABELS,
  IP_RISK_TREND_LABELS,
} from "../wording/labels.ts";
import { formatExactTime } from "../wording/times.ts";
import { BrandLevelSummary, BrandRelationship, ComplaintsList } from "./brand-sections.tsx";
import {
  DetectedEvents,
  type EventSectionProps,
  FlaggedMoments,
  Indicators,
  IpRiskEventList,
} from "./event-sections.tsx";
import { IpRiskFigures, IpRiskReportSection, ReportNote } from "./report-section.tsx";
import { BuyBoxConcentration, SellerParticipation } from "./seller-sections.tsx";

interface IpRiskOverviewProps extends EventSectionProps {
  /**
   * The period the chart is narrowed to, or null for the whole window. The parent owns it, because
   * the event sections set it and the chart reads it.
   */
  zoom: Zoom | null;
  /**
   * Handed on to the chart, which calls it from its "Whole window" button while a zoom is set.
   */
  onReset: () => void;
  /** The element around the chart, which receives the focus. */
  chartRef: Ref<HTMLDivElement>;
}

export function IpRiskOverview({ assessment, onShow, zoom, onReset, chartRef }: IpRiskOverviewProps) {
  // `findings` may be missing. Without it the category chip and risk index stand in at the top,
  // and `Indicators` replaces `IpRiskEventList` further down. The confidence label also prefers
  // the one in `findings` and falls back to a label derived from `confidence` when that one is
  // missing or empty.
  const { findings, confidence, brand } = assessment;
  // The focusable wrapper with `chartRef` sits outside the chart's error boundary, so it stays in
  // place as a scroll and focus target even if the chart fails to render. The boundary also keeps
  // such a failure from taking down the sections around it.
  return (
    <>
      <section aria-labelledby="ipr-overall" className="grid gap-3">
        <h3 id="ipr-overall" className="sr-only">
          Overall
        </h3>
        {!findings && (
          <div className="grid gap-1">
            <IpRiskCategoryChip category={assessment.category} label={assessment.category_label} />
            <RiskIndex assessment={assessment} large />
          </div>
        )}
        <p>{assessment.headline}</p>
        <IpRiskFindingList assessment={assessment} openFirst />
      </section>

      <IpRiskReportSection id="ipr-confidence" title="Data confidence">
        <ReportNote>
          How complete and fresh Keepa's observations are. It isn't a measure of how likely an IP complaint
          is.
        </ReportNote>
        <IpRiskFigures
          figures={{
            Confidence: findings?.data_confidence?.label || getConfidenceLabel(confidence),
            "Window observed": formatIpRiskNumber(confidence.coverage_pct, "%"),
            "Offer history": IP_RISK_OFFER_COVERAGE_LABELS[confidence.offer_coverage],
          }}
        />
        <BulletList items={confidence.reasons} className="text-ink-2" />
      </IpRiskReportSection>

      {findings ? (
        <IpRiskEventList assessment={assessment} onShow={onShow} />
      ) : (
        <Indicators assessment={assessment} />
      )}

      <IpRiskReportSection
        id="ipr-trend"
        title="Seller count over the window"
        aside={getWindowLabel(assessment)}
      >
        <div ref={chartRef} tabIndex={-1} data-chart-anchor className="outline-none">
          <RetryErrorBoundary contentName="the chart">
            <SellerCountChart assessment={assessment} zoom={zoom} onReset={onReset} />
          </RetryErrorBoundary>
        </div>
        <IpRiskFigures figures={getSellerCountFigures(assessment.seller_count)} />
      </IpRiskReportSection>

      <DetectedEvents assessment={assessment} onShow={onShow} />
      <FlaggedMoments assessment={assessment} onShow={onShow} />
      <SellerParticipation lifecycle={assessment.lifecycle} />
      <BuyBoxConcentration buy_box={assessment.buy_box} />
      <BrandRelationship brand={brand} />
      <BrandLevelSummary brand={brand} />
      <ComplaintsList external={assessment.external} />

      <IpRiskReportSection id="ipr-alternatives" title="Other explanations">
        <ul className="-my-2 divide-y divide-rule">
          {assessment.alternatives.map(({ key, title, detail, assessment: likelihood }) => (
            <li key={key} className="flex gap-3 py-2">
              <Likelihood value={likelihood} className="w-20 shrink-0" />
              <div>
                <p className="font-medium">{title}</p>
                <ReportNote>{detail}</ReportNote>
              </div>
            </li>
          ))}
        </ul>
      </IpRiskReportSection>

      <IpRiskReportSection id="ipr-limits" title="Limitations">
        <BulletList items={assessment.limitations} className="text-ink-2" />
      </IpRiskReportSection>

      <p className="text-ink-3 text-label">{describeCheck(assessment)}</p>
    </>
  );
}

function getSellerCountFigures({ stats, trend }: IpRiskAssessment["seller_count"]) {
  // Joins two figures under one label, but only if both are known. With a minimum of 2 and no
  // maximum the result is null, which `IpRiskFigures` shows as unknown; a lone 2 could be read as
  // either end of the range.
  const formatPair = (...values: (number | null | undefined)[]) => {
    // The arrow function matters: passing `formatIpRiskNumber` straight to `map` would hand it the
    // array index as its second argument, which is the suffix.
    const texts = values.map((value) => formatIpRiskNumber(value));
    return texts.includes(null) ? null : joinWithDots(...texts);
  };
  // Null values can stay in this object, since `IpRiskFigures` replaces them. The order of the
  // keys is the order on screen, and the seven entries lead to its four-column layout.
  return {
    Now: formatIpRiskNumber(stats.current),
    "Lowest · highest": formatPair(stats.min, stats.max),
    "Median · mean": formatPair(stats.median, stats.mean),
    "Spread (std dev)": formatIpRiskNumber(stats.stdev),
    "Time at 0 sellers": formatIpRiskNumber(stats.time_at_zero_pct, "%"),
    "Time at 1 seller": formatIpRiskNumber(stats.time_at_one_pct, "%"),
    Trend: IP_RISK_TREND_LABELS[trend],
  };
}

function describeCheck({ cost, computed_at, data_as_of, engine_version }: IpRiskAssessment): string {
  // The brackets are part of this optional text, so a cached result without a time reads "From
  // cache, no tokens spent" and not "From cache ()".
  const cacheTime = cost.cached_at ? ` (${formatExactTime(cost.cached_at)})` : "";
  // A cached result states that no tokens were spent, whatever `tokens_spent` holds; that number
  // is only read for a fresh check. The Keepa data time is left undated in the line when
  // `data_as_of` is empty, while the analysis time and engine are passed in both cases.
  return joinWithDots(
    cost.cached
      ? `From cache${cacheTime}, no tokens spent`
      : `${formatCount(cost.tokens_spent, "Keepa token")} spent`,
    `analysed ${formatExactTime(computed_at)}`,
    data_as_of && `Keepa data as of ${formatExactTime(data_as_of)}`,
    `engine ${engine_version}`,
  );
}
