/*
 * Shows the details of one found brand: its counts, the research and watch buttons, sample
 * products and categories. It keeps no state; the hit supplies the data, and `actions` supplies
 * the source, the watch state and the callbacks. The source decides which rows appear and where
 * the links lead, so a brand found through Keepa opens in the Keepa view.
 */
import { Search, Star } from "lucide-react";
import type { BrandSearchHit } from "#core/api/records/brands.ts";
import { formatCountOrUnknown, productImageUrl } from "#features/sellers/entity-format.ts";
import { EntityThumb, ValueOrUnknown } from "#features/sellers/entity-parts.tsx";
import { brandLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { RelativeTime } from "#ui/display/relative-time.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { BrandInitial } from "../parts/columns.tsx";
import { type HitActions, UNKNOWN_TOTAL_REASON } from "./brand-hits-table.tsx";
import { brandSampleLink, RESEARCH_LABELS } from "./brand-search.ts";

/**
 * Two rows depend on the source: the tracked total and the research date appear for Keepa alone.
 * The observed count treats 0 like a missing value, so both read "None yet" instead of "0
 * products".
 */
export function BrandHitCard({ hit, actions }: { hit: BrandSearchHit; actions: HitActions }) {
  const { brand, sample, categories, observed_products: observedCount } = hit;
  // `isResearching` is one flag for the whole result list. While a Keepa run is pending, the
  // button here is blocked even if the run was started for another brand.
  const { source, isResearching } = actions;
  // Asked again on each render instead of being copied into state, so the label, the star and
  // `aria-pressed` change together after a toggle.
  const isWatched = actions.isWatched(hit);
  return (
    <>
      <div className="flex items-center gap-3">
        <BrandInitial name={brand} size={44} />
        <h3 className="wrap-anywhere font-semibold text-ink text-subhead">{brand}</h3>
      </div>
      <KeyValueList>
        {source === "keepa" && (
          <KeyValueRow label="Products Keepa tracks">
            <ValueOrUnknown v={formatCountOrUnknown(hit.asin_total)} reason={UNKNOWN_TOTAL_REASON} />
          </KeyValueRow>
        )}
        <KeyValueRow label="In this search">{formatCountOrUnknown(hit.in_results)}</KeyValueRow>
        <KeyValueRow label="Observed by you">
          {observedCount ? `${formatInteger(observedCount)} products` : "None yet"}
        </KeyValueRow>
        {source === "keepa" && (
          <KeyValueRow label="Researched">
            <RelativeTime timestamp={hit.researched_at} fallback="Not yet" />
          </KeyValueRow>
        )}
      </KeyValueList>
      <div className="flex flex-wrap gap-2">
        <Button
          variant={source}
          size="sm"
          loading={isResearching}
          disabled={isResearching}
          onClick={() => actions.research(hit)}
        >
          <Search aria-hidden="true" />
          {RESEARCH_LABELS[source]}
        </Button>
        <LinkButton size="sm" href={brandLink(brand, source)}>
          Open brand view
        </LinkButton>
        <Button size="sm" aria-pressed={isWatched} onClick={() => actions.toggleWatch(hit)}>
          <Star aria-hidden="true" className={isWatched ? "fill-current" : undefined} />
          {isWatched ? "Stop watching" : "Watch"}
        </Button>
      </div>
      <div className="grid gap-1 text-copy">
        <PanelSubhead as="h4">Sample products</PanelSubhead>
        {sample.length === 0 && (
          <p className="text-ink-3">The search returned no sample products for this brand.</p>
        )}
        {sample.map(({ asin, title, image }) => {
          // The visible name falls back from the title to the ASIN and then to a fixed text. An
          // empty title counts as missing because `||` is used. The image description falls back
          // to the brand instead, so it is not left empty when the brand has a name.
          const content = (
            <span key={title} className="flex items-center gap-3 py-1">
              <EntityThumb src={productImageUrl(image)} alt={title || brand} size={40} />
              <span className="min-w-0">
                <span className="line-clamp-2 text-ink group-hover:underline">
                  {title || asin || "Untitled product"}
                </span>
                <span className="text-ink-3 text-meta">{asin}</span>
              </span>
            </span>
          );
          // A product page can be linked only with an ASIN. Without one, the same content stands
          // alone in the list, which is why the span above has a key of its own; inside the link,
          // React uses the key of the link.
          return asin ? (
            <Link key={asin} href={brandSampleLink(asin, source)} className="group rounded-ctl">
              {content}
            </Link>
          ) : (
            content
          );
        })}
      </div>
      <div>
        <PanelSubhead as="h4">Categories</PanelSubhead>
        <p className="text-copy text-ink-2">{categories.join(" · ") || "None returned with this search."}</p>
      </div>
    </>
  );
}
