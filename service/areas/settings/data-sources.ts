/** The source of every figure in the product. */
import type { DataSourceRow } from "#core/api/records/settings.ts";

/**
 * The part of a row that depends on where a figure comes from. The four omitted fields differ by
 * figure and are added when `DATA_SOURCES` is built, so one origin can serve several rows.
 */
type Origin = Omit<DataSourceRow, "feature" | "metric" | "freshness" | "coverage">;

/** Data about the user's own business, such as orders. */
const createSellerOrigin = (operation: string, role: string): Origin => ({
  klass: "actual",
  source: "Amazon SP-API",
  operation,
  authorization: `Your seller account, with the ${role} role`,
  retention: "Until the workspace is deleted",
  redistribution: "Members of this workspace only",
  cost: "Free, within Amazon's request limits",
});

/** Data about products and offers, which is the same for every seller. */
const createMarketplaceOrigin = (operation: string, role: string): Origin => ({
  ...createSellerOrigin(operation, role),
  klass: "public",
  retention: "Set by your data retention",
});

/**
 * Only the operation differs between Keepa figures. The license, the limits on sharing and the
 * token cost apply to them all, so a change here reaches every Keepa row.
 */
const createKeepaOrigin = (operation: string): Origin => ({
  klass: "licensed",
  source: "Keepa",
  operation,
  authorization: "Zanquill's Keepa license",
  retention: "Cached for a short time",
  redistribution: "For your own research; not to be resold or published",
  cost: "Keepa tokens, from your daily budget",
});

/**
 * For data that the product holds or works out itself. No outside operation or authorization is
 * involved, so both are null, and the user may export it at no cost. The class, source and
 * retention are left to the caller, because they differ between observed, entered and calculated
 * data.
 */
const createOwnOrigin = ({
  klass,
  source,
  retention,
}: Pick<Origin, "klass" | "source" | "retention">): Origin => ({
  klass,
  source,
  operation: null,
  authorization: null,
  retention,
  redistribution: "Yours to export",
  cost: "Free",
});

/**
 * The source names the inputs of the calculation, such as fees and costs, rather than a single
 * service. The class is always `estimate`, even when some inputs are actual figures, and nothing
 * is stored, so retention needs no parameter.
 */
const createCalculatedOrigin = (source: string): Origin =>
  createOwnOrigin({ klass: "estimate", source, retention: "Not stored: calculated when shown" });

/**
 * Amazon's public data as this workspace happened to see it, so it has gaps wherever nobody
 * looked. The eligibility history copies this origin but replaces its retention, because those
 * checks are kept until the workspace is deleted.
 */
const observedData = createOwnOrigin({
  klass: "history",
  source: "Your workspace's SP-API lookups",
  retention: "Set by your data retention",
});

/**
 * Has the class `actual`, like the data from the seller's own account, but it is only as accurate
 * as what people type in or import.
 */
const enteredData = createOwnOrigin({
  klass: "actual",
  source: "What your team enters or imports",
  retention: "Until you delete it",
});

/**
 * Lists figures that can't be had, so that users learn why instead of searching for them. Rows
 * with this origin have a null freshness, and their coverage gives the reason. The redistribution
 * is replaced because there is nothing to export.
 */
const unavailableData: Origin = {
  ...createOwnOrigin({ klass: "unavailable", source: "None", retention: "Nothing is stored" }),
  redistribution: "Nothing to share",
};

/**
 * These labels are shared by several rows, so that the same schedule is worded the same way
 * everywhere. This one suits figures that are fetched on demand, from Amazon or Keepa.
 */
const ON_LOOKUP = "When you look it up";
/**
 * Used by every calculated figure: it has no schedule of its own and is as fresh as the data
 * behind it.
 */
const ON_CHANGE = "Updated with its inputs";
/**
 * For data from the seller's own account that is synced in the background, unlike the figures that
 * are fetched when someone looks them up.
 */
const DAILY = "Daily, and when you sync";

/**
 * Groups the figures by feature, and both levels are in the order in which the rows come out. Each
 * entry is read by position: metric, origin, freshness, coverage. The last two are both text, so
 * the compiler won't notice if they are swapped. Feature names are plain strings, so a misspelled
 * one simply becomes another feature. A new figure needs just one more entry here.
 */
