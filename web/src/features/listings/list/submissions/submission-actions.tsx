import { useState } from "react";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { Button, type ButtonVariant } from "#ui/controls/button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { clearFailures, firstFailure } from "../../data/mutations.ts";
import { useListingPermissions } from "../../data/permissions.ts";
import { readBuyBoxPrice } from "../../data/queries.ts";
import { ListingErrorAlert, ListingRoleNotice } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { useLowPriceConfirm } from "../../use-low-price-confirm.tsx";
import { isResendableOffer, isSentSubmission } from "./submission-facts.ts";
import { useSubmissionSteps } from "./use-submission-steps.ts";

interface ActionsLook {
  viewer?: string;
  validate: string;
  validates: string[];
  submitDraft: string;
  submitAgain: string;
  confirm: ButtonVariant;
  /** Whether a running step disables all buttons instead of just its own. */
  oneAtATime: boolean;
}

const ACTIONS = byLayout<ActionsLook>(
  {
    validate: "Validate",
    validates: ["draft"],
    submitDraft: "Submit",
    submitAgain: "Submit",
    confirm: "quiet",
    oneAtATime: true,
  },
  {
    viewer: "Viewers can follow submissions. Sending or checking them needs an analyst or admin.",
    validate: "Validate with Amazon",
    validates: ["draft", "failed", "not_sent", "needs_attention"],
    submitDraft: "Submit draft",
    submitAgain: "Submit again",
    confirm: "danger",
    oneAtATime: false,
  },
);

interface ActionsProps {
  submission: ListingSubmission;
  /** Whether the actions are in a table row, where no button is highlighted. */
  inRow?: boolean;
  onDeleted?: () => void;
}

export function SubmissionActions({ submission, inRow, onDeleted }: ActionsProps) {
  const { canDraft, canSubmit } = useListingPermissions();
  const steps = useSubmissionSteps(submission);
  const [isAsking, setAsking] = useState(false);
  const lowPrice = useLowPriceConfirm("Buy Box price", useCurrency());
  if (!canDraft) return ACTIONS.viewer && <ListingRoleNotice>{ACTIONS.viewer}</ListingRoleNotice>;

  const { id, sku, asin, kind, status, payload } = submission;
  const size = inRow ? "xs" : "sm";
  const all = Object.values(steps);
  const isBusy = ACTIONS.oneAtATime && all.some(({ pending }) => pending);
  const isDeletable = status === "draft" && !submission.submitted_at;
  function step(name: keyof typeof steps, onSuccess?: () => void) {
    const isPending = steps[name].pending || (name === "submit" && lowPrice.isReading);
    return {
      size,
      disabled: isBusy || isPending,
      loading: isPending,
      onClick: () => run(name, onSuccess),
    } as const;
  }
  function run(name: keyof typeof steps, onSuccess?: () => void) {
    clearFailures(...all);
    steps[name].run(id, { onSuccess });
  }
  function submit() {
    const readBuyBox = () => readBuyBoxPrice(asin, payload?.condition);
    void lowPrice.confirm(payload?.price, readBuyBox, () => run("submit"));
  }

  return (
    <div
      data-row-controls=""
      className="grid max-w-md gap-2 whitespace-normal in-[td]:w-max in-[td]:max-w-72"
    >
      <ButtonRow>
        {isSentSubmission(submission) && (
          <Button variant="amazon" {...step("check")}>
            {status === "unknown" ? "Check outcome" : "Check status"}
          </Button>
        )}
        {kind === "create_offer" && ACTIONS.validates.includes(status) && (
          <Button variant="amazon" {...step("validate")}>
            {ACTIONS.validate}
          </Button>
        )}
        {canSubmit && isResendableOffer(submission) && (
          <Button variant={inRow ? "quiet" : "primary"} {...step("submit")} onClick={submit}>
            {status === "draft" ? ACTIONS.submitDraft : ACTIONS.submitAgain}
          </Button>
        )}
        {isDeletable && !isAsking && (
          <Button variant="ghost" size={size} disabled={isBusy} onClick={() => setAsking(true)}>
            Delete draft
          </Button>
        )}
      </ButtonRow>
      {isDeletable && isAsking && (
        <div role="alert" className="grid gap-2 pb-1">
          <p>Delete the draft {sku}? Its offer details are lost; nothing was sent to Amazon.</p>
          <ButtonRow>
            <Button variant={ACTIONS.confirm} {...step("remove", onDeleted)}>
              Delete draft
            </Button>
            <Button autoFocus variant="ghost" size={size} disabled={isBusy} onClick={() => setAsking(false)}>
              Keep it
            </Button>
          </ButtonRow>
        </div>
      )}
      {lowPrice.dialog}
      <ListingErrorAlert error={firstFailure(...all)} />
    </div>
  );
}
