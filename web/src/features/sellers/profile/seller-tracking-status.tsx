/*
 * Shows whether a seller is tracked, with a link to its tracking page, or offers a button that
 * starts tracking with storefront monitoring. The state combines the loaded research with the
 * result of the request sent from this panel.
 */
import { Radar } from "lucide-react";
import type { SellerResearch } from "#core/api/records/sellers.ts";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useTrackSellers } from "../use-track-sellers.ts";
import { PlanePanel } from "./plane-panel.tsx";

interface SellerTrackingStatusProps {
  sellerId: string;
  title: string;
  research: SellerResearch;
}

/**
 * The tracked view needs a competitor ID as well as a sign of tracking, because its link is built
 * from that ID. Without one, the button stays.
 */
export function SellerTrackingStatus({ sellerId, title, research }: SellerTrackingStatusProps) {
  const track = useTrackSellers();
  // The ID in the research wins. Right after tracking, the response can supply it before the
  // research has been refetched; one seller was sent, so the first ID is used.
  const competitorId = research.competitor_id ?? track.data?.competitor_ids?.[0];
  return (
    <PlanePanel
      plane="keepa"
      title="Tracking status"
      bodyClassName="grid justify-items-start gap-3 text-copy text-ink-2"
    >
      {(research.tracked || track.data) && competitorId ? (
        <>
          <p>
            <StatusText tone="pass">Tracked</StatusText> · {title} is tracked
            {research.storefront_monitored && " with storefront monitoring (Keepa)"}.
          </p>
          <LinkButton href={trackedSellerLink(competitorId)}>Open in Seller Tracking</LinkButton>
        </>
      ) : (
        <>
          <p className="max-w-[80ch]">
            Track this seller to get alerts when products appear in or leave their storefront (Keepa) and when
            their offers change on products you monitor (your Amazon connection).
          </p>
          <Button
            type="button"
            variant="keepa"
            loading={track.pending}
            disabled={track.pending}
            onClick={() => track.run({ ids: [sellerId], storefront: true })}
          >
            <Radar aria-hidden="true" />
            Track in Seller Tracking
          </Button>
        </>
      )}
    </PlanePanel>
  );
}
