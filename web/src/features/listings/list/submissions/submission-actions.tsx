/*
 * Shows the buttons for the steps a listing submission can take next: checking, validating,
 * submitting, and deleting a draft. The submission's status and kind, the user's permissions and
 * the layout's ACTION_OPTIONS decide which buttons appear. Apart from opening and closing the
 * delete confirmation, clicks end in runAction, which clears old errors and runs the matching
 * mutation; submitting passes through a low-price confirmation first. One alert below the buttons
 * shows the first error among all the actions.
 */
import { useState } from "react";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { Button, type ButtonVariant } from "#ui/controls/button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { clearErrors, findFirstError } from "../../data/mutations.ts";
import { useListingPermissions } from "../../data/permissions.ts";
import { fetchBuyBoxPrice } from "../../data/queries.ts";
import { ListingErrorAlert, ListingRoleNotice } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { useLowPriceConfirm } from "../../use-low-price-confirm.tsx";
import { isResendableOffer, isSentSubmission } from "./submission-facts.ts";
import { useSubmissionActions } from "./use-submission-actions.ts";

interface ActionsOptions {
  /**
   * Shown to users who can't draft. The layout without this text renders nothing for them.
   */
  viewerNotice?: string;
  validateLabel: string;
  /**
   * Statuses in which the validate button appears, provided that the submission creates an offer.
   * Other kinds don't get the button, whatever their status.
   */
  validatableStatuses: string[];
  submitDraftLabel: string;
  submitAgainLabel: string;
  confirmVariant: ButtonVariant;
  /** Whether a running step disables all buttons instead of just its own. */
  runsOneAtATime: boolean;
}

const ACTION_OPTIONS = byLayout<ActionsOptions>(
  {
    validateLabel: "Validate",
    validatableStatuses: ["draft"],
    submitDraftLabel: "Submit",
    submitAgainLabel: "Submit",
    confirmVariant: "quiet",
    runsOneAtATime: true,
  },
  {
    viewerNotice: "Viewers can follow submissions. Sending or checking them needs an analyst or admin.",
    validateLabel: "Validate with Amazon",
    validatableStatuses: ["draft", "failed", "not_sent", "needs_attention"],
    submitDraftLabel: "Submit draft",
    submitAgainLabel: "Submit again",
    confirmVariant: "danger",
    runsOneAtATime: false,
  },
);

interface ActionsProps {
  submission: ListingSubmission;
  /** Whether the actions are in a table row, where no button is highlighted. */
  isInRow?: boolean;
  /**
   * Called after the draft has been removed successfully, not when the user opens the
   * confirmation.
   */
  onDeleted?: () => void;
}

export function SubmissionActions({ submission, isInRow, onDeleted }: ActionsProps) {
  const { canDraft, canSubmit } = useListingPermissions();
  const actions = useSubmissionActions(submission);
  const [isConfirming, setConfirming] = useState(false);
  const lowPriceConfirm = useLowPriceConfirm("Buy Box price", useCurrency());
  // This early return has to stay below the hooks, because React needs the same hooks in the same
  // order on every render, even if the permissions change.
  if (!canDraft)
    return (
      ACTION_OPTIONS.viewerNotice && <ListingRoleNotice>{ACTION_OPTIONS.viewerNotice}</ListingRoleNotice>
    );

  const { id, sku, asin, kind, status, payload } = submission;
  const size = isInRow ? "xs" : "sm";
  const allActions = Object.values(actions);
  // Stays false in a layout that allows steps side by side; there each button is disabled only by
  // its own pending state. Otherwise one pending action disables them all, including the buttons
  // that open and cancel the deletion.
  const isBusy = ACTION_OPTIONS.runsOneAtATime && allActions.some(({ pending }) => pending);
  // The status alone isn't enough: a draft with a submission time can't be deleted here, which
  // keeps the statement in the confirmation that nothing was sent to Amazon true.
  const isDeletable = status === "draft" && !submission.submitted_at;
  function getButtonProps(name: keyof typeof actions, onSuccess?: () => void) {
    // Submitting starts with reading the reference price, before the mutation itself is pending.
    // Counting that phase as well prevents a second click in between.
    const isPending = actions[name].pending || (name === "submit" && lowPriceConfirm.isReading);
    return {
      size,
      disabled: isBusy || isPending,
      loading: isPending,
      onClick: () => runAction(name, onSuccess),
    } as const;
  }
  // The errors of all actions are cleared, not just this one's. The alert shows the first error it
  // finds, so an old failure to validate could otherwise still be displayed after a successful
  // check.
  function runAction(name: keyof typeof actions, onSuccess?: () => void) {
    clearErrors(...allActions);
    actions[name].run(id, { onSuccess });
  }
  // Replaces the onClick from getButtonProps, which works only because the button sets it after
  // spreading those props. The price check gets the fetch as a function, along with the step to
  // run once the price is confirmed. The payload may be missing, in which case price and condition
  // are undefined.
  function submit() {
    const fetchReferencePrice = () => fetchBuyBoxPrice(asin, payload?.condition);
    void lowPriceConfirm.confirm(payload?.price, fetchReferencePrice, () => runAction("submit"));
  }

  // The confirmation takes the place of the delete button and tests isDeletable again, so it
  // disappears if the submission stops being a deletable draft while it is open. "Keep it" has the
  // initial focus, so pressing Enter right away keeps the draft.
  return (
    <div
      data-row-controls=""
      className="grid max-w-md gap-2 whitespace-normal in-[td]:w-max in-[td]:max-w-72"
    >
      <ButtonRow>
        {isSentSubmission(submission) && (
          <Button variant="amazon" {...getButtonProps("check")}>
            {status === "unknown" ? "Check outcome" : "Check status"}
          </Button>
        )}
        {kind === "create_offer" && ACTION_OPTIONS.validatableStatuses.includes(status) && (
          <Button variant="amazon" {...getButtonProps("validate")}>
            {ACTION_OPTIONS.validateLabel}
          </Button>
        )}
        {canSubmit && isResendableOffer(submission) && (
          <Button variant={isInRow ? "quiet" : "primary"} {...getButtonProps("submit")} onClick={submit}>
            {status === "draft" ? ACTION_OPTIONS.submitDraftLabel : ACTION_OPTIONS.submitAgainLabel}
          </Button>
        )}
        {isDeletable && !isConfirming && (
          <Button variant="ghost" size={size} disabled={isBusy} onClick={() => setConfirming(true)}>
            Delete draft
          </Button>
        )}
      </ButtonRow>
      {isDeletable && isConfirming && (
        <div role="alert" className="grid gap-2 pb-1">
          <p>Delete the draft {sku}? Its offer details are lost; nothing was sent to Amazon.</p>
          <ButtonRow>
            <Button variant={ACTION_OPTIONS.confirmVariant} {...getButtonProps("remove", onDeleted)}>
              Delete draft
            </Button>
            <Button
              autoFocus
              variant="ghost"
              size={size}
              disabled={isBusy}
              onClick={() => setConfirming(false)}
            >
              Keep it
            </Button>
          </ButtonRow>
        </div>
      )}
      {lowPriceConfirm.dialog}
      <ListingErrorAlert error={findFirstError(...allActions)} />
    </div>
  );
}