const FEATURES: Record<string, [metric: string, Origin, freshness: string | null, coverage: string][]> = {
  "Product research": [
    [
      "Title, brand and size",
      createMarketplaceOrigin("getCatalogItem", "Product Listing"),
      ON_LOOKUP,
      "Any product in your marketplace",
    ],
    [
      "Sales rank",
      createMarketplaceOrigin("getCatalogItem", "Product Listing"),
      ON_LOOKUP,
      "Products that Amazon ranks",
    ],
    [
      "Buy Box price and offers",
      createMarketplaceOrigin("getItemOffers", "Pricing"),
      ON_LOOKUP,
      "The 20 lowest offers",
    ],
    [
      "Amazon fees",
      createMarketplaceOrigin("getMyFeesEstimates", "Pricing"),
      ON_LOOKUP,
      "Referral and FBA fees at one price",
    ],
    [
      "Profit, ROI and Max Cost",
      createCalculatedOrigin("SP-API fees and your targets and costs"),
      ON_CHANGE,
      "Products with a price and fees",
    ],
    [
      "Observed price and rank",
      observedData,
      "Grows with every lookup",
      "Only the times someone looked it up",
    ],
    ["Other sellers' exact sales", unavailableData, null, "Amazon doesn't disclose them"],
  ],
  "Eligibility and IP risk": [
    [
      "Selling eligibility",
      createSellerOrigin("getListingsRestrictions", "Product Listing"),
      "When checked",
      "Your account, one product at a time",
    ],
    [
      "Eligibility history",
      { ...observedData, retention: "Until the workspace is deleted" },
      "Grows with every check",
      "Products that your team checked",
    ],
    ["IP risk", createCalculatedOrigin("Keepa seller history"), ON_CHANGE, "Warning signs, not legal advice"],
    ["Complaints against other sellers", unavailableData, null, "Amazon only tells the affected seller"],
  ],
  "Keepa analysis": [
    [
      "Price and rank history",
      createKeepaOrigin("product"),
      "Up to an hour old",
      "From the day Keepa started tracking a product",
    ],
    [
      "Buy Box share",
      createKeepaOrigin("product"),
      "Up to an hour old",
      "Days when Keepa checked the offers",
    ],
    ["Monthly sales", createCalculatedOrigin("Keepa sales rank history"), ON_CHANGE, "Products with a rank"],
    ["Product Finder results", createKeepaOrigin("query"), "When you search", "Products that Keepa tracks"],
    ["Best sellers", createKeepaOrigin("bestsellers"), "Daily", "Any category"],
    ["Price drops", createKeepaOrigin("deal"), "When you search", "Products that Keepa tracks"],
  ],
  "Sellers and brands": [
    ["Seller rating and address", createKeepaOrigin("seller"), ON_LOOKUP, "Sellers that Keepa has seen"],
    [
      "Storefront products",
      createKeepaOrigin("seller"),
      "At each check",
      "May lack a seller's newest products",
    ],
    ["Sellers of a brand", observedData, "Grows with every lookup", "Products that your team researched"],
    ["Other sellers' suppliers and costs", unavailableData, null, "Not public"],
  ],
  Inventory: [
    [
      "Units in stock and inbound",
      createSellerOrigin("getInventorySummaries", "Amazon Fulfillment"),
      DAILY,
      "All your FBA SKUs",
    ],
    [
      "Age of stock",
      createSellerOrigin("Inventory planning report", "Amazon Fulfillment"),
      DAILY,
      "Available FBA units",
    ],
    ["Buy costs", enteredData, "As entered", "SKUs with a cost lot"],
    [
      "Restock quantity",
      createCalculatedOrigin("SP-API sales and your lead times"),
      ON_CHANGE,
      "SKUs with recent sales",
    ],
  ],
  "Listings and repricer": [
    ["Your offers", createSellerOrigin("getListingsItem", "Product Listing"), DAILY, "All your SKUs"],
    [
      "Competing prices",
      createMarketplaceOrigin("getItemOffers", "Pricing"),
      "At each repricing run",
      "Listings that you reprice",
    ],
  ],
  "FBA shipments": [
    [
      "Placement and transport fees",
      createSellerOrigin("listPlacementOptions", "Amazon Fulfillment"),
      "When Amazon offers them",
      "Plans sent to Amazon",
    ],
    [
      "Units received",
      createSellerOrigin("getShipment", "Amazon Fulfillment"),
      "When you refresh",
      "Confirmed shipments",
    ],
  ],
  "Profit and reports": [
    [
      "Orders",
      createSellerOrigin("getOrders", "Inventory and Order Tracking"),
      DAILY,
      "Without buyers' names or addresses",
    ],
    [
      "Sales, fees and refunds",
      createSellerOrigin("listTransactions", "Finance and Accounting"),
      "About two days behind",
      "What Amazon has posted",
    ],
    [
      "Payouts",
      createSellerOrigin("Settlement report", "Finance and Accounting"),
      "Every two weeks",
      "Closed settlements",
    ],
    [
      "Net profit",
      createCalculatedOrigin("SP-API transactions and your buy costs"),
      ON_CHANGE,
      "Sells the oldest lot first",
    ],
  ],
  "Review requests": [
    [
      "Request status",
      createSellerOrigin("createProductReviewAndSellerFeedbackSolicitation", "Buyer Solicitation"),
      "When sent or re-checked",
      "Orders within Amazon's window",
    ],
    ["Who wrote a review", unavailableData, null, "Amazon doesn't tie reviews to orders"],
  ],
};

/**
 * Flattens the groups into one row per figure, once, when the module loads. For example, "Buy Box
 * share" under "Keepa analysis" becomes a row with that feature and metric, class `licensed`,
 * source "Keepa", operation `product`, and its own freshness and coverage. The origin is spread
 * into each row, so rows that share an origin remain separate objects. No field of an origin has
 * the same name as the others, so nothing is overwritten.
 */
export const DATA_SOURCES: DataSourceRow[] = Object.entries(FEATURES).flatMap(([feature, metrics]) =>
  metrics.map(([metric, origin, freshness, coverage]) => ({
    feature,
    metric,
    ...origin,
    freshness,
    coverage,
  })),
);
