/*
 * Shows the offers that Amazon returned with a check as a table, or a sentence explaining why
 * there are none. `CurrentOffers` renders one `OfferRow` per offer in the order received, without
 * sorting or filtering. The header and some cells come from `offer-cells.tsx`, so the columns here
 * have to stay in step with that module. The share map is built by the parent and only passed
 * through.
 */
import type { CompetitionOffer, CompetitionResult } from "#core/api/records/market.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { TableBody, TableCell, TableRow } from "#ui/table/table.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import {
  describeOffers,
  explainNoOffers,
  fulfillmentWord,
  NOT_GIVEN_REASON,
  type ShareMap,
} from "./competition-format.ts";
import {
  FeedbackCell,
  OffersHeader,
  priceOrUnknown,
  renderPrime,
  SELLER_LINK_STYLE,
  ShareCell,
} from "./offer-cells.tsx";

export function CurrentOffers({
  result,
  shareBySeller,
}: {
  result: CompetitionResult;
  shareBySeller: ShareMap;
}) {
  // The badge counts the offers in this list, not those of the listing: a truncated result can say
  // "20 shown" while the description mentions 137.
  const { offers } = result;
  return (
    <Panel
      flush
      title="Current offers"
      headingAs="h3"
      description={describeOffers(result)}
      actions={offers.length > 0 && <Badge>{offers.length} shown</Badge>}
    >
      {offers.length === 0 ? (
        <MutedParagraph>{explainNoOffers(result)}</MutedParagraph>
      ) : (
        <MarketTable aria-label="Current offers" stickyHeader>
          <OffersHeader shareBySeller={shareBySeller} />
          <TableBody>
            {offers.map((offer, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a seller can have several offers
              <OfferRow key={`${offer.seller_id} ${index}`} offer={offer} shareBySeller={shareBySeller} />
            ))}
          </TableBody>
        </MarketTable>
      )}
    </Panel>
  );
}

/**
 * The cells must follow the order of the columns in `OffersHeader`, which is used without stock
 * here. The breakdown under the price appears only if shipping costs something: 19.99 + 5.00 below
 * a landed price of 24.99. Null shipping becomes 0 in `Number` and hides it. Prime is checked for
 * null before `renderPrime` is called, because that function would show an unknown value as "No".
 */
const OfferRow = ({ offer, shareBySeller }: { offer: CompetitionOffer; shareBySeller: ShareMap }) => (
  <TableRow data-state={offer.is_featured_offer ? "selected" : undefined}>
    <TableCell>
      <span className="flex flex-wrap items-center gap-x-2">
        {offer.seller_id ? <SellerLink id={offer.seller_id} /> : <PlainUnknownValue why={NOT_GIVEN_REASON} />}
        <span className="flex gap-2">
          {offer.is_featured_offer && <Badge variant="up">Featured</Badge>}
          {offer.is_amazon && <Badge variant="caution">Amazon</Badge>}
        </span>
      </span>
    </TableCell>
    <TableCell>New</TableCell>
    <TableCell>{fulfillmentWord(offer.fulfillment)}</TableCell>
    <TableCell numeric>
      <TwoLineCell
        main={priceOrUnknown(offer.landed_price)}
        sub={
          Number(offer.shipping) > 0 && (
            <>
              {priceOrUnknown(offer.listing_price)} + {priceOrUnknown(offer.shipping)}
            </>
          )
        }
      />
    </TableCell>
    <TableCell>
      {offer.is_prime == null ? <PlainUnknownValue why={NOT_GIVEN_REASON} /> : renderPrime(offer.is_prime)}
    </TableCell>
    <FeedbackCell
      percent={offer.feedback_pct}
      count={offer.feedback_count}
      unknownReason={NOT_GIVEN_REASON}
    />
    <ShareCell shareBySeller={shareBySeller} sellerId={offer.seller_id} />
  </TableRow>
);

/**
 * Needs an ID, so `OfferRow` renders it only if the offer names its seller. The ID is also the
 * label of the saved seller, as no name is passed in.
 */
const SellerLink = ({ id }: { id: string }) => (
  <span className="flex items-center gap-1">
    <Link href={sellerLink(id)} className={`font-mono ${SELLER_LINK_STYLE}`}>
      {id}
    </Link>
    <SaveToFolderButton
      iconOnly
      variant="plain"
      item={{ entity_type: "seller", entity_key: id, label: id, data: {}, shared: false }}
    />
  </span>
);
