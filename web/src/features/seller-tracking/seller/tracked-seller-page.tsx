/*
 * Loads one tracked seller and lays out its page: header with tabs, the content of the open tab,
 * and a side panel for notes. The route component takes the id and the first tab from the URL, and
 * the page then keeps the open tab in its own state. One query supplies the seller to all parts.
 * Once data has loaded it stays on screen even if a later refetch fails, so forms and typed text
 * survive.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { useRouteParams, useSearchParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { FiguresSkeleton, HeaderSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { NO_CHANGES_YET, StorefrontChangesFeed } from "../changes/storefront-changes-feed.tsx";
import { CheckHistoryTab } from "../history/check-history-tab.tsx";
import { normalizeSellerDetailTab } from "../links.ts";
import { SellerAlertPrompt, type SellerProps, StorefrontUnavailableNotice } from "../parts/seller-parts.tsx";
import { useIsInSellerAlert, useTrackingOverview } from "../parts/use-tracking.ts";
import { SellerHeader, SellerTrackingBackLink } from "./seller-header.tsx";
import { StorefrontAlertSettings } from "./storefront-alert-settings.tsx";
import { StorefrontProductsTab } from "./storefront-products-tab.tsx";
import { ThisSellerPanel } from "./this-seller-panel.tsx";

export function TrackedSellerRoute() {
  const { id = "" } = useRouteParams();
  // The key mounts a new page for each id. Without it, the open tab and other local state of one
  // seller would carry over to the next.
  return (
    <TrackedSellerPage key={id} id={id} initialTab={normalizeSellerDetailTab(useSearchParams().get("tab"))} />
  );
}

function TrackedSellerPage({ id, initialTab }: { id: string; initialTab: string }) {
  // The URL gives only the starting value. A later change of the tab parameter alone doesn't
  // switch the tab.
  const [tab, setTab] = useState(initialTab);
  // The update time belongs to the last successful fetch, so it fits the data shown even when a
  // newer fetch has failed. The header uses it to judge overdue checks.
  const {
    data: detail,
    dataUpdatedAt,
    error,
    refetch,
  } = useQuery({ queryKey: qk.trackedSeller(id), queryFn: () => endpoints.trackedSeller(id) });

  // Replaces the page only if nothing was ever loaded. An error beside existing data is handled
  // further down.
  if (error && !detail) {
    return (
      <>
        <h1 className="sr-only">Tracked seller</h1>
        <ErrorState
          error={error}
          onRetry={refetch}
          dataName="this tracked seller"
          recordType="tracked seller"
          back={{ href: "/competitors", label: "Back to Seller Tracking" }}
        />
      </>
    );
  }
  // With the error case dealt with above, missing data here means that the first load is still
  // running.
  if (!detail) {
    return (
      <div className="grid gap-5">
        <SellerTrackingBackLink />
        <HeaderSkeleton />
        <FiguresSkeleton />
        <TableSkeleton rows={6} />
      </div>
    );
  }

  const { seller, keepa_available: keepaOk } = detail;
  // The tabs container encloses the header as well, because the triggers sit in the header and the
  // contents below it, and both need the same tab state. A "not found" error at this point means
  // that the seller was there earlier and is now gone, so a notice is added above the forms
  // instead of replacing them.
  return (
    <Tabs mode="tabs" value={tab} onValueChange={setTab} className="gap-0">
      <SellerHeader
        detail={detail}
        fetchedAt={dataUpdatedAt}
        tabs={
          <TabsList aria-label="Seller views">
            <TabsTrigger value="products">Products</TabsTrigger>
            <TabsTrigger value="alerts">Changes</TabsTrigger>
            <TabsTrigger value="history">Check history</TabsTrigger>
            <TabsTrigger value="settings">Alert settings</TabsTrigger>
          </TabsList>
        }
      />
      <div className="grid items-start gap-4 xl:grid-cols-[minmax(0,1fr)_20rem]">
        {isApiError(error) && error.kind === "not_found" && (
          <Callout variant="caution" className="col-span-full">
            This seller isn't tracked anymore, so nothing here can be saved. What you typed stays until you
            leave.
          </Callout>
        )}
        {!keepaOk && (
          <div className="col-span-full">
            <StorefrontUnavailableNotice reason={detail.keepa_reason}>
              {seller.known_asin_enabled && "Your seller activity alert on this seller keeps working."}
            </StorefrontUnavailableNotice>
          </div>
        )}
        <div>
          <TabsContent value="products" className="space-y-4">
            <StorefrontProductsTab seller={seller} keepaOk={keepaOk} />
            <SellerActivityAlertCard seller={seller} />
          </TabsContent>
          <TabsContent value="alerts">
            <StorefrontChangesFeed
              competitorId={seller.id}
              keepaAvailable={keepaOk}
              emptyState={NO_CHANGES_YET}
            />
          </TabsContent>
          <TabsContent value="history">
            <CheckHistoryTab competitorId={seller.id} keepaOk={keepaOk} />
          </TabsContent>
          <TabsContent value="settings">
            <StorefrontAlertSettings seller={seller} />
          </TabsContent>
        </div>
        <StickyColumn className="max-xl:static sleek:static">
          <ThisSellerPanel seller={seller} />
        </StickyColumn>
      </div>
    </Tabs>
  );
}

function SellerActivityAlertCard({ seller }: SellerProps) {
  // While the overview is loading its data is undefined, and the comparison with true counts that
  // as not connected.
  const isConnected = useTrackingOverview().data?.amazon_connected === true;
  // The hook returns a function that is then asked about this seller. It must run before the early
  // return below, since React needs the same hooks in the same order on every render.
  const inAlert = useIsInSellerAlert(isConnected)(seller);
  // A seller already in an alert keeps the card even without a connection. It is hidden only when
  // neither applies.
  if (!isConnected && !inAlert) return null;
  return (
    <Panel title="Seller activity alert">
      <SellerAlertPrompt seller={seller} inAlert={inAlert} />
    </Panel>
  );
}
