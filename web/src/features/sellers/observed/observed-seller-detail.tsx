/*
 * Shows the details of one observed seller beside the table. Everything comes from the row that
 * the list already loaded, so opening the details sends no request from here. Figures that may be
 * missing get a short reason in place of a number, and the panel ends with actions that take the
 * seller further: opening its research page or saving it to a folder.
 */
import type { ObservedSellerRow } from "#core/api/records/sellers.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { sellerLink } from "#frame/navigation/page-links.ts";
import { formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { formatExactPercent } from "../entity-format.ts";
import { Dollars } from "../parts/cells.tsx";
import { getObservedName, observedSellerSavedItem } from "./observed-sellers.ts";

/**
 * If the seller has no display name, the heading falls back to the seller ID, which then appears
 * twice because the line below shows it too. For the percentages, `??` replaces only null or
 * undefined, so any text that the formatter returns is shown unchanged.
 */
export const ObservedSellerDetail = ({ row }: { row: ObservedSellerRow }) => (
  <>
    <div>
      <h3 className="font-semibold text-ink text-section">{getObservedName(row)}</h3>
      <p className="text-ink-3 text-label">
        {row.seller_id} · first seen <Age timestamp={row.first_observed_at} />
      </p>
    </div>
    <KeyValueList>
      <KeyValueRow label="Shared with you" hint="Your products where this seller also offers">
        {formatInteger(row.shared_with_you)}
      </KeyValueRow>
      <KeyValueRow label="Products">{formatInteger(row.products)}</KeyValueRow>
      <KeyValueRow label="Offers observed">{formatInteger(row.offers)}</KeyValueRow>
      <KeyValueRow label="FBA share">
        {formatExactPercent(row.fba_pct) ?? <UnknownValue why="No fulfillment seen" />}
      </KeyValueRow>
      <KeyValueRow label="Featured Offers held">{formatInteger(row.featured_offers)}</KeyValueRow>
      <KeyValueRow label="Average price">
        <Dollars value={row.avg_price} reason="No priced offers seen" />
      </KeyValueRow>
      <KeyValueRow label="Feedback">
        {formatExactPercent(row.feedback_pct) ?? <UnknownValue why="Amazon returned no feedback" />}
      </KeyValueRow>
    </KeyValueList>
    <p className="text-ink-3 text-label">
      Counted from offer lists this workspace fetched, not the seller's whole storefront.
    </p>
    <div className="flex flex-wrap gap-2">
      <LinkButton href={sellerLink(row.seller_id)} variant="primary">
        Open seller research
      </LinkButton>
      <SaveToFolderButton item={observedSellerSavedItem(row)} size="md" />
    </div>
  </>
);
