/*
 * Shows the rows under review as a table with editable fields. Edits aren't collected here: each
 * change goes straight to editRow with the key of the row, and the new value comes back through
 * the rows. The one exception is the text of the tags field, which a row keeps for itself while
 * the user types.
 */
import { X } from "lucide-react";
import { memo, useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { type RowElementProps, RowsInView } from "#ui/table/rows-in-view.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { joinTags, splitImportTags } from "../seller-lists.ts";
import { getStatusDisplay, type ReviewRow } from "./review-rows.ts";
import type { SellerImport } from "./use-seller-import.ts";

type RowHandlers = Pick<SellerImport, "editRow" | "dropRow">;

/**
 * Rows are identified by their key and not by line or position. The key survives a check that
 * leaves the number of rows unchanged, so a row keeps its element and local state when its data is
 * replaced.
 */
export const ReviewTable = ({ rows, ...handlers }: RowHandlers & { rows: readonly ReviewRow[] }) => (
  <div className="max-h-[40vh] overflow-y-auto rounded-card border border-rule">
    <Table
      aria-label="Sellers to import"
      stickyHeader
      resizableColumns={false}
      className="[&_tbody_:is(input,button)]:scroll-mt-12"
    >
      <TableHeader className="sticky top-0">
        <TableRow>
          <TableHead className="w-[23%]">Seller ID or link</TableHead>
          <TableHead className="w-[25%]">Status</TableHead>
          <TableHead>Name</TableHead>
          <TableHead>Tags</TableHead>
          <TableHead>Notes</TableHead>
          <TableHead className="w-12">
            <span className="sr-only">Remove</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        <RowsInView as="tr" rows={rows} rowKey={({ key }) => String(key)} maxRows={50}>
          {(row, rowProps) => <Row row={row} {...rowProps} {...handlers} />}
        </RowsInView>
      </TableBody>
    </Table>
  </div>
);

/**
 * Used for the second line in a cell: the reason for a status, or the recognised seller ID if it
 * differs from the input, as with a pasted link.
 */
const DETAIL_STYLE = "block whitespace-normal text-ink-3 text-meta";

/**
 * Memoised so that typing in one row needn't render the others. This works only while editRow,
 * dropRow and the untouched row objects keep their identity between renders.
 */
const Row = memo(function Row({
  row,
  editRow,
  dropRow,
  ...rowProps
}: RowHandlers & RowElementProps & { row: ReviewRow }) {
  const { key, line, status } = row;
  const { label, tone } = getStatusDisplay(status);
  // Holds the tags as typed, and is undefined when the field isn't being edited. For "a; b," the
  // row stores "a" and "b"; showing the joined tags at once would remove the comma before the next
  // tag could be typed. Leaving the field clears this text, and the joined tags appear.
  const [typedTags, setTypedTags] = useState<string>();
  // Null is shown as an empty field. In return, the name and notes handlers store an emptied field
  // as null, not as an empty string.
  const renderField = (
    name: string,
    value: string | null,
    onChange: (text: string) => void,
    onBlur?: () => void,
  ) => (
    <Input
      aria-label={`${name} for line ${line}`}
      autoComplete="off"
      className="h-7 px-2 aura:text-control"
      value={value ?? ""}
      onChange={(event) => onChange(event.target.value)}
      onBlur={onBlur}
    />
  );
  // Both updates are needed: the first keeps the field as typed, the second keeps the row's tags
  // current, so an import doesn't depend on the field losing focus.
  function changeTags(text: string) {
    setTypedTags(text);
    editRow(key, { tags: splitImportTags(text) });
  }

  return (
    <TableRow
      {...rowProps}
      className={status === "invalid" || status === "amazon" ? "aura:*:bg-negative-soft/40" : undefined}
    >
      <TableCell>
        {renderField("Seller", row.input, (input) => editRow(key, { input }))}
        {row.seller_id && row.seller_id !== row.input && (
          <span className={`font-mono ${DETAIL_STYLE}`}>{row.seller_id}</span>
        )}
      </TableCell>
      <TableCell>
        <StatusText tone={tone}>{label}</StatusText>
        {row.reason && <span className={DETAIL_STYLE}>{row.reason}</span>}
      </TableCell>
      <TableCell>{renderField("Name", row.name, (name) => editRow(key, { name: name || null }))}</TableCell>
      <TableCell>
        {renderField("Tags", typedTags ?? joinTags(row.tags), changeTags, () => setTypedTags(undefined))}
      </TableCell>
      <TableCell>
        {renderField("Notes", row.notes, (notes) => editRow(key, { notes: notes || null }))}
      </TableCell>
      <TableCell>
        <Button variant="ghost" size="icon-xs" aria-label={`Drop line ${line}`} onClick={() => dropRow(key)}>
          <X aria-hidden="true" />
        </Button>
      </TableCell>
    </TableRow>
  );
});
