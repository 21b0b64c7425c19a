/*
 * Frames the seller activity views with the controls they share: a button that starts a check, the
 * coverage figures and a notice when the status gives a reason. Status and sellers come from one
 * hook but load as separate queries, so each part shows its own loading or error state. Once the
 * sellers are there, they are passed down with the filter props, and the current view decides
 * which lists appear. The selected seller is held above this panel and survives a change of view,
 * while state inside the lists does not.
 */
import { ArrowRight } from "lucide-react";
import type { ReactNode } from "react";
import type { OfferWatchSeller, OfferWatchStatus } from "#core/api/records/alerts.ts";
import type { SellerActivityView } from "#features/seller-tracking/links.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { StatCell, StatGrid } from "#ui/display/stat-grid.tsx";
import { ExplainText } from "#ui/overlay/explain.tsx";
import { Panel, PanelBody } from "#ui/page/panel.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { LoadingBlock, TableSkeleton } from "#ui/status/loading.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { OfferWatchChangesFeed } from "./changes-feed.tsx";
import type { SellerFilterProps } from "./parts.tsx";
import { OfferWatchProductsList } from "./products-list.tsx";
import { OfferWatchSellersList } from "./sellers-list.tsx";
import { useOfferChecks } from "./use-offer-checks.ts";

/**
 * The seller list is left out of the props because the panel loads it itself and adds it when it
 * renders the view.
 */
interface ChecksPanelProps extends Omit<SellerFilterProps, "sellers"> {
  /**
   * The excluded views aren't drawn by this panel. Of the rest, "sellers" and "observed" have
   * their own branches, and any other value is passed to the changes feed as its view.
   */
  view: Exclude<SellerActivityView, "products" | "runs">;
  /**
   * Used by the sellers list alone, to move from a seller to its products.
   */
  onViewProducts: (id: string) => void;
  /**
   * Called by the button below the observed products, which leads to the choice of watched
   * products.
   */
  onOpenSettings: () => void;
}

/**
 * The status notice depends on the reason text and not on the connection itself: without a reason
 * nothing is shown, even if Amazon isn't connected. The link to Integrations is added only when
 * there is both a reason and no connection.
 */
export function OfferWatchChecksPanel(props: ChecksPanelProps) {
  // A pending check both shows the spinner and disables the button, so a second click can't start
  // another run. The button is also disabled whenever the hook says that no check is possible.
  const { status, sellers, check, canCheck } = useOfferChecks();
  return (
    <>
      <div className="flex flex-wrap gap-3 *:flex-auto">
        <OneLinePanel title="Checks" explanation={CHECKS_EXPLANATION}>
          <Button
            type="button"
            variant="amazon"
            size="sm"
            loading={check.pending}
            disabled={!canCheck || check.pending}
            onClick={() => check.run()}
          >
            Check again now
          </Button>
        </OneLinePanel>
        <QueryContent query={status} dataName="the coverage" loading={<LoadingBlock className="h-20" />}>
          {(data) => <OfferWatchCoverage status={data} />}
        </QueryContent>
      </div>
      {status.data?.reason && (
        <Callout
          variant="caution"
          role="status"
          className="flex flex-wrap items-center justify-between gap-2"
        >
          {status.data.reason}
          {!status.data.amazon_connected && (
            <LinkButton href="/integrations" size="sm">
              Open Integrations
            </LinkButton>
          )}
        </Callout>
      )}
      <QueryContent query={sellers} dataName="the sellers" loading={<TableSkeleton rows={5} />}>
        {(data) => <ViewContent key={props.view} {...props} sellers={data} />}
      </QueryContent>
    </>
  );
}

/**
 * The caller keys this component by view, so a change of view remounts everything below it. Search
 * text, sort order and the open product therefore start afresh, and a change type picked in one
 * feed can't carry over to a feed that lacks it.
 */
function ViewContent({
  view,
  onViewProducts,
  onOpenSettings,
  ...filterProps
}: ChecksPanelProps & SellerFilterProps) {
  // Ignore the selected seller if it has since been removed.
  const sellerFilter = {
    ...filterProps,
    sellerId: filterProps.sellers.find(({ id }) => id === filterProps.sellerId)?.id ?? null,
  };
  // The one view without a seller filter: both the figures and the list cover all the sellers.
  if (view === "sellers") {
    return (
      <>
        <OfferWatchFigures sellers={sellerFilter.sellers} />
        <OfferWatchSellersList sellers={sellerFilter.sellers} onViewProducts={onViewProducts} />
      </>
    );
  }
  // Lists offers by product, with a way to the settings below it, since those decide which
  // products are watched at all.
  if (view === "observed") {
    return (
      <>
        <OfferWatchProductsList mode="observed" {...sellerFilter} />
        <Button type="button" variant="plain" size="sm" className="w-fit" onClick={onOpenSettings}>
          Choose the products this alert watches
          <ArrowRight aria-hidden="true" />
        </Button>
      </>
    );
  }
  // With the two views above handled, TypeScript narrows the value to what is left, and that must
  // match the feed's own table of views. A new view needs either a branch above or an entry in
  // that table. The "new" view shows two lists: first the alerts, then the products behind a
  // 30-day window, in a block with an id that links can point to.
  return (
    <>
      <OfferWatchChangesFeed view={view} {...sellerFilter} />
      {view === "new" && (
        <div id="newly-observed">
          <OfferWatchProductsList mode="new" {...sellerFilter} />
        </div>
      )}
    </>
  );
}

