/*
 * Builds the table of React Query keys under which responses are cached and by which they can be
 * invalidated. Fixed keys are plain arrays, while functions put their arguments into the key to
 * keep different requests apart. Elements run from general to specific, so `productAll("B01")` is
 * a prefix of that product's analysis, history and notes. In lists split by plane, the plane comes
 * before the query, which lets one plane be refreshed without the other.
 */
import { createKeyTable } from "./key-table.ts";
import type { DataPlane } from "./records/common.ts";

/**
 * The keys of all cached responses. The first element is the family. A shorter key matches all keys that start with it,
 * and an empty `query` object matches any other.
 */
export const qk = createKeyTable({
  me: ["me"],
  notificationPrefs: ["me", "notifications"],

  authConfig: ["auth", "config"],

  settings: ["settings", "sourcing"],
  settingsWorkspace: ["settings", "sourcing", "workspace"],
  settingsScope: ["settings", "sourcing", "scope"],
  settingsTemplates: ["settings", "templates"],
  retention: ["settings", "retention"],

  aiStatus: ["ai", "status"],

  // "search" stands where other product keys have the ASIN, so `productsAll` matches searches but
  // `productAll(asin)` doesn't. The same goes for "compare".
  search: (text: string, idType: string) => ["products", "search", text, idType],
  // Left without a query, this matches the product's analyses for any query, but not its history
  // or notes.
  product: (asin: string, query: object = {}) => ["products", asin, "analysis", query],
  productsAll: ["products"],
  productAll: (asin: string) => ["products", asin],
  history: (asin: string, days?: number) => ["products", asin, "history", days],
  notes: (asin: string) => ["products", asin, "notes"],
  eligibilityHistory: (asin: string) => ["products", asin, "eligibility-history"],
  // Extends the key of `eligibilityHistory`, so invalidating that one refreshes both.
  regatingHistory: (asin: string) => ["products", asin, "eligibility-history", "regating"],
  compare: (first: unknown, second?: unknown) => ["products", "compare", first, second],

  // `leads()` means the Amazon lists only, because of the default plane. Use `leadsAll` after a
  // change that affects both planes.
  leads: (query: object = {}, plane: DataPlane = "amazon") => ["leads", plane, query],
  // "one" takes the place of the plane in list keys, so refreshing the lists with `leads()` leaves
  // a single lead untouched. `leadsAll` matches both.
  lead: (id: string, plane: DataPlane) => ["leads", "one", plane, id],
  leadsAll: ["leads"],

  leadTags: ["lead-tags"],
  leadTagUsage: (plane: DataPlane) => ["lead-tags", "usage", plane],

  watchlists: ["watchlists"],
  watchlistsOf: (plane: DataPlane) => ["watchlists", plane],

  // An empty kind also becomes "all", because `||` is used and not `??`. "all" is an ordinary
  // element and no wildcard: `saved()` doesn't match the key of a particular kind.
  saved: (kind?: string) => ["saved-searches", kind || "all"],

  alertRules: ["alerts", "rules"],
  alertRulesOf: (plane: DataPlane) => ["alerts", "rules", plane],

  notifications: ["notifications"],
  // `notificationList({})` matches the Amazon lists but not the summary. A change that affects
  // both needs `notifications`, or a second call.
  notificationList: (query: object, plane: DataPlane = "amazon") => ["notifications", "list", plane, query],
  notificationSummary: (plane: DataPlane = "amazon") => ["notifications", "summary", plane],

  members: ["organization", "members"],
  invitations: ["organization", "invitations"],

  integrations: ["integrations"],
  spapiCheck: ["integrations", "amazon_spapi", "check"],

  sheetsTargets: ["sheets-targets"],

  suppliers: ["suppliers"],

  approvals: ["approvals"],

  // The query comes straight after the family here. `inventory()` matches lists with any query,
  // but not "aging" or "overview", since an object never matches a string.
  inventory: (query: object = {}) => ["inventory", query],
  aging: ["inventory", "aging"],
  inventoryOverview: ["inventory", "overview"],

  costLots: ["finance", "cost-lots"],
  // `costLots` is a prefix of this key, so invalidating it covers the lots of every SKU.
  skuCostLots: (sku: string) => ["finance", "cost-lots", sku],
  pnl: (query: object) => ["finance", "pnl", query],
  daily: (query: object) => ["finance", "daily", query],

  auditLogs: (query: object) => ["audit-logs", query],
  auditActions: ["audit-logs", "actions"],

  dataSources: ["data-sources"],

  brandsAll: ["brands"],
  // "list" and "detail" keep the two kinds of key apart, even for a brand that is itself called
  // "list".
  brands: (query: object = {}) => ["brands", "list", query],
  brand: (brand: string) => ["brands", "detail", brand],

  sellers: (query: object = {}) => ["sellers", "list", query],
  seller: (sellerId: string) => ["sellers", "detail", sellerId],

  subcategories: (query: object = {}) => ["subcategories", query],

  competition: (asin: string) => ["market", "competition", asin],

  business: ["business"],
  businessOverview: (query: object) => ["business", "overview", query],
  businessAnalytics: (query: object) => ["business", "analytics", query],
  businessProducts: (query: object) => ["business", "products", query],
  businessInventory: (query: object) => ["business", "inventory", query],

  keywordLists: ["keywords", "lists"],
  searchTermReports: ["keywords", "reports"],
  keywordGaps: ["keywords", "gaps"],

  workspaces: ["workspaces"],
  workspaceCounts: (plane: DataPlane) => ["workspaces", "counts", plane],

  savedItemsAll: ["saved-items"],
  savedItems: (query: object = {}, plane: DataPlane = "amazon") => ["saved-items", plane, query],

  competitorsAll: ["competitors"],
  competitorStatus: ["competitors", "status"],
  competitors: ["competitors", "list"],
  // `competitors` is this key without the query, so it matches the list under any filter.
  competitorList: (query: object = {}) => ["competitors", "list", query],
  competitorProducts: (query: object = {}) => ["competitors", "products", query],
  competitorEvents: (query: object = {}) => ["competitors", "events", query],
  competitorChecks: ["competitors", "checks"],
  competitorHistory: (id: string, asin: string) => ["competitors", "history", id, asin],
  monitoredAsins: ["competitors", "asins"],
  competitorSettings: ["competitors", "settings"],
  trackedSellers: (query: object = {}) => ["competitors", "tracked", query],
  storefrontSettings: ["competitors", "storefront-settings"],
  trackingOverview: ["competitors", "overview"],
  trackingTags: ["competitors", "tags"],
  storefrontEvents: (query: object = {}) => ["competitors", "storefront-events", query],
  trackedSeller: (id: string) => ["competitors", "detail", id],
  // With only the id, this matches every query for that seller and none for other sellers.
  storefrontAsins: (id: string, query: object = {}) => ["competitors", "storefront-asins", id, query],
  storefrontFeed: (query: object = {}) => ["competitors", "storefront-feed", query],
  storefrontFeedIds: (query: object = {}) => ["competitors", "storefront-feed-ids", query],
  storefrontSnapshots: (id: string) => ["competitors", "storefront-snapshots", id],
  storefrontCompare: (id: string, since?: string | null) => ["competitors", "storefront-compare", id, since],

  // Belongs to the "keepa" family, so `productAll(asin)` doesn't refresh a product's graph.
  keepaGraph: (asin: string, options: object = {}) => ["keepa", "graph", asin, options],

  discoverAll: ["discover"],
  discoverStatus: ["discover", "status"],
  sellerDirectory: (query: object = {}) => ["discover", "directory", query],
  sellerResearch: (sellerId: string) => ["discover", "seller", sellerId],
  // The order of the ids counts: A with B and B with A are two cache entries. Sort them first if
  // they should share one.
  sellerComparison: (sellerIds: readonly string[]) => ["discover", "compare", sellerIds],
  brandProfile: (brand: string) => ["discover", "brand", brand],
  recentBrands: ["discover", "brands", "recent"],
  brandWatchlist: ["discover", "brands", "watchlist"],
  // Each text gets its own entry, so suggestions for "ni" and "nik" don't replace each other.
  brandAutocomplete: (text: string) => ["discover", "brands", "autocomplete", text],

  orders: (limit?: number) => ["orders", limit],

  marketplaces: ["seller", "marketplaces"],

  reviewsAll: ["reviews"],
  reviewOverview: ["reviews", "overview"],
  reviewCampaigns: ["reviews", "campaigns"],
  reviewRequests: (query: object = {}) => ["reviews", "requests", query],
  reviewOrders: (query: object = {}) => ["reviews", "orders", query],
  reviewBlocklist: ["reviews", "blocklist"],
});
