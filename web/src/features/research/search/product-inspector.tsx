/*
 * Shows one search result in detail, with the actions a user can take on it. The values come from
 * the item itself, apart from the compare state, which comes from the shared basket. Missing
 * values are named as unknown instead of being left out, so a gap in the data isn't mistaken for a
 * zero. The links, the compare toggle and the saved entry come from the helpers in
 * `catalog-item.ts`.
 */
import type { CatalogItem } from "#core/api/records/research.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { useCompareBasket } from "#frame/compare/compare-basket.ts";
import { formatInteger } from "#shared/format.ts";
import { copyAsin } from "#ui/clipboard.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { panelFootRef } from "#ui/page/window-foot.ts";
import { DataStatusBadge } from "#ui/product/provenance.tsx";
import { findMainRank } from "../listing-identity.ts";
import { ProductImage } from "../product-image.tsx";
import { getProductLink, getProductName, toggleCompare, toSavedProduct } from "./catalog-item.ts";

/** The details of a search result, shown next to the list. */
export function ProductInspector({ item }: { item: CatalogItem }) {
  // A null or undefined `packSize` shows as "Unknown", while 1 shows as "1-pack". `identifiers`
  // may be missing, and then its rows are left out. The provenance row appears only for estimated
  // data.
  const { asin, brand, category, package_quantity: packSize, identifiers, provenance } = item;
  // Sets the button's label and pressed state, and tells `toggleCompare` whether a click removes
  // or adds the product.
  const isInBasket = useCompareBasket().includes(asin);
  // The rank in the main category, not the lowest number. With rank 7 in Lamps and rank 1200 in
  // the root category Home, the row shows "#1,200 in Home". Without a rank, it says that none was
  // reported.
  const rank = findMainRank(item);
  return (
    <>
      <div className="flex items-center gap-4">
        <ProductImage src={item.image_urls[0]} className="size-20" />
        <div className="min-w-0">
          <p className="text-ink-3 text-label">
            {brand || "Unknown brand"}
            {category && ` · ${category}`}
          </p>
          <h3 className="mt-0.5 text-pretty font-semibold text-ink text-subhead">{getProductName(item)}</h3>
        </div>
      </div>
      <KeyValueList>
        <KeyValueRow label="ASIN">{asin}</KeyValueRow>
        {identifiers?.map(({ id_type, value }) => (
          <KeyValueRow key={`${id_type} ${value}`} label={id_type}>
            {value}
          </KeyValueRow>
        ))}
        <KeyValueRow label="Pack">{packSize == null ? "Unknown" : `${packSize}-pack`}</KeyValueRow>
        <KeyValueRow label="Sales rank">
          {rank ? `#${formatInteger(rank.rank)} in ${rank.category}` : "Unknown: no rank reported"}
        </KeyValueRow>
        {provenance.status === "estimated" && (
          <KeyValueRow label="Data">
            <DataStatusBadge provenance={provenance} />
          </KeyValueRow>
        )}
      </KeyValueList>
      {/* Stays visible while the panel scrolls, if the window is high enough. */}
      <div
        ref={panelFootRef}
        className="-m-panel mt-0 flex flex-wrap gap-2 border-rule border-t bg-panel px-panel py-3 [@media(height>=800px)]:sticky [@media(height>=800px)]:bottom-0"
      >
        <Button asChild variant="primary" size="sm">
          <Link href={getProductLink(asin)}>Open product</Link>
        </Button>
        <Button
          type="button"
          size="sm"
          aria-pressed={isInBasket}
          onClick={() => toggleCompare(asin, isInBasket)}
        >
          {isInBasket ? "In compare" : "Compare"}
        </Button>
        <Button type="button" size="sm" onClick={() => copyAsin(asin)}>
          Copy ASIN
        </Button>
        <SaveToFolderButton item={toSavedProduct(item)} />
      </div>
    </>
  );
}
