/*
 * Lays out the sellers page as three views behind tabs, with the address deciding which one is
 * active. A view is first rendered when its tab is opened, and afterwards it's hidden rather than
 * removed. The page also owns the map of tracked sellers and shares it through context, so a
 * seller added in one view is known in the others.
 */
import { Radar } from "lucide-react";
import { Activity, useMemo, useState } from "react";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { PLANE_LABELS } from "#ui/product/data-plane.tsx";
import { SellersDatabaseTab } from "../database/sellers-database-tab.tsx";
import { FindSellersTab } from "../find/find-sellers-tab.tsx";
import { ObservedSellersTab } from "../observed/observed-sellers-tab.tsx";
import { type TrackedSellers, TrackedSellersContext } from "../use-track-sellers.ts";

/**
 * The order here is the order of the tabs. `value` is also what the address carries, so renaming
 * one breaks existing links to that view.
 */
const SELLER_VIEWS = [
  { value: "discover", label: "Find sellers", plane: "keepa", View: FindSellersTab },
  { value: "database", label: "Sellers you've found", plane: "keepa", View: SellersDatabaseTab },
  { value: "observed", label: "Competing on your products", plane: "amazon", View: ObservedSellersTab },
] as const;

export function SellersPage() {
  const router = useAppRouter();
  const tabParameter = useSearchParams().get("tab");
  // A missing or unrecognized `tab` parameter selects "discover".
  const tab = SELLER_VIEWS.find(({ value }) => value === tabParameter)?.value ?? "discover";
  // Views that have been opened stay mounted behind the others, because their results may have cost tokens.
  const [openedTabs, setOpenedTabs] = useState([tab]);
  // Setting state during rendering makes React render again at once, before the new tab would
  // appear empty. The `includes` test is what stops this from looping.
  if (!openedTabs.includes(tab)) setOpenedTabs([...openedTabs, tab]);

  const [sellers, setSellers] = useState<TrackedSellers>(new Map());
  // Memoized so that switching tabs doesn't hand the context a new object and re-render everything
  // that reads it.
  const trackedSellers = useMemo(
    () => ({
      sellers,
      // Builds a new map, because React wouldn't notice a change to the existing one. Starting
      // from `previous` keeps additions made in quick succession, and a newer entry replaces an
      // older one with the same key.
      add: (newSellers: TrackedSellers) => setSellers((previous) => new Map([...previous, ...newSellers])),
    }),
    [sellers],
  );

  // `replace` keeps tab switches out of the browser history. `forceMount` keeps every panel in the
  // tree, so `hidden` has to be set by hand. In a hidden `Activity`, a view keeps its state while
  // its effects are cleaned up.
  return (
    <Tabs
      value={tab}
      onValueChange={(next) => router.replace(next === "discover" ? "/sellers" : `/sellers?tab=${next}`)}
      className="gap-0"
    >
      <PageHeader
        title="Sellers"
        description="Find any Amazon seller, then research, compare and track them."
        about="Search Amazon sellers by name, seller ID or storefront link, including sellers Zanquill has never seen. Then research, compare and track them. Seller lists come from Keepa; sellers competing on your products come from your Amazon account."
        secondaryActions={
          <LinkButton href="/competitors" variant="ghost">
            <Radar aria-hidden="true" />
            Seller Tracking
          </LinkButton>
        }
        tabs={
          <TabsList aria-label="Seller views">
            {SELLER_VIEWS.map(({ value, label, plane }) => (
              <TabsTrigger key={value} value={value} title={`${label} (${PLANE_LABELS[plane]} data)`}>
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        }
      />
      <TrackedSellersContext value={trackedSellers}>
        {SELLER_VIEWS.map(({ value, View }) => (
          <TabsContent key={value} value={value} forceMount hidden={value !== tab}>
            {openedTabs.includes(value) && (
              <Activity mode={value === tab ? "visible" : "hidden"}>
                <View />
              </Activity>
            )}
          </TabsContent>
        ))}
      </TrackedSellersContext>
    </Tabs>
  );
}
