/*
 * Holds the texts that describe each report type and the groups that the types are listed in. The
 * type names are the link between the two tables and the options defined for each report.
 */
import type { ReportType } from "../report-definition.ts";

/**
 * The Record type makes TypeScript reject a missing or misspelled report type, so a lookup by type
 * needs no fallback.
 */
export const REPORT_CATALOGUE: Record<ReportType, { label: string; description: string }> = {
  seller_performance: {
    label: "Seller performance",
    description: "Revenue, profit, fees, orders and daily trend for your account.",
  },
  product_profitability: {
    label: "Product profitability",
    description: "Profit, margin, ROI and return rate per SKU.",
  },
  inventory: {
    label: "Inventory",
    description: "FBA stock, days of supply, restock quantities and aged units.",
  },
  brand: {
    label: "Brand research",
    description: "Opportunity score, products and observed sellers for one brand.",
  },
  category: {
    label: "Category analysis",
    description: "Subcategories, brands and price spread in a category.",
  },
  competition: {
    label: "Competition",
    description: "Offers, Amazon presence and opportunity for chosen ASINs.",
  },
  sourcing: { label: "Leads pipeline", description: "Your leads and where they are in your pipeline." },
  price_history: {
    label: "Historical price analysis",
    description: "Observed Featured Offer prices, offers and ranks (180 days).",
  },
  comparison: { label: "Product comparison", description: "Side-by-side observed data for up to 50 ASINs." },
};

/**
 * TypeScript checks the names here but not that the list is complete, so a new type must be added
 * by hand. At present each type is in exactly one group.
 */
export const REPORT_GROUPS: { title: string; note: string; types: ReportType[] }[] = [
  {
    title: "Your Amazon account",
    note: "From your own seller data.",
    types: ["seller_performance", "product_profitability", "inventory"],
  },
  {
    title: "Market research",
    note: "From products your workspace has observed.",
    types: ["brand", "category", "competition", "sourcing", "price_history", "comparison"],
  },
];
