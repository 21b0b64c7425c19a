/*
 * Lays out the top of a product page: image, title and identity list, with an optional second row
 * for facts and actions. The list comes from `getListingIdentity`, which is told to leave out the
 * sales rank when facts are given.
 */
import type { ReactNode } from "react";
import type { ProductCatalog } from "#core/api/records/research.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import { getListingIdentity } from "./listing-identity.ts";
import { ProductImage } from "./product-image.tsx";

interface ProductHeaderProps {
  catalog: ProductCatalog;
  /** Quick facts about the product, which replace the sales rank. */
  facts?: ReactNode;
  /**
   * Pushed to the right end of the second row, which is rendered only if there are facts or
   * actions.
   */
  actions?: ReactNode;
}

/**
 * List keys combine label and value because labels can repeat, for example when a listing has two
 * identifiers of the same type. Without an image the title moves to the left edge, with no empty
 * frame.
 */
export const ProductHeader = ({ catalog, facts, actions }: ProductHeaderProps) => (
  <header className="grid gap-3">
    <div className="flex items-start gap-4">
      {catalog.image_urls[0] && (
        <ProductImage src={catalog.image_urls[0]} alt={catalog.title || catalog.asin} className="size-16" />
      )}
      <div className="grid min-w-0 flex-1 gap-1.5">
        <h1 className="line-clamp-2 font-semibold text-ink text-title tracking-tight aura:text-headline">
          {catalog.title || <MutedText>Untitled product</MutedText>}
        </h1>
        <dl aria-label="Listing identity" className="flex flex-wrap gap-x-4 gap-y-0.5 text-label">
          {getListingIdentity(catalog, { withRank: !facts }).map(([label, value]) => (
            <div key={`${label} ${value}`} className="flex min-w-0 gap-1.5">
              <dt className="shrink-0 text-ink-3">{label}</dt>
              <dd className="truncate text-ink-2">{value}</dd>
            </div>
          ))}
        </dl>
      </div>
    </div>
    {(facts || actions) && (
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        {facts}
        {actions && <div className="ml-auto">{actions}</div>}
      </div>
    )}
  </header>
);
