import type { ReactNode } from "react";
import type { ListingBatchRow } from "#core/api/records/listings.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { submissionLink } from "../listing-links.ts";
import { conditionLabel } from "../offer-terms.ts";
import {
  AmazonStatusBadge,
  BadgeRow,
  Code,
  ListingToneBadge,
  NotReported,
  SubmissionStatusBadge,
} from "../parts/badges.tsx";
import { Note } from "../parts/notices.tsx";

interface RowsLook {
  caption: string;
  channel: string;
  problems: string;
  noProblems: ReactNode;
  sku: (sku: string) => ReactNode;
  noQuantity: (isFba: boolean) => ReactNode;
  ready: string;
  issues: (count: number) => string;
}

const tableOf = (look: RowsLook): { caption: string; columns: DataTableColumn<ListingBatchRow>[] } => ({
  caption: look.caption,
  columns: [
    { id: "row", header: "Row", numeric: true, className: "w-px text-ink-2", cell: ({ row }) => row },
    { id: "asin", header: "ASIN", cell: ({ asin }) => asin || <NotReported why="Missing in the CSV" /> },
    {
      id: "sku",
      header: "SKU",
      cell: ({ sku, sku_source, template }) => {
        const isMade = sku_source === "template";
        if (!sku)
          return isMade ? (
            <Note className="min-w-24 whitespace-normal">From template when sent</Note>
          ) : (
            <NotReported />
          );
        return (
          <>
            {look.sku(sku)}
            {isMade && <Note>from template {template}</Note>}
          </>
        );
      },
    },
    {
      id: "condition",
      header: "Condition",
      className: "whitespace-normal",
      priority: "medium",
      cell: ({ condition }) => (condition ? conditionLabel(condition) : <NotReported />),
    },
    {
      id: "price",
      header: "Price",
      numeric: true,
      cell: ({ price }) => <MoneyAmount v={price} fallback={<NotReported why="No price" />} />,
    },
    {
      id: "channel",
      header: look.channel,
      priority: "medium",
      cell: ({ fulfillment }) => fulfillment ?? <NotReported />,
    },
    {
      id: "quantity",
      header: "Qty",
      numeric: true,
      priority: "medium",
      cell: (row) => formatInteger(row.quantity) ?? look.noQuantity(row.fulfillment === "FBA"),
    },
    {
      id: "problems",
      header: look.problems,
      className: "w-1/4 min-w-36 whitespace-normal",
      cell: ({ errors, warnings }) =>
        errors.length + warnings.length === 0 ? (
          look.noProblems
        ) : (
          <ul className="grid gap-0.5 py-1 text-label">
            {errors.map((text) => (
              <li key={text} className="text-negative">
                {text}
              </li>
            ))}
            {warnings.map((text) => (
              <li key={text} className="text-warning">
                {text}
              </li>
            ))}
          </ul>
        ),
    },
    {
      id: "result",
      header: "Result",
      className: "w-1/4 min-w-34 whitespace-normal",
      cell: (row) => <BatchRowResult row={row} look={look} />,
    },
  ],
});

function BatchRowResult({ row: { errors, result }, look }: { row: ListingBatchRow; look: RowsLook }) {
  if (!result) {
    return errors.length > 0 ? (
      <ListingToneBadge
        label="Won't be sent"
        tone="negative"
        help="Fix the errors in the CSV and upload it again."
      />
    ) : (
      <ListingToneBadge
        label={look.ready}
        tone="neutral"
        help="Valid. Sent when an admin submits the upload."
      />
    );
  }
  return (
    <div className="grid py-1">
      <BadgeRow className="gap-x-2 gap-y-0">
        <SubmissionStatusBadge status={result.status} />
        {result.amazon_status && <AmazonStatusBadge value={result.amazon_status} />}
      </BadgeRow>
      {result.error?.message && <Note>{result.error.message}</Note>}
      {result.errors > 0 && <Note>{look.issues(result.errors)}</Note>}
      {result.submission && (
        <Link
          href={submissionLink(result.submission)}
          className={`${TEXT_LINK} w-fit whitespace-nowrap text-label`}
        >
          Open submission
        </Link>
      )}
    </div>
  );
}

const TABLE = byLayout(
  tableOf({
    caption: "The rows of this upload, with problems found and what was sent.",
    channel: "Channel",
    problems: "Problems",
    noProblems: <Muted>None</Muted>,
    sku: (sku) => sku,
    noQuantity: (isFba) => (isFba ? <Muted>FBA</Muted> : <NotReported />),
    ready: "Ready",
    issues: (count) => countOf(count, "Amazon issue"),
  }),
  tableOf({
    caption: "Rows of the upload",
    channel: "Fulfillment",
    problems: "Checks",
    noProblems: <StatusText tone="pass">Valid</StatusText>,
    sku: (sku) => <Code>{sku}</Code>,
    noQuantity: (isFba) => <NotReported why={isFba ? "FBA stock is Amazon's" : "Not given"} />,
    ready: "Not sent yet",
    issues: (count) => `${countOf(count, "issue")} from Amazon`,
  }),
);

export const BatchRowsTable = ({ rows }: { rows: ListingBatchRow[] }) => (
  <DataTable
    id="listings-batch"
    caption={TABLE.caption}
    columns={TABLE.columns}
    rows={rows}
    rowKey={({ row }) => String(row)}
    rowProps={({ errors }) => ({ "data-invalid": errors.length > 0 || undefined })}
    rowClassName={() => "data-invalid:bg-negative-soft/40"}
  />
);
