/*
 * Shows risk sections as a list of findings, with an optional menu for the period. The period is
 * controlled from outside: a choice is only reported, and the caller supplies matching sections.
 */
import type { RiskAnalysisSection } from "#core/api/records/research.ts";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { FindingsList } from "#ui/product/findings.tsx";
import { FINDING_PERIODS, findingPeriodLabel, sectionToFinding } from "./findings.ts";
import type { SellerHistoryPeriod } from "./use-seller-history-period.ts";

interface RiskAnalysisListProps {
  sections: readonly RiskAnalysisSection[];
  /**
   * Only selects the menu entry; the sections aren't filtered by it.
   */
  period?: number;
  /**
   * Without this callback the menu isn't shown.
   */
  onPeriodChange?: (days: SellerHistoryPeriod) => void;
  className?: string;
}

/** Lists a product's risks, with a choice of how far to look back. */
export function RiskAnalysisList({
  sections,
  period = 90,
  onPeriodChange,
  className,
}: RiskAnalysisListProps) {
  // Returns before the menu too, so an empty list offers no choice of period.
  if (sections.length === 0)
    return <p className={mergeClasses("text-copy text-ink-2", className)}>No risk analysis yet.</p>;
  // The menu's options come from `FINDING_PERIODS` in order, so the selected index leads back to
  // the number of days without parsing the option's text.
  return (
    <div className={mergeClasses("grid gap-3", className)}>
      {onPeriodChange && (
        <div className="flex items-center justify-end gap-2 text-ink-2 text-label">
          History
          <InstantSelect
            aria-label="Analysis period"
            className="w-36"
            value={period}
            onChange={({ target }) => onPeriodChange(FINDING_PERIODS[target.selectedIndex]!)}
          >
            {FINDING_PERIODS.map((days) => (
              <option key={days} value={days}>
                {findingPeriodLabel(days)}
              </option>
            ))}
          </InstantSelect>
        </div>
      )}
      <FindingsList label="Risk analysis" findings={sections.map(sectionToFinding)} />
    </div>
  );
}
