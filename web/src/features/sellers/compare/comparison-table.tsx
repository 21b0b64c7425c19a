/*
 * Lays out two or more sellers as columns and their profile details as rows, grouped under titles.
 * The rows come from getVisibleGroups, which has already dropped details that no seller has, and
 * ValueCells marks the highest figures. Adding and removing sellers both work by going to a new
 * comparison address, so the table keeps no state of its own. Each body row has to fill the same
 * number of columns as the header, including the extra one for the picker.
 */
import { X } from "lucide-react";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";
import { SecondLine } from "../parts/cells.tsx";
import { formatIdAndCountry } from "../table/profile-row.ts";
import {
  type ComparedSeller,
  type CompareRow,
  comparePageLink,
  getVisibleGroups,
  highestValueSellers,
  MAX_COMPARED_SELLERS,
} from "./comparison.ts";
import { SellerComparePicker } from "./seller-compare-picker.tsx";

const CAPTION = "Sellers compared, one source per group";
/**
 * Keeps names, IDs and the add form in their own letter case and spacing inside header cells.
 */
const PLAIN_HEAD_STYLE = "py-2 normal-case tracking-normal";

export function ComparisonTable({ sellers }: { sellers: ComparedSeller[] }) {
  const ids = sellers.map(({ seller_id }) => seller_id);
  // With five sellers the comparison is full, so the picker column goes away, and so does the
  // blank cell that each row adds under it.
  const canAddSeller = sellers.length < MAX_COMPARED_SELLERS;
  // Counts the label column, the sellers and the picker column, for cells that span the table.
  // Three sellers give 1 + 3 + 1 = 5, and five give 1 + 5 + 0 = 6.
  const columnCount = 1 + sellers.length + Number(canAddSeller);
  // Empty when no seller has text for any row; the table then shows one message across all columns
  // instead of groups.
  const groups = getVisibleGroups(sellers);
  return (
    <Table aria-label={CAPTION} resizableColumns={false}>
      <TableCaption className="sr-only">{CAPTION}</TableCaption>
      <TableHeader>
        <TableRow>
          <TableHead sticky className="w-56">
            Detail
          </TableHead>
          {sellers.map((seller) => (
            <SellerColumnHead
              key={seller.seller_id}
              seller={seller}
              otherIds={ids.filter((id) => id !== seller.seller_id)}
            />
          ))}
          {canAddSeller && (
            <TableHead className={`w-56 ${PLAIN_HEAD_STYLE}`}>
              <SellerComparePicker compact current={ids} />
            </TableHead>
          )}
        </TableRow>
      </TableHeader>
      {groups.length === 0 && (
        <TableBody>
          <TableRow>
            <TableCell colSpan={columnCount}>
              <MutedParagraph>No profile figures for these sellers yet.</MutedParagraph>
            </TableCell>
          </TableRow>
        </TableBody>
      )}
      {groups.map(({ title, rows }) => (
        <TableBody key={title}>
          <TableRow>
            <TableHead scope="rowgroup" colSpan={columnCount}>
              <span className="sticky left-panel">{title}</span>
            </TableHead>
          </TableRow>
          {rows.map((row) => (
            <TableRow key={row.label}>
              <TableCell role="rowheader" sticky className="min-w-36 whitespace-normal text-ink-2">
                {row.label}
              </TableCell>
              <ValueCells row={row} sellers={sellers} />
              {canAddSeller && <TableCell />}
            </TableRow>
          ))}
        </TableBody>
      ))}
    </Table>
  );
}

/**
 * Shows the remove link only while at least two other sellers would remain, because a comparison
 * needs two. With three sellers each column has two others and can be removed; with two sellers
 * none can. The link leads to the comparison of otherIds.
 */
function SellerColumnHead({
  seller: { seller_id, keepa },
  otherIds,
}: {
  seller: ComparedSeller;
  otherIds: string[];
}) {
  // Falls back to the ID when the profile is missing or its name is null or empty, so the link and
  // the remove label have text.
  const name = keepa?.name || seller_id;
  return (
    <TableHead className={PLAIN_HEAD_STYLE}>
      <div className="flex items-center gap-1.5 whitespace-normal">
        <NameLink href={sellerLink(seller_id)} className="block w-fit max-w-64 font-semibold text-copy">
          {name}
        </NameLink>
        {otherIds.length >= 2 && (
          <LinkButton
            href={comparePageLink(otherIds)}
            variant="ghost"
            size="icon-xs"
            aria-label={`Remove ${name} from the comparison`}
            title="Remove from the comparison"
          >
            <X aria-hidden="true" />
          </LinkButton>
        )}
      </div>
      <SecondLine>{formatIdAndCountry({ seller_id, country: keepa?.country })}</SecondLine>
    </TableHead>
  );
}

/**
 * Returns one cell per seller, in the same order as the header columns. Missing or empty text
 * becomes an explained unknown value. The highest figure also gets hidden text, so the mark
 * doesn't depend on colour alone.
 */
function ValueCells({ row, sellers }: { row: CompareRow; sellers: ComparedSeller[] }) {
  // Holds positions in the sellers array, so the map below must run over that same array, unsorted
  // and unfiltered.
  const highestIndexes = highestValueSellers(row, sellers);
  return sellers.map((seller, index) => (
    <TableCell key={seller.seller_id} className="max-w-56 whitespace-normal">
      {highestIndexes.has(index) ? (
        <StatusText tone="pass">
          {row.getText(seller)}
          <span className="sr-only"> (highest)</span>
        </StatusText>
      ) : (
        row.getText(seller) || <PlainUnknownValue why="No value for this seller" />
      )}
    </TableCell>
  ));
}
