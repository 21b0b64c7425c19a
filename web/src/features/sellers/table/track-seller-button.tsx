/*
 * Shows the tracking state of one seller at the end of its table row, as a link or a button. The
 * link needs a tracking record in the row; without one, the component checks the shared context
 * and offers to track the seller.
 */
import { Radar } from "lucide-react";
import { use } from "react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TrackedSellersContext, useTrackSellers } from "../use-track-sellers.ts";
import { getSellerName, getTrackingLink } from "./profile-row.ts";

export function TrackSellerButton({ row }: { row: KeepaSellerProfile }) {
  // Separate from the table's own tracking request, so this button's loading state follows its own
  // clicks.
  const track = useTrackSellers();
  // Covers a seller that was just tracked but whose response had no record ID: the button then
  // reads "Tracked" and stays disabled.
  const isTracked = use(TrackedSellersContext).sellers.has(row.seller_id);
  const trackingLink = getTrackingLink(row);
  return trackingLink ? (
    <LinkButton
      href={trackingLink}
      variant="plain"
      size="xs"
      aria-label={`Open tracking for ${row.seller_id}`}
    >
      Tracked
    </LinkButton>
  ) : (
    <Button
      type="button"
      variant="plain"
      size="xs"
      aria-label={`Track ${getSellerName(row)}`}
      loading={track.pending}
      disabled={track.pending || isTracked}
      onClick={() => track.run({ ids: [row.seller_id], storefront: true })}
    >
      {!isTracked && <Radar aria-hidden="true" />}
      {isTracked ? "Tracked" : "Track"}
    </Button>
  );
}
