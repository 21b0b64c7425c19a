/*
 * Arranges a seller's overview as sections for profile, brands, categories and prices. The first
 * three pair a Keepa panel with an observed one, so the two sources can be compared without being
 * mixed. The view fetches nothing: it hands the research record and the observed state to the
 * panels, and these call the content functions only once their data exists.
 */
import type { SellerResearch } from "#core/api/records/sellers.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { KeepaBrandsPanel, KeepaCategoriesPanel } from "./keepa-statistics.tsx";
import { MarketplaceProfile } from "./marketplace-profile.tsx";
import { ObservedSummary, RankedNameList } from "./observed-parts.tsx";
import { ObservedPrices } from "./observed-prices.tsx";
import { KeepaPanel, ObservedPanel } from "./plane-panel.tsx";
import type { ObservedSellerState } from "./use-seller-profile.tsx";

/** Keepa's data on the left, the workspace's own observations on the right. */
export const SIDE_BY_SIDE_STYLE = "grid gap-4 xl:grid-cols-[minmax(0,2fr)_minmax(0,1fr)]";

/**
 * Only the topmost observed panel is marked isFirst, so one loading or error message stands for
 * all four, which share the same state. Brands and categories are mapped to the common name, link
 * and count shape of RankedNameList. Category names are encoded for the query string, so "Home &
 * Kitchen" becomes "Home%20%26%20Kitchen"; toWellFormed comes first because encodeURIComponent
 * throws on a lone surrogate.
 */
export const OverviewView = ({
  research,
  observed,
}: {
  research: SellerResearch;
  observed: ObservedSellerState;
}) => (
  <div className="grid gap-4">
    <div className={SIDE_BY_SIDE_STYLE}>
      <KeepaPanel research={research} title="Marketplace profile">
        {(profile) => <MarketplaceProfile profile={profile} />}
      </KeepaPanel>
      <ObservedPanel
        isFirst
        observed={observed}
        title="Observed by your workspace"
        footer="Revenue and unit sales are never estimated: no licensed source provides them."
      >
        {(seller) => <ObservedSummary seller={seller} />}
      </ObservedPanel>
    </div>
    <section aria-label="Brands" className={SIDE_BY_SIDE_STYLE}>
      <KeepaBrandsPanel research={research} />
      <ObservedPanel observed={observed} title="Brands observed">
        {({ brands }) => (
          <RankedNameList
            label="Brands observed"
            emptyText="No brand data."
            rows={(brands ?? []).map(({ brand, products }) => ({
              name: brand,
              href: brandLink(brand),
              count: products,
            }))}
          />
        )}
      </ObservedPanel>
    </section>
    <section aria-label="Categories" className={SIDE_BY_SIDE_STYLE}>
      <KeepaCategoriesPanel research={research} />
      <ObservedPanel observed={observed} title="Categories observed">
        {({ categories }) => (
          <RankedNameList
            label="Categories observed"
            emptyText="No category data."
            rows={(categories ?? []).map(({ category, products }) => ({
              name: category,
              href: `/subcategories?category=${encodeURIComponent(category.toWellFormed())}`,
              count: products,
            }))}
          />
        )}
      </ObservedPanel>
    </section>
    <section aria-label="Pricing">
      <ObservedPanel
        flush
        observed={observed}
        title="Offer prices observed"
        description="Keepa's seller data has no per-offer prices; these are this seller's offers as your Amazon connection saw them."
      >
        {(seller) => <ObservedPrices seller={seller} />}
      </ObservedPanel>
    </section>
  </div>
);
