/*
 * Shows how the last step of an offer ended: an error, a lost response, or the result of a draft,
 * validation or submit. OfferAnswerView picks the view by the mode of the result and the current
 * layout, and gives each view the same props. It also owns the status check: a successful check is
 * kept here and passed on as the latest submission, next to the one the step returned. The views
 * themselves hold no state.
 */
import { type ReactNode, useState } from "react";
import { toast } from "sonner";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { toLowercaseWords } from "../amazon-names.ts";
import { useListingPermissions } from "../data/permissions.ts";
import { getSubmissionUrl } from "../listing-links.ts";
import { AmazonStatusBadge, BadgeRow, SubmissionStatusBadge } from "../parts/badges.tsx";
import { humanizeCode, RESPONSE_LOST_MESSAGE } from "../parts/format.ts";
import { AmazonIssueList } from "../parts/issue-list.tsx";
import { ListingErrorAlert } from "../parts/notices.tsx";
import { ButtonRow } from "../parts/page-frame.tsx";
import { isAccepted, issuesOrPreview } from "../parts/statuses.ts";
import type { OfferMode } from "./lifecycle.ts";
import type { OfferFlow } from "./use-offer-draft.ts";

/**
 * Both submissions are the same object until a status check succeeds. Views can then choose
 * between what the step returned and what is true now.
 */
interface ResultProps {
  /** The submission as returned by the step. */
  originalSubmission: ListingSubmission;
  /** The submission as of the latest check. */
  submission: ListingSubmission;
  /**
   * False for users who can't draft, in which case React renders nothing in its place.
   */
  checkButton: ReactNode;
  /**
   * Belongs to the status check, not to the step, so it appears next to the result instead of
   * replacing it.
   */
  checkError: unknown;
  after: ReactNode;
}

/**
 * Keyed by OfferMode, so a new mode doesn't compile until both layouts have a view for it.
 */
type ResultViews = Record<OfferMode, (props: ResultProps) => ReactNode> & {
  getCheckedMessage: (submission: ListingSubmission) => string;
};

/**
 * Reads the issues of the validation preview, which are stored apart from the issues of a real
 * submit.
 */
const PreviewIssues = ({ submission }: { submission: ListingSubmission }) => (
  <AmazonIssueList issues={submission.preview_issues} empty="Amazon reported no issues for this offer." />
);

/**
 * The children are the headline and come before the two badges: Amazon's own status, then the
 * status of the submission.
 */
const StatusBadges = ({ submission, children }: { submission: ListingSubmission; children: ReactNode }) => (
  <BadgeRow>
    {children} <AmazonStatusBadge value={submission.amazon_status} />{" "}
    <SubmissionStatusBadge status={submission.status} />
  </BadgeRow>
);

const SLEEK_VIEWS: ResultViews = {
  getCheckedMessage: ({ status }) => `Status: ${toLowercaseWords(status)}.`,
  draft: ({ submission }) => (
    <p>
      <StatusText tone="pass">Saved as draft {submission.sku}.</StatusText> Nothing was sent to Amazon.{" "}
      <TextLink href={getSubmissionUrl(submission.id)}>Open the draft</TextLink>
    </p>
  ),
  validate: ({ submission }) => (
    <>
      <BadgeRow className="text-ink">
        Validation <AmazonStatusBadge value={submission.preview_status} isPreview />
      </BadgeRow>
      <p>Nothing changed at Amazon. The draft {submission.sku} is kept for the submit.</p>
      <PreviewIssues submission={submission} />
    </>
  ),
  // This layout judges by the latest submission. If a check finds that Amazon has rejected the
  // offer after all, the headline changes to "didn't accept" and the check button disappears.
  submit: ({ submission, checkButton, checkError, after }) => {
    const wasAccepted = isAccepted(submission);
    return (
      <>
        <StatusBadges submission={submission}>
          <StatusText tone={wasAccepted ? "pass" : "fail"}>
            {wasAccepted ? `Amazon accepted ${submission.sku}.` : `Amazon didn't accept ${submission.sku}.`}
          </StatusText>
        </StatusBadges>
        {wasAccepted && (
          <p>
            Amazon processes new offers in the background, usually within minutes. Check status to read its
            result.
          </p>
        )}
        <AmazonIssueList issues={issuesOrPreview(submission)} empty="No issues reported." />
        <ButtonRow>
          {wasAccepted && checkButton}
          <LinkButton href="/listings">Go to listings</LinkButton>
          {after}
        </ButtonRow>
        <ListingErrorAlert error={checkError} />
      </>
    );
  },
};

