/*
 * Shows two product lists for one seller: the storefront ASINs fetched from Keepa, and the
 * products the workspace itself observed. Both come from the profile state passed in, so the view
 * starts fetches through that state but keeps no data of its own. The Keepa panel offers a load
 * button until a storefront list exists, then swaps it for the list and a description of its size
 * and age.
 */
import type { SellerResearch } from "#core/api/records/sellers.ts";
import { getKeepaProductLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatRelativeTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { LIST_ROW_STYLE } from "../parts/cells.tsx";
import { ProductRowActions } from "../product-row-actions.tsx";
import { ObservedProductsTable } from "./observed-products-table.tsx";
import { KeepaPanel, ObservedPanel } from "./plane-panel.tsx";
import type { SellerProfileState, StorefrontList } from "./use-seller-profile.tsx";

/**
 * Caps the rows handed to StorefrontAsins, and is also the number quoted in the description. A
 * storefront of 1,200 ASINs is cut to its first 1,000.
 */
const MAX_ASINS = 1000;

/**
 * The text ends in a relative age that goes out of date while the page is open, so the caller
 * passes this as a callback to TimeDependentText instead of a finished string.
 */
const describeStorefront = ({ asins, total, at }: StorefrontList) =>
  `${formatInteger(total)} ASINs Keepa saw this seller offering (freshest first; may be incomplete).${
    total > asins.length ? ` Showing the first ${formatInteger(MAX_ASINS)}.` : ""
  } Fetched ${formatRelativeTime(at)}.`;

export function ProductsView({
  research,
  profileState,
}: {
  research: SellerResearch;
  profileState: SellerProfileState;
}) {
  const { storefront, isRefreshing, observed } = profileState;
  // A seller that was never observed, one whose request failed and one without a product list all
  // become an empty array here.
  const products = observed.seller?.products ?? [];
  return (
    <div className="grid gap-4">
      <KeepaPanel
        research={research}
        title="Storefront ASINs"
        flush={Boolean(storefront)}
        description={storefront && <TimeDependentText getText={() => describeStorefront(storefront)} />}
        actions={
          !storefront && (
            <Button
              type="button"
              variant="keepa"
              size="sm"
              loading={isRefreshing}
              disabled={isRefreshing}
              onClick={profileState.loadStorefront}
            >
              Load storefront
            </Button>
          )
        }
      >
        {() =>
          storefront ? (
            <StorefrontAsins asins={storefront.asins.slice(0, MAX_ASINS)} />
          ) : (
            <MutedParagraph>
              Choose <strong>Load storefront</strong> to fetch the ASINs Keepa saw this seller offering (about
              10 tokens).
            </MutedParagraph>
          )
        }
      </KeepaPanel>
      <ObservedPanel
        isFirst
        observed={observed}
        title="Products your workspace observed"
        flush={products.length > 0}
      >
        {() =>
          products.length > 0 ? (
            <ObservedProductsTable products={products} />
          ) : (
            <MutedParagraph>No observed products.</MutedParagraph>
          )
        }
      </ObservedPanel>
    </div>
  );
}

/**
 * Each ASIN is also its row key, so a repeated ASIN would give two rows the same key. The rowProps
 * from RowsInView must stay spread on the list item.
 */
const StorefrontAsins = ({ asins }: { asins: string[] }) => (
  <div className="max-h-96 overflow-y-auto">
    <ul ref={enableRowNavigation}>
      <RowsInView as="li" rows={asins} rowKey={(asin) => asin} maxRows={50}>
        {(asin, rowProps) => (
          <li {...rowProps} className={`${LIST_ROW_STYLE} justify-between`}>
            <NameLink href={getKeepaProductLink(asin)} className="tabular-nums">
              {asin}
            </NameLink>
            <ProductRowActions asin={asin} />
          </li>
        )}
      </RowsInView>
    </ul>
  </div>
);
