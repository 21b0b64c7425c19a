/*
 * Renders the line of facts under profit figures: where they come from, how recent they are and
 * what limits them. ProfitAsOfLine reads the provenance and period of a response and wraps each
 * optional fact in FactItem, which renders no dot for a fact that doesn't apply. The wording, the
 * test id and the currency warning depend on the layout.
 */
import { Clock } from "lucide-react";
import type { ReactNode } from "react";
import type { ProfitResponse } from "#core/api/records/business-analytics.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { marketplaceDaysLabel } from "#ui/money/money.ts";
import { PlaneMark } from "#ui/product/data-plane.tsx";
import { LEDGER_SOURCE_LABELS, provenanceAsOfText } from "./provenance.ts";

const LAYOUT_OPTIONS = byLayout(
  {
    testId: "analytics-as-of",
    cachedNote: "Served from a short-lived cache; it refreshes as soon as new data arrives",
    showsCurrencies: true,
    // The end date goes unused here, though the caller passes it in both layouts.
    formatIncompleteNote: (_end: string): string => "Latest data ends before this period does",
  },
  {
    testId: "as-of",
    cachedNote: "Served from a short cache (≤ 2 minutes)",
    showsCurrencies: false,
    formatIncompleteNote: (end) => `Latest data ends before ${end}: the last days may be missing`,
  },
);

/** A short fact in a row of facts. The dot before the fact is hidden at the start of a line. */
export const FactItem = ({ children }: { children: ReactNode }) =>
  children && (
    <span className="relative inline-flex">
      <span aria-hidden="true" className="absolute right-full w-4 text-center">
        ·
      </span>
      {children}
    </span>
  );

/**
 * The column gap is as wide as the dot's box in FactItem, so the dot fills the gap. At the start
 * of a line the dot hangs outside the left edge, where overflow-x-clip hides it.
 */
export const FACTS_STYLE =
  "flex flex-wrap items-center gap-x-4 gap-y-0.5 overflow-x-clip text-ink-3 text-label";

/** Shows the source of the figures and the date of the latest data. */
export function ProfitAsOfLine({ data: { provenance, period } }: { data: ProfitResponse }) {
  // Missing currencies count as none, and the warning below needs at least two.
  const currencies = Object.keys(provenance.currencies ?? {});
  // A running period takes precedence over incomplete data, so the two notes never appear
  // together.
  return (
    <p data-testid={LAYOUT_OPTIONS.testId} className={FACTS_STYLE}>
      <PlaneMark plane="amazon" />
      <span className="inline-flex items-center gap-1.5">
        <Clock aria-hidden="true" className="size-3.5 shrink-0" />
        {provenanceAsOfText(provenance)}
      </span>
      <FactItem>{LEDGER_SOURCE_LABELS[provenance.ledger ?? ""]}</FactItem>
      <FactItem>{marketplaceDaysLabel(provenance.timezone)}</FactItem>
      <FactItem>{provenance.cached && <span title={LAYOUT_OPTIONS.cachedNote}>Cached</span>}</FactItem>
      <FactItem>
        {LAYOUT_OPTIONS.showsCurrencies && currencies.length > 1 && (
          <StatusText tone="warn">{currencies.join(" + ")}: not converted</StatusText>
        )}
      </FactItem>
      <FactItem>
        {period.in_progress ? (
          <StatusText className="sleek:font-normal sleek:text-ink-3">Period still running</StatusText>
        ) : (
          period.data_incomplete && (
            <StatusText tone="warn">{LAYOUT_OPTIONS.formatIncompleteNote(period.end)}</StatusText>
          )
        )}
      </FactItem>
    </p>
  );
}
