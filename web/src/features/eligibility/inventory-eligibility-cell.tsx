/*
 * Shows a stored eligibility answer for an inventory row: its state, the reason, its age and,
 * where approval is required, what the user can do next. The component fetches nothing itself. The
 * item comes from the parent, `ref` lets the parent's hook observe the row, and a click on the
 * tracking button is passed up through `onTrack`. `ApprovalActions` is exported, so the same links
 * and button can also be used outside the cell.
 */
import { ClipboardList } from "lucide-react";
import type { Ref } from "react";
import type { InventoryEligibilityItem } from "#core/api/records/eligibility.ts";
import { Link } from "#ui/controls/link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import {
  CELL_CLASS,
  CELL_LINK_CLASS,
  formatCellTooltip,
  ReasonText,
  RequestApprovalButton,
  RowButton,
} from "./checks/cell-parts.tsx";
import { getApprovalRecordPath } from "./use-open-approval-record.ts";
import {
  APPROVAL_STATE_LABELS,
  ELIGIBILITY_STATE_HELP,
  ELIGIBILITY_STATE_LABELS,
  ELIGIBILITY_STATE_TONES,
  eligibilityStateOf,
} from "./vocabulary.ts";

interface TrackingProps {
  /**
   * Governs only the button that starts tracking. The link to an existing approval record shows
   * without it.
   */
  canTrack?: boolean;
  onTrack?: (item: InventoryEligibilityItem) => void;
  /** Whether an approval record is being opened. */
  tracking?: boolean;
}

interface InventoryEligibilityCellProps extends TrackingProps {
  item?: InventoryEligibilityItem | null;
  /**
   * If false, a dash replaces the cell and `ref` isn't attached, so the row isn't observed.
   */
  hasAsin?: boolean;
  /** The result of `observe` from `useInventoryEligibilityChecks`. */
  ref?: Ref<HTMLDivElement>;
}

/** Shows whether the account can sell a product, and how to get approval. */
export function InventoryEligibilityCell({
  item,
  hasAsin = true,
  ref,
  ...trackingProps
}: InventoryEligibilityCellProps) {
  // Stands before the early return because React needs the same hooks in the same order at every
  // render, even if `hasAsin` changes.
  const age = useAge(item?.checked_at);
  if (!hasAsin) {
    return (
      <span title="No ASIN for this SKU, so there is nothing to check" className="text-ink-3">
        —
      </span>
    );
  }
  const state = eligibilityStateOf(item);
  // An eligible product shows no reason in the cell, though the reason still goes into the
  // tooltip. The hint to re-check needs a known age, an answer that isn't fresh and a state other
  // than `not_checked`.
  return (
    <div
      ref={ref}
      title={formatCellTooltip(item?.reason, item?.checked_at) ?? ELIGIBILITY_STATE_HELP[state]}
      className={CELL_CLASS}
    >
      <StatusText tone={ELIGIBILITY_STATE_TONES[state]} data-status={state} className="whitespace-nowrap">
        {ELIGIBILITY_STATE_LABELS[state]}
      </StatusText>
      {item?.reason && state !== "eligible" && <ReasonText>{item.reason}</ReasonText>}
      {age && (
        <span className="text-ink-2 text-meta">
          Checked {age}
          {!item?.fresh && state !== "not_checked" && <MutedText> · re-check for today's answer</MutedText>}
        </span>
      )}
      {item && state === "approval_required" && <ApprovalActions item={item} {...trackingProps} />}
    </div>
  );
}

/**
 * An item with an approval record gets a link to it, and one without gets the button, never both,
 * so tracking can't be started here for an application that already has a record.
 */
export function ApprovalActions({
  item,
  canTrack,
  onTrack,
  tracking,
}: TrackingProps & { item: InventoryEligibilityItem }) {
  // A missing state counts as `not_started`. One without a label is shown as it is.
  const state = item.approval_state ?? "not_started";
  return (
    <span className="flex flex-wrap items-center gap-x-3 gap-y-0.5">
      {item.approval_url && (
        <RequestApprovalButton url={item.approval_url} title="Amazon's own approval page in Seller Central" />
      )}
      {item.approval_record_id ? (
        <Link
          href={getApprovalRecordPath(item.approval_record_id)}
          className={CELL_LINK_CLASS}
          onClick={(event) => event.stopPropagation()}
        >
          Application: {APPROVAL_STATE_LABELS[state] ?? state}
        </Link>
      ) : (
        canTrack && (
          <RowButton disabled={tracking} onClick={() => onTrack?.(item)}>
            <ClipboardList aria-hidden="true" />
            Track application
          </RowButton>
        )
      )}
    </span>
  );
}
