import { Radar } from "lucide-react";
import { use } from "react";
import type { KeepaSellerProfile } from "#core/api/records/sellers.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TrackedHere, useTrackSellers } from "../use-track-sellers.ts";
import { nameOf, trackingLinkOf } from "./profile-row.ts";

export function TrackSellerButton({ row }: { row: KeepaSellerProfile }) {
  const track = useTrackSellers();
  const isDone = use(TrackedHere).sellers.has(row.seller_id);
  const tracking = trackingLinkOf(row);
  return tracking ? (
    <LinkButton href={tracking} variant="plain" size="xs" aria-label={`Open tracking for ${row.seller_id}`}>
      Tracked
    </LinkButton>
  ) : (
    <Button
      type="button"
      variant="plain"
      size="xs"
      aria-label={`Track ${nameOf(row)}`}
      loading={track.pending}
      disabled={track.pending || isDone}
      onClick={() => track.run({ ids: [row.seller_id], storefront: true })}
    >
      {!isDone && <Radar aria-hidden="true" />}
      {isDone ? "Tracked" : "Track"}
    </Button>
  );
}
