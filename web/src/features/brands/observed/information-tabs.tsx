/** Tabs of an observed brand that link to other pages, or explain why they are empty. */

import type { ReactNode } from "react";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { formatCountOrUnknown } from "#features/sellers/entity-format.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { getCompetitionLink } from "#frame/navigation/page-links.ts";
import { formatCurrency, joinWithDots } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { getHomeMarketplace, marketplaceHost } from "#ui/product/product-links.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { getProductName } from "./observed-products.ts";

/**
 * The layouts differ in the spelling of the title and in hasFigures, which adds a score badge and
 * the price to the products in the list.
 */
const COMPETITION_PANEL = byLayout(
  { title: "Pricing & competition", hasFigures: false },
  { title: "Pricing & Competition", hasFigures: true },
);

/**
 * With no products the description becomes false, so the panel doesn't invite the user to open an
 * analysis while the list is empty. Otherwise the first ten products are shown in the order given.
 * Nothing is sorted here, so the caller's order decides which ones count as the top.
 */
export const CompetitionTab = ({ products }: { products: readonly ObservedBrandProduct[] }) => (
  <Panel
    title={COMPETITION_PANEL.title}
    description={
      products.length > 0 && "Open the Buy Box & competition analysis for this brand's top products."
    }
  >
    {products.length === 0 ? (
      <EmptyState title="No products observed">
        Research the brand to observe its listings, then open their competition analysis here.
      </EmptyState>
    ) : (
      <ul className="-my-2 divide-y divide-rule text-copy text-ink">
        {products.slice(0, 10).map((product) => {
          const { asin, offers, price, opportunity } = product;
          // In the layout without figures, the last entry is false instead of a price, and the
          // line is made of the asin and the offer count.
          const facts = [
            asin,
            `${formatCountOrUnknown(offers)} offers`,
            COMPETITION_PANEL.hasFigures && formatCurrency(price),
          ];
          return (
            <li key={asin} className="flex items-center gap-4 py-2">
              {COMPETITION_PANEL.hasFigures && <OpportunityScoreBadge score={opportunity} />}
              <TwoLineCell main={getProductName(product)} sub={joinWithDots(...facts)} />
              <LinkButton size="sm" className="ml-auto" href={getCompetitionLink(asin)}>
                Competition
              </LinkButton>
            </li>
          );
        })}
      </ul>
    )}
  </Panel>
);

/**
 * Puts an EmptyState inside a titled panel. The two titles have separate jobs: panelTitle names
 * the panel, while title heads the message. Whatever isn't panelTitle, children included, is
 * spread into EmptyState.
 */
const NoticePanel = ({
  panelTitle,
  ...emptyStateProps
}: {
  panelTitle: string;
  title: string;
  actions?: ReactNode;
  children: ReactNode;
}) => (
  <Panel title={panelTitle}>
    <EmptyState {...emptyStateProps} />
  </Panel>
);

/**
 * Takes no props because the explanation is the same for any brand. The link leads to the keywords
 * tab of the market page, chosen by the tab parameter in its address.
 */
export const SearchTermsTab = () => (
  <NoticePanel
    panelTitle="Search terms"
    title="Search terms need Amazon Brand Analytics"
    actions={<LinkButton href="/market?tab=keywords">Open keyword tools</LinkButton>}
  >
    Search term data (search frequency rank, clicks, purchases) comes from Amazon Brand Analytics, which is
    only available to brand-registered sellers whose app has the Brand Analytics role. Marketplace-wide search
    volumes for other brands aren't available from any authorized source, so none are shown.
  </NoticePanel>
);

export function MarketplacesTab() {
  // Capitalizes the host for use as a store name: "amazon.com" becomes "Amazon.com". The
  // comparison in the text below depends on that capital letter, and only this exact name reads as
  // "the United States"; another store, such as "Amazon.de", reads as "one marketplace".
  const storeName = marketplaceHost(getHomeMarketplace()).replace("amazon", "Amazon");
  return (
    <NoticePanel panelTitle="Marketplaces" title={`Only ${storeName} is covered`}>
      This workspace is connected to {storeName === "Amazon.com" ? "the United States" : "one"} marketplace,
      so every observation shown is from {storeName}. Other marketplaces would need a seller authorization of
      their own.
    </NoticePanel>
  );
}

export const PromotionsTab = () => (
  <NoticePanel panelTitle="Promotions" title="Promotions aren't available">
    No authorized data source provides a brand's promotions, coupons or deals on Amazon, so this view stays
    empty rather than guessing.
  </NoticePanel>
);

/**
 * The brand is used for the sentence alone, and the link comes ready-made from the caller. The two
 * can therefore use different spellings of the name, as they do when the view passes the record's
 * spelling here and builds the link from the URL's.
 */
export const ReportsTab = ({ brand, href }: { brand: string; href: string }) => (
  <NoticePanel
    panelTitle="Reports"
    title="Brand research report"
    actions={
      <LinkButton variant="primary" href={href}>
        Build the report
      </LinkButton>
    }
  >
    Opportunity score, products, observed sellers and data gaps for {brand}, as CSV, Excel or PDF.
  </NoticePanel>
);
