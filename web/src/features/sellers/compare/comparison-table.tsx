import { X } from "lucide-react";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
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
import { idAndCountry } from "../table/profile-row.ts";
import {
  type ComparedSeller,
  type CompareRow,
  comparePageLink,
  highestValueSellers,
  MAX_COMPARED_SELLERS,
  shownGroups,
} from "./comparison.ts";
import { SellerComparePicker } from "./seller-compare-picker.tsx";

const CAPTION = "Sellers compared, one source per group";
const PLAIN_HEAD = "py-2 normal-case tracking-normal";

export function ComparisonTable({ sellers }: { sellers: ComparedSeller[] }) {
  const ids = sellers.map(({ seller_id }) => seller_id);
  const hasRoom = sellers.length < MAX_COMPARED_SELLERS;
  const span = 1 + sellers.length + Number(hasRoom);
  const groups = shownGroups(sellers);
  return (
    <Table aria-label={CAPTION} resizableColumns={false}>
      <TableCaption className="sr-only">{CAPTION}</TableCaption>
      <TableHeader>
        <TableRow>
          <TableHead sticky className="w-56">
            Detail
          </TableHead>
          {sellers.map((seller) => (
            <SellerHead
              key={seller.seller_id}
              seller={seller}
              others={ids.filter((id) => id !== seller.seller_id)}
            />
          ))}
          {hasRoom && (
            <TableHead className={`w-56 ${PLAIN_HEAD}`}>
              <SellerComparePicker compact current={ids} />
            </TableHead>
          )}
        </TableRow>
      </TableHeader>
      {groups.length === 0 && (
        <TableBody>
          <TableRow>
            <TableCell colSpan={span}>
              <QuietLine>No profile figures for these sellers yet.</QuietLine>
            </TableCell>
          </TableRow>
        </TableBody>
      )}
      {groups.map(({ title, rows }) => (
        <TableBody key={title}>
          <TableRow>
            <TableHead scope="rowgroup" colSpan={span}>
              <span className="sticky left-panel">{title}</span>
            </TableHead>
          </TableRow>
          {rows.map((row) => (
            <TableRow key={row.label}>
              <TableCell role="rowheader" sticky className="min-w-36 whitespace-normal text-ink-2">
                {row.label}
              </TableCell>
              <Values row={row} sellers={sellers} />
              {hasRoom && <TableCell />}
            </TableRow>
          ))}
        </TableBody>
      ))}
    </Table>
  );
}

function SellerHead({ seller: { seller_id, keepa }, others }: { seller: ComparedSeller; others: string[] }) {
  const name = keepa?.name || seller_id;
  return (
    <TableHead className={PLAIN_HEAD}>
      <div className="flex items-center gap-1.5 whitespace-normal">
        <NameLink href={sellerLink(seller_id)} className="block w-fit max-w-64 font-semibold text-copy">
          {name}
        </NameLink>
        {others.length >= 2 && (
          <LinkButton
            href={comparePageLink(others)}
            variant="ghost"
            size="icon-xs"
            aria-label={`Remove ${name} from the comparison`}
            title="Remove from the comparison"
          >
            <X aria-hidden="true" />
          </LinkButton>
        )}
      </div>
      <SecondLine>{idAndCountry({ seller_id, country: keepa?.country })}</SecondLine>
    </TableHead>
  );
}

function Values({ row, sellers }: { row: CompareRow; sellers: ComparedSeller[] }) {
  const highest = highestValueSellers(row, sellers);
  return sellers.map((seller, place) => (
    <TableCell key={seller.seller_id} className="max-w-56 whitespace-normal">
      {highest.has(place) ? (
        <StatusText tone="pass">
          {row.text(seller)}
          <span className="sr-only"> (highest)</span>
        </StatusText>
      ) : (
        row.text(seller) || <PlainUnknownValue why="No value for this seller" />
      )}
    </TableCell>
  ));
}
