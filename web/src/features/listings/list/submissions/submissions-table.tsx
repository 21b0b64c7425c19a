/*
 * Defines the caption and columns of the submissions table for both layouts. The status and
 * updated columns are shared whole; the Amazon and issue columns share their id, header and
 * priority, and each layout adds its own `cell`. The first layout has a select button in the SKU
 * cell and a column of actions, while the second keeps to plain values without actions.
 */
import type { ListingSubmission } from "#core/api/records/listings.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { AmazonStatusBadge, Code, NotReported, SubmissionStatusBadge } from "../../parts/badges.tsx";
import { humanizeCode } from "../../parts/format.ts";
import { Note } from "../../parts/notices.tsx";
import { issueCounts, issuesOrPreview } from "../../parts/statuses.ts";
import { SelectRowButton, type TableDefinition } from "../rows-with-detail.tsx";
import { SubmissionActions } from "./submission-actions.tsx";
import { getKindLabel } from "./submission-facts.ts";

type Column = DataTableColumn<ListingSubmission>;

const NO_ISSUES = <MutedText>None</MutedText>;
/**
 * Spread into a column together with a `cell`. `as const` keeps "medium" a literal type, which the
 * column type can accept where a plain string might not fit.
 */
const AMAZON_COLUMN = { id: "amazon", header: "Amazon", priority: "medium" } as const;
/**
 * The second layout shows the total number of issues, where `||` swaps a 0 for `NO_ISSUES`.
 */
const ISSUES_COLUMN = { id: "issues", header: "Issues", numeric: true, priority: "medium" } as const;
const STATUS_COLUMN: Column = {
  id: "status",
  header: "Status",
  cell: ({ status }) => <SubmissionStatusBadge status={status} />,
};
const UPDATED_COLUMN: Column = {
  id: "updated",
  header: "Updated",
  priority: "medium",
  className: "text-ink-2",
  cell: ({ updated_at }) => <RelativeTime timestamp={updated_at} fallback="Unknown" />,
};

/**
 * Shows the most severe count alone: 2 errors and 3 warnings give just the 2 errors, and 0 errors
 * and 3 warnings give the 3 warnings. Both layouts take their issues from `issuesOrPreview`, so
 * their counts rest on the same list.
 */
function renderIssueCount(submission: ListingSubmission) {
  const { errors, warnings } = issueCounts(issuesOrPreview(submission));
  if (errors > 0) return <StatusText tone="fail">{formatCount(errors, "error")}</StatusText>;
  return warnings > 0 ? <StatusText tone="warn">{formatCount(warnings, "warning")}</StatusText> : NO_ISSUES;
}

export const SUBMISSIONS_TABLE = byLayout<TableDefinition<ListingSubmission>>(
  {
    caption: "Recent submissions. Choose one for its issues and request.",
    columns: [
      {
        id: "sku",
        header: "SKU",
        cell: ({ sku, asin }) => (
          <div className="max-w-name">
            <SelectRowButton title={sku}>{sku}</SelectRowButton>
            <Note>{asin ?? "No ASIN"}</Note>
          </div>
        ),
      },
      {
        id: "kind",
        header: "What",
        className: "whitespace-normal",
        // Compares with null instead of testing for truth, so that a `batch_row` of 0 would still
        // be shown.
        cell: (it) =>
          joinWithDots(getKindLabel(it), it.fulfillment, it.batch_row !== null && `row ${it.batch_row}`),
      },
      STATUS_COLUMN,
      {
        ...AMAZON_COLUMN,
        // Amazon's own status comes before the preview status. The cell says "Not sent to Amazon"
        // when both statuses and `submitted_at` are empty.
        cell: ({ amazon_status, preview_status, submitted_at }) =>
          amazon_status || preview_status || submitted_at ? (
            <AmazonStatusBadge value={amazon_status ?? preview_status} isPreview={!amazon_status} />
          ) : (
            <NotReported why="Not sent to Amazon" />
          ),
      },
      { ...ISSUES_COLUMN, cell: renderIssueCount },
      UPDATED_COLUMN,
      {
        id: "actions",
        header: "Actions",
        cell: (submission) => <SubmissionActions submission={submission} isInRow />,
      },
    ],
  },
  {
    caption: "Submissions. Choose one for its detail.",
    columns: [
      {
        id: "sku",
        header: "SKU",
        cell: ({ sku }) => (
          <Code title={sku} className="block max-w-name truncate">
            {sku}
          </Code>
        ),
      },
      { id: "asin", header: "ASIN", priority: "medium", cell: ({ asin }) => asin ?? "No ASIN" },
      { id: "kind", header: "Kind", cell: ({ kind }) => humanizeCode(kind) },
      STATUS_COLUMN,
      {
        ...AMAZON_COLUMN,
        // With no `amazon_status` and a `preview_status` of "VALID", the cell reads "VALID
        // (preview)", so a validation can't pass for an answer to a submitted offer.
        cell: ({ amazon_status, preview_status }) =>
          amazon_status ?? (preview_status ? `${preview_status} (preview)` : "No answer yet"),
      },
      { ...ISSUES_COLUMN, cell: (submission) => issuesOrPreview(submission).length || NO_ISSUES },
      UPDATED_COLUMN,
    ],
  },
);
