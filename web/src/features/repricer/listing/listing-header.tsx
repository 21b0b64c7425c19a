/*
 * Builds the top of a listing page: identity, repricing status, actions, key prices and the tab
 * bar handed in by the parent. The data comes from the detail record, and the actions run through
 * commands that the parent owns, so pending states are shared with the rest of the page. Users
 * without write access see the same facts but no actions and no replay hint. Both replay buttons
 * run one command, and a flag decides whether the resulting price is also sent.
 */
import { History, RefreshCw, Send } from "lucide-react";
import type { ReactNode } from "react";
import type { RepricerListingDetail } from "#core/api/records/repricer.ts";
import { formatCurrency, formatDateTime, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { TextLink } from "#ui/controls/text-link.tsx";
import { type FigureTone, HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { useAge } from "#ui/hooks/use-age.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";
import { AutomationBadge } from "../parts/badges.tsx";
import { useRepricerRole } from "../parts/requests.ts";
import {
  getBuyBoxStatus,
  getChannelName,
  productPageUrl,
  type RepricerTone,
  repricerMoney,
} from "../parts/vocabulary.ts";
import { canSendPrice } from "./can-send-price.ts";
import type { ListingCommands } from "./use-listing-commands.ts";

export const ALL_LISTINGS_LINK = { href: "/repricer", label: "All repricer listings" };

/**
 * Partial, because a tone without an entry gives undefined, and the metric then gets no tone.
 * "warning" has to be mapped because the figures call that tone "caution".
 */
const FIGURE_TONES: Partial<Record<RepricerTone, FigureTone>> = {
  positive: "positive",
  negative: "negative",
  warning: "caution",
};

/**
 * useAge is called even when the time is null, because a hook can't be called conditionally. The
 * age is then ignored and the sentence says that no change was received.
 */
function useReplayHint(at: string | null): string {
  const age = useAge(at);
  const eventTime = at ? `${age}, ${formatDateTime(at)}` : "none received yet";
  return `Replay re-runs the last competitor offer change (${eventTime}) through the strategy. Replay & submit also sends the result once; nothing is retried automatically.`;
}

interface ListingHeaderProps {
  detail: RepricerListingDetail;
  commands: ListingCommands;
  tabs: ReactNode;
}

export function ListingHeader({ detail, commands: { marketRead, replay }, tabs }: ListingHeaderProps) {
  const { settings, listing, strategy } = detail;
  const { canWrite } = useRepricerRole();
  // Runs for each user to keep the order of hooks stable, although the text is displayed only with
  // write access.
  const replayHint = useReplayHint(settings.last_competitor_event_at);
  const isAmazon = settings.channel === "amazon";
  const url = productPageUrl(settings.channel, settings.asin, settings.marketplace_id);
  // On Amazon the last argument is false, so joinWithDots has to leave it out. A Walmart listing
  // with SKU "A1" and item "55" supplies "SKU A1", "Item 55" and "Walmart".
  const identifiers = joinWithDots(
    `SKU ${settings.sku}`,
    settings.asin ? `${isAmazon ? "ASIN" : "Item"} ${settings.asin}` : "No ASIN",
    !isAmazon && "Walmart",
  );
  // Both replay buttons depend on replay.pending, so a running replay blocks the other button too.
  // In the click handler the order matters: the click count is tested first, so a second click
  // doesn't reach canSendPrice, and the price is sent only if that returns a truthy value.
  // Activation by keyboard reports a count of 0 and passes the test. Refreshing competitors is
  // offered for Amazon listings only.
  return (
    <PageHeader
      variant="entity"
      back={ALL_LISTINGS_LINK}
      title={listing.title || settings.sku}
      plane={isAmazon ? "amazon" : null}
      status={<AutomationBadge automation={detail.automation} />}
      media={listing.image_url && <ProductThumbnail src={listing.image_url} size="lg" />}
      about={canWrite ? replayHint : undefined}
      description={
        <p>
          {identifiers}
          {url && (
            <>
              {" · "}
              <TextLink href={url} target="_blank" rel="noreferrer">
                View on {getChannelName(settings.channel)}
              </TextLink>
            </>
          )}
        </p>
      }
      facts={
        <>
          <span>
            Strategy <span className="font-medium text-ink">{strategy?.name ?? "None"}</span>
          </span>
          <span>
            Repricing <span className="font-medium text-ink">{settings.enabled ? "on" : "off"}</span>
          </span>
        </>
      }
      secondaryActions={
        canWrite && (
          <>
            {isAmazon && (
              <Button
                variant="ghost"
                size="sm"
                loading={marketRead.pending}
                disabled={marketRead.pending}
                onClick={() => marketRead.run()}
              >
                <RefreshCw aria-hidden="true" />
                Refresh competitors
              </Button>
            )}
            <Button size="sm" disabled={replay.pending} onClick={() => replay.run({ shouldSubmit: false })}>
              <History aria-hidden="true" />
              Replay
            </Button>
          </>
        )
      }
      primaryAction={
        canWrite && (
          <Button
            variant="primary"
            size="sm"
            loading={replay.pending}
            disabled={replay.pending}
            title={`Sends the new price to ${getChannelName(settings.channel)} now`}
            // Ignore the second click of a double-click, in case the first one has already sent the price.
            onClick={(event) => event.detail < 2 && canSendPrice() && replay.run({ shouldSubmit: true })}
          >
            <Send aria-hidden="true" />
            Replay & submit
          </Button>
        )
      }
      summary={<PriceSummary detail={detail} />}
      tabs={tabs}
    />
  );
}

/**
 * Comparing min_price with undefined through ?. covers a missing limits object, and the metric
 * then gets null as a whole. A min that is present but null still goes to repricerMoney, so a
 * known max isn't hidden just because the min is unset. Without a competitor event, the Buy Box
 * metric has no time below it.
 */
function PriceSummary({ detail: { settings, buy_box_status } }: { detail: RepricerListingDetail }) {
  const { label, tone, help } = getBuyBoxStatus(buy_box_status);
  const { computed_limits: limits, last_competitor_event_at: lastEventAt, currency } = settings;
  return (
    <SummaryBand label="Price and Buy Box">
      <HeroMetric label="Your price" value={formatCurrency(settings.current_price, currency)} />
      <Metric
        label="Buy Box"
        hint={help}
        value={label}
        tone={FIGURE_TONES[tone]}
        detail={lastEventAt && <RelativeTime timestamp={lastEventAt} />}
      />
      <Metric
        label="Min – max"
        value={
          limits?.min_price === undefined
            ? null
            : `${repricerMoney(limits.min_price, currency)} – ${repricerMoney(limits.max_price, currency)}`
        }
      />
    </SummaryBand>
  );
}
