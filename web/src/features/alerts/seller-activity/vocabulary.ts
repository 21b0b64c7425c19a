/*
 * Supplies the wording of the seller activity alert and the small pure functions that turn its
 * records into text, lists and request bodies. The option lists pair setting keys with their
 * labels, so one entry drives both the stored flag and its text. Lookup tables keyed by plain
 * strings can miss, and their readers must handle `undefined`. Nothing here fetches data or keeps
 * state.
 */
import type {
  AlertChannel,
  MonitoredProduct,
  OfferWatchBulkRequest,
  OfferWatchProduct,
  OfferWatchSeller,
  OfferWatchSettingsInput,
} from "#core/api/records/alerts.ts";
import { clamp } from "#shared/arithmetic.ts";
import { formatCount } from "#shared/format.ts";
import type { BadgeVariant } from "#ui/display/badge.tsx";
import type { Tone } from "#ui/display/tone.tsx";

export const SELLER_ACTIVITY_TITLE = "Seller activity";

/** Shown if the service doesn't return a value. */
export const DEFAULT_NOTIFICATIONS_PER_DAY = 4;

/**
 * Each `key` is also a field of the settings, and `as const` keeps it a literal type so that
 * `sellerActivitySummary` can index the settings with it. `word` is the short form for that
 * summary, and the order here is the order of the words there.
 */
export const OFFER_WATCH_EVENTS = [
  {
    key: "alert_new",
    label: "Starts offering a product",
    hint: "Only after a complete earlier check without them.",
    word: "starts",
  },
  {
    key: "alert_removed",
    label: "Stops offering a product",
    hint: "Only after repeated complete checks without them.",
    word: "stops",
  },
  { key: "alert_price", label: "Changes price", hint: "Above the price thresholds below.", word: "price" },
  {
    key: "alert_fulfillment",
    label: "Switches fulfillment",
    hint: "FBA and merchant-fulfilled.",
    word: "fulfillment",
  },
  {
    key: "alert_offer_count",
    label: "Big change in competing offers",
    hint: "Offers added or removed on the listing.",
    word: "competing offers",
  },
  {
    key: "alert_first_observed",
    label: "First seen with no earlier evidence",
    hint: "Off by default: they may have offered it for a long time.",
    word: "first sightings",
  },
  {
    key: "alert_buy_box",
    label: "Wins or loses the Buy Box",
    hint: "Off by default: the Buy Box can rotate often. At most one of each a day per product.",
    word: "Buy Box",
  },
] as const;

export const OFFER_WATCH_SOURCES = [
  { key: "include_watchlists", label: "Your watchlists" },
  { key: "include_leads", label: "Your leads" },
  {
    key: "include_inventory",
    label: "Your inventory",
    hint: "See which sellers compete on your own listings.",
  },
  {
    key: "include_sightings",
    label: "Products where one of these sellers appears in your research",
    hint: "Offers you look up in Product Research; no extra Amazon calls.",
  },
] as const;

const WATCHED_PRODUCT_ORIGINS: Partial<Record<string, string>> = {
  manual: "Added by you",
  watchlist: "Watchlist",
  lead: "Lead",
  inventory: "Your inventory",
  sighting: "Seen in your research",
  notification: "Offer notification",
};

/**
 * Repeated origins are dropped and the first-seen order is kept: `["manual", "lead", "manual"]`
 * gives "Added by you, Lead". An origin without a label is shown as it came.
 */
export const formatOrigins = (origins: readonly string[]) =>
  [...new Set(origins)].map((origin) => WATCHED_PRODUCT_ORIGINS[origin] ?? origin).join(", ");

/**
 * A full `Record` over the state type, so adding a state there fails to compile until it has an
 * entry here. The `Partial` tables don't give that protection.
 */
export const WATCHED_OFFER_STATES: Record<
  OfferWatchProduct["state"],
  { label: string; tone: Tone; hint: string }
