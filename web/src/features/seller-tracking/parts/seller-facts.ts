import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { formatInteger } from "#shared/format.ts";
import { sellerDisplayName } from "../tracked-sellers.ts";

/** The source that is saved with leads, saved items and watched products from Seller Tracking. */
export const TRACKING_SOURCE = "keepa_seller_tracking";

export const formatStorefrontSize = (seller: TrackedSeller) =>
  seller.storefront_enabled ? formatInteger(seller.sf_reported_total ?? seller.sf_asin_count) : null;

export const formatTokensPerDay = ({ tokens_per_day }: TrackedSeller) =>
  tokens_per_day ? tokens_per_day.toFixed(1) : null;

/** Returns Keepa's name for the seller, if the workspace has given the seller a different name. */
export const getMarketplaceName = ({ display_name, keepa_name }: TrackedSeller) =>
  (display_name && keepa_name) || null;

export const toSavedItem = (seller: TrackedSeller): SavedItemInput => ({
  entity_type: "seller",
  entity_key: seller.seller_id,
  label: sellerDisplayName(seller),
  data: { source: TRACKING_SOURCE },
  shared: false,
});
