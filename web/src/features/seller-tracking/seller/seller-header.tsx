/*
 * Builds the top of a tracked seller's page: name, badges, actions, the tab strip handed in by the
 * caller and a band of storefront figures. The seller record drives almost all of it. The fetch
 * time travels through the header to the summary, where it decides whether the next check counts
 * as overdue. The components here keep no state of their own, and the summary appears only when
 * Keepa is available and the seller's storefront monitoring is on.
 */
import type { ReactNode } from "react";
import type { TrackedSellerDetail } from "#core/api/records/seller-tracking.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatDate, formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { BackLink, PageHeader } from "#ui/page/page-header.tsx";
import { storefrontCheckStatus } from "../parts/check-state.ts";
import { formatTokensPerDay, getMarketplaceName, toSavedItem } from "../parts/seller-facts.ts";
import {
  CheckStorefrontButton,
  PausedStatus,
  TrackingStatusBadge,
  WatchedByChips,
} from "../parts/seller-parts.tsx";
import { sellerDisplayName } from "../tracked-sellers.ts";

export const SellerTrackingBackLink = () => <BackLink href="/competitors">Seller Tracking</BackLink>;

interface SellerHeaderProps {
  detail: TrackedSellerDetail;
  /**
   * Reference time for the overdue test, used in place of the current time so that the verdict
   * matches the data on screen.
   */
  fetchedAt: number;
  /**
   * Placed inside the header, so tab triggers passed here work only if the caller wraps the header
   * in the matching tabs container.
   */
  tabs: ReactNode;
}

export function SellerHeader({ detail, fetchedAt, tabs }: SellerHeaderProps) {
  const { seller } = detail;
  const marketplaceName = getMarketplaceName(seller);
  return (
    <PageHeader
      variant="entity"
      plane="keepa"
      back={<SellerTrackingBackLink />}
      title={sellerDisplayName(seller)}
      status={seller.status === "paused" && <PausedStatus />}
      description={
        <>
          <WatchedByChips seller={seller} />
          <TrackingStatusBadge seller={seller} />
        </>
      }
      facts={
        <>
          <span className="font-mono">{seller.seller_id}</span>
          {seller.marketplace && <span>{seller.marketplace}</span>}
          {marketplaceName && <span>Marketplace name {marketplaceName}</span>}
        </>
      }
      secondaryActions={
        <>
          <LinkButton href={sellerLink(seller.seller_id)} variant="ghost">
            Seller research
          </LinkButton>
          <SaveToFolderButton item={toSavedItem(seller)} variant="plain" size="md" />
        </>
      }
      primaryAction={<CheckStorefrontButton seller={seller} variant="primary" />}
      summary={
        detail.keepa_available &&
        seller.storefront_enabled && <StorefrontSummary {...detail} fetchedAt={fetchedAt} />
      }
      tabs={tabs}
    />
  );
}

/**
 * Receives the whole detail spread into props, which is why the snapshot arrives under its API
 * name and is renamed here. It may be absent, and then the text about the last check is left out.
 */
function StorefrontSummary({
  seller,
  last_snapshot: lastCheck,
  fetchedAt,
}: TrackedSellerDetail & { fetchedAt: number }) {
  // No blocked reason is passed here, unlike in the check status table, so this asks only about
  // the schedule. The result matters only for an active seller with a next check time, because the
  // text that uses it is hidden otherwise.
  const isOverdue = storefrontCheckStatus(seller, fetchedAt).kind === "overdue";
  // The formatted text, not the number, is tested below. A total that formats as "0" is therefore
  // still shown as reported, and only a total without any text reads as "No reported total".
  const reportedTotal = formatInteger(seller.sf_reported_total);
  return (
    <div className="grid gap-2.5">
      <SummaryBand label="Storefront list">
        <HeroMetric
          label="Products in the latest list"
          value={formatInteger(seller.sf_asin_count) ?? <UnknownValue why="No complete list yet" />}
          detail={reportedTotal ? `${reportedTotal} reported in all` : "No reported total"}
        />
        <Metric label="New (7 days)" value={formatInteger(seller.sf_new_7d)} />
        <Metric label="Removed (7 days)" value={formatInteger(seller.sf_removed_7d)} />
        <Metric label="Tokens per day" value={formatTokensPerDay(seller) ?? "0"} />
      </SummaryBand>
      <p className="flex flex-wrap gap-x-4 text-ink-3 text-label">
        <span>Baseline {formatDate(seller.sf_baseline_at) ?? "at the first check (no alerts from it)"}</span>
        {lastCheck && (
          <span>
            Last check <Age timestamp={lastCheck.observed_at} />: {lastCheck.status}
          </span>
        )}
        {seller.sf_next_check_at && seller.status === "active" && (
          <span>Next check {isOverdue ? "overdue" : <Age timestamp={seller.sf_next_check_at} />}</span>
        )}
      </p>
    </div>
  );
}
