/*
 * Lists the offers the seller already has on the ASIN, as a caution before another SKU is created.
 * `OwnListings` provides the callout and the list, while `TEXTS` supplies the heading and the
 * content of each row for the layout. Sleek joins a row into one line of text; Aura sets the SKU
 * apart as code and adds a status badge.
 */
import type { Listing } from "#core/api/records/listings.ts";
import { formatCount, joinWithDots } from "#shared/format.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Callout, CalloutDescription, CalloutTitle } from "#ui/status/callout.tsx";
import { conditionLabel } from "../../offer-terms.ts";
import { Code, ListingStatusBadge } from "../../parts/badges.tsx";
import { moneyText } from "../../parts/format.ts";

const TEXTS = byLayout(
  {
    getHeading: (count: number) => `You already list this ASIN (${formatCount(count, "SKU")})`,
    // The parameter types written in this first variant also type the second one, which leaves
    // them out. A null or undefined fulfillment gets a phrase of its own, so the row still says
    // that the channel isn't known.
    renderListing: ({ sku, condition_type, fulfillment, price, currency }: Listing) => (
      <>
        {joinWithDots(
          sku,
          conditionLabel(condition_type),
          fulfillment ?? "Unknown channel",
          moneyText(price, currency),
        )}
      </>
    ),
  },
  {
    getHeading: (count) => `You already have ${formatCount(count, "listing")} on this ASIN.`,
    renderListing: (listing) => (
      <>
        <Code>{listing.sku}</Code>
        {joinWithDots(
          conditionLabel(listing.condition_type),
          listing.fulfillment ?? "Fulfillment unknown",
          moneyText(listing.price, listing.currency),
        )}
        <ListingStatusBadge listing={listing} />
      </>
    ),
  },
);

/** Warns if the seller already has listings for the ASIN. */
export function OwnListings({ listings }: { listings: readonly Listing[] }) {
  // Callers can pass an empty list, for instance before a record has loaded, and get no callout at
  // all.
  if (listings.length === 0) return null;
  return (
    <Callout variant="caution" role="note" className="gap-1">
      <CalloutTitle>{TEXTS.getHeading(listings.length)}</CalloutTitle>
      <ul>
        {listings.map((listing) => (
          <li key={listing.id} className="flex flex-wrap items-baseline gap-x-3">
            {TEXTS.renderListing(listing)}
          </li>
        ))}
      </ul>
      <CalloutDescription>
        A new offer creates another SKU. Change the existing one instead if that's what you meant.
      </CalloutDescription>
    </Callout>
  );
}
