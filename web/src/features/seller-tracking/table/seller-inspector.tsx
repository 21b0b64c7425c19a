/*
 * Renders the details of one tracked seller for the inspector beside the table: key figures,
 * badges, links, check times, the alert prompt and the latest storefront changes. It fetches
 * nothing itself; the seller and the connection states come in as props, and the changes feed gets
 * the seller's id. Missing values are replaced by a text that says why, which mostly depends on
 * whether storefront monitoring is on.
 */
import type { ReactNode } from "react";
import { sellerLink, trackedSellerLink } from "#frame/navigation/page-links.ts";
import { formatDate, formatInteger, joinWithDots } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { RelativeTime, TimeDependentText } from "#ui/display/relative-time.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { NO_CHANGES_YET, StorefrontChangesFeed } from "../changes/storefront-changes-feed.tsx";
import { nextCheckText } from "../parts/check-state.ts";
import { formatStorefrontSize, formatTokensPerDay, getMarketplaceName } from "../parts/seller-facts.ts";
import {
  CheckStorefrontButton,
  SellerAlertPrompt,
  type SellerProps,
  SellerTags,
  TrackingStatusBadge,
  WatchedByChips,
} from "../parts/seller-parts.tsx";

interface SellerInspectorProps extends SellerProps {
  /**
   * Goes to `nextCheckText` together with the seller, so it must be the fetch time of this
   * seller's data and not the time of rendering.
   */
  fetchedAt: number;
  /**
   * Undefined is a third state besides yes and no, and is passed on to the changes feed as it is.
   */
  keepaAvailable: boolean | undefined;
  amazonConnected: boolean;
  /**
   * True keeps the alert section visible even when `amazonConnected` is false. The section is
   * hidden only if both are false.
   */
  inAlert: boolean;
}

export function SellerInspector({
  seller,
  fetchedAt,
  keepaAvailable,
  amazonConnected,
  inAlert,
}: SellerInspectorProps) {
  const marketplaceName = getMarketplaceName(seller);
  // The && keeps a missing name out of the template text, which would otherwise print it as a word
  // such as "undefined". If nothing is left to join, the paragraph is dropped.
  const meta = joinWithDots(seller.marketplace, marketplaceName && `marketplace name ${marketplaceName}`);
  // Chooses the explanation for missing data. An unknown product count reads "No complete list
  // yet" when monitoring is on and "Storefront monitoring is off" when it isn't. The baseline
  // follows the same split: its date or "At the first check" when on, and "Off" when off, even if
  // a date is stored.
  const isMonitored = seller.storefront_enabled;
  // Two different ids are in use. `seller.id` identifies the tracking record and leads to the
  // seller page and the changes feed, while `seller.seller_id` leads to seller research. Swapping
  // them would still compile if both are strings, but would open the wrong target.
  return (
    <>
      <div className="grid gap-3">
        {meta && <p className="text-ink-3 text-label">{meta}</p>}
        <SummaryBand label="Storefront figures" className="justify-between gap-x-3">
          <HeroMetric
            label="Storefront products"
            className="sm:pr-0"
            value={
              formatStorefrontSize(seller) ?? (
                <UnknownValue why={isMonitored ? "No complete list yet" : "Storefront monitoring is off"} />
              )
            }
          />
          <Metric label="New, 7 days" value={formatInteger(seller.sf_new_7d)} />
          <Metric label="Removed, 7 days" value={formatInteger(seller.sf_removed_7d)} />
        </SummaryBand>
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 text-label">
          <WatchedByChips seller={seller} />
          <TrackingStatusBadge seller={seller} />
          <SellerTags seller={seller} />
        </div>
        <div className="flex flex-wrap gap-y-1 [&>a]:px-2">
          <CheckStorefrontButton seller={seller} variant="secondary" size="sm" />
          <LinkButton href={trackedSellerLink(seller.id)} variant="ghost" size="sm">
            Open seller page
          </LinkButton>
          <LinkButton href={sellerLink(seller.seller_id)} variant="ghost" size="sm">
            Seller research
          </LinkButton>
        </div>
      </div>
      <InspectorSection label="Storefront" heading="Checks">
        <KeyValueList>
          <KeyValueRow label="Tokens per day">{formatTokensPerDay(seller) ?? "0"}</KeyValueRow>
          <KeyValueRow label="Baseline">
            {isMonitored ? (formatDate(seller.sf_baseline_at) ?? "At the first check") : "Off"}
          </KeyValueRow>
          <KeyValueRow label="Last check">
            <RelativeTime timestamp={seller.sf_last_check_at} fallback="Never" />
          </KeyValueRow>
          <KeyValueRow label="Next check">
            <TimeDependentText getText={() => nextCheckText(seller, fetchedAt)} />
          </KeyValueRow>
          {seller.sf_last_error && (
            <KeyValueRow label="Last problem" valueClassName="text-negative">
              {seller.sf_last_error}
            </KeyValueRow>
          )}
        </KeyValueList>
      </InspectorSection>
      {(inAlert || amazonConnected) && (
        <InspectorSection label="Seller activity alert" heading="Alerts on this seller's offers">
          <SellerAlertPrompt seller={seller} inAlert={inAlert} />
        </InspectorSection>
      )}
      <InspectorSection label="Latest storefront changes">
        <StorefrontChangesFeed
          compact
          competitorId={seller.id}
          keepaAvailable={keepaAvailable}
          emptyState={NO_CHANGES_YET}
        />
      </InspectorSection>
    </>
  );
}

/**
 * `label` names the section for assistive technology and `heading` is the visible title. They
 * differ where the title is too short alone: "Checks" is announced as the section "Storefront".
 * Without a heading, the label serves as both.
 */
const InspectorSection = ({
  label,
  heading = label,
  children,
}: {
  label: string;
  heading?: string;
  children: ReactNode;
}) => (
  <section aria-label={label}>
    <PanelSubhead>{heading}</PanelSubhead>
    {children}
  </section>
);
