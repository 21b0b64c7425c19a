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
import { AmazonIssueList } from "../../parts/issue-list.tsx";
import { ListingRoleNotice, Note } from "../../parts/notices.tsx";
import { SUBMISSION_STATUSES } from "../../parts/statuses.ts";
import { humanizeCode } from "../../parts/words.ts";
import { DetailSection } from "../chosen-rows.tsx";
import { SubmissionActions } from "./submission-actions.tsx";
import { isResendableOffer, isSentSubmission, kindLabel, submissionRequestRows } from "./submission-facts.ts";

type OfSubmission = { submission: ListingSubmission };

const TITLE = "wrap-anywhere font-semibold text-ink text-section";

const Statuses = ({ submission: { status, amazon_status } }: OfSubmission) => (
  <BadgeRow>
    <SubmissionStatusBadge status={status} />
    {amazon_status && <AmazonStatusBadge value={amazon_status} />}
  </BadgeRow>
);

const SleekTop = ({ submission }: OfSubmission) => (
  <>
    <h3 className={TITLE}>
      {kindLabel(submission)} · {submission.sku}
    </h3>
    <Note>
      ASIN {submission.asin ?? "unknown"} · created {formatDateTime(submission.created_at)}
    </Note>
    <Statuses submission={submission} />
  </>
);

const AuraTop = ({ submission }: OfSubmission) => (
  <>
    <h3 className={TITLE}>
      <Code>{submission.sku}</Code>
    </h3>
    <Statuses submission={submission} />
    <Note>{SUBMISSION_STATUSES[submission.status]?.help}</Note>
  </>
);

const SleekFacts = ({ submission }: OfSubmission) => (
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

function AuraFacts({ submission }: OfSubmission) {
  const request = new Map(submissionRequestRows(submission, useCurrency()));
  return (
    <DetailSection title="Details">
      <ListingFactsList
        rows={[
          ["ASIN", submission.asin],
          ["Kind", humanizeCode(submission.kind)],
          ["Product type", submission.product_type],
          ["Fulfillment", submission.fulfillment],
          ["Condition", request.get("Condition")],
          ["Price", request.get("Price")],
          ["Submitted", formatDateTime(submission.submitted_at) ?? "Not sent"],
          ["Last checked", formatDateTime(submission.checked_at)],
          ["Amazon listing status", submission.listing_statuses.join(", ")],
          ["Amazon submission", submission.submission_id],
        ]}
      />
    </DetailSection>
  );
}

interface DetailLook {
  Top: (props: OfSubmission) => ReactNode;
  Facts: (props: OfSubmission) => ReactNode;
  throttled?: string;
  when: (time: string | null) => ReactNode;
  roleNote: "last" | "with the actions";
}

const DETAIL = byLayout<DetailLook>(
  { Top: SleekTop, Facts: SleekFacts, when: (time) => <Age at={time} />, roleNote: "last" },
  {
    Top: AuraTop,
    Facts: AuraFacts,
    throttled: "Throttled by Amazon",
    when: formatDateTime,
    roleNote: "with the actions",
  },
);

export function SubmissionDetail({ submission, onClose }: OfSubmission & { onClose: () => void }) {
  const { canDraft, canSubmit } = useListingPermissions();
  const { Top, Facts } = DETAIL;
  const { error, preview_status, preview_issues } = submission;
  const roleNote = canDraft && !canSubmit && isResendableOffer(submission) && (
    <ListingRoleNotice need="admin" />
  );
  const noIssues =
    submission.status === "unknown"
      ? "Amazon's answer never arrived."
      : isSentSubmission(submission)
        ? "Amazon reported no issues."
        : "Not sent to Amazon yet.";

  return (
    <>
      <div className="grid gap-1">
        <Top submission={submission} />
      </div>
      <SubmissionActions submission={submission} onDeleted={onClose} />
      {DETAIL.roleNote === "with the actions" && roleNote}
      {error && (
        <Callout variant="down">
          <CalloutTitle>
            {(error.code === "throttled" && DETAIL.throttled) || "The request didn't complete"}
          </CalloutTitle>
          <CalloutDescription>
            {error.reason || error.message || error.code || "Unknown error"}
          </CalloutDescription>
          <CalloutDescription>Zanquill didn't retry it.</CalloutDescription>
        </Callout>
      )}
      <DetailSection title="Amazon's issues">
        <AmazonIssueList issues={submission.issues} empty={noIssues} />
      </DetailSection>
      {(preview_status || preview_issues.length > 0) && (
        <DetailSection
          title={
            <>
              Validation preview <AmazonStatusBadge value={preview_status} preview />
            </>
          }
          aside={DETAIL.when(submission.previewed_at)}
        >
          <AmazonIssueList issues={preview_issues} empty="The validation found no issues." />
        </DetailSection>
      )}
      <Facts submission={submission} />
      {DETAIL.roleNote === "last" && roleNote}
    </>
  );
}