> = {
  observed: {
    label: "Observed",
    tone: "pass",
    hint: "Seen among this product's offers at the latest check.",
  },
  missing: {
    label: "Confirming",
    tone: "warn",
    hint: "Not among the offers at the latest complete check. Zanquill confirms before calling it removed.",
  },
  not_observed: {
    label: "No longer observed",
    tone: "neutral",
    hint: "Absent from complete offer lists at repeated checks.",
  },
};

/**
 * Change types come as plain strings, so a lookup can return `undefined` for one that isn't
 * listed.
 */
export const OFFER_CHANGE_BADGES: Partial<Record<string, { label: string; variant: BadgeVariant }>> = {
  new: { label: "Began offering", variant: "mark" },
  returned: { label: "Offering again", variant: "amazon" },
  first_observed: { label: "First observed", variant: "neutral" },
  removed: { label: "No longer observed", variant: "neutral" },
  price: { label: "Price change", variant: "caution" },
  fulfillment: { label: "Fulfillment change", variant: "caution" },
  offer_count: { label: "Competing offers", variant: "caution" },
  buy_box: { label: "Buy Box", variant: "caution" },
};

export const OFFER_WATCH_RUN_BADGES: Partial<Record<string, BadgeVariant>> = {
  succeeded: "up",
  partial: "caution",
  failed: "down",
  skipped: "neutral",
  running: "amazon",
};

type NamedSeller = Pick<OfferWatchSeller, "seller_id" | "display_name">;

/**
 * Uses `||` rather than `??` so that an empty name also falls back to the ID.
 */
export const offerWatchSellerName = ({ display_name, seller_id }: NamedSeller) => display_name || seller_id;

/**
 * A missing list and an empty one both mean in-app and email, so an empty list can't express "no
 * channels".
 */
export const offerWatchChannels = ({ channels }: Partial<OfferWatchSettingsInput>): AlertChannel[] =>
  channels?.length ? channels : ["in_app", "email"];

/**
 * The default lets callers pass query data that hasn't loaded yet, which gives an empty list.
 */
export const sellersInAlert = (sellers: readonly OfferWatchSeller[] = []) =>
  sellers.filter(({ known_asin_enabled }) => known_asin_enabled);

/**
 * A product can have several origins; one manual origin is enough.
 */
export const isManual = ({ origins }: MonitoredProduct) => origins.includes("manual");

export const manualAsins = (products: readonly MonitoredProduct[]) =>
  products.filter(isManual).map(({ asin }) => asin);

/**
 * IDs are sent once each, and sellers without a name are left out of `names` rather than sent with
 * a blank one. Two entries for ID "A", one named "Shop" and one unnamed, give `seller_ids: ["A"]`
 * and `names: { A: "Shop" }`. If both have names, the later one wins.
 */
export const offerWatchBulkBody = (
  sellers: readonly NamedSeller[],
  enabled: boolean,
): OfferWatchBulkRequest => ({
  seller_ids: [...new Set(sellers.map(({ seller_id }) => seller_id))],
  enabled,
  names: Object.fromEntries(
    sellers.flatMap(({ seller_id, display_name }) => (display_name ? [[seller_id, display_name]] : [])),
  ),
});

export function sellerActivitySummary(
  sellerCount: number,
  productCount: number,
  settings: Partial<OfferWatchSettingsInput>,
) {
  // A setting that is missing counts as off. With only `alert_new` and `alert_price` on, the
  // result reads "starts, price".
  const eventNames = OFFER_WATCH_EVENTS.filter(({ key }) => settings[key]).map(({ word }) => word);
  return {
    scope: `${formatCount(sellerCount, "seller")} on ${formatCount(productCount, "product")}`,
    events: eventNames.join(", ") || "no events switched on",
  };
}

/**
 * Text that isn't a number becomes 0 before clamping, so for a range of 1 to 10 "abc" gives 1,
 * "2.6" gives 3 and "50" gives 10. The result is whole only if both bounds are.
 */
export const clampWhole = (text: string, min: number, max: number) =>
  clamp(Math.round(Number(text) || 0), min, max);
