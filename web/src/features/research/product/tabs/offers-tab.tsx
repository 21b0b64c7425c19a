/*
 * Shows the summary figures of a product's offers, followed by a table and a map of the individual
 * sellers. Missing data is handled at three levels: without an offers record, a message replaces
 * the whole tab; a missing figure shows its own reason; and an empty seller list leaves out the
 * table and the map. The summary comes from fields of the record and isn't calculated from the
 * seller list, so it can be present without any sellers.
 */
import { memo, useMemo } from "react";
import type { ProductOffer, ProductOffers } from "#core/api/records/research.ts";
import { formatCount, formatCurrency, formatInteger, yesNo } from "#shared/format.ts";
import { Badge } from "#ui/display/badge.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { PlainUnknownValue, UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { SellerLocationMap } from "#ui/seller-map/seller-location-map.tsx";
import { offerLocationPoints } from "#ui/seller-map/seller-locations.ts";
import { NotEnoughData } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { featuredOfferHolder, formatOfferChannels } from "../product-format.ts";

/**
 * A null offers record means that there is nothing to summarize, and the error text, if there is
 * one, explains why. A record with an empty offers array is a different case: the figures still
 * appear.
 */
export function ProductOffersTab({ offers, error }: { offers: ProductOffers | null; error: string | null }) {
  if (!offers) {
    return (
      <Panel title="Offers" headingAs="h3">
        <NotEnoughData title="Offer data unavailable">
          {error ?? "No connected source returned offers for this ASIN."}
        </NotEnoughData>
      </Panel>
    );
  }
  const { new_offer_count: offerCount, amazon_is_seller: hasAmazon } = offers;
  // This is null when no offer in the list is marked as featured. The price can still be shown
  // then, just without the "held by" detail.
  const buyBoxHolder = featuredOfferHolder(offers);
  return (
    <div className="grid gap-4">
      <Panel
        title="Offers"
        headingAs="h3"
        description="Every seller on this listing as of the analysis, and who holds the Buy Box."
        actions={
          offerCount != null && (
            <span className="text-ink-3 text-label">{formatCount(offerCount, "new offer")}</span>
          )
        }
      >
        <StatGrid cols={3}>
          <OfferFigure
            label="Featured offer"
            value={formatCurrency(offers.featured_offer_price)}
            reason="No featured offer right now"
            detail={buyBoxHolder && `held by ${buyBoxHolder}`}
          />
          <OfferFigure
            label="New offers"
            value={formatInteger(offerCount)}
            reason="Amazon returned no count"
            detail={formatOfferChannels(offers)}
          />
          <OfferFigure
            label="Amazon on the listing"
            value={yesNo(hasAmazon)}
            reason="Not reported"
            detail={hasAmazon ? "Amazon usually holds the Buy Box when it sells" : null}
            isCaution={hasAmazon === true}
          />
          <OfferFigure
            label="Lowest FBA price"
            value={formatCurrency(offers.lowest_fba_price)}
            reason="No FBA offer"
          />
          <OfferFigure
            label="Lowest FBM price"
            value={formatCurrency(offers.lowest_fbm_price)}
            reason="No FBM offer"
          />
        </StatGrid>
      </Panel>
      {offers.offers?.length ? <Sellers offers={offers.offers} /> : null}
    </div>
  );
}

interface OfferFigureProps {
  label: string;
  /**
   * Already formatted text. Null and an empty string both count as missing.
   */
  value: string | null;
  /** Why there is no value. */
  reason: string;
  /**
   * Shown only along with a value.
   */
  detail?: string | null;
  /**
   * Colors the value as a warning; it has no effect when the value is missing.
   */
  isCaution?: boolean;
}

/**
 * The test is on text, not on a number, so a formatted "0" is truthy and shows as a real value.
 * When the value is missing, the detail is dropped as well and the reason stands in for both. For
 * example, a null price with the detail "held by you" shows just "No featured offer right now" as
 * the explanation.
 */
const OfferFigure = ({ label, value, reason, detail, isCaution }: OfferFigureProps) => (
  <StatCell label={label} detail={value && detail}>
    {value ? (
      <span className={isCaution ? "text-warning" : undefined}>{value}</span>
    ) : (
      <UnknownValue why={reason} />
    )}
  </StatCell>
);

/** Memoized, because the page renders again with every keystroke. */
const Sellers = memo(function Sellers({ offers }: { offers: ProductOffer[] }) {
  // Both memo and useMemo compare offers by reference. The parent has to pass the same array
  // between renders, because a copy with equal contents would render the table again and
  // recalculate the map points.
  const points = useMemo(() => offerLocationPoints(offers), [offers]);
  return (
    <>
      <Panel
        title={`All offers (${offers.length})`}
        headingAs="h3"
        description="Each seller's landed price (price plus shipping)."
        flush
      >
        <PlainTable
          caption="Offers by seller"
          density="regular"
          rows={offers}
          columns={[
            {
              header: "Seller",
              // The parts add up instead of replacing each other: the user's own featured offer
              // shows "You", the seller ID and the badge. If the ID is missing, the unknown mark
              // takes its place, even next to "You".
              cell: ({ seller_id, is_own, is_featured_offer }) => (
                <span className="flex items-center gap-2">
                  {is_own && "You"}
                  {seller_id ? <span className="font-mono">{seller_id}</span> : <PlainUnknownValue />}
                  {is_featured_offer && <Badge variant="mark">Featured</Badge>}
                </span>
              ),
            },
            { header: "Channel", cell: ({ fulfillment }) => fulfillment },
            {
              header: "Landed price",
              numeric: true,
              // Only a null or undefined result counts as unknown here, unlike in OfferFigure,
              // where empty text does too.
              cell: ({ landed_price }) => formatCurrency(landed_price) ?? <PlainUnknownValue />,
            },
          ]}
        />
      </Panel>
      <Panel
        title="Seller locations"
        headingAs="h3"
        description="Where this listing's sellers ship from, by country or US state."
      >
        <SellerLocationMap amazon={points} />
      </Panel>
    </>
  );
});
