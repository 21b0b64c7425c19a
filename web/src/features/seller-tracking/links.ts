/*
 * Translates between query strings and the views of the tracking and alerts pages. Text from a URL
 * is checked against fixed lists, and anything unknown falls back to a default instead of failing.
 * Old links are handled in two ways: some names are mapped to a current tab by `readTrackingTab`,
 * while others leave the page through `legacyTrackingRedirect`.
 */
import { findKnownValue } from "#ui/controls/select-options.ts";

type QueryParams = Pick<URLSearchParams, "get"> | null | undefined;

const TRACKING_TABS = ["feed", "sellers", "changes", "status", "alerts", "analyze"] as const;
const TRACKING_CHANGES = ["new", "removed", "prices"] as const;
const SELLER_DETAIL_TABS = ["products", "alerts", "history", "settings"] as const;
const SELLER_ACTIVITY_VIEWS = [
  "sellers",
  "observed",
  "new",
  "removed",
  "prices",
  "products",
  "runs",
] as const;

type TrackingTab = (typeof TRACKING_TABS)[number];
export type TrackingChange = (typeof TRACKING_CHANGES)[number];
type SellerDetailTab = (typeof SELLER_DETAIL_TABS)[number];
export type SellerActivityView = (typeof SELLER_ACTIVITY_VIEWS)[number];

export interface TrackingView {
  tab: TrackingTab;
  change: TrackingChange;
}

/**
 * A Map, so that URL text such as `constructor` finds nothing, as it would not with a plain
 * object. An entry without `change` leaves the change from the query in place.
 */
const LEGACY_TRACKING_TABS = new Map<unknown, Partial<TrackingView>>([
  ["new", { tab: "changes", change: "new" }],
  ["removed", { tab: "changes", change: "removed" }],
  ["history", { tab: "status" }],
  ["notifications", { tab: "alerts" }],
  ["settings", { tab: "alerts" }],
]);

const LEGACY_SELLER_ACTIVITY_VIEWS = new Map<unknown, SellerActivityView | "edit">([
  ["observed", "observed"],
  ["new", "new"],
  ["removed", "removed"],
  ["prices", "prices"],
  ["history", "runs"],
  ["settings", "edit"],
]);

/** Tabs that only occur in old links, from when this page also showed data from the Amazon account. */
const LEGACY_AMAZON_TABS = new Map<unknown, SellerActivityView | "edit">([
  ["feed", "observed"],
  ["status", "runs"],
  ["alerts", "edit"],
  ["settings", "edit"],
]);

/** Links to the seller activity on the alerts page. "edit" opens the alert's form. */
export function sellerActivityLink(
  view: SellerActivityView | "edit",
  options: { seller?: string | null; name?: string | null; asin?: string | null } = {},
): string {
  const query = new URLSearchParams(view === "edit" ? { alert: "seller_activity" } : { activity: view });
  // Null and empty values are skipped, so they never appear as `name=` in the link.
  for (const name of ["seller", "name", "asin"] as const) if (options[name]) query.set(name, options[name]);
  return `/alerts?${query}`;
}

export const parseSellerActivityView = (text?: string | null) =>
  findKnownValue(SELLER_ACTIVITY_VIEWS, text) ?? null;

const readChange = (query: QueryParams) => findKnownValue(TRACKING_CHANGES, query?.get("change")) ?? "new";

/**
 * The legacy entry is spread last so that it overrides the defaults. For
 * `tab=removed&change=prices`, the first two lines give `feed` and `prices`, then the entry turns
 * them into `changes` and `removed`.
 */
export function readTrackingTab(query?: QueryParams): TrackingView {
  const tab = query?.get("tab");
  return {
    tab: findKnownValue(TRACKING_TABS, tab) ?? "feed",
    change: readChange(query),
    ...LEGACY_TRACKING_TABS.get(tab),
  };
}

export const normalizeSellerDetailTab = (text?: string | null): SellerDetailTab =>
  text === "changes" ? "alerts" : (findKnownValue(SELLER_DETAIL_TABS, text) ?? "products");

/** Returns the new URL on the alerts page for an old link, or null if the link is current. */
export function legacyTrackingRedirect(query?: QueryParams): string | null {
  // The tab is tested before the source, because these tabs redirect even in links that name no
  // source. After that, only links with the source `amazon` are redirected.
  const tab = query?.get("tab");
  if (tab === "known_asin")
    return sellerActivityLink(LEGACY_SELLER_ACTIVITY_VIEWS.get(query?.get("view")) ?? "sellers");
  if (tab === "observed" || tab === "prices") return sellerActivityLink(tab);
  if (query?.get("source") !== "amazon") return null;
  return sellerActivityLink(
    tab === "changes" ? readChange(query) : (LEGACY_AMAZON_TABS.get(tab) ?? "sellers"),
  );
}
