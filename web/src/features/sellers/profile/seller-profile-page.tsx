import { useState } from "react";
import { isOutage } from "#core/page/recovery.ts";
import { useRouteParams, useSearchParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent } from "#ui/controls/tabs.tsx";
import { Panel, PanelBody } from "#ui/page/panel.tsx";
import { HeaderSkeleton, TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DiscoveryUnavailableNotice } from "../discovery-notices.tsx";
import { ChangesView } from "./changes-view.tsx";
import { OverviewView, SIDE_BY_SIDE } from "./overview-view.tsx";
import { ProductsView } from "./products-view.tsx";
import { SellerHeader } from "./seller-header.tsx";
import { normalizeSellerTab } from "./seller-profile.ts";
import { SellerTrackingStatus } from "./seller-tracking-status.tsx";
import { useSellerProfile } from "./use-seller-profile.tsx";

export function SellerProfilePage() {
  const sellerId = (useRouteParams().seller ?? "").toUpperCase();
  return <SellerVisit key={sellerId} sellerId={sellerId} />;
}

function SellerVisit({ sellerId }: { sellerId: string }) {
  const [tab, setTab] = useState(normalizeSellerTab(useSearchParams().get("tab")));
  const seller = useSellerProfile(sellerId, tab);
  const { data: research, error, refetch } = seller.research;
  const { observed } = seller;

  if ((error && !isOutage(error)) || !research || !observed.settled) {
    return (
      <div>
        <h1 className="sr-only">{sellerId}</h1>
        {error ? <ErrorState thing="this seller" error={error} onRetry={refetch} /> : <Loading />}
      </div>
    );
  }

  const title =
    research.display_name || research.keepa?.name || observed.answer?.summary.display_name || sellerId;
  return (
    <Tabs value={tab} onValueChange={(next) => setTab(normalizeSellerTab(next))} className="gap-0">
      <SellerHeader sellerId={sellerId} title={title} research={research} seller={seller} />
      {seller.dialogs}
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
          <ProductsView research={research} seller={seller} />
        </TabsContent>
        <TabsContent value="changes">
          <ChangesView research={research} seller={seller} />
        </TabsContent>
        <TabsContent value="tracking">
          <SellerTrackingStatus sellerId={sellerId} title={title} research={research} />
        </TabsContent>
        {research.keepa_available && !research.keepa && observed.answer === null && (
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

const Loading = () => (
  <div aria-busy="true" className="grid gap-page">
    <HeaderSkeleton />
    <div className={`${SIDE_BY_SIDE} items-start`}>
      {[6, 4].map((rows) => (
        <Panel key={rows} as="div">
          <TableSkeleton rows={rows} />
        </Panel>
      ))}
    </div>
  </div>
);
