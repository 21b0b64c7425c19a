import { Clock } from "lucide-react";
import type { ReactNode } from "react";
import type { ProfitAnswer } from "#core/api/records/business-analytics.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { marketplaceDaysLabel } from "#ui/money/money.ts";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { LEDGER_SOURCE_LABELS, provenanceAsOfText } from "./provenance.ts";

const WORDS = byLayout(
  {
    testId: "analytics-as-of",
    cached: "Served from a short-lived cache; it refreshes as soon as new data arrives",
    namesCurrencies: true,
    incomplete: (_end: string): string => "Latest data ends before this period does",
  },
  {
    testId: "as-of",
    cached: "Served from a short cache (≤ 2 minutes)",
    namesCurrencies: false,
    incomplete: (end) => `Latest data ends before ${end}: the last days may be missing`,
  },
);

/** A short fact in a row of facts. The dot before the fact is hidden at the start of a line. */
export const NextFact = ({ children }: { children: ReactNode }) =>
  children && (
    <span className="relative inline-flex">
      <span aria-hidden="true" className="absolute right-full w-4 text-center">
        ·
      </span>
      {children}
    </span>
  );

export const FACTS_LINE =
  "flex flex-wrap items-center gap-x-4 gap-y-0.5 overflow-x-clip text-ink-3 text-label";

/** Shows the source of the figures and the date of the latest data. */
export function ProfitAsOfLine({ answer: { provenance, period } }: { answer: ProfitAnswer }) {
  const currencies = Object.keys(provenance.currencies ?? {});
  return (
    <p data-testid={WORDS.testId} className={FACTS_LINE}>
      <PlaneMark plane="amazon" />
      <span className="inline-flex items-center gap-1.5">
        <Clock aria-hidden="true" className="size-3.5 shrink-0" />
        {provenanceAsOfText(provenance)}
      </span>
      <NextFact>{LEDGER_SOURCE_LABELS[provenance.ledger ?? ""]}</NextFact>
      <NextFact>{marketplaceDaysLabel(provenance.timezone)}</NextFact>
      <NextFact>{provenance.cached && <span title={WORDS.cached}>Cached</span>}</NextFact>
      <NextFact>
        {WORDS.namesCurrencies && currencies.length > 1 && (
          <StatusText tone="warn">{currencies.join(" + ")}: not converted</StatusText>
        )}
      </NextFact>
      <NextFact>
        {period.in_progress ? (
          <StatusText className="sleek:font-normal sleek:text-ink-3">Period still running</StatusText>
        ) : (
          period.data_incomplete && <StatusText tone="warn">{WORDS.incomplete(period.end)}</StatusText>
        )}
      </NextFact>
    </p>
  );
}
