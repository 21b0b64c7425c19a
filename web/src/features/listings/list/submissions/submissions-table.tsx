import type { ListingSubmission } from "#core/api/records/listings.ts";
import { countOf, dotted } from "#shared/format.ts";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { AmazonStatusBadge, Code, NotReported, SubmissionStatusBadge } from "../../parts/badges.tsx";
import { Note } from "../../parts/notices.tsx";
import { issueCounts, issuesOrPreview } from "../../parts/statuses.ts";
import { humanizeCode } from "../../parts/words.ts";
import { RowName, type TableLook } from "../chosen-rows.tsx";
import { SubmissionActions } from "./submission-actions.tsx";
import { kindLabel } from "./submission-facts.ts";

type Column = DataTableColumn<ListingSubmission>;

const NONE = <Muted>None</Muted>;
const AMAZON = { id: "amazon", header: "Amazon", priority: "medium" } as const;
const ISSUES = { id: "issues", header: "Issues", numeric: true, priority: "medium" } as const;
const STATUS: Column = {
  id: "status",
  header: "Status",
  cell: ({ status }) => <SubmissionStatusBadge status={status} />,
};
const UPDATED: Column = {
  id: "updated",
  header: "Updated",
  priority: "medium",
  className: "text-ink-2",
  cell: ({ updated_at }) => <RelativeTime at={updated_at} fallback="Unknown" />,
};

function mostSevereIssues(submission: ListingSubmission) {
  const { errors, warnings } = issueCounts(issuesOrPreview(submission));
  if (errors > 0) return <StatusText tone="fail">{countOf(errors, "error")}</StatusText>;
  return warnings > 0 ? <StatusText tone="warn">{countOf(warnings, "warning")}</StatusText> : NONE;
}

export const SUBMISSIONS_TABLE = byLayout<TableLook<ListingSubmission>>(
  {
    caption: "Recent submissions. Choose one for its issues and request.",
    columns: [
      {
        id: "sku",
        header: "SKU",
        cell: ({ sku, asin }) => (
          <div className="max-w-name">
            <RowName title={sku}>{sku}</RowName>
            <Note>{asin ?? "No ASIN"}</Note>
          </div>
        ),
      },
      {
        id: "kind",
        header: "What",
        className: "whitespace-normal",
        cell: (it) => dotted(kindLabel(it), it.fulfillment, it.batch_row !== null && `row ${it.batch_row}`),
      },
      STATUS,
      {
        ...AMAZON,
        cell: ({ amazon_status, preview_status, submitted_at }) =>
          amazon_status || preview_status || submitted_at ? (
            <AmazonStatusBadge value={amazon_status ?? preview_status} preview={!amazon_status} />
          ) : (
            <NotReported why="Not sent to Amazon" />
          ),
      },
      { ...ISSUES, cell: mostSevereIssues },
      UPDATED,
      {
        id: "actions",
        header: "Actions",
        cell: (submission) => <SubmissionActions submission={submission} inRow />,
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
      STATUS,
      {
        ...AMAZON,
        cell: ({ amazon_status, preview_status }) =>
          amazon_status ?? (preview_status ? `${preview_status} (preview)` : "No answer yet"),
      },
      { ...ISSUES, cell: (submission) => issuesOrPreview(submission).length || NONE },
      UPDATED,
    ],
  },
);
