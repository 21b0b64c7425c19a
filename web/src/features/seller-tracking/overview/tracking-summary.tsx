/*
 * Builds the summary at the top of the tracking page from a single overview record. It stacks the
 * key figures, a notice if storefront changes are unavailable, and a list of what is being
 * watched. The figures and the budget warning both rely on `dailyChecksSummary`, so they agree on
 * whether checks are behind. Figures that can't be known while storefront changes are off are
 * shown as unknown, not as zero.
 */
import type { ReactNode } from "react";
import type { TrackingOverview } from "#core/api/records/seller-tracking.ts";
import { formatInteger } from "#shared/format.ts";
import { TextLink } from "#ui/controls/text-link.tsx";
import { HeroMetric, Metric, SummaryBand } from "#ui/display/figure.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { sellerActivityLink } from "../links.ts";
import { StorefrontUnavailableNotice } from "../parts/seller-parts.tsx";
import { dailyChecksSummary } from "./daily-checks.ts";

interface OverviewProps {
  overview: TrackingOverview;
}

/**
 * Explains each figure that is unknown because storefront changes are off.
 */
const OFF_REASON = "Storefront changes are off for this workspace";

/**
 * The notice prefers the storefront's own reason and falls back to the general Keepa reason if
 * that one is missing or empty. The sentence about seller activity alerts appears only with a
 * connected Amazon account, which those alerts need.
 */
export const TrackingSummary = ({ overview }: OverviewProps) => (
  <div className="grid gap-3">
    <TrackingOverviewBand overview={overview} />
    {!overview.keepa_available && (
      <StorefrontUnavailableNotice reason={overview.storefront_blocked_reason || overview.keepa_reason}>
        Track the sellers you want to follow; their first check runs once storefront changes are available.
        {overview.amazon_connected && " Seller activity alerts on the Alerts page keep working."}
      </StorefrontUnavailableNotice>
    )}
    <TrackingWatchesHere overview={overview} />
  </div>
);

function TrackingOverviewBand({ overview }: OverviewProps) {
  const { keepa_available: isOn, tracked, active, paused, limit } = overview;
  // With no sellers, a single sentence replaces the whole band, so the metrics below can assume at
  // least one tracked seller.
  if (tracked === 0)
    return (
      <p className="text-copy text-ink-2">
        No sellers tracked yet. You can track up to {formatInteger(limit)}.
      </p>
    );

  // Null if storefront changes are off or there are no sellers to check. The metric tells these
  // cases apart through `isOn` to give the right reason.
  const dailyChecks = dailyChecksSummary(overview);
  // Returns props to spread into a metric. While storefront changes are off, the count is replaced
  // by an unknown value and the detail is left out, because a 0 would read as "nothing changed".
  const getWeekMetric = (count: number, detail: string) =>
    isOn ? { value: formatInteger(count), detail } : { value: <UnknownValue why={OFF_REASON} /> };
  // The daily checks turn negative only if a summary exists and is behind, so an unknown value
  // stays neutral. Their budget detail is left out while storefront changes are off.
  return (
    <SummaryBand
      label="Seller Tracking at a glance"
      className="@max-5xl/main:grid @max-5xl/main:grid-cols-[auto_max-content_auto_min-content] @max-5xl/main:gap-x-5 @max-5xl/main:*:pr-0"
    >
      <HeroMetric
        label="Tracked sellers"
        value={formatInteger(tracked)}
        detail={`${active} active · ${paused} paused · up to ${limit}`}
      />
      <Metric
        label="New products, 7 days"
        {...getWeekMetric(
          overview.new_products_7d,
          `${formatInteger(overview.new_listings_7d)} new listings`,
        )}
      />
      <Metric
        label="Removed, 7 days"
        {...getWeekMetric(overview.removed_7d, "Confirmed after repeated checks")}
      />
      <Metric
        label="Daily checks"
        value={
          dailyChecks ? (
            <span className="text-section">{dailyChecks.text}</span>
          ) : (
            <UnknownValue why={isOn ? "No sellers to check yet" : OFF_REASON} />
          )
        }
        tone={dailyChecks?.isBehind ? "negative" : "neutral"}
        detail={
          isOn &&
          `Budget ${formatInteger(overview.monitor_budget)} tokens a day · ${formatInteger(overview.monitor_spent_today)} used today`
        }
      />
    </SummaryBand>
  );
}

/**
 * The warning needs a summary that is behind, so it never shows while storefront changes are off.
 * The estimate is rounded up to avoid understating the need: 1,200.3 tokens a day reads as 1,201.
 * The two capabilities below it are independent, as one depends on Keepa and the other on the
 * Amazon account.
 */
const TrackingWatchesHere = ({ overview }: OverviewProps) => (
  <>
    {dailyChecksSummary(overview)?.isBehind && (
      <p role="status" className="text-copy text-negative">
        Your daily budget doesn't cover every seller (about{" "}
        {formatInteger(Math.ceil(overview.tokens_per_day_estimate))} tokens a day needed). Raise it under
        Alerts, up to {formatInteger(overview.monitor_budget_cap)}, or check sellers less often.
      </p>
    )}
    <ul
      aria-label="What Seller Tracking watches here"
      className="grid grid-cols-[auto_auto_minmax(0,1fr)] gap-x-3 gap-y-1 text-label"
    >
      <TrackingCapability label="Storefront changes" isOn={overview.keepa_available}>
        {overview.keepa_available
          ? "New and removed products, from Keepa"
          : "Not available for this workspace yet"}
      </TrackingCapability>
      <TrackingCapability label="Seller activity alerts" isOn={overview.amazon_connected}>
        {overview.amazon_connected ? (
          <>
            Sellers' offers and prices on products you choose, through your Amazon account. Set up on the
            Alerts page. <TextLink href={sellerActivityLink("edit")}>Create a seller alert</TextLink>
          </>
        ) : (
          <>
            Connect your Amazon account to be alerted when sellers start, stop or reprice offers on products
            you choose. <TextLink href="/integrations">Connect Amazon</TextLink>
          </>
        )}
      </TrackingCapability>
    </ul>
  </>
);

/**
 * Each row spans the list's three columns and reuses them as a subgrid, so labels, states and
 * descriptions line up across rows. It therefore has to be a direct child of that grid.
 */
const TrackingCapability = ({
  label,
  isOn,
  children,
}: {
  label: string;
  isOn: boolean;
  children: ReactNode;
}) => (
  <li className="col-span-full grid grid-cols-subgrid">
    <span className="font-medium text-ink-2">{label}</span>
    <StatusText tone={isOn ? "pass" : "unknown"}>{isOn ? "On" : "Off"}</StatusText>
    <MutedText>{children}</MutedText>
  </li>
);
