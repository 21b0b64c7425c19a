/*
 * Turns the seller ID in the route into a full profile page with a header and four tabs. One hook
 * loads the research and the observations, and its state is handed down to the header and views,
 * so they share the same requests and storefront list. Until the data is ready, the page shows a
 * skeleton or an error instead of the tabs.
 */
import { useState } from "react";
import { isOutage } from "#core/page/recovery.ts";
import { useRouteParams, useSearchParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent } from "#ui/controls/tabs.tsx";
import { Panel, PanelBody } from "#ui/page/panel.tsx";
import { HeaderSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DiscoveryUnavailableNotice } from "../discovery-notices.tsx";
import { ChangesView } from "./changes-view.tsx";
import { OverviewView, SIDE_BY_SIDE_STYLE } from "./overview-view.tsx";
import { ProductsView } from "./products-view.tsx";
import { SellerHeader } from "./seller-header.tsx";
import { normalizeSellerTab } from "./seller-profile.ts";
import { SellerTrackingStatus } from "./seller-tracking-status.tsx";
import { useSellerProfile } from "./use-seller-profile.tsx";

/**
 * Upper-casing makes links that differ only in case use the same query keys. The key remounts the
 * content for another seller, which resets the selected tab and the storefront list held in
 * component state.
 */
export function SellerProfilePage() {
  const sellerId = (useRouteParams().seller ?? "").toUpperCase();
  return <SellerProfileContent key={sellerId} sellerId={sellerId} />;
}

/**
 * The closing empty state needs observed.seller to be exactly null, meaning never observed. After
 * a failed load it is undefined, so the failure isn't presented as "nothing yet".
 */
function SellerProfileContent({ sellerId }: { sellerId: string }) {
  // The URL only supplies the initial tab; later changes live in this state, which the hook can
  // also set when it loads the storefront.
  const [tab, setTab] = useState(normalizeSellerTab(useSearchParams().get("tab")));
  const profileState = useSellerProfile(sellerId, tab, setTab);
  const { data: research, error, refetch } = profileState.research;
  const { observed } = profileState;

  // An outage error doesn't hide research that is already loaded, but any other error replaces the
  // page. Waiting for the observations to settle keeps the title from changing when only they
  // supply a name.
  if ((error && !isOutage(error)) || !research || !observed.isSettled) {
    return (
      <div>
        <h1 className="sr-only">{sellerId}</h1>
        {error ? <ErrorState dataName="this seller" error={error} onRetry={refetch} /> : <ProfileSkeleton />}
      </div>
    );
  }

  // Uses || rather than ?? so that an empty name also falls through to the next source, ending
  // with the ID.
  const title =
    research.display_name || research.keepa?.name || observed.seller?.summary.display_name || sellerId;
  return (
    <Tabs value={tab} onValueChange={(next) => setTab(normalizeSellerTab(next))} className="gap-0">
      <SellerHeader sellerId={sellerId} title={title} research={research} profileState={profileState} />
      {profileState.dialogs}
      <div className="grid gap-4">
        {!research.keepa_available && (
          <DiscoveryUnavailableNotice
            title="Keepa seller data isn't available for this workspace yet"
            reason={research.keepa_reason}
          />
        )}
        <TabsContent value="overview">
          <OverviewView research={research} observed={observed} />
        </TabsContent>
        <TabsContent value="products">
          <ProductsView research={research} profileState={profileState} />
        </TabsContent>
        <TabsContent value="changes">
          <ChangesView research={research} profileState={profileState} />
        </TabsContent>
        <TabsContent value="tracking">
          <SellerTrackingStatus sellerId={sellerId} title={title} research={research} />
        </TabsContent>
        {research.keepa_available && !research.keepa && observed.seller === null && (
          <Panel as="div">
            <PanelBody>
              <EmptyState title="Nothing about this seller yet">
                Choose Refresh to look them up through Keepa (1 token).
              </EmptyState>
            </PanelBody>
          </Panel>
        )}
      </div>
    </Tabs>
  );
}

/**
 * The row counts 6 and 4 double as React keys, so they must stay different from each other.
 */
const ProfileSkeleton = () => (
  <div aria-busy="true" className="grid gap-page">
    <HeaderSkeleton />
    <div className={`${SIDE_BY_SIDE_STYLE} items-start`}>
      {[6, 4].map((rows) => (
        <Panel key={rows} as="div">
          <TableSkeleton rows={rows} />
        </Panel>
      ))}
    </div>
  </div>
);
