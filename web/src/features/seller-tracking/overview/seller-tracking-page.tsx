/*
 * Renders the Seller Tracking page for a URL, or sends an old link on to the alerts page. The
 * route component reads the query and passes the result down as a starting point, after which the
 * page keeps the tab, the kind of change and the analysis sheet in its own state. A polled
 * overview feeds the summary and tells the tabs whether Keepa is available. Each tab's content
 * loads and shows its own data.
 */
import { ScanSearch } from "lucide-react";
import { useState } from "react";
import { Navigate } from "react-router";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { openKeepaSheet } from "#features/keepa/keepa-sheet-store.ts";
import { KeepaStorefrontAnalysis } from "#features/keepa/storefront-analysis.tsx";
import { Button } from "#ui/controls/button.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { LoadingBlock } from "#ui/status/loading.tsx";
import { RowsSkeleton } from "#ui/status/rows-skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { StorefrontProductsFeed } from "../feed/storefront-products-feed.tsx";
import { BulkImportSheet } from "../import/bulk-import-sheet.tsx";
import { legacyTrackingRedirect, readTrackingTab, type TrackingView } from "../links.ts";
import { useTrackingOverview } from "../parts/use-tracking.ts";
import { CheckStatusView } from "../status/check-status-view.tsx";
import { TrackingAlertsView } from "../status/tracking-alerts-view.tsx";
import { TrackedSellerTable } from "../table/tracked-seller-table.tsx";
import { TrackSellerDialog } from "../tracking/track-seller-dialog.tsx";
import { ChangesTab } from "./changes-tab.tsx";
import { TrackingSummary } from "./tracking-summary.tsx";

/**
 * One minute between refreshes of the overview.
 */
const OVERVIEW_POLL_MS = 60_000;

/**
 * The redirect replaces the history entry, so the browser's Back button doesn't return to the old
 * link and redirect again. Placeholder rows fill the page until the navigation takes effect.
 */
export function SellerTrackingRoute() {
  const query = useSearchParams();
  const redirect = legacyTrackingRedirect(query);
  return redirect ? (
    <>
      <Navigate to={redirect} replace />
      <RowsSkeleton rows={4} />
    </>
  ) : (
    <SellerTrackingPage
      initialView={readTrackingTab(query)}
      initialSeller={query.get("seller") ?? undefined}
    />
  );
}

function SellerTrackingPage({
  initialView,
  initialSeller,
}: {
  /**
   * Read only when the page mounts. A later change of the query doesn't switch the tab or the kind
   * of change while the page stays mounted.
   */
  initialView: TrackingView;
  initialSeller?: string;
}) {
  // `analyze` has no tab of its own: it opens the analysis sheet over the sellers. So
  // `?tab=analyze` starts with the tab `sellers` and `isAnalyzing` true, and closing the sheet
  // leaves the user on the seller table.
  const [tab, setTab] = useState<string>(initialView.tab === "analyze" ? "sellers" : initialView.tab);
  const [isAnalyzing, setAnalyzing] = useState(initialView.tab === "analyze");
  // Held here rather than in `ChangesTab`, so the choice doesn't depend on that tab's content
  // staying mounted.
  const [change, setChange] = useState(initialView.change);
  const canEdit = useCanEdit();
  const { data: overview, error, refetch } = useTrackingOverview(OVERVIEW_POLL_MS);
  // Has three states: undefined means the overview hasn't loaded, which isn't the same as false.
  // The code below and the tabs must not treat the two alike.
  const keepaAvailable = overview?.keepa_available;

  // The loading block shows only while there is neither an overview nor an error, and the error
  // state only if no overview was ever loaded, so a failed refresh doesn't replace figures already
  // on screen. The analyze button is hidden once Keepa is known to be unavailable, but stays while
  // its sheet is open. The analysis is keyed by the initial seller, so a link to another seller
  // starts it afresh. Users who can't edit still see the buttons for adding sellers, but disabled.
  return (
    <Tabs mode="tabs" value={tab} onValueChange={setTab} className="gap-0">
      <PageHeader
        title="Seller Tracking"
        plane={null}
        description="Storefront changes from the sellers you follow. No Amazon seller account needed."
        about="Follow other sellers and get told when they start or stop selling a product. No Amazon seller account needed. Storefront changes come from Keepa. To be alerted when a seller starts, stops or reprices an offer on products you choose, create a seller activity alert on the Alerts page."
        summary={
          overview ? (
            <TrackingSummary overview={overview} />
          ) : (
            !error && <LoadingBlock className="h-33 @max-5xl/main:h-39 aura:@max-5xl/main:h-43.5" />
          )
        }
        secondaryActions={
          <>
            {(keepaAvailable !== false || isAnalyzing) && (
              <Button variant="ghost" aria-haspopup="dialog" onClick={() => setAnalyzing(true)}>
                <ScanSearch aria-hidden="true" />
                Analyze a storefront…
              </Button>
            )}
            <BulkImportSheet disabled={!canEdit} />
          </>
        }
        primaryAction={<TrackSellerDialog disabled={!canEdit} />}
        tabs={
          <TabsList aria-label="Seller Tracking views">
            <TabsTrigger value="feed">Products</TabsTrigger>
            <TabsTrigger value="sellers">Sellers</TabsTrigger>
            <TabsTrigger value="changes">What changed</TabsTrigger>
            <TabsTrigger value="status">Check status</TabsTrigger>
            <TabsTrigger value="alerts">Alerts</TabsTrigger>
          </TabsList>
        }
      />
      {!overview && error && (
        <ErrorState error={error} onRetry={refetch} dataName="Seller Tracking" className="mb-4" />
      )}
      <TabsContent value="feed">
        <StorefrontProductsFeed keepaAvailable={keepaAvailable} />
      </TabsContent>
      <TabsContent value="sellers">
        <TrackedSellerTable
          keepaAvailable={keepaAvailable}
          amazonConnected={overview?.amazon_connected === true}
        />
      </TabsContent>
      <TabsContent value="changes">
        <ChangesTab change={change} onChange={setChange} keepaAvailable={keepaAvailable} />
      </TabsContent>
      <TabsContent value="status">
        <CheckStatusView blockedReason={overview?.storefront_blocked_reason} />
      </TabsContent>
      <TabsContent value="alerts">
        <TrackingAlertsView />
      </TabsContent>

      <Sheet open={isAnalyzing} onOpenChange={setAnalyzing}>
        <SheetContent size="lg">
          <SheetHeader>
            <SheetTitle>Analyze a storefront</SheetTitle>
            <SheetDescription>
              A one-off look at any seller's storefront, without tracking the seller. To follow a seller over
              time, add them to Seller Tracking.
            </SheetDescription>
          </SheetHeader>
          <SheetBody className="isolate">
            <KeepaStorefrontAnalysis
              key={initialSeller}
              initialSeller={initialSeller}
              onOpen={openKeepaSheet}
            />
          </SheetBody>
        </SheetContent>
      </Sheet>
    </Tabs>
  );
}
