/*
 * Shows the product finder as three modes: filters, best sellers and price drops. The address is
 * checked for a redirect first; after that, the mode comes from the address or the remembered
 * choice, and a linked category or product sets up the panels or opens the sheet. Picking a tab
 * updates both the storage and the address, while the panels share one function for opening a
 * product.
 */
import { Coins, ListFilter, Search, TrendingDown, Trophy } from "lucide-react";
import { useEffect } from "react";
import { Navigate } from "react-router";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { useUrlState } from "#ui/hooks/use-url-state.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { KeepaBestSellers } from "../best-sellers/best-sellers.tsx";
import { ProductFinderPanel } from "../finder/product-finder-panel.tsx";
import { KeepaOffNotice } from "../keepa-notices.tsx";
import { openKeepaSheet } from "../keepa-sheet-store.ts";
import { KeepaPriceDrops } from "../price-drops/price-drops.tsx";
import { useKeepaStatus } from "../use-keepa-status.ts";
import { FINDER_MODES } from "./finder-modes.ts";
import {
  FINDER_MODE_ORDER,
  getRedirect,
  MODE_URL_FORMAT,
  parseLinkedCategory,
  readFinderMode,
  storeFinderMode,
  toFinderMode,
} from "./page-address.ts";

/**
 * The keys must match the modes, because `ModeTabs` looks up an icon for each one.
 */
const MODE_ICONS = { finder: ListFilter, best: Trophy, deals: TrendingDown };

export function ProductFinderPage() {
  // Deciding this before `FinderTabs` mounts means that a moved tab doesn't start the finder's
  // queries or effects.
  const redirect = getRedirect(useSearchParams());
  return redirect ? <Navigate to={redirect} replace /> : <FinderTabs />;
}

function FinderTabs() {
  const query = useSearchParams();
  // The remembered mode is the starting default, and `finder` applies when no known mode is
  // stored.
  const [{ mode }, setUrlState] = useUrlState({ mode: readFinderMode() ?? "finder" }, MODE_URL_FORMAT);
  // The strict comparison matters: while the status is unknown, `data` is undefined and the tabs
  // stay visible. An explicit `false` is needed to hide them.
  const isKeepaOff = useKeepaStatus().data?.available === false;
  const linkedFilters = parseLinkedCategory(query);
  const linkedAsin = query.get("asin");
  // Depending on the ASIN alone keeps other address changes, such as a new tab, from opening the
  // sheet again. Without a linked product, the call passes null.
  useEffect(() => openKeepaSheet(linkedAsin), [linkedAsin]);

  function selectMode(value: string): void {
    // The tabs hand over plain text, so an unknown value falls back to the current mode instead of
    // being stored.
    const newMode = toFinderMode(value) ?? mode;
    // Storing the mode lets a later visit without a `tab` in the address start where the user left
    // off.
    storeFinderMode(newMode);
    setUrlState({ mode: newMode });
  }

  // With Keepa off, the header and the notice remain but the tabs and panels are left out. The key
  // below is text because `parseLinkedCategory` builds new objects on each render: equal filters
  // give equal text, so the panels keep their state until the linked category really changes.
  return (
    <Tabs mode="tabs" value={mode} onValueChange={selectMode} className="gap-0">
      <PageHeader
        title="Product Finder"
        description={FINDER_MODES[mode].description}
        about="Find products to sell with Keepa's data: filter the whole catalog, browse best sellers by category, or scan recent price drops. Cheap searches run by themselves; anything above your workspace's token threshold asks first. To look closely at one product, use Product Research."
        actions={
          <>
            <Button asChild variant="ghost">
              <Link href="/research">
                <Search aria-hidden="true" />
                Research one product
              </Link>
            </Button>
            <Button asChild variant="ghost">
              <Link href="/settings/keepa-tokens">
                <Coins aria-hidden="true" />
                Keepa tokens
              </Link>
            </Button>
          </>
        }
        tabs={!isKeepaOff && <ModeTabs />}
      />
      <KeepaOffNotice summary="When Keepa is on, Product Finder filters Amazon's whole catalog in everyday terms (price, monthly sales, sales rank, FBA sellers, Amazon on the listing), browses best sellers by category and scans recent price drops." />
      {!isKeepaOff && (
        // The key resets the tabs when a link opens another category.
        <div key={JSON.stringify(linkedFilters)}>
          <TabsContent value="finder">
            <ProductFinderPanel
              onOpen={openKeepaSheet}
              initialSelection={linkedFilters.selection}
              initialCategoryName={linkedFilters.category}
            />
          </TabsContent>
          <TabsContent value="best">
            <KeepaBestSellers onOpen={openKeepaSheet} initialCategory={linkedFilters.category} />
          </TabsContent>
          <TabsContent value="deals">
            <KeepaPriceDrops onOpen={openKeepaSheet} />
          </TabsContent>
        </div>
      )}
    </Tabs>
  );
}

/**
 * This must be rendered inside `Tabs`, which holds the selected value and receives the change. The
 * shared order list decides the sequence of the buttons.
 */
const ModeTabs = () => (
  <TabsList variant="segment" aria-label="Ways to find products">
    {FINDER_MODE_ORDER.map((mode) => {
      const Icon = MODE_ICONS[mode];
      return (
        <TabsTrigger key={mode} value={mode}>
          <Icon aria-hidden="true" className="size-3.5" />
          {FINDER_MODES[mode].label}
        </TabsTrigger>
      );
    })}
  </TabsList>
);