const AURA_VIEWS: ResultViews = {
  getCheckedMessage: ({ sku, status }) => `Amazon's status for ${sku}: ${humanizeCode(status)}.`,
  draft: ({ submission }) => (
    <Callout variant="up" role="note">
      <CalloutTitle>Draft saved: SKU {submission.sku}</CalloutTitle>
      <CalloutDescription>
        Nothing was sent to Amazon. Validating or submitting from here updates this draft; an admin can also
        send it from Submissions.
      </CalloutDescription>
    </Callout>
  ),
  validate: ({ submission }) => {
    // A preview status other than "VALID", or none at all, is shown as a problem.
    const isValid = submission.preview_status === "VALID";
    return (
      <>
        <Callout variant={isValid ? "up" : "caution"} role="note">
          <BadgeRow>
            <CalloutTitle>
              {isValid ? "Amazon validated this offer" : "Amazon found problems with this offer"}
            </CalloutTitle>
            <AmazonStatusBadge value={submission.preview_status} isPreview />
          </BadgeRow>
          <CalloutDescription>
            A validation preview changes nothing at Amazon. The draft {submission.sku} is kept for the submit.
          </CalloutDescription>
        </Callout>
        <PreviewIssues submission={submission} />
      </>
    );
  },
  // The original submission decides here, so the headline stays "accepted" after a later check,
  // while the badge and the issues show the new state. An accepted offer without issues gets no
  // issue list, but a refused one gets a text that says there were none.
  submit: ({ originalSubmission, submission, checkButton, checkError, after }) =>
    isAccepted(originalSubmission) ? (
      <>
        <BadgeRow className="justify-between">
          <StatusText as="h2" tone="pass" className="font-semibold text-section">
            Amazon accepted the offer
          </StatusText>
          <SubmissionStatusBadge status={submission.status} />
        </BadgeRow>
        <p>
          SKU {submission.sku} on {submission.asin}. Amazon is processing it; the listing usually shows up
          within 15 minutes. Check status to read Amazon's current state.
        </p>
        {submission.issues.length > 0 && <AmazonIssueList issues={submission.issues} />}
        <ListingErrorAlert error={checkError} />
        <ButtonRow>
          {checkButton}
          {after}
        </ButtonRow>
      </>
    ) : (
      <>
        <Callout variant="caution" role="note">
          <StatusBadges submission={submission}>
            <CalloutTitle>Amazon didn't accept the offer</CalloutTitle>
          </StatusBadges>
        </Callout>
        <AmazonIssueList
          issues={submission.issues}
          empty="Amazon gave no issues. Check the submission for details."
        />
      </>
    ),
};

const VIEWS = byLayout(SLEEK_VIEWS, AURA_VIEWS);

/**
 * Takes the same props as the other views, so it can stand in for any of them.
 */
const LostResponseNotice = ({ submission }: ResultProps) => (
  <Callout variant="caution" role="note">
    <SubmissionStatusBadge status={submission.status} />
    <CalloutDescription>{RESPONSE_LOST_MESSAGE}</CalloutDescription>
  </Callout>
);

/** Shows the result of the last step. `after` is shown below an accepted offer. */
export function OfferAnswerView({
  flow: { result, error, checkStatus },
  after,
}: {
  flow: OfferFlow;
  after?: ReactNode;
}) {
  const { canDraft } = useListingPermissions();
  // Outlives the result it was fetched for, as this component stays mounted between steps. That is
  // why its id is compared below before it is used.
  const [checkedSubmission, setCheckedSubmission] = useState<ListingSubmission | null>(null);
  // An error takes precedence, so the result of an earlier step isn't shown next to it.
  if (error || !result) return <ListingErrorAlert error={error} />;

  // A check of submission A is ignored as soon as the result is submission B, which then shows its
  // own data.
  const submission = checkedSubmission?.id === result.submission.id ? checkedSubmission : result.submission;
  // A lost response comes first, whatever the mode, because the mode's own view would claim an
  // outcome that isn't known. The choice depends on the step's result, not on a later check.
  const View = result.submission.status === "unknown" ? LostResponseNotice : VIEWS[result.mode];
  // The response replaces the shown submission before the toast appears, so both give the same
  // status. If the check fails, the last known submission stays and the view gets the error.
  const check = () =>
    checkStatus.run(submission.id, {
      onSuccess(response) {
        setCheckedSubmission(response);
        toast.success(VIEWS.getCheckedMessage(response));
      },
    });
  // Disabled while a check is pending, so a second click can't start another one.
  const checkButton = canDraft && (
    <Button variant="amazon" disabled={checkStatus.pending} loading={checkStatus.pending} onClick={check}>
      Check status
    </Button>
  );

  // The status role lets screen readers announce the result when it changes, without moving the
  // focus.
  return (
    <div role="status" className="grid gap-3 text-copy text-ink-2">
      <View
        originalSubmission={result.submission}
        submission={submission}
        checkButton={checkButton}
        checkError={checkStatus.error}
        after={after}
      />
    </div>
  );
}
