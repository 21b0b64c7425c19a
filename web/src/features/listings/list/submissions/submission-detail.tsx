/*
 * Renders the detail panel of one listing submission: heading, actions, request error, Amazon's
 * issues, an optional validation preview and the facts of the request. `SubmissionDetail` fixes
 * the sequence of these sections, while `DETAIL` supplies the parts that differ between the two
 * layouts. The data comes from the `submission` prop, apart from the user's permissions and the
 * currency, which are read through hooks. Deleting the submission from here leads back to the
 * caller through `onClose`.
 */
import type { ReactNode } from "react";
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { Age } from "#ui/display/relative-time.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { useCurrency } from "#ui/money/money-currency.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { useListingPermissions } from "../../data/permissions.ts";
import { AmazonStatusBadge, BadgeRow, Code, SubmissionStatusBadge } from "../../parts/badges.tsx";
import { ListingFactsList } from "../../parts/facts.tsx";
import { humanizeCode } from "../../parts/format.ts";
import { AmazonIssueList } from "../../parts/issue-list.tsx";
import { ListingRoleNotice, Note } from "../../parts/notices.tsx";
import { SUBMISSION_STATUSES } from "../../parts/statuses.ts";
import { DetailSection } from "../rows-with-detail.tsx";
import { SubmissionActions } from "./submission-actions.tsx";
import {
  getKindLabel,
  isResendableOffer,
  isSentSubmission,
  submissionRequestRows,
} from "./submission-facts.ts";

type SubmissionProps = { submission: ListingSubmission };

const TITLE_CLASS = "wrap-anywhere font-semibold text-ink text-section";

/**
 * The Amazon badge is left out while `amazon_status` is empty, so a submission without an answer
 * shows its own status alone.
 */
const StatusBadges = ({ submission: { status, amazon_status } }: SubmissionProps) => (
  <BadgeRow>
    <SubmissionStatusBadge status={status} />
    {amazon_status && <AmazonStatusBadge value={amazon_status} />}
  </BadgeRow>
);

const SleekHeader = ({ submission }: SubmissionProps) => (
  <>
    <h3 className={TITLE_CLASS}>
      {getKindLabel(submission)} · {submission.sku}
    </h3>
    <Note>
      ASIN {submission.asin ?? "unknown"} · created {formatDateTime(submission.created_at)}
    </Note>
    <StatusBadges submission={submission} />
  </>
);

/**
 * The `?.` gives an empty note for a status that `SUBMISSION_STATUSES` doesn't list, instead of
 * throwing while rendering.
 */
const AuraHeader = ({ submission }: SubmissionProps) => (
  <>
    <h3 className={TITLE_CLASS}>
      <Code>{submission.sku}</Code>
    </h3>
    <StatusBadges submission={submission} />
    <Note>{SUBMISSION_STATUSES[submission.status]?.help}</Note>
  </>
);

/**
 * The first list follows the payload, field by field, and the second adds what was recorded about
 * the submission itself. `useCurrency` is a hook called inside the JSX, so it must not end up
 * behind a condition.
 */
const SleekFacts = ({ submission }: SubmissionProps) => (
  <DetailSection title="Request">
    <ListingFactsList rows={submissionRequestRows(submission, useCurrency())} />
    <ListingFactsList
      rows={[
        ["Product type", submission.product_type],
        ["Amazon submission", submission.submission_id],
        ["Listing statuses", submission.listing_statuses.join(", ")],
        ["Submitted", formatDateTime(submission.submitted_at)],
        ["Last checked", formatDateTime(submission.checked_at)],
        ["Completed", formatDateTime(submission.completed_at)],
      ]}
    />
  </DetailSection>
);

/**
 * Shows a fixed choice of rows, where `SleekFacts` lists each payload field that yields text.
 */
