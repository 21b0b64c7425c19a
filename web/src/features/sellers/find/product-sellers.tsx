import { Radar } from "lucide-react";
import type { BuyBoxHolderSellers, CurrentOfferSellers } from "#core/api/records/sellers.ts";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { countOf, formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { countOrUnknown } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { Dollars, figureColumn, LIST_LINE, SecondLine } from "../parts/cells.tsx";
import { useTrackSellers } from "../use-track-sellers.ts";

export function BuyBoxHolderList({ answer: { sellers, coverage_note } }: { answer: BuyBoxHolderSellers }) {
  const track = useTrackSellers();
  return (
    <Panel title="Buy Box holders" description={coverage_note} flush={sellers.length > 0}>
      {sellers.length === 0 ? (
        <QuietLine>Keepa saw no Buy Box holders on these products in 90 days.</QuietLine>
      ) : (
        <ul>
          {sellers.map(({ seller_id: id, profile, max_share_pct, asins }) => (
            <li key={id} className={`${LIST_LINE} justify-between`}>
              <div>
                <NameLink href={sellerLink(id)} className="block w-fit max-w-name truncate">
                  {profile?.name || id}
                </NameLink>
                <SecondLine>
                  {profile?.name && `${id} · `}Up to {formatInteger(max_share_pct)}% Buy Box share ·{" "}
                  {countOf(asins.length, "product")}
                </SecondLine>
              </div>
              <Button
                type="button"
                size="xs"
                aria-label={`Track ${profile?.name || id}`}
                loading={track.running.some(({ ids }) => ids.includes(id))}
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
  figureColumn("Products", (row) => formatInteger(row.asins.length)),
  figureColumn("Offers", (row) => formatInteger(row.offers)),
  figureColumn("FBA offers", (row) => formatInteger(row.fba_offers)),
  figureColumn("Featured", (row) => formatInteger(row.featured_offers)),
  figureColumn("Lowest price", (row) => <Dollars value={row.min_price} reason="No priced offer seen" />),
  figureColumn("Feedback", ({ feedback_pct, feedback_count }) => (
    <>
      <UnknownOr reason="Amazon returned no feedback">{countOrUnknown(feedback_pct, "%")}</UnknownOr>
      {Boolean(feedback_count) && <SecondLine>{formatInteger(feedback_count)}</SecondLine>}
    </>
  )),
];

export function CurrentOfferSellersTable({ answer }: { answer: CurrentOfferSellers }) {
  const failed = answer.asins_failed.length;
  const checked = `Checked ${countOf(answer.asins_checked, "product")}${failed ? `; ${failed} couldn't be checked` : ""}.`;
  return (
    <Panel flush title="Sellers on the current offers" description={`${answer.coverage_note} ${checked}`}>
      <DataTable
        id="current-offer-sellers"
        frame="none"
        caption="Sellers and their offers"
        noun="seller"
        rows={answer.sellers}
        rowKey={({ seller_id }) => seller_id}
        columns={COLUMNS}
      />
    </Panel>
  );
}
