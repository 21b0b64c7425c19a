import type { ProfitDashboard } from "#core/api/records/business-analytics.ts";
import { formatCurrency } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { FIGURE_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, toneOf } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  formatDayRange,
  hasVerdict,
  METRIC_DEFINITIONS,
  profitSourceInfo,
  verdictOf,
  verdictSentence,
} from "#ui/money/money.ts";
import { useMoneyContext } from "#ui/money/use-money-context.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { VerdictFigure } from "#ui/product/verdict-figure.tsx";

function headlineOf({ kpis, has_data, period, comparison, compare, provenance }: ProfitDashboard) {
  const kpi = kpis.find(({ key }) => key === "net_profit");
  const partial = kpi?.status === "partial";
  const value = kpi?.status === "unknown" ? null : kpi?.value;
  const verdict = verdictOf(value, has_data);
  const against = compare === "last_year" ? "the same period last year" : "the previous period";
  return {
    caption: `Net profit, ${formatDayRange(period.start, period.end)}`,
    amount: formatCurrency(value, provenance.currency),
    reason: kpi?.note || "Needs a buy cost for every unit sold in the period.",
    verdict,
    signal: partial ? "caution" : verdict,
    tone: toneOf(partial ? "caution" : hasVerdict(verdict) ? verdict : "idle"),
    sentence: verdictSentence(verdict, { posted: has_data, partial }),
    compared: comparison && `Compared with ${against}, ${formatDayRange(comparison.start, comparison.end)}`,
  };
}

function SleekHeadline({ answer }: { answer: ProfitDashboard }) {
  const { caption, amount, reason, verdict, tone, sentence, compared } = headlineOf(answer);
  return (
    <div>
      <VerdictFigure
        size="sm"
        caption={caption}
        value={amount}
        unknownReason={reason}
        tone={hasVerdict(verdict) ? verdict : undefined}
        verdict={tone}
        verdictText={sentence}
        footnote={compared}
        className="gap-1.5 text-copy"
      />
      <p className="mt-1.5 text-ink-3 text-label">{METRIC_DEFINITIONS.net_profit.definition}</p>
    </div>
  );
}

function AuraHeadline({ answer }: { answer: ProfitDashboard }) {
  const { caption, amount, reason, verdict, signal, tone, sentence, compared } = headlineOf(answer);
  const { demo } = useMoneyContext();
  return (
    <div
      role="group"
      aria-label="Net profit"
      title={profitSourceInfo(answer.provenance.ledger).explanation}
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
      <StatusText as="p" tone={tone} data-verdict={signal}>
        {sentence}
      </StatusText>
      {compared && <p className="text-ink-3">{compared}</p>}
    </div>
  );
}

export const NetProfitHeadline = byLayout(SleekHeadline, AuraHeadline);
