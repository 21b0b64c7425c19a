/** The source of every figure in the product. */
import type { DataSourceRow } from "#core/api/records/settings.ts";

type Origin = Omit<DataSourceRow, "feature" | "metric" | "freshness" | "coverage">;

const amazon = (klass: string, retention: string) => (operation: string, role: string) => ({
  klass,
  source: "Amazon SP-API",
  operation,
  authorization: `Your seller account, with the ${role} role`,
  retention,
  redistribution: "Members of this workspace only",
  cost: "Free, within Amazon's request limits",
});
const account = amazon("actual", "Until the workspace is deleted");
const market = amazon("public", "Set by your data retention");

const keepa = (operation: string): Origin => ({
  klass: "licensed",
  source: "Keepa",
  operation,
  authorization: "Zanquill's Keepa license",
  retention: "Cached for a short time",
  redistribution: "For your own research; not to be resold or published",
  cost: "Keepa tokens, from your daily budget",
});

const own = (klass: string, retention: string) => (source: string) => ({
  klass,
  source,
  operation: null,
  authorization: null,
  retention,
  redistribution: "Yours to export",
  cost: "Free",
});
const estimate = own("estimate", "Not stored: calculated when shown");
const observed = own("history", "Set by your data retention")("Your workspace's SP-API lookups");
const entered = own("actual", "Until you delete it")("What your team enters or imports");
const none = { ...own("unavailable", "Nothing is stored")("None"), redistribution: "Nothing to share" };

const ON_LOOKUP = "When you look it up";
const ON_CHANGE = "Updated with its inputs";
const DAILY = "Daily, and when you sync";

const FEATURES: Record<string, [metric: string, Origin, freshness: string | null, coverage: string][]> = {
  "Product research": [
    [
      "Title, brand and size",
      market("getCatalogItem", "Product Listing"),
      ON_LOOKUP,
      "Any product in your marketplace",
    ],
    ["Sales rank", market("getCatalogItem", "Product Listing"), ON_LOOKUP, "Products that Amazon ranks"],
    ["Buy Box price and offers", market("getItemOffers", "Pricing"), ON_LOOKUP, "The 20 lowest offers"],
    ["Amazon fees", market("getMyFeesEstimates", "Pricing"), ON_LOOKUP, "Referral and FBA fees at one price"],
    [
      "Profit, ROI and Max Cost",
      estimate("SP-API fees and your targets and costs"),
      ON_CHANGE,
      "Products with a price and fees",
    ],
    ["Observed price and rank", observed, "Grows with every lookup", "Only the times someone looked it up"],
    ["Other sellers' exact sales", none, null, "Amazon doesn't disclose them"],
  ],
  "Eligibility and IP risk": [
    [
      "Selling eligibility",
      account("getListingsRestrictions", "Product Listing"),
      "When checked",
      "Your account, one product at a time",
    ],
    [
      "Eligibility history",
      { ...observed, retention: "Until the workspace is deleted" },
      "Grows with every check",
      "Products that your team checked",
    ],
    ["IP risk", estimate("Keepa seller history"), ON_CHANGE, "Warning signs, not legal advice"],
    ["Complaints against other sellers", none, null, "Amazon only tells the affected seller"],
  ],
  "Keepa analysis": [
    [
      "Price and rank history",
      keepa("product"),
      "Up to an hour old",
      "From the day Keepa started tracking a product",
    ],
    ["Buy Box share", keepa("product"), "Up to an hour old", "Days when Keepa checked the offers"],
    ["Monthly sales", estimate("Keepa sales rank history"), ON_CHANGE, "Products with a rank"],
    ["Product Finder results", keepa("query"), "When you search", "Products that Keepa tracks"],
    ["Best sellers", keepa("bestsellers"), "Daily", "Any category"],
    ["Price drops", keepa("deal"), "When you search", "Products that Keepa tracks"],
  ],
  "Sellers and brands": [
    ["Seller rating and address", keepa("seller"), ON_LOOKUP, "Sellers that Keepa has seen"],
    ["Storefront products", keepa("seller"), "At each check", "May lack a seller's newest products"],
    ["Sellers of a brand", observed, "Grows with every lookup", "Products that your team researched"],
    ["Other sellers' suppliers and costs", none, null, "Not public"],
  ],
  Inventory: [
    [
      "Units in stock and inbound",
      account("getInventorySummaries", "Amazon Fulfillment"),
      DAILY,
      "All your FBA SKUs",
    ],
    [
      "Age of stock",
      account("Inventory planning report", "Amazon Fulfillment"),
      DAILY,
      "Available FBA units",
    ],
    ["Buy costs", entered, "As entered", "SKUs with a cost lot"],
    ["Restock quantity", estimate("SP-API sales and your lead times"), ON_CHANGE, "SKUs with recent sales"],
  ],
  "Listings and repricer": [
    ["Your offers", account("getListingsItem", "Product Listing"), DAILY, "All your SKUs"],
    [
      "Competing prices",
      market("getItemOffers", "Pricing"),
      "At each repricing run",
      "Listings that you reprice",
    ],
  ],
  "FBA shipments": [
    [
      "Placement and transport fees",
      account("listPlacementOptions", "Amazon Fulfillment"),
      "When Amazon offers them",
      "Plans sent to Amazon",
    ],
    [
      "Units received",
      account("getShipment", "Amazon Fulfillment"),
      "When you refresh",
      "Confirmed shipments",
    ],
  ],
  "Profit and reports": [
    [
      "Orders",
      account("getOrders", "Inventory and Order Tracking"),
      DAILY,
      "Without buyers' names or addresses",
    ],
    [
      "Sales, fees and refunds",
      account("listTransactions", "Finance and Accounting"),
      "About two days behind",
      "What Amazon has posted",
    ],
    [
      "Payouts",
      account("Settlement report", "Finance and Accounting"),
      "Every two weeks",
      "Closed settlements",
    ],
    [
      "Net profit",
      estimate("SP-API transactions and your buy costs"),
      ON_CHANGE,
      "Sells the oldest lot first",
    ],
  ],
  "Review requests": [
    [
      "Request status",
      account("createProductReviewAndSellerFeedbackSolicitation", "Buyer Solicitation"),
      "When sent or re-checked",
      "Orders within Amazon's window",
    ],
    ["Who wrote a review", none, null, "Amazon doesn't tie reviews to orders"],
  ],
};

export const DATA_SOURCES: DataSourceRow[] = Object.entries(FEATURES).flatMap(([feature, metrics]) =>
  metrics.map(([metric, origin, freshness, coverage]) => ({
    feature,
    metric,
    ...origin,
    freshness,
    coverage,
  })),
);
