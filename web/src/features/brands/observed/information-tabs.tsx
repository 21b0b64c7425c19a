/** Tabs of an observed brand that link to other pages, or explain why they are empty. */

import type { ReactNode } from "react";
import type { ObservedBrandProduct } from "#core/api/records/brands.ts";
import { formatCountOrUnknown } from "#features/sellers/entity-format.ts";
import { TwoLineCell } from "#features/sellers/entity-parts.tsx";
import { OpportunityScoreBadge } from "#features/sellers/opportunity-score.tsx";
import { competitionLink } from "#frame/navigation/page-links.ts";
import { dotted, formatCurrency } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { getHomeMarketplace, marketplaceHost } from "#ui/product/product-links.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { productName } from "./observed-products.ts";

const COMPETITION = byLayout(
  { title: "Pricing & competition", hasFigures: false },
  { title: "Pricing & Competition", hasFigures: true },
);

export const CompetitionTab = ({ products }: { products: readonly ObservedBrandProduct[] }) => (
  <Panel
    title={COMPETITION.title}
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
          const facts = [
            asin,
            `${formatCountOrUnknown(offers)} offers`,
            COMPETITION.hasFigures && formatCurrency(price),
          ];
          return (
            <li key={asin} className="flex items-center gap-4 py-2">
              {COMPETITION.hasFigures && <OpportunityScoreBadge score={opportunity} />}
              <TwoLineCell main={productName(product)} sub={dotted(...facts)} />
              <LinkButton size="sm" className="ml-auto" href={competitionLink(asin)}>
                Competition
              </LinkButton>
            </li>
          );
        })}
      </ul>
    )}
  </Panel>
);

const Notice = ({
  panel,
  ...state
}: {
  panel: string;
  title: string;
  actions?: ReactNode;
  children: ReactNode;
}) => (
  <Panel title={panel}>
    <EmptyState {...state} />
  </Panel>
);

export const SearchTermsTab = () => (
  <Notice
    panel="Search terms"
    title="Search terms need Amazon Brand Analytics"
    actions={<LinkButton href="/market?tab=keywords">Open keyword tools</LinkButton>}
  >
    Search term data (search frequency rank, clicks, purchases) comes from Amazon Brand Analytics, which is
    only available to brand-registered sellers whose app has the Brand Analytics role. Marketplace-wide search
    volumes for other brands aren't available from any authorized source, so none are shown.
  </Notice>
);

export function MarketplacesTab() {
  const store = marketplaceHost(getHomeMarketplace()).replace("amazon", "Amazon");
  return (
    <Notice panel="Marketplaces" title={`Only ${store} is covered`}>
      This workspace is connected to {store === "Amazon.com" ? "the United States" : "one"} marketplace, so
      every observation shown is from {store}. Other marketplaces would need a seller authorization of their
      own.
    </Notice>
  );
}

export const PromotionsTab = () => (
  <Notice panel="Promotions" title="Promotions aren't available">
    No authorized data source provides a brand's promotions, coupons or deals on Amazon, so this view stays
    empty rather than guessing.
  </Notice>
);

export const ReportsTab = ({ brand, href }: { brand: string; href: string }) => (
  <Notice
    panel="Reports"
    title="Brand research report"
    actions={
      <LinkButton variant="primary" href={href}>
        Build the report
      </LinkButton>
    }
  >
    Opportunity score, products, observed sellers and data gaps for {brand}, as CSV, Excel or PDF.
  </Notice>
);
