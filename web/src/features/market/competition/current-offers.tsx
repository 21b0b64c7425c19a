import type { CompetitionOffer, CompetitionResult } from "#core/api/records/market.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { TableBody, TableCell, TableRow } from "#ui/table/table.tsx";
import { MarketTable } from "../parts/market-table.tsx";
import {
  fulfillmentWord,
  NOT_GIVEN,
  noOffersText,
  offersDescription,
  type ShareMap,
} from "./competition-words.ts";
import {
  FeedbackCell,
  OffersHeader,
  priceOrUnknown,
  primeWord,
  SELLER_LINK,
  ShareCell,
} from "./offer-cells.tsx";

export function CurrentOffers({ result, share }: { result: CompetitionResult; share: ShareMap }) {
  const { offers } = result;
  return (
    <Panel
      flush
      title="Current offers"
      headingAs="h3"
      description={offersDescription(result)}
      actions={offers.length > 0 && <Badge>{offers.length} shown</Badge>}
    >
      {offers.length === 0 ? (
        <QuietLine>{noOffersText(result)}</QuietLine>
      ) : (
        <MarketTable aria-label="Current offers" stickyHeader>
          <OffersHeader share={share} />
          <TableBody>
            {offers.map((offer, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a seller can have several offers
              <OfferRow key={`${offer.seller_id} ${place}`} offer={offer} share={share} />
            ))}
          </TableBody>
        </MarketTable>
      )}
    </Panel>
  );
}

const OfferRow = ({ offer, share }: { offer: CompetitionOffer; share: ShareMap }) => (
  <TableRow data-state={offer.is_featured_offer ? "selected" : undefined}>
    <TableCell>
      <span className="flex flex-wrap items-center gap-x-2">
        {offer.seller_id ? <Seller id={offer.seller_id} /> : <PlainUnknownValue why={NOT_GIVEN} />}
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
      {offer.is_prime == null ? <PlainUnknownValue why={NOT_GIVEN} /> : primeWord(offer.is_prime)}
    </TableCell>
    <FeedbackCell percent={offer.feedback_pct} count={offer.feedback_count} unknown={NOT_GIVEN} />
    <ShareCell share={share} sellerId={offer.seller_id} />
  </TableRow>
);

const Seller = ({ id }: { id: string }) => (
  <span className="flex items-center gap-1">
    <Link href={sellerLink(id)} className={`font-mono ${SELLER_LINK}`}>
      {id}
    </Link>
    <SaveToFolderButton
      iconOnly
      variant="plain"
      item={{ entity_type: "seller", entity_key: id, label: id, data: {}, shared: false }}
    />
  </span>
);
