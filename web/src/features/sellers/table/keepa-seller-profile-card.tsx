/*
 * Shows what Keepa reports about one seller: its name and ID, a list of figures, its top brands
 * and the next steps. The figures are first collected as data and then rendered by one loop, so
 * that missing values are explained in the same way. The card keeps no state; it reads the row it
 * is given and leaves tracking to the onTrack callback.
 */
import { Radar } from "lucide-react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { brandLink, sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { countOrUnknown, fbaText } from "../entity-format.ts";
import { UnknownOr } from "../entity-parts.tsx";
import { SellerInitialsAvatar } from "../parts/seller-initials-avatar.tsx";
import { formatIdAndCountry, getSellerName, getTrackingLink } from "./profile-row.ts";

/**
 * The row should already have passed through markIfTracked if sellers tracked since the page was
 * opened are to get their link. onTrack is used only while there is no tracking link.
 */
export function KeepaSellerProfileCard({ row, onTrack }: { row: KeepaSellerProfile; onTrack: () => void }) {
  const ratings = formatInteger(row.rating_count);
  // Undefined unless the row is tracked and has a competitor_id. This decides whether the last
  // button opens the tracking page or calls onTrack.
  const trackingLink = getTrackingLink(row);
  // Labels must be unique, because they are also the React keys. An entry without a reason gets
  // the default "Keepa didn't report it". The rating's detail is left out when there is no
  // formatted count, so the text never reads "of null ratings".
  const figures = [
    {
      label: "Positive rating",
      text: countOrUnknown(row.rating_pct, "%"),
      detail: ratings && `of ${ratings} ratings`,
    },
    { label: "Ratings, last 30 days", text: countOrUnknown(row.ratings_30d) },
    {
      label: "Storefront ASINs",
      text: countOrUnknown(row.storefront_asins),
      reason: "Keepa didn't count it",
    },
    { label: "Buy Box ownership", text: countOrUnknown(row.buybox_new_rate, "%") },
    { label: "Uses FBA", text: fbaText(row.has_fba) },
  ];
  // The loop takes text and reason out of each figure and passes the rest, label and detail, to
  // KeyValueRow. For the brands, a missing list and an empty one both lead to the "Unknown" note.
  return (
    <>
      <div className="flex items-center gap-3">
        <SellerInitialsAvatar name={row.name} id={row.seller_id} size="md" />
        <div className="min-w-0">
          <h3 className="font-semibold text-ink text-section">{getSellerName(row)}</h3>
          <p className="text-ink-3 text-label">{formatIdAndCountry(row)}</p>
        </div>
      </div>
      <KeyValueList>
        {figures.map(({ text, reason = "Keepa didn't report it", ...rowProps }) => (
          <KeyValueRow key={rowProps.label} {...rowProps}>
            <UnknownOr reason={reason}>{text}</UnknownOr>
          </KeyValueRow>
        ))}
      </KeyValueList>
      <div>
        <PanelSubhead as="h4">Top brands</PanelSubhead>
        {row.top_brands?.length ? (
          <div className="flex flex-wrap gap-1.5">
            {row.top_brands.map((brand) => (
              <LinkButton key={brand} href={brandLink(brand)} size="xs">
                {brand}
              </LinkButton>
            ))}
          </div>
        ) : (
          <MutedParagraph>Unknown: Keepa lists no brands for this seller.</MutedParagraph>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        <LinkButton href={sellerLink(row.seller_id)} variant="primary">
          Open seller research
        </LinkButton>
        {trackingLink ? (
          <LinkButton href={trackingLink}>Open tracking</LinkButton>
        ) : (
          <Button type="button" variant="keepa" onClick={onTrack}>
            <Radar aria-hidden="true" />
            Track seller
          </Button>
        )}
      </div>
    </>
  );
}
