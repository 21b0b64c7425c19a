/*
 * Shows the brands page as tabs whose starting state comes from the URL. `BrandsRoute` builds a
 * new `BrandsPage` for each query string, and the page reads that string into its initial state.
 * After that, clicks on tabs and on the data switch change only local state, not the address. A
 * saved search comes back through `openSavedSearch`, which either resets the Discover form or
 * navigates.
 */
import { Activity, type ReactNode, useState } from "react";
import { useAppNavigate, useSearchParams } from "#core/page/router-hooks.ts";
import { Tabs, TabsContent } from "#ui/controls/tabs.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { PlaneSwitch } from "#ui/product/data-plane.tsx";
import { DEFAULT_BRAND_LIST_STATE, parseBrandListState } from "../database/brand-filters.ts";
import { ObservedBrandsTab } from "../database/observed-brands-tab.tsx";
import { BrandDiscoverTab } from "../discover/brand-discover-tab.tsx";
import { KeepaResearchedBrandsTab, StarredBrandsTab } from "../lists/keepa-brand-tabs.tsx";
import { SavedBrandSearchesTab } from "../lists/saved-brand-searches-tab.tsx";
import { ViewTabsList } from "../parts/view-tabs.tsx";
import { parseDiscoverForm, toBrandView } from "./address.ts";

const TABS = {
  discover: "Discover",
  researched: "Researched brands",
  watchlist: "Starred brands",
  saved: "Saved searches",
};

export function BrandsRoute() {
  const search = useSearchParams().toString();
  // The key makes React discard the old page when the query string changes. Without it, the
  // `useState` calls below would keep the values of the previous URL.
  return <BrandsPage key={search} search={search} />;
}

function BrandsPage({ search }: { search: string }) {
  const navigate = useAppNavigate();
  const query = new URLSearchParams(search);
  const view = toBrandView(query.get("tab"));
  // "database" and "recent" are two data sources within one tab: `?tab=database` opens it with the
  // Amazon figures and `?tab=recent` with the Keepa ones.
  const [tab, setTab] = useState<string>(view === "database" || view === "recent" ? "researched" : view);
  const [initialSearch, setInitialSearch] = useState(() => parseDiscoverForm(query));
  const [dataSource, setDataSource] = useState<"amazon" | "keepa">(view === "recent" ? "keepa" : "amazon");
  // Only the database view reads list filters from the URL. In other views a parameter such as `q`
  // belongs to the Discover form and must not filter this list.
  const [initialList, setInitialList] = useState(() =>
    view === "database" ? parseBrandListState(query) : DEFAULT_BRAND_LIST_STATE,
  );

  function openSavedSearch(link: string): void {
    // Navigating to the current address wouldn't change the key, so the form would keep what the
    // user typed since. Parsing again gives the Discover tab a new `initial` object instead. The
    // comparison is exact text, so the same parameters in another order count as a different link.
    if (link === `/brands?${search}`) {
      setInitialSearch(parseDiscoverForm(query));
      setTab("discover");
    } else navigate(link);
  }

  const views: Record<keyof typeof TABS, ReactNode> = {
    discover: <BrandDiscoverTab initial={initialSearch} />,
    researched: (
      <>
        <PlaneSwitch
          label="Figures from"
          labels={{ amazon: "Your Amazon research", keepa: "Keepa research" }}
          className="justify-self-start"
          value={dataSource}
          onChange={(next) => {
            setDataSource(next);
            // Switching to Keepa unmounts the observed list. Without this reset, switching back
            // would apply the filters of the opened link again.
            setInitialList(DEFAULT_BRAND_LIST_STATE);
          }}
        />
        {dataSource === "keepa" ? <KeepaResearchedBrandsTab /> : <ObservedBrandsTab initial={initialList} />}
      </>
    ),
    watchlist: <StarredBrandsTab />,
    saved: <SavedBrandSearchesTab onOpen={openSavedSearch} />,
  };

  return (
    <Tabs mode="tabs" value={tab} onValueChange={setTab} className="gap-0">
      <PageHeader
        title="Brands"
        description="Search any brand on Amazon, then research it in depth."
        about="Search brands across Amazon, including brands nobody in your workspace has seen, then research them in depth. Discover searches Keepa's product database (or the Amazon catalog through your own connection); Researched and Starred list the brands your workspace already knows."
        tabs={<ViewTabsList aria-label="Brand views" labels={TABS} />}
      />
      {Object.entries(views).map(([value, content]) => (
        <PersistentTab key={value} value={value} isShown={value === tab}>
          {content}
        </PersistentTab>
      ))}
    </Tabs>
  );
}

/** Mounts the tab when it is first shown, and then keeps it mounted, because its results may have cost tokens. */
function PersistentTab({
  value,
  isShown,
  children,
}: {
  value: string;
  isShown: boolean;
  children: ReactNode;
}) {
  const [wasShown, setWasShown] = useState(isShown);
  // Setting state during rendering makes React render this component again at once, so the content
  // appears without an empty step in between. The condition is false the second time, which
  // prevents a loop, and `wasShown` never returns to false.
  if (isShown && !wasShown) setWasShown(true);
  return (
    <Activity mode={isShown ? "visible" : "hidden"}>
      <TabsContent forceMount value={value} className="grid content-start gap-4">
        {wasShown && children}
      </TabsContent>
    </Activity>
  );
}
