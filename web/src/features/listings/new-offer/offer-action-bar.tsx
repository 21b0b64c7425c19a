/*
 * Shows the buttons that save, validate and submit an offer, with notes that explain their state.
 * It keeps no state of its own: what it shows comes from the flow and the user's permissions, and
 * clicks go back through flow.run or flow.check. Users who can't draft get a notice instead of the
 * buttons, and those who can draft but not submit get no submit button.
 */
import { Check } from "lucide-react";
import { Button } from "#ui/controls/button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useIsDemoWorkspace, useListingPermissions } from "../data/permissions.ts";
import { ListingRoleNotice, Note } from "../parts/notices.tsx";
import { ButtonRow } from "../parts/page-frame.tsx";
import type { OfferMode } from "./lifecycle.ts";
import type { OfferFlow } from "./use-offer-draft.ts";

/**
 * Has no full stop because it also serves as a button tooltip; the note below the buttons adds
 * one.
 */
const DEMO_DRAFTS_ONLY_NOTICE =
  "Amazon actions need your own seller account: a Demo Workspace can save drafts only";

/**
 * The first layout joins the messages into the note, so "A." and "B." end in "first: A. B.", while
 * the second just points to the fields. The role notices have no text of their own in the first
 * layout.
 */
const TEXTS = byLayout<{
  getErrorMessage: (messages: string[]) => string;
  viewerNotice?: string;
  analystNotice?: string;
}>(
  { getErrorMessage: (messages) => `Fix the highlighted fields first: ${messages.join(" ")}` },
  {
    getErrorMessage: () => "Fix the highlighted fields first.",
    viewerNotice:
      "You can read listings with the viewer role, but not create offers. Ask an analyst to prepare one or an admin to submit it.",
    analystNotice:
      "Submitting to Amazon needs an admin or owner. Save a draft or validate it with Amazon; an admin submits it from Submissions.",
  },
);

export function OfferActionBar({ flow }: { flow: OfferFlow }) {
  const { canDraft, canSubmit } = useListingPermissions();
  const isDemo = useIsDemoWorkspace();
  if (!canDraft) return <ListingRoleNotice>{TEXTS.viewerNotice}</ListingRoleNotice>;

  const { busy, draftId, unknownId } = flow;
  const messages = Object.values(flow.visibleErrors);
  // While a step runs, the buttons are all disabled, but just the one for that step shows as
  // loading. With busy at "validate", for example, a save has to wait. A demo workspace blocks
  // each mode except "draft".
  const getButtonProps = (mode: OfferMode) => {
    const isBlocked = isDemo && mode !== "draft";
    return {
      disabled: busy !== null || isBlocked,
      title: isBlocked ? DEMO_DRAFTS_ONLY_NOTICE : undefined,
      loading: busy === mode,
      onClick: () => flow.run(mode),
    };
  };

  // "Draft saved" replaces the save button only while a draft exists and nothing has changed
  // since. An unknown outcome replaces the submit button with the check, even for users who can't
  // submit. The check reuses the submit props, and the title and onClick written after the spread
  // override them. Its key makes React create a new button instead of turning the submit button
  // into it, so focus doesn't carry over.
  return (
    <div className="grid gap-2">
      <ButtonRow>
        {draftId && !flow.dirty ? (
          <span role="status" className="flex h-8 items-center gap-1.5 pr-2 text-control text-ink-2">
            <Check aria-hidden="true" className="size-4 text-positive" />
            Draft saved
          </span>
        ) : (
          <Button {...getButtonProps("draft")}>{draftId ? "Save changes" : "Save draft"}</Button>
        )}
        <Button variant="amazon" {...getButtonProps("validate")} className="@5xl/main:grow">
          Validate with Amazon
        </Button>
        {unknownId ? (
          <Button
            key="check"
            variant="primary"
            {...getButtonProps("submit")}
            title={undefined}
            onClick={flow.check}
            className="@5xl/main:w-full"
          >
            Check outcome
          </Button>
        ) : (
          canSubmit && (
            <Button variant="primary" {...getButtonProps("submit")} className="@5xl/main:w-full">
              Submit to Amazon
            </Button>
          )
        )}
      </ButtonRow>
      {flow.confirmDialog}
      {messages.length > 0 && (
        <Note role="alert" className="text-negative">
          {TEXTS.getErrorMessage(messages)}
        </Note>
      )}
      {unknownId && (
        <Note role="status" className="text-warning">
          Amazon's answer never arrived, so you can't tell yet whether Amazon applied the offer. Check the
          outcome: Zanquill sends nothing again until Amazon shows it didn't.
        </Note>
      )}
      {flow.validationStale && (
        <Note role="status" className="text-warning">
          You changed the offer after validating it: validate again before you submit.
        </Note>
      )}
      {isDemo && <Note>{DEMO_DRAFTS_ONLY_NOTICE}.</Note>}
      <Note className="sleek:@max-5xl/main:sr-only">
        Validating asks Amazon to check the offer: nothing changes at Amazon. Each click is one request, and
        Zanquill never retries one.
      </Note>
      {!canSubmit && <ListingRoleNotice requiredRole="admin">{TEXTS.analystNotice}</ListingRoleNotice>}
    </div>
  );
}
