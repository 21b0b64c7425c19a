/*
 * Lets the user find sellers in several ways and shows all outcomes in one shared results area.
 * The discovery status decides which modes are offered. The mode panels start their work through
 * `finder`, which is built on `requests`, and `requests` owns the results, the pending flag and
 * the dialogs. The products mode is the exception, as it gets its text from here and shows its
 * sellers itself.
 */
import { useState } from "react";
import { Tabs, TabsList, TabsTrigger } from "#ui/controls/tabs.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { RetryErrorBoundary } from "#ui/status/retry-error-boundary.tsx";
import {
  DiscoveryCoverageCard,
  DiscoveryStatusFailure,
  DiscoveryUnavailableNotice,
} from "../discovery-notices.tsx";
import { KeepaCategoryPicker } from "../keepa-category-picker.tsx";
import { useDiscoveryStatus } from "../use-discovery-status.ts";
import { SellerLookupResults } from "./lookup-results.tsx";
import { QuickSellerSearch, SellerSearchPanel } from "./search-panels.tsx";
import { SellerSearchResults } from "./search-results.tsx";
import { SellersOnProducts } from "./sellers-on-products.tsx";
import { useSellerFinder } from "./use-seller-finder.ts";
import { useSellerRequests } from "./use-seller-requests.tsx";

/**
 * `needsKeepa` marks the modes that are left out without Keepa; the first two remain in that case.
 */
const SELLER_FINDER_MODES = [
  { value: "name", label: "Name, ID or link" },
  { value: "products", label: "Sellers on these products" },
  { value: "brand", label: "Brand", needsKeepa: true },
  { value: "competitors", label: "Competitors of a seller", needsKeepa: true },
  { value: "category", label: "Category", needsKeepa: true },
];

export function FindSellersTab() {
  const { status, hasKeepa, hasAmazon, isKeepaOff } = useDiscoveryStatus();
  const modes = SELLER_FINDER_MODES.filter(({ needsKeepa }) => hasKeepa || !needsKeepa);
  const [selectedMode, setSelectedMode] = useState<string>();
  // The mode is derived on each render, so it can't point to a mode that isn't offered. If "brand"
  // was selected and Keepa is off, the lookup in `modes` finds nothing and "products" is used.
  // Until the user picks a mode, the default also follows changes of the status.
  const mode = modes.find(({ value }) => value === selectedMode)?.value ?? (isKeepaOff ? "products" : "name");
  // Kept here and not in the products panel, because that panel is unmounted in other modes and
  // the finder has to fill in the text from outside.
  const [products, setProducts] = useState("");

  const requests = useSellerRequests();
  const { results, pending } = requests;
  // ASINs entered in the name field belong to the products mode, so the finder hands them over
  // here. Both updates are needed: one fills in the text, one ASIN per line, and the other shows
  // the panel that reads it.
  const finder = useSellerFinder(requests, (asins) => {
    setProducts(asins.join("\n"));
    setSelectedMode("products");
  });

  // The dialogs and results are rendered outside the mode panels, so a change of mode doesn't
  // remove them. The category picker gets an empty selection each time, since a pick starts a
  // search at once instead of being collected.
  return (
    <div className="grid gap-4">
      <DiscoveryStatusFailure />
      {isKeepaOff && <DiscoveryUnavailableNotice reason={status?.keepa.reason} />}
      <Tabs mode="filter" value={mode} onValueChange={setSelectedMode}>
        <TabsList variant="segment" aria-label="Find sellers by">
          {modes.map(({ value, label }) => (
            <TabsTrigger key={value} value={value}>
              {label}
            </TabsTrigger>
          ))}
        </TabsList>
      </Tabs>
      {mode === "name" && <SellerSearchPanel finder={finder} hasKeepa={hasKeepa} isKeepaOff={isKeepaOff} />}
      {mode === "products" && (
        <SellersOnProducts
          hasKeepa={hasKeepa}
          hasAmazon={hasAmazon}
          text={products}
          onTextChange={setProducts}
        />
      )}
      {mode === "brand" && (
        <QuickSellerSearch
          title="From a brand"
          description="Sellers who carry the brand."
          placeholder="Brand name"
          pending={pending}
          onSearch={(brands) => finder.quickSearch({ brands })}
        />
      )}
      {mode === "competitors" && (
        <QuickSellerSearch
          title="Competitors of a seller"
          description="Sellers offering the most of the same products."
          placeholder="Seller ID"
          pending={pending}
          onSearch={(competitorsOf) => finder.quickSearch({ competitorsOf })}
        />
      )}
      {mode === "category" && (
        <Panel
          title="From a category"
          description="Find a root category, then pick it to search its sellers."
        >
          <KeepaCategoryPicker selection={[]} onChange={(categories) => finder.quickSearch({ categories })} />
        </Panel>
      )}
      {requests.dialogs}
      <div ref={requests.resultsRef} className="empty:hidden">
        <RetryErrorBoundary contentName="the results">
          {results.lookup && <SellerLookupResults lookup={results.lookup} />}
          {results.search && (
            <SellerSearchResults {...results.search} pending={pending} onSearch={requests.search} />
          )}
        </RetryErrorBoundary>
      </div>
      <DiscoveryCoverageCard status={status} />
    </div>
  );
}