/**
 * Declared below the component that uses it. That works because the value is read at render time,
 * when the whole module has already run.
 */
const CHECKS_EXPLANATION = (
  <>
    Requires an authorized Amazon connection.
    <span className="my-2 block">
      The public Amazon offers of the sellers in your seller activity alert, on the products it watches.
      Zanquill tells you when one of them starts or stops offering a product, or changes price or fulfillment.
    </span>
    A check runs by itself when one is due; Check again now runs one more.
  </>
);

/** A one-line panel, to leave more room for the list below it. */
const OneLinePanel = ({
  title,
  explanation,
  children,
}: {
  /**
   * Serves as the visible heading and as the accessible name of the panel.
   */
  title: string;
  explanation: ReactNode;
  children: ReactNode;
}) => (
  <Panel aria-label={title}>
    <div className="flex flex-1 flex-wrap items-center justify-between gap-x-5 gap-y-2 px-panel py-2">
      <h3 className="font-semibold text-ink text-section">
        <ExplainText why={explanation}>{title}</ExplainText>
      </h3>
      {children}
    </div>
  </Panel>
);

/**
 * Sums up how much of the product and check limits is in use. The text about a missing capability
 * takes the full width, so it wraps onto a line of its own below the figures.
 */
function OfferWatchCoverage({ status }: { status: OfferWatchStatus }) {
  // The keys are the visible labels and also the React keys, and they appear in the order written
  // here. With 12 products monitored and a maximum of 50, the first reads "12 of 50". Before the
  // first run there is no last check, so the time falls back to "Not run yet".
  const figures: Record<string, ReactNode> = {
    "Products monitored": `${formatInteger(status.monitored_asins)} of ${formatInteger(status.max_asins)}`,
    "Daily checks used": `${formatInteger(status.checks_last_24h)} of ${formatInteger(status.daily_budget)}`,
    "Each product checked": `every ${status.interval_hours} hours`,
    "Last run": (
      <RelativeTime timestamp={status.last_check?.started_at} fallback={<MutedText>Not run yet</MutedText>} />
    ),
  };
  return (
    <OneLinePanel
      title="Coverage"
      explanation={`Data source: ${status.data_source}. A check of the products this alert watches, not a complete storefront snapshot.`}
    >
      <dl className="flex flex-wrap gap-x-5 gap-y-1 text-label">
        {Object.entries(figures).map(([label, value]) => (
          <div key={label}>
            <dt className="text-ink-3 text-meta">{label}</dt>
            <dd className="text-ink">{value}</dd>
          </div>
        ))}
      </dl>
      {status.missing_capability && (
        <p className="basis-full text-copy text-ink-2">{status.missing_capability}</p>
      )}
    </OneLinePanel>
  );
}

/**
 * Derives its figures from the loaded sellers and makes no request of its own. With no sellers,
 * the counts are simply zero.
 */
function OfferWatchFigures({ sellers }: { sellers: readonly OfferWatchSeller[] }) {
  // Adds up one count over all sellers: 10 and 4 give 14. The counts are per seller, so a product
  // counted under two sellers adds to the total twice.
  const formatSum = (field: "observed" | "new_7d" | "removed_7d") =>
    formatInteger(sumBy(sellers, (seller) => seller[field]));
  // Sellers with any other status still count towards the total next to it, so the cell can read 5
  // with "3 active" below.
  const activeCount = sellers.filter(({ status }) => status === "active").length;
  return (
    <Panel aria-label="Seller activity figures">
      <PanelBody className="py-2 aura:py-2.5">
        <StatGrid cols={4}>
          <StatCell size="sm" label="Tracked sellers" detail={`${activeCount} active`}>
            {formatInteger(sellers.length)}
          </StatCell>
          <StatCell size="sm" label="Products observed" detail="Across tracked sellers">
            {formatSum("observed")}
          </StatCell>
          <StatCell size="sm" label="Newly observed" detail="Last 7 days, after the baseline">
            {formatSum("new_7d")}
          </StatCell>
          <StatCell size="sm" label="No longer observed" detail="Last 7 days, confirmed">
            {formatSum("removed_7d")}
          </StatCell>
        </StatGrid>
      </PanelBody>
    </Panel>
  );
}
