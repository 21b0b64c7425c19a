/*
 * Draws toggle buttons that filter products by eligibility, one for each state after a first one
 * for any. The parent holds the chosen value: a click only reports its key, and clicking the
 * pressed button reports the same key again instead of clearing the filter.
 */
import { formatInteger } from "#shared/format.ts";
import { Eyebrow } from "#ui/page/surface.tsx";
import { ToolbarButton, ToolbarGroup } from "#ui/page/toolbar.tsx";
import {
  ELIGIBILITY_STATE_HELP,
  ELIGIBILITY_STATE_LABELS,
  ELIGIBILITY_STATES,
  type EligibilityCounts,
  type EligibilityFilter,
} from "./vocabulary.ts";

interface EligibilityFilterChipsProps {
  value: EligibilityFilter;
  onChange: (value: EligibilityFilter) => void;
  /**
   * Needs a number under `all` besides one for each state.
   */
  counts: EligibilityCounts;
}

export const EligibilityFilterChips = ({ value, onChange, counts }: EligibilityFilterChipsProps) => (
  <ToolbarGroup label="Selling eligibility">
    <Eyebrow className="mr-2">Eligibility</Eyebrow>
    {(["all", ...ELIGIBILITY_STATES] as const).map((key) => (
      <ToolbarButton
        key={key}
        aria-pressed={value === key}
        title={key === "all" ? undefined : ELIGIBILITY_STATE_HELP[key]}
        count={formatInteger(counts[key])}
        onClick={() => onChange(key)}
      >
        {key === "all" ? "Any" : ELIGIBILITY_STATE_LABELS[key]}
      </ToolbarButton>
    ))}
  </ToolbarGroup>
);
