import type { ReactNode } from "react";
import { sellerLink, trackedSellerLink } from "#frame/navigation/page-links.ts";
import { dotted, formatDate, formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { RelativeTime, TimedText } from "#ui/display/relative-time.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { NO_CHANGES_YET, StorefrontChangesFeed } from "../changes/storefront-changes-feed.tsx";
import { nextCheckText } from "../parts/check-state.ts";
import { marketplaceNameOf, storefrontSize, tokensPerDayText } from "../parts/seller-facts.ts";
import {
  CheckStorefrontButton,
  type OfSeller,
  SellerAlertOffer,
  SellerTags,
  TrackingStatusBadge,
  WatchedByChips,
} from "../parts/seller-parts.tsx";

interface SellerInspectorProps extends OfSeller {
  readAt: number;
  keepaAvailable: boolean | undefined;
  amazonConnected: boolean;
  inAlert: boolean;
}

export function SellerInspector({
  seller,
  readAt,
  keepaAvailable,
  amazonConnected,
  inAlert,
}: SellerInspectorProps) {
  const otherName = marketplaceNameOf(seller);
  const meta = dotted(seller.marketplace, otherName && `marketplace name ${otherName}`);
  const isOn = seller.storefront_enabled;
  return (
    <>
      <div className="grid gap-3">
        {meta && <p className="text-ink-3 text-label">{meta}</p>}
        <SummaryBand label="Storefront figures" className="justify-between gap-x-3">
          <HeroMetric
            label="Storefront products"
            className="sm:pr-0"
            value={
              storefrontSize(seller) ?? (
                <UnknownValue why={isOn ? "No complete list yet" : "Storefront monitoring is off"} />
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
      <Block label="Storefront" heading="Checks">
        <KeyValueList>
          <KeyValueRow label="Tokens per day">{tokensPerDayText(seller) ?? "0"}</KeyValueRow>
          <KeyValueRow label="Baseline">
            {isOn ? (formatDate(seller.sf_baseline_at) ?? "At the first check") : "Off"}
          </KeyValueRow>
          <KeyValueRow label="Last check">
            <RelativeTime at={seller.sf_last_check_at} fallback="Never" />
          </KeyValueRow>
          <KeyValueRow label="Next check">
            <TimedText of={() => nextCheckText(seller, readAt)} />
          </KeyValueRow>
          {seller.sf_last_error && (
            <KeyValueRow label="Last problem" valueClassName="text-negative">
              {seller.sf_last_error}
            </KeyValueRow>
          )}
        </KeyValueList>
      </Block>
      {(inAlert || amazonConnected) && (
        <Block label="Seller activity alert" heading="Alerts on this seller's offers">
          <SellerAlertOffer seller={seller} inAlert={inAlert} />
        </Block>
      )}
      <Block label="Latest storefront changes">
        <StorefrontChangesFeed
          compact
          competitorId={seller.id}
          keepaAvailable={keepaAvailable}
          empty={NO_CHANGES_YET}
        />
      </Block>
    </>
  );
}

const Block = ({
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