function AuraFacts({ submission }: SubmissionProps) {
  // The rows are `[label, text]` pairs, so a Map can look them up by label. "Condition" and
  // "Price" must therefore match the labels that `submissionRequestRows` makes with
  // `humanizeCode`; after a change of wording there, `get` would return undefined.
  const requestValues = new Map(submissionRequestRows(submission, useCurrency()));
  return (
    <DetailSection title="Details">
      <ListingFactsList
        rows={[
          ["ASIN", submission.asin],
          ["Kind", humanizeCode(submission.kind)],
          ["Product type", submission.product_type],
          ["Fulfillment", submission.fulfillment],
          ["Condition", requestValues.get("Condition")],
          ["Price", requestValues.get("Price")],
          ["Submitted", formatDateTime(submission.submitted_at) ?? "Not sent"],
          ["Last checked", formatDateTime(submission.checked_at)],
          ["Amazon listing status", submission.listing_statuses.join(", ")],
          ["Amazon submission", submission.submission_id],
        ]}
      />
    </DetailSection>
  );
}

interface DetailOptions {
  Header: (props: SubmissionProps) => ReactNode;
  Facts: (props: SubmissionProps) => ReactNode;
  /**
   * Without it, a throttled error gets the general title.
   */
  throttledTitle?: string;
  renderTime: (time: string | null) => ReactNode;
  /**
   * `SubmissionDetail` tests this value in two places, and just one of them can match, so the
   * notice isn't shown twice.
   */
  roleNotePosition: "last" | "with the actions";
}

/**
 * The option sets are told apart by position, so their order must agree with the other `byLayout`
 * calls.
 */
const DETAIL = byLayout<DetailOptions>(
  {
    Header: SleekHeader,
    Facts: SleekFacts,
    renderTime: (time) => <Age timestamp={time} />,
    roleNotePosition: "last",
  },
  {
    Header: AuraHeader,
    Facts: AuraFacts,
    throttledTitle: "Throttled by Amazon",
    renderTime: formatDateTime,
    roleNotePosition: "with the actions",
  },
);

/**
 * Text for an empty issue list, which on its own doesn't tell whether Amazon found nothing or
 * hasn't answered.
 */
function getNoIssuesMessage(submission: ListingSubmission): string {
  // Tested first, because an unknown submission can also count as sent and would then read "Amazon
  // reported no issues."
  if (submission.status === "unknown") return "Amazon's answer never arrived.";
  return isSentSubmission(submission) ? "Amazon reported no issues." : "Not sent to Amazon yet.";
}

export function SubmissionDetail({ submission, onClose }: SubmissionProps & { onClose: () => void }) {
  const { canDraft, canSubmit } = useListingPermissions();
  // Both are module-level components, so they keep their identity between renders and React
  // doesn't remount them.
  const { Header, Facts } = DETAIL;
  const { error, preview_status, preview_issues } = submission;
  // Meant for users who can draft but not submit, and limited to a new offer in status `draft`,
  // `failed` or `not_sent`. Otherwise the value is `false`, which React renders as nothing.
  const roleNote = canDraft && !canSubmit && isResendableOffer(submission) && (
    <ListingRoleNotice requiredRole="admin" />
  );

  // In the error callout, `||` rather than `??` lets an empty `reason` fall through to `message`,
  // then `code`, then "Unknown error". The preview section needs a status or at least one issue;
  // the explicit `> 0` matters, since React would print a bare 0.
  return (
    <>
      <div className="grid gap-1">
        <Header submission={submission} />
      </div>
      <SubmissionActions submission={submission} onDeleted={onClose} />
      {DETAIL.roleNotePosition === "with the actions" && roleNote}
      {error && (
        <Callout variant="down">
          <CalloutTitle>
            {(error.code === "throttled" && DETAIL.throttledTitle) || "The request didn't complete"}
          </CalloutTitle>
          <CalloutDescription>
            {error.reason || error.message || error.code || "Unknown error"}
          </CalloutDescription>
          <CalloutDescription>Zanquill didn't retry it.</CalloutDescription>
        </Callout>
      )}
      <DetailSection title="Amazon's issues">
        <AmazonIssueList issues={submission.issues} empty={getNoIssuesMessage(submission)} />
      </DetailSection>
      {(preview_status || preview_issues.length > 0) && (
        <DetailSection
          title={
            <>
              Validation preview <AmazonStatusBadge value={preview_status} isPreview />
            </>
          }
          aside={DETAIL.renderTime(submission.previewed_at)}
        >
          <AmazonIssueList issues={preview_issues} empty="The validation found no issues." />
        </DetailSection>
      )}
      <Facts submission={submission} />
      {DETAIL.roleNotePosition === "last" && roleNote}
    </>
  );
}
