/*
 * Shows the net profit of the dashboard as an amount, a verdict in words and the period it's
 * compared with. One function derives the texts and tones from the dashboard, and the component of
 * each layout only arranges them. This way, both layouts agree on what counts as unknown or
 * partial. The currency comes from the provenance of the dashboard, not from the KPI.
 */
import type { ProfitDashboard } from "#core/api/records/business-analytics.ts";
import { formatCurrency } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, toneOf } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  formatDayRange,
  getVatNote,
  hasVerdict,
  METRIC_DEFINITIONS,
  profitSourceInfo,
  verdictOf,
  verdictSentence,
} from "#ui/money/money.ts";
import { useMoneyContext } from "#ui/money/use-money-context.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";

/**
 * A partial KPI keeps its real verdict in `verdict`, while `displayedVerdict` and `sentenceTone`
 * switch to caution. For example, a partial figure with the verdict "down" still has a negative
 * amount in aura, but its sentence has the caution tone.
 */
function getHeadline({ kpis, has_data, period, comparison, compare, provenance }: ProfitDashboard) {
  const kpi = kpis.find(({ key }) => key === "net_profit");
  const isPartial = kpi?.status === "partial";
  // A value that comes with the status "unknown" is discarded, so that the amount and the verdict
  // are both based on null. If the KPI is absent, the value is undefined.
  const value = kpi?.status === "unknown" ? null : kpi?.value;
  const verdict = verdictOf(value, has_data);
  // Gives the sentence a tone even if there's no real verdict.
  const profitSignal = hasVerdict(verdict) ? verdict : "idle";
  // Every value other than "last_year" is described as the previous period. The name is used only
  // if the dashboard has a comparison.
  const comparisonName = compare === "last_year" ? "the same period last year" : "the previous period";
  return {
    caption: `Net profit, ${formatDayRange(period.start, period.end)}`,
    amount: formatCurrency(value, provenance.currency),
    reason: kpi?.note || "Needs a buy cost for every unit sold in the period.",
    verdict,
    displayedVerdict: isPartial ? "caution" : verdict,
    sentenceTone: toneOf(isPartial ? "caution" : profitSignal),
    sentence: verdictSentence(verdict, { posted: has_data, partial: isPartial }),
    comparisonText:
      comparison && `Compared with ${comparisonName}, ${formatDayRange(comparison.start, comparison.end)}`,
  };
}

/**
 * The figure gets a tone only from a real verdict, whereas the sentence always gets one. The
 * reason is passed along for the case that the amount is null.
 */
function SleekHeadline({ dashboard }: { dashboard: ProfitDashboard }) {
  const { caption, amount, reason, verdict, sentenceTone, sentence, comparisonText } = getHeadline(dashboard);
  return (
    <div>
      <VerdictFigure
        size="sm"
        caption={caption}
        value={amount}
        unknownReason={reason}
        tone={hasVerdict(verdict) ? verdict : undefined}
        verdict={sentenceTone}
        verdictText={sentence}
        footnote={comparisonText}
        className="gap-1.5 text-copy"
      />
      <p className="mt-1.5 text-ink-3 text-label">{METRIC_DEFINITIONS.net_profit.definition}</p>
      <p className="text-ink-3 text-label">{getVatNote(dashboard.provenance.currency)}</p>
    </div>
  );
}

/**
 * The amount is colored only for the verdict "down". If it's null, the reason explains why. The
 * VAT paragraph is always rendered, and CSS hides it if there's no note.
 */
function AuraHeadline({ dashboard }: { dashboard: ProfitDashboard }) {
  const { caption, amount, reason, verdict, displayedVerdict, sentenceTone, sentence, comparisonText } =
    getHeadline(dashboard);
  // Marks the figures as sample data, which only this layout does here.
  const { demo } = useMoneyContext();
  return (
    <div
      role="group"
      aria-label="Net profit"
      title={profitSourceInfo(dashboard.provenance.ledger).explanation}
      data-testid="pa-headline"
      className="grid gap-1.5 text-label"
    >
      <p className="flex flex-wrap items-center gap-2 text-ink-2">
        {caption}
        {demo && <Badge variant="caution">Sample data</Badge>}
      </p>
      <p className={mergeClasses(FIGURE_STYLE, "text-stat", verdict === "down" && "text-negative")}>
        {amount ?? <UnknownValue why={reason} />}
      </p>
      <StatusText as="p" tone={sentenceTone} data-verdict={displayedVerdict}>
        {sentence}
      </StatusText>
      {comparisonText && <p className="text-ink-3">{comparisonText}</p>}
      <p className="text-ink-3 empty:hidden">{getVatNote(dashboard.provenance.currency)}</p>
    </div>
  );
}

export const NetProfitHeadline = byLayout(SleekHeadline, AuraHeadline);
