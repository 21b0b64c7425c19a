import type { SellerResearch } from "#core/api/records/sellers.ts";
import { keepaProductLink } from "#frame/navigation/page-links.ts";
import { formatInteger, formatRelativeTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { NameLink } from "#ui/controls/name-link.tsx";
import { TimedText } from "#ui/display/relative-time.tsx";
import { steppedRows } from "#ui/keyboard/stepped-rows.ts";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { LIST_LINE } from "../parts/cells.tsx";
import { ProductRowActions } from "../product-row-actions.tsx";
import { ObservedProductsTable } from "./observed-products-table.tsx";
import { KeepaPanel, ObservedPanel } from "./plane-panel.tsx";
import type { SellerProfile, StorefrontList } from "./use-seller-profile.tsx";

const MOST_ASINS = 1000;

const storefrontSentence = ({ asins, total, at }: StorefrontList) =>
  `${formatInteger(total)} ASINs Keepa saw this seller offering (freshest first; may be incomplete).${
    total > asins.length ? ` Showing the first ${formatInteger(MOST_ASINS)}.` : ""
  } Fetched ${formatRelativeTime(at)}.`;

export function ProductsView({ research, seller }: { research: SellerResearch; seller: SellerProfile }) {
  const { storefront, refreshing, observed } = seller;
  const products = observed.answer?.products ?? [];
  return (
    <div className="grid gap-4">
      <KeepaPanel
        research={research}
        title="Storefront ASINs"
        flush={Boolean(storefront)}
        description={storefront && <TimedText of={() => storefrontSentence(storefront)} />}
        actions={
          !storefront && (
            <Button
              type="button"
              variant="keepa"
              size="sm"
              loading={refreshing}
              disabled={refreshing}
              onClick={seller.loadStorefront}
            >
              Load storefront
            </Button>
          )
        }
      >
        {() =>
          storefront ? (
            <StorefrontAsins asins={storefront.asins.slice(0, MOST_ASINS)} />
          ) : (
            <QuietLine>
              Choose <strong>Load storefront</strong> to fetch the ASINs Keepa saw this seller offering (about
              10 tokens).
            </QuietLine>
          )
        }
      </KeepaPanel>
      <ObservedPanel
        first
        observed={observed}
        title="Products your workspace observed"
        flush={products.length > 0}
      >
        {() =>
          products.length > 0 ? (
            <ObservedProductsTable products={products} />
          ) : (
            <QuietLine>No observed products.</QuietLine>
          )
        }
      </ObservedPanel>
    </div>
  );
}

const StorefrontAsins = ({ asins }: { asins: string[] }) => (
  <div className="max-h-96 overflow-y-auto">
    <ul ref={steppedRows}>
      <RowsInView as="li" rows={asins} rowKey={(asin) => asin} most={50}>
        {(asin, marks) => (
          <li {...marks} className={`${LIST_LINE} justify-between`}>
            <NameLink href={keepaProductLink(asin)} className="tabular-nums">
              {asin}
            </NameLink>
            <ProductRowActions asin={asin} />
          </li>
        )}
      </RowsInView>
    </ul>
  </div>
);
