/*
 * Renders the two kinds of answer to the question of who sells a set of products: a list of Buy
 * Box holders and a table of sellers on the current offers. Both components take a finished
 * response as a prop and load nothing themselves. The holder list can start a write, because each
 * row's Track button runs the shared tracking request. The offers table takes its columns from a
 * module constant, so they keep the same identity between renders.
 */
import { Radar } from "lucide-react";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { countOrUnknown } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { createFigureColumn, Dollars, LIST_ROW_STYLE, SecondLine } from "../parts/cells.tsx";
import { useTrackSellers } from "../use-track-sellers.ts";

/**
 * A missing or empty profile name falls back to the seller ID, both in the link and in the
 * button's accessible label. The second line repeats the ID only when a name took its place above,
 * so a seller without a name doesn't show the ID twice.
 */
export function BuyBoxHolderList({
  response: { sellers, coverage_note },
}: {
  response: BuyBoxHolderSellers;
}) {
  // One tracking handle serves all the rows. A row counts as loading when its ID is in any of the
  // pending inputs, so several rows can show progress at the same time without separate state for
  // each.
  const track = useTrackSellers();
  return (
    <Panel title="Buy Box holders" description={coverage_note} flush={sellers.length > 0}>
      {sellers.length === 0 ? (
        <MutedParagraph>Keepa saw no Buy Box holders on these products in 90 days.</MutedParagraph>
      ) : (
        <ul>
          {sellers.map(({ seller_id: id, profile, max_share_pct, asins }) => (
            <li key={id} className={`${LIST_ROW_STYLE} justify-between`}>
              <div>
                <NameLink href={sellerLink(id)} className="block w-fit max-w-name truncate">
                  {profile?.name || id}
                </NameLink>
                <SecondLine>
                  {profile?.name && `${id} · `}Up to {formatInteger(max_share_pct)}% Buy Box share ·{" "}
                  {formatCount(asins.length, "product")}
                </SecondLine>
              </div>
              <Button
                type="button"
                size="xs"
                aria-label={`Track ${profile?.name || id}`}
                loading={track.pendingInputs.some(({ ids }) => ids.includes(id))}
                onClick={() => track.run({ ids: [id], storefront: true })}
              >
                <Radar aria-hidden="true" />
                Track
              </Button>
            </li>
          ))}
        </ul>
      )}
    </Panel>
  );
}

/**
 * In the feedback column, `Boolean(feedback_count)` is needed because React would print a bare 0
 * as text. A count of zero or null drops the second line instead.
 */
const COLUMNS: DataTableColumn<CurrentOfferSellers["sellers"][number]>[] = [
  {
    id: "seller",
    header: "Seller ID",
    cell: ({ seller_id, tracked }) => (
      <>
        <NameLink href={sellerLink(seller_id)}>{seller_id}</NameLink> {tracked && <Badge>Tracked</Badge>}
      </>
    ),
  },
  createFigureColumn("Products", (row) => formatInteger(row.asins.length)),
  createFigureColumn("Offers", (row) => formatInteger(row.offers)),
  createFigureColumn("FBA offers", (row) => formatInteger(row.fba_offers)),
  createFigureColumn("Featured", (row) => formatInteger(row.featured_offers)),
  createFigureColumn("Lowest price", (row) => (
    <Dollars value={row.min_price} reason="No priced offer seen" />
  )),
  createFigureColumn("Feedback", ({ feedback_pct, feedback_count }) => (
    <>
      <UnknownOr reason="Amazon returned no feedback">{countOrUnknown(feedback_pct, "%")}</UnknownOr>
      {Boolean(feedback_count) && <SecondLine>{formatInteger(feedback_count)}</SecondLine>}
    </>
  )),
];

export function CurrentOfferSellersTable({ response }: { response: CurrentOfferSellers }) {
  const failedCount = response.asins_failed.length;
  // Zero failures is falsy and leaves the middle clause out, so the sentence ends right after the
  // checked count. With two failures it gains `; 2 couldn't be checked` before the full stop.
  const checkedNote = `Checked ${formatCount(response.asins_checked, "product")}${failedCount ? `; ${failedCount} couldn't be checked` : ""}.`;
  return (
    <Panel
      flush
      title="Sellers on the current offers"
      description={`${response.coverage_note} ${checkedNote}`}
    >
      <DataTable
        id="current-offer-sellers"
        frame="none"
        caption="Sellers and their offers"
        noun="seller"
        rows={response.sellers}
        rowKey={({ seller_id }) => seller_id}
        columns={COLUMNS}
      />
    </Panel>
  );
}
