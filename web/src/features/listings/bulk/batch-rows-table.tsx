/*
 * Shows the rows of a bulk upload in a table, with the problems found in each row and what
 * happened when it was sent. `createTable` defines the columns once, and the two layouts differ
 * only in the texts and small renderers passed to it. Both variants are built when the module
 * loads, and `byLayout` supplies the one that `BatchRowsTable` draws. The last column leaves its
 * work to `BatchRowResult`, which tells unsent rows from sent ones.
 */
import type { ReactNode } from "react";
import type { ListingBatchRow } from "#core/api/records/listings.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { TEXT_LINK } from "#ui/display/text-styles.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyAmount } from "#ui/money/money-currency.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { getSubmissionUrl } from "../listing-links.ts";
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

/**
 * Everything that differs between the layouts. A new difference belongs here, so that the column
 * IDs, order and priorities stay the same in both.
 */
interface RowsTableTexts {
  caption: string;
  channelHeader: string;
  problemsHeader: string;
  noProblemsText: ReactNode;
  renderSku: (sku: string) => ReactNode;
  renderNoQuantity: (isFba: boolean) => ReactNode;
  readyLabel: string;
  formatIssueCount: (count: number) => string;
}

/**
 * Must stay above `TABLE`, which calls it while the module loads. `BatchRowResult` can come later,
 * because cells only use it when they render.
 */
const createTable = (
  texts: RowsTableTexts,
): { caption: string; columns: DataTableColumn<ListingBatchRow>[] } => ({
  caption: texts.caption,
  columns: [
    { id: "row", header: "Row", numeric: true, className: "w-px text-ink-2", cell: ({ row }) => row },
    { id: "asin", header: "ASIN", cell: ({ asin }) => asin || <NotReported why="Missing in the CSV" /> },
    {
      id: "sku",
      header: "SKU",
      // A SKU can be given in the row or come from a template. A template row may not have its SKU
      // yet, which is expected and gets its own note, whereas a missing SKU without a template is
      // shown as not reported.
      cell: ({ sku, sku_source, template }) => {
        const isGenerated = sku_source === "template";
        if (!sku)
          return isGenerated ? (
            <Note className="min-w-24 whitespace-normal">From template when sent</Note>
          ) : (
            <NotReported />
          );
        // The template's name is shown next to a generated SKU, so that it can be told apart from
        // one given for the row.
        return (
          <>
            {texts.renderSku(sku)}
            {isGenerated && <Note>from template {template}</Note>}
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
      header: texts.channelHeader,
      priority: "medium",
      cell: ({ fulfillment }) => fulfillment ?? <NotReported />,
    },
    {
      id: "quantity",
      header: "Qty",
      numeric: true,
      priority: "medium",
      // The fallback is for a quantity that can't be formatted, such as a missing one, and not for
      // zero, which `??` lets through. The reason for the gap depends on the channel, so the
      // renderer is told whether the row is FBA.
      cell: (row) => formatInteger(row.quantity) ?? texts.renderNoQuantity(row.fulfillment === "FBA"),
    },
    {
      id: "problems",
      header: texts.problemsHeader,
      className: "w-1/4 min-w-36 whitespace-normal",
      // Errors come before warnings, and both can appear for the same row. Only errors keep a row
      // from being sent, so a row that has just warnings still counts as ready.
      cell: ({ errors, warnings }) =>
        errors.length + warnings.length === 0 ? (
          texts.noProblemsText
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
      cell: (row) => <BatchRowResult row={row} texts={texts} />,
    },
  ],
});

/**
 * Works in two stages. Until a row has a result, its errors decide between "Won't be sent" and the
 * layout's ready label. Once it has one, the result alone decides what is shown.
 */
function BatchRowResult({ row: { errors, result }, texts }: { row: ListingBatchRow; texts: RowsTableTexts }) {
  if (!result) {
    return errors.length > 0 ? (
      <ListingToneBadge
        label="Won't be sent"
        tone="negative"
        help="Fix the errors in the CSV and upload it again."
      />
    ) : (
      <ListingToneBadge
        label={texts.readyLabel}
        tone="neutral"
        help="Valid. Sent when an admin submits the upload."
      />
    );
  }
  // The parts are independent of each other. A row can have a submission status without a status
  // from Amazon, and a message, an issue count and a link each appear only if the result has them.
  return (
    <div className="grid py-1">
      <BadgeRow className="gap-x-2 gap-y-0">
        <SubmissionStatusBadge status={result.status} />
        {result.amazon_status && <AmazonStatusBadge value={result.amazon_status} />}
      </BadgeRow>
      {result.error?.message && <Note>{result.error.message}</Note>}
      {result.errors > 0 && <Note>{texts.formatIssueCount(result.errors)}</Note>}
      {result.submission && (
        <Link
          href={getSubmissionUrl(result.submission)}
          className={`${TEXT_LINK} w-fit whitespace-nowrap text-label`}
        >
          Open submission
        </Link>
      )}
    </div>
  );
}

/**
 * The first set of texts treats a row without problems as having none to list, while the second
 * one calls it valid.
 */
const TABLE = byLayout(
  createTable({
    caption: "The rows of this upload, with problems found and what was sent.",
    channelHeader: "Channel",
    problemsHeader: "Problems",
    noProblemsText: <MutedText>None</MutedText>,
    renderSku: (sku) => sku,
    // FBA rows show the channel in place of a number, so the empty quantity doesn't look like an
    // omission.
    renderNoQuantity: (isFba) => (isFba ? <MutedText>FBA</MutedText> : <NotReported />),
    readyLabel: "Ready",
    formatIssueCount: (count) => formatCount(count, "Amazon issue"),
  }),
  createTable({
    caption: "Rows of the upload",
    channelHeader: "Fulfillment",
    problemsHeader: "Checks",
    noProblemsText: <StatusText tone="pass">Valid</StatusText>,
    renderSku: (sku) => <Code>{sku}</Code>,
    renderNoQuantity: (isFba) => <NotReported why={isFba ? "FBA stock is Amazon's" : "Not given"} />,
    readyLabel: "Not sent yet",
    formatIssueCount: (count) => `${formatCount(count, "issue")} from Amazon`,
  }),
);

/**
 * `data-invalid` is undefined rather than false for valid rows. React would write false out as an
 * attribute, and the `data-invalid:` style applies whenever the attribute is present, so every row
 * would be tinted. The row number is the key, so it must be unique within a batch.
 */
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
