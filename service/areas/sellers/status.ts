/*
 * Describes what seller discovery can do in a workspace and what it costs. Only the availability
 * of Keepa and Amazon is worked out per workspace; the capabilities and costs are constants, and
 * every answer refers to the same objects, so callers mustn't change them.
 */
import type { DiscoveryStatus } from "#core/api/records/sellers.ts";
import { getMissingKeepaReason, hasAmazon, NO_AMAZON } from "#service/kernel/access.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

/** The usual cost of brand research, in Keepa tokens. */
const BRAND_COSTS = { brand_search_name: 35, brand_search_category: 35, brand_research: 50 };

const createSupportedCapability = (key: string, label: string, note: string) => ({
  key,
  label,
  note,
  supported: true,
});
const createUnsupportedCapability = (key: string, label: string, note: string) => ({
  key,
  label,
  note,
  supported: false,
});

/**
 * Unsupported entries are listed too, with a note that says why, so that the limits can be shown
 * beside what works. The answer keeps this order.
 */
const CAPABILITIES = [
  createSupportedCapability(
    "lookup",
    "A seller by ID or storefront link",
    "Any seller that Keepa has seen, for 1 token each.",
  ),
  createSupportedCapability(
    "search",
    "Sellers by name or filters",
    "Rating, country, brands, categories and storefront size.",
  ),
  createSupportedCapability(
    "products",
    "The sellers of a product",
    "Buy Box holders from Keepa, or current offers from Amazon.",
  ),
  createSupportedCapability(
    "competitors",
    "A seller's competitors",
    "The sellers who offer the most of the same products.",
  ),
  createUnsupportedCapability("revenue", "Revenue, sales or units", "Amazon only shows these to the seller."),
  createUnsupportedCapability(
    "storefront",
    "A complete storefront",
    "Keepa's list can miss listings that sell slowly.",
  ),
];

/**
 * Amazon's reason is null exactly when it is available. For Keepa, the reason is passed on as
 * `getMissingKeepaReason` returns it.
 */
export const getDiscoveryStatus = (workspace: Workspace): DiscoveryStatus => ({
  keepa: { available: workspace.hasKeepa, reason: getMissingKeepaReason(workspace) },
  amazon: { available: hasAmazon(workspace), reason: hasAmazon(workspace) ? null : NO_AMAZON.reason },
  capabilities: CAPABILITIES,
  costs: BRAND_COSTS,
});
