/*
 * Shows a toolbar of filters for the approval records, each with the number of records it would
 * show. The counts are taken from the full list with the same filterApprovals function, so they
 * don't depend on the filter in use. The parent holds the selected filter.
 */
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import { formatInteger } from "#shared/format.ts";
import { useToday } from "#ui/hooks/use-age.ts";
import { Toolbar, ToolbarButton, ToolbarGroup, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import {
  APPROVAL_STATE_BADGES,
  APPROVAL_STATES,
  type ApprovalFilter,
  filterApprovals,
} from "./approval-record.ts";

interface ApprovalFiltersProps {
  /** All records, including those that the filter hides. */
  records: readonly ApprovalRecord[];
  filter: ApprovalFilter;
  onChange: (filter: ApprovalFilter) => void;
}

export function ApprovalFilters({ records, filter, onChange }: ApprovalFiltersProps) {
  const today = useToday();
  // Returns false instead of a button if nothing matches. The pressed state compares with the
  // button's own value, while a click may report a different one.
  const renderButton = (value: ApprovalFilter, label: string, filterOnClick = value) => {
    const count = filterApprovals(records, value, today).length;
    return (
      count > 0 && (
        <ToolbarButton
          key={value}
          aria-pressed={filter === value}
          count={formatInteger(count)}
          onClick={() => onChange(filterOnClick)}
        >
          {label}
        </ToolbarButton>
      )
    );
  };
  // Works as a toggle: a click while it is active reports "all". When it is false, its separator
  // and group are left out too.
  const expiringButton = renderButton(
    "expiring",
    "Expiring in 30 days",
    filter === "expiring" ? "all" : "expiring",
  );
  return (
    <Toolbar label="Approval filters">
      <ToolbarGroup label="Filter by state" className="contents">
        {renderButton("all", "All")}
        {APPROVAL_STATES.map((state) => renderButton(state, APPROVAL_STATE_BADGES[state].label))}
      </ToolbarGroup>
      {expiringButton && (
        <>
          <div className="max-xl:hidden">
            <ToolbarSeparator />
          </div>
          <ToolbarGroup label="Dates">{expiringButton}</ToolbarGroup>
        </>
      )}
    </Toolbar>
  );
}
