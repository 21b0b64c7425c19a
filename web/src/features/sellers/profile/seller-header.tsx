/*
 * Renders the top of a seller's page: initials, title, status, facts, figures, action buttons and
 * the tab list. A layout setting decides whether the profile description and figures sit in the
 * header or the description moves to its own slot and the figures are left out. The header only
 * reads data; its Refresh and Load storefront buttons call back into the shared profile state,
 * which runs the requests. The tab triggers rely on a surrounding Tabs element to hold the
 * selected value.
 */
import { Columns3, ExternalLink, RefreshCw, Store } from "lucide-react";
import type { SellerResearch } from "#core/api/records/sellers.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { compareSellersLink } from "#frame/navigation/page-links.ts";
import { capitalize } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { openExternalLink } from "#ui/external.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MetricLine } from "#ui/money/metric-line.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { profileInitials } from "../parts/initials.ts";
import { MAIN_FIGURES } from "./plane-panel.tsx";
import { describeProfile, getKeepaMetrics, getObservedMetric, SELLER_TABS } from "./seller-profile.ts";
import type { SellerProfileState } from "./use-seller-profile.tsx";

/**
 * The two variants can give different initials for one title: "Acme Goods" becomes "AC" with the
 * first and "AG" with profileInitials. The first ignores the seller ID, but the type argument lets
 * both be called with the same two arguments.
 */
const getInitials = byLayout<typeof profileInitials>(
  (title) => title.slice(0, 2).toUpperCase(),
  profileInitials,
);

/**
 * SellerHeader passes these props on whole to SellerActions, so a new field reaches both. The
 * title may equal sellerId when no name is known.
 */
interface SellerHeaderProps {
  sellerId: string;
  title: string;
  research: SellerResearch;
  profileState: SellerProfileState;
}

/**
 * When the observations failed to load, the sentence for an empty metric line is withheld, because
 * it would claim that the connection observed nothing.
 */
export function SellerHeader(props: SellerHeaderProps) {
  const { sellerId, title, research } = props;
  // Here seller can be null (never observed) or undefined (no data loaded), and hasFailed tells
  // the metric which wording to use.
  const { seller, hasFailed } = props.profileState.observed;
  const { areInHeader } = MAIN_FIGURES;
  // Built once and placed in exactly one of two slots: among the facts when figures are in the
  // header, otherwise as the description. The callback lets the fetch age in the text be
  // recomputed.
  const profileDescription = (
    <span>
      <TimeDependentText getText={() => describeProfile(research.keepa)} />
    </span>
  );
  // False when the title has already fallen back to the ID, so the ID isn't shown twice.
  const idText = title !== sellerId && <span className="tabular-nums">{sellerId}</span>;
  return (
    <PageHeader
      variant="entity"
      back={{ href: "/sellers", label: "Sellers" }}
      media={
        <span aria-hidden="true" className="font-semibold text-ink-2 text-title">
          {getInitials(title, sellerId)}
        </span>
      }
      title={title}
      status={
        areInHeader &&
        research.tracked && (
          <StatusText tone="pass" className="text-label">
            Tracked
          </StatusText>
        )
      }
      description={!areInHeader && profileDescription}
      facts={
        areInHeader ? (
          <>
            {idText}
            {profileDescription}
          </>
        ) : (
          idText
        )
      }
      actions={<SellerActions {...props} />}
      metrics={
        areInHeader && (
          <MetricLine
            label="Seller at a glance"
            items={[...getKeepaMetrics(research), getObservedMetric(seller?.summary, hasFailed)]}
            emptySentence={
              !hasFailed &&
              "No figures for this seller yet: Keepa reported none and your Amazon connection hasn't observed it."
            }
          />
        )
      }
      tabs={
        <TabsList aria-label="Seller research views">
          {SELLER_TABS.map((tab) => (
            <TabsTrigger key={tab} value={tab}>
              {capitalize(tab)}
            </TabsTrigger>
          ))}
        </TabsList>
      }
    />
  );
}

function SellerActions({ sellerId, title, research, profileState }: SellerHeaderProps) {
  // Shared by both Keepa buttons, so a running profile or storefront fetch disables both. Without
  // "as const", the strings would widen to plain string and no longer match literal prop types.
  const fetchButtonProps = {
    type: "button",
    variant: "keepa",
    size: "sm",
    disabled: !research.keepa_available || profileState.isRefreshing,
  } as const;
  // Takes at most two competitors, so the comparison link holds up to three sellers with this one
  // first. Without a Keepa profile or competitors the array is empty and the link is hidden.
  const competitors = (research.keepa?.competitors ?? []).slice(0, 2).map(({ seller_id }) => seller_id);
  return (
    <>
      <Button
        {...fetchButtonProps}
        title="Fetch the Keepa profile again (1 token)"
        onClick={profileState.refreshProfile}
      >
        <RefreshCw aria-hidden="true" className={profileState.isRefreshing ? "animate-spin" : undefined} />
        Refresh
      </Button>
      <Button
        {...fetchButtonProps}
        title="Fetch the storefront ASINs Keepa saw (about 10 tokens)"
        onClick={profileState.loadStorefront}
      >
        <Store aria-hidden="true" />
        Load storefront
      </Button>
      <SaveToFolderButton
        item={{
          entity_type: "seller",
          entity_key: sellerId,
          label: title,
          data: { source: "keepa" },
          shared: false,
        }}
      />
      {competitors.length > 0 && (
        <LinkButton href={compareSellersLink([sellerId, ...competitors])} size="sm">
          <Columns3 aria-hidden="true" />
          Compare with top competitors
        </LinkButton>
      )}
      <Button
        type="button"
        variant="plain"
        size="sm"
        onClick={() => openExternalLink(`https://www.amazon.com/sp?seller=${encodeURIComponent(sellerId)}`)}
      >
        <ExternalLink aria-hidden="true" />
        Open on Amazon
      </Button>
    </>
  );
}
