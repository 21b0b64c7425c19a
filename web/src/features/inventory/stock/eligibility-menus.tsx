/*
 * Two toolbar menus for selling eligibility: one filters by state, the other starts checks. The
 * filter keeps no state of its own: the value and counts come in as props, and a choice goes out
 * through onChange. The recheck menu joins a button for the given rows to a dropdown that opens a
 * dialog for a list of ASINs or links to the check history. The button and the dialog share one
 * run.
 */
import { ChevronDown, ClipboardList, History, ShieldCheck } from "lucide-react";
import { useMemo, useState } from "react";
import type { InventoryRow } from "#core/api/records/inventory.ts";
import { BulkCheckButton, inventoryBatchItems } from "#features/eligibility/bulk-check-button.tsx";
import { CheckAsinListDialog } from "#features/eligibility/check-asin-list-dialog.tsx";
import type { BulkCheckRun } from "#features/eligibility/use-bulk-eligibility-run.ts";
import {
  ELIGIBILITY_STATE_HELP,
  ELIGIBILITY_STATE_LABELS,
  ELIGIBILITY_STATES,
  type EligibilityCounts,
  type EligibilityFilter,
} from "#features/eligibility/vocabulary.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { ToolbarButton } from "#ui/page/toolbar.tsx";
import { SHORT_ELIGIBILITY_LABELS } from "./use-row-eligibility.ts";

/**
 * The menu follows this order, with "all" first. A state added to ELIGIBILITY_STATES appears
 * without a change here.
 */
const FILTER_OPTIONS = ["all", ...ELIGIBILITY_STATES] as const;
/**
 * "all" isn't a state and has to be handled before the lookup by state.
 */
const getFilterLabel = (choice: EligibilityFilter) =>
  choice === "all" ? "Any" : ELIGIBILITY_STATE_LABELS[choice];

interface EligibilityFilterMenuProps {
  value: EligibilityFilter;
  onChange: (value: EligibilityFilter) => void;
  /**
   * Needs a number for "all" as well as for each state, because every option shows its own count.
   */
  counts: EligibilityCounts;
}

/**
 * The radio group only displays the value. Each item's onSelect reports the choice. Once a filter
 * is set, the trigger's text stays visible in narrow toolbars, while the plain "Eligibility"
 * shrinks to the icon. The visible text uses the short label, and the accessible name the full
 * one.
 */
export const EligibilityFilterMenu = ({ value, onChange, counts }: EligibilityFilterMenuProps) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <ToolbarButton
        active={value !== "all"}
        aria-label={`Selling eligibility filter: ${getFilterLabel(value)}`}
        title="Selling eligibility"
        className="@max-3xl/filters:px-2"
      >
        <ShieldCheck aria-hidden="true" />
        {value === "all" ? (
          <span className="@max-3xl/filters:sr-only">Eligibility</span>
        ) : (
          `Eligibility: ${SHORT_ELIGIBILITY_LABELS[value]}`
        )}
      </ToolbarButton>
    </DropdownMenuTrigger>
    <DropdownMenuContent>
      <DropdownMenuLabel>Selling eligibility</DropdownMenuLabel>
      <DropdownMenuRadioGroup value={value}>
        {FILTER_OPTIONS.map((choice) => (
          <DropdownMenuRadioItem
            key={choice}
            value={choice}
            title={choice === "all" ? undefined : ELIGIBILITY_STATE_HELP[choice]}
            onSelect={() => onChange(choice)}
          >
            {getFilterLabel(choice)}{" "}
            <span className="ml-auto pl-4 text-ink-3">{formatInteger(counts[choice])}</span>
          </DropdownMenuRadioItem>
        ))}
      </DropdownMenuRadioGroup>
    </DropdownMenuContent>
  </DropdownMenu>
);

interface RecheckEligibilityMenuProps {
  rows: readonly InventoryRow[];
  run: BulkCheckRun;
  /**
   * If false, the list item is disabled, and the button and dialog are told as well. The history
   * link stays usable.
   */
  canRun: boolean;
}

export function RecheckEligibilityMenu({ rows, run, canRun }: RecheckEligibilityMenuProps) {
  // The dialog is rendered beside the dropdown and its state is kept here, because the menu's
  // content goes away when an item is chosen and would take a dialog inside it along.
  const [isListOpen, setListOpen] = useState(false);
  // Counts the batch items made from the rows, not the rows themselves, so the label states what
  // would be checked. It is recalculated only when the rows array changes identity.
  const productCount = useMemo(() => inventoryBatchItems(rows).items.length, [rows]);
  return (
    <div className="flex gap-px *:first:rounded-r-none @max-5xl/filters:*:first:px-2 @max-5xl/filters:[&_span]:sr-only">
      <BulkCheckButton
        rows={rows}
        run={run}
        canRun={canRun}
        recheck
        size="sm"
        label={`Recheck eligibility (${formatInteger(productCount)} shown)`}
      />
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="amazon"
            size="icon-sm"
            aria-label="More eligibility checks"
            className="rounded-l-none"
          >
            <ChevronDown aria-hidden="true" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem disabled={!canRun} onSelect={() => setListOpen(true)}>
            <ClipboardList aria-hidden="true" />
            Check a list of ASINs…
          </DropdownMenuItem>
          <DropdownMenuItem asChild>
            <Link href="/ungating/batches">
              <History aria-hidden="true" />
              Check history
            </Link>
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <CheckAsinListDialog open={isListOpen} onOpenChange={setListOpen} run={run} canRun={canRun} />
    </div>
  );
}
