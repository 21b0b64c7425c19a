import { type ReactNode, useState } from "react";
import { toast } from "sonner";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { codeWords } from "../amazon-names.ts";
import { useListingPermissions } from "../data/permissions.ts";
import { submissionLink } from "../listing-links.ts";
import { AmazonStatusBadge, BadgeRow, SubmissionStatusBadge } from "../parts/badges.tsx";
import { AmazonIssueList } from "../parts/issue-list.tsx";
import { ListingErrorAlert } from "../parts/notices.tsx";
import { ButtonRow } from "../parts/page-frame.tsx";
import { isAccepted, issuesOrPreview } from "../parts/statuses.ts";
import { ANSWER_LOST, humanizeCode } from "../parts/words.ts";
import type { OfferMode } from "./lifecycle.ts";
import type { OfferFlow } from "./use-offer-draft.ts";

interface AnswerProps {
  /** The submission as returned by the step. */
  answered: ListingSubmission;
  /** The submission as of the latest check. */
  sub: ListingSubmission;
  checkButton: ReactNode;
  checkError: unknown;
  after: ReactNode;
}

type Views = Record<OfferMode, (props: AnswerProps) => ReactNode> & {
  checked: (sub: ListingSubmission) => string;
};

const PreviewIssues = ({ sub }: { sub: ListingSubmission }) => (
  <AmazonIssueList issues={sub.preview_issues} empty="Amazon reported no issues for this offer." />
);

const Statuses = ({ sub, children }: { sub: ListingSubmission; children: ReactNode }) => (
  <BadgeRow>
    {children} <AmazonStatusBadge value={sub.amazon_status} /> <SubmissionStatusBadge status={sub.status} />
  </BadgeRow>
);

const SLEEK: Views = {
  checked: ({ status }) => `Status: ${codeWords(status)}.`,
  draft: ({ sub }) => (
    <p>
      <StatusText tone="pass">Saved as draft {sub.sku}.</StatusText> Nothing was sent to Amazon.{" "}
      <TextLink href={submissionLink(sub.id)}>Open the draft</TextLink>
    </p>
  ),
  validate: ({ sub }) => (
    <>
      <BadgeRow className="text-ink">
        Validation <AmazonStatusBadge value={sub.preview_status} preview />
      </BadgeRow>
      <p>Nothing changed at Amazon. The draft {sub.sku} is kept for the submit.</p>
      <PreviewIssues sub={sub} />
    </>
  ),
  submit: ({ sub, checkButton, checkError, after }) => {
    const accepted = isAccepted(sub);
    return (
      <>
        <Statuses sub={sub}>
          <StatusText tone={accepted ? "pass" : "fail"}>
            {accepted ? `Amazon accepted ${sub.sku}.` : `Amazon didn't accept ${sub.sku}.`}
          </StatusText>
        </Statuses>
        {accepted && (
          <p>
            Amazon processes new offers in the background, usually within minutes. Check status to read its
            result.
          </p>
        )}
        <AmazonIssueList issues={issuesOrPreview(sub)} empty="No issues reported." />
        <ButtonRow>
          {accepted && checkButton}
          <LinkButton href="/listings">Go to listings</LinkButton>
          {after}
        </ButtonRow>
        <ListingErrorAlert error={checkError} />
      </>
    );
  },
};

const AURA: Views = {
  checked: ({ sku, status }) => `Amazon's status for ${sku}: ${humanizeCode(status)}.`,
  draft: ({ sub }) => (
    <Callout variant="up" role="note">
      <CalloutTitle>Draft saved: SKU {sub.sku}</CalloutTitle>
      <CalloutDescription>
        Nothing was sent to Amazon. Validating or submitting from here updates this draft; an admin can also
        send it from Submissions.
      </CalloutDescription>
    </Callout>
  ),
  validate: ({ sub }) => {
    const isValid = sub.preview_status === "VALID";
    return (
      <>
        <Callout variant={isValid ? "up" : "caution"} role="note">
          <BadgeRow>
            <CalloutTitle>
              {isValid ? "Amazon validated this offer" : "Amazon found problems with this offer"}
            </CalloutTitle>
            <AmazonStatusBadge value={sub.preview_status} preview />
          </BadgeRow>
          <CalloutDescription>
            A validation preview changes nothing at Amazon. The draft {sub.sku} is kept for the submit.
          </CalloutDescription>
        </Callout>
        <PreviewIssues sub={sub} />
      </>
    );
  },
  submit: ({ answered, sub, checkButton, checkError, after }) =>
    isAccepted(answered) ? (
      <>
        <BadgeRow className="justify-between">
          <StatusText as="h2" tone="pass" className="font-semibold text-section">
            Amazon accepted the offer
          </StatusText>
          <SubmissionStatusBadge status={sub.status} />
        </BadgeRow>
        <p>
          SKU {sub.sku} on {sub.asin}. Amazon is processing it; the listing usually shows up within 15
          minutes. Check status to read Amazon's current state.
        </p>
        {sub.issues.length > 0 && <AmazonIssueList issues={sub.issues} />}
        <ListingErrorAlert error={checkError} />
        <ButtonRow>
          {checkButton}
          {after}
        </ButtonRow>
      </>
    ) : (
      <>
        <Callout variant="caution" role="note">
          <Statuses sub={sub}>
            <CalloutTitle>Amazon didn't accept the offer</CalloutTitle>
          </Statuses>
        </Callout>
        <AmazonIssueList
          issues={sub.issues}
          empty="Amazon gave no issues. Check the submission for details."
        />
      </>
    ),
};

const VIEWS = byLayout(SLEEK, AURA);

const LostAnswer = ({ sub }: AnswerProps) => (
  <Callout variant="caution" role="note">
    <SubmissionStatusBadge status={sub.status} />
    <CalloutDescription>{ANSWER_LOST}</CalloutDescription>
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
  const [checked, setChecked] = useState<ListingSubmission | null>(null);
  if (error || !result) return <ListingErrorAlert error={error} />;

  const sub = checked?.id === result.sub.id ? checked : result.sub;
  const View = result.sub.status === "unknown" ? LostAnswer : VIEWS[result.mode];
  const check = () =>
    checkStatus.run(sub.id, {
      onSuccess(answer) {
        setChecked(answer);
        toast.success(VIEWS.checked(answer));
      },
    });
  const checkButton = canDraft && (
    <Button variant="amazon" disabled={checkStatus.pending} loading={checkStatus.pending} onClick={check}>
      Check status
    </Button>
  );

  return (
    <div role="status" className="grid gap-3 text-copy text-ink-2">
      <View
        answered={result.sub}
        sub={sub}
        checkButton={checkButton}
        checkError={checkStatus.error}
        after={after}
      />
    </div>
  );
}
