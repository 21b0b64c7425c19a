/*
 * Renders one row's selling eligibility as a button that opens a popover with the explanation, the
 * last check and, where approval is required, the approval actions. All of it is read through
 * RowEligibilityContext: the row supplies the ASIN, and the context supplies its state, the stored
 * item and whether a check is running. If the context, the state or the ASIN is missing, the cell
 * shows a plain "n/a" instead.
 */
import { use } from "react";
import { ApprovalActions } from "#features/eligibility/inventory-eligibility-cell.tsx";
import {
  ELIGIBILITY_STATE_HELP,
  ELIGIBILITY_STATE_LABELS,
  ELIGIBILITY_STATE_TONES,
} from "#features/eligibility/vocabulary.ts";
import { formatDateTime } from "#shared/format.ts";
import { Age } from "#ui/display/relative-time.tsx";
import { TONE_TEXT_CLASS } from "#ui/display/tone.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import type { InventoryRowProps } from "../table/cells.tsx";
import { RowEligibilityContext, SHORT_ELIGIBILITY_LABELS } from "./use-row-eligibility.ts";

export function RowEligibilityCell({ row }: InventoryRowProps) {
  const eligibility = use(RowEligibilityContext);
  const state = eligibility?.getEligibilityState(row);
  // Past this guard the ASIN is a non-empty string, which the map lookup and both calls on checks
  // need.
  if (!eligibility || !state || !row.asin) {
    return (
      <span
        title={row.is_bundle ? "A bundle is checked through its parts" : "No ASIN to check"}
        className="text-ink-3"
      >
        n/a
      </span>
    );
  }

  const { byAsin, checks, canCheck, trackApproval, isTracking } = eligibility;
  // The lookup uses an upper-case key, so an ASIN written in lower case is converted first. The
  // result can be undefined, which is why each use of item below is guarded.
  const item = byAsin.get(row.asin.toUpperCase());
  // A running check replaces the trigger's text and tone, but the popover goes on describing the
  // last known state.
  const isChecking = checks.isChecking(row.asin);
  const label = ELIGIBILITY_STATE_LABELS[state];
  return (
    <Popover>
      <PopoverTrigger
        ref={checks.observe(row.asin)}
        className={`-mx-1.5 flex h-6 items-center gap-1.5 rounded-tag px-1.5 font-medium hover:bg-hover ${TONE_TEXT_CLASS[isChecking ? "unknown" : ELIGIBILITY_STATE_TONES[state]]}`}
      >
        {isChecking && <Spinner />}
        <span aria-hidden="true">{isChecking ? "Checking…" : SHORT_ELIGIBILITY_LABELS[state]}</span>
        <span className="sr-only">Selling eligibility: {isChecking ? "checking" : label}. Show details</span>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        aria-label={label}
        className="w-80 gap-2"
        onContextMenu={(event) => event.stopPropagation()}
      >
        <div>
          <p className="font-semibold">{label}</p>
          <p className="text-ink-2">{ELIGIBILITY_STATE_HELP[state]}</p>
        </div>
        {item?.reason && state !== "eligible" && <p>{item.reason}</p>}
        {item?.checked_at && (
          <p className="text-ink-3 text-label">
            Checked {formatDateTime(item.checked_at)} (<Age timestamp={item.checked_at} />)
            {!item.fresh && state !== "not_checked" && ". Re-check for today's answer."}
          </p>
        )}
        {item && state === "approval_required" && (
          <ApprovalActions
            item={item}
            canTrack={canCheck}
            tracking={isTracking}
            onTrack={({ asin, approval_url, reason }) => trackApproval({ asin, approval_url, reason })}
          />
        )}
      </PopoverContent>
    </Popover>
  );
}
