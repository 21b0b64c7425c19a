/*
 * Describes the app's pages as plain data: where each one is, what it is called, which icon it has
 * and how a search can find it. The main pages are grouped into areas, while the inbox, account
 * and search-only pages are flat lists of the same entry type. Nothing here renders or navigates;
 * code that imports the lists does that. A page appears in one list only, so code that needs the
 * whole catalogue has to combine all four, and has to unpack the areas to do so.
 */
import {
  Barcode,
  Bell,
  BellRing,
  Binoculars,
  Bookmark,
  Boxes,
  Calculator,
  ChartLine,
  ChartPie,
  CircleDollarSign,
  Coins,
  Columns3,
  Database,
  Eye,
  FileText,
  FolderTree,
  Hourglass,
  House,
  ListChecks,
  ListPlus,
  LockKeyholeOpen,
  type LucideIcon,
  Package,
  PackageSearch,
  Plug,
  Radar,
  Settings,
  Sparkles,
  Star,
  Store,
  Tags,
  Target,
  Truck,
} from "lucide-react";
import type { PlaneSource } from "#ui/product/data-plane.tsx";

/**
 * One entry of the catalogue. All four lists use this type, so a consumer can treat a page from an
 * area and a search-only page alike. The optional fields can be missing, and a consumer has to
 * handle that: "/calculator", for example, has no `plane`. Keywords are not unique across pages.
 * "keepa" is listed for Product Finder, Integrations and Keepa tokens, so a search for it can
 * match several entries.
 */
export interface CatalogPage {
  /**
   * The path inside the app, starting with a slash. Each path occurs once across the four lists,
   * so it can identify a page. It is typed as a plain string, so the compiler doesn't notice a
   * misspelled path. Note that "/" is a prefix of every other path, and "/inventory" of
   * "/inventory/restock", so a plain prefix comparison can match more than one page.
   */
  href: string;
  /**
   * The page's visible name. Descriptions of other pages can mention it: Product Research and
   * Product Finder point to each other by name, and search-only pages start with the name of the
   * page they belong to. When you rename a page, search for its old name in this list as well.
   */
  label: string;
  /**
   * The icon component itself, not a rendered element, so whoever renders it chooses its size and
   * colour. Icons are shared: Inventory and Restock both use `Boxes`. Don't use one to tell pages
   * apart.
   */
  icon: LucideIcon;
  /** The source of the page's data. Undefined if it uses neither Amazon nor Keepa. */
  plane?: PlaneSource;
  /**
   * Whole sentences for the user, ending in a full stop. For search-only pages, the text starts
   * with the parent page and a colon, as in "Inventory: bundles made from your own SKUs.", because
   * such a page is listed without its parent.
   */
  description: string;
  /** Other search terms for the page, in lower case. */
  keywords: string[];
  /** Indents the page below the previous one. */
  child?: boolean;
  /** The name of the page's group. Only set in the list for searching. */
  area?: string;
}

/**
 * A named group of main pages. The pages inside don't repeat the group's name in their own `area`
 * field, so code that flattens the groups into one list has to copy `label` over if it wants to
 * keep it.
 */
export interface PageArea {
  /**
   * Names the group, not a page. It can differ from the labels inside: the "Home" area contains a
   * page called "Overview".
   */
  label: string;
  /**
   * In the list below, each area uses the icon of one of its own pages. Research, for example,
   * shares `PackageSearch` with Product Research. If you change that page's icon, decide whether
   * the area should follow.
   */
  icon: LucideIcon;
  /**
   * Sums up the pages in `items` in words, so it doesn't follow when they change. Inventory &
   * Fulfillment names inventory, shipments, listings and selling approvals, which are its four
   * pages in order. Update the text when you add, move or remove a page.
   */
  summary: string;
  /**
   * An array, so the pages keep the order in which they are written. An area can have a single
   * page, as Home does.
   */
  items: CatalogPage[];
}

/**
 * The main pages, from the start page through research, stock and pricing to reports. The arrays
 * are shared by everything that imports them, so copy them before sorting or filtering in place.
 * Subpages such as "/repricer/strategies" don't belong here; they are in `EXTRA_PAGES`. Similar
 * pages are told apart by their descriptions: Alert rules holds the rules, while Notifications, in
 * `INBOX_PAGES`, shows the resulting messages.
 */
export const PAGE_AREAS: PageArea[] = [
  {
    label: "Home",
    icon: House,
    summary: "Where the day starts: your setup, the day's figures and what is waiting for you.",
    items: [
      {
        href: "/",
        label: "Overview",
        icon: House,
        description: "Your setup checklist, pipeline and alerts at a glance.",
        keywords: ["overview", "dashboard", "start"],
      },
    ],
  },
  {
    label: "Research",
    icon: PackageSearch,
    summary:
      "Find products and look closely before you commit: products, leads, markets, sellers, brands and categories, and the profit on any price.",
    items: [
      {
        href: "/research",
        label: "Product Research",
        icon: PackageSearch,
        plane: "amazon",
        description:
          "Research one product: look up an ASIN, UPC, EAN, ISBN, model number or keyword and see profit, fees and risks. To find products, use Product Finder.",
        keywords: ["asin", "search", "upc", "isbn", "ean", "model", "research a product", "look up"],
      },
      {
        href: "/keepa",
        label: "Product Finder",
        icon: Binoculars,
        plane: "keepa",
        description:
          "Find products to sell: filter the catalog, browse best sellers by category or scan price drops (Keepa). To look closely at one product, use Product Research.",
        keywords: [
          "keepa",
          "keepa research",
          "find products",
          "best sellers",
          "price drop",
          "deals",
          "product finder",
          "filter",
          "bsr",
          "history",
        ],
      },
      {
        href: "/leads",
        label: "Leads",
        icon: Target,
        plane: "both",
        description: "Products you're considering, from research to purchase.",
        keywords: ["pipeline", "export"],
      },
      {
        href: "/market",
        label: "Market Analysis",
        icon: ChartLine,
        plane: "amazon",
        description: "Buy Box and competition for any ASIN, keyword analysis and search term reports.",
        keywords: ["buy box", "featured offer", "competition", "keywords", "search terms", "brand analytics"],
      },
      {
        href: "/calculator",
        label: "Profit Calculator",
        icon: Calculator,
        description: "Work out profit and ROI for any price and cost.",
        keywords: ["profit", "roi", "fees", "calculator"],
      },
      {
        href: "/sellers",
        label: "Sellers",
        icon: Store,
        plane: "both",
        description: "Find Amazon sellers by name, ID, brand or category, and research what they sell.",
        keywords: ["seller", "competitor", "storefront", "seller id", "discover", "seller finder"],
      },
      {
        href: "/brands",
        label: "Brands",
        icon: Tags,
        plane: "both",
        description:
          "Search and research Amazon brands, including brands you've never seen: products, sellers, pricing and opportunity.",
        keywords: ["brand", "database", "smartscout", "opportunity", "discover", "watchlist"],
      },
      {
        href: "/subcategories",
        label: "Subcategories",
        icon: FolderTree,
        plane: "amazon",
        description: "Explore categories and subcategories down to brands and products.",
        keywords: ["category", "subcategory", "niche", "bsr"],
      },
    ],
  },
  {
    label: "Inventory & Fulfillment",
    icon: Truck,
    summary: "Your stock and getting it to Amazon: inventory, shipments, listings and selling approvals.",
    items: [
      {
        href: "/inventory",
        label: "Inventory",
        icon: Boxes,
        plane: "amazon",
        description: "FBA and FBM stock, costs and value, restock plan, bundles and aged inventory.",
        keywords: ["stock", "restock", "bundles", "fbm", "buy cost"],
      },
      {
        href: "/shipments",
        label: "Shipments",
        icon: Truck,
        plane: "amazon",
        description:
          "Plan FBA shipments: add products, pack boxes, confirm with Amazon, print labels and track check-in.",
        keywords: ["fba", "inbound", "shipment", "boxes", "labels", "fnsku", "send to amazon"],
      },
      {
        href: "/listings",
        label: "Listings",
        icon: ListPlus,
        plane: "amazon",
        description:
          "Create FBA and FBM offers, upload them in bulk, and track Amazon's processing and issues.",
        keywords: ["listing", "offer", "sku", "create listing", "bulk", "csv", "price"],
      },
      {
        href: "/ungating",
        label: "Ungating",
        icon: LockKeyholeOpen,
        plane: "amazon",
        description: "Track approvals for restricted brands and categories.",
        keywords: ["approval", "ungate", "restricted", "eligibility"],
      },
    ],
  },
  {
    label: "Monitoring & Pricing",
    icon: Radar,
    summary:
      "Watch the market over time and price to it: tracked sellers, watchlists, alert rules, the repricer and review requests.",
    items: [
      {
        href: "/competitors",
        label: "Seller Tracking",
        icon: Radar,
        plane: "both",
        description:
          "Track sellers' storefronts: new products, removals, price and catalogue changes, with per-seller alerts.",
        keywords: ["competitor", "seller", "track", "storefront", "bulk", "alerts"],
      },
      {
        href: "/watchlists",
        label: "Watchlists",
        icon: Eye,
        plane: "both",
        description: "Products you're keeping an eye on.",
        keywords: ["watch", "track"],
      },
      {
        href: "/alerts",
        label: "Alert rules",
        icon: BellRing,
        plane: "both",
        description:
          "Rules that notify you about price, rank and stock changes, and about sellers' offers on products you choose.",
        keywords: [
          "alerts",
          "notifications",
          "rules",
          "seller activity",
          "offer watch",
          "seller alert",
          "offers",
        ],
      },
      {
        href: "/repricer",
        label: "Repricer",
        icon: CircleDollarSign,
        plane: "amazon",
        description:
          "Reprice Amazon and Walmart listings: strategies, the Profit optimiser, priority repricing, workflows, Buy Box and profit analytics.",
        keywords: [
          "repricer",
          "reprice",
          "buy box",
          "price",
          "strategy",
          "maven",
          "hyperdrive",
          "walmart",
          "min max",
        ],
      },
      {
        href: "/reviews",
        label: "Review requests",
        icon: Star,
        plane: "amazon",
        description: "Amazon's standard review request for your orders, by campaign or one order at a time.",
        keywords: ["review", "feedback", "solicitation", "request a review", "campaign"],
      },
    ],
  },
  {
    label: "Business & Reports",
    icon: ChartPie,
    summary: "How the business is doing: sales, profit, costs, cash and reports.",
    items: [
      {
        href: "/profit-analytics",
        label: "Profit Analytics",
        icon: ChartPie,
        plane: "amazon",
        description:
          "Your seller account at a glance and in detail: revenue, profit, fees, orders, products, payouts and cash.",
        keywords: [
          "pnl",
          "settlement",
          "cash",
          "finance",
          "sales",
          "profit",
          "orders",
          "revenue",
          "fees",
          "dashboard",
          "da ziviri vovirere",
          "business",
        ],
      },
      {
        href: "/reports",
        label: "Reports",
        icon: FileText,
        description:
          "Seller, product, inventory, brand, category and competition reports; CSV, Excel and PDF.",
        keywords: ["report", "export", "pdf", "xlsx", "csv"],
      },
    ],
  },
];

/**
 * A flat list without a group label or summary, so code that expects a `PageArea` can't take it as
 * it is. Some keywords overlap with the main pages on purpose of meaning: "alerts" is listed for
 * Notifications, but also for Alert rules and Seller Tracking, so a search for it has to cope with
 * several results.
 */
export const INBOX_PAGES: CatalogPage[] = [
  {
    href: "/notifications",
    label: "Notifications",
    icon: Bell,
    description: "Alerts and messages for your workspace.",
    keywords: ["inbox", "alerts"],
  },
  {
    href: "/saved",
    label: "Saved Research",
    icon: Bookmark,
    plane: "both",
    description:
      "Saved brands, sellers, products, categories, searches and reports, in shared or private workspaces.",
    keywords: ["saved", "workspace", "collections", "bookmarks"],
  },
  {
    href: "/assistant",
    label: "Assistant",
    icon: Sparkles,
    plane: "both",
    description: "Ask questions about your data in plain language.",
    keywords: ["ai", "chat", "ask", "help"],
  },
];

/**
 * Another flat list. Settings also carries keywords for some of its subpages, such as "keepa
 * tokens" and "sku formats", which have entries of their own in `EXTRA_PAGES`. A search for "keepa
 * tokens" can therefore find both the general page and the exact one. Integrations has no `plane`
 * although it connects Amazon and Keepa, because that field is about where a page's own data comes
 * from.
 */
export const ACCOUNT_PAGES: CatalogPage[] = [
  {
    href: "/integrations",
    label: "Integrations",
    icon: Plug,
    description: "Connect Amazon, Keepa, Google Sheets, Discord and email.",
    keywords: ["keepa", "sp-api", "discord", "bedrock", "email"],
  },
  {
    href: "/settings",
    label: "Settings",
    icon: Settings,
    description:
      "Targets, costs, team, notifications, Repricer settings, SKU formats, Keepa tokens, data sources and account.",
    keywords: [
      "thresholds",
      "account",
      "theme",
      "notifications",
      "data sources",
      "repricer settings",
      "sku formats",
      "keepa tokens",
    ],
  },
];

/** Pages that can only be found by searching. */
export const EXTRA_PAGES: CatalogPage[] = [
  {
    href: "/ungating/batches",
    label: "Bulk eligibility checks",
    icon: ListChecks,
    plane: "amazon",
    description:
      "Ungating: check selling eligibility for many products at once, from Inventory or a list of ASINs.",
    keywords: ["bulk", "eligibility", "ungating", "restricted", "approval", "check asins"],
  },
  {
    href: "/inventory/restock",
    label: "Restock",
    icon: Boxes,
    plane: "amazon",
    description: "Inventory: what to reorder and when, from sales velocity and stock on hand.",
    keywords: ["reorder", "restock", "velocity", "days of cover"],
  },
  {
    href: "/inventory/aging",
    label: "Inventory aging",
    icon: Hourglass,
    plane: "amazon",
    description: "Inventory: aged stock and the storage fees it is heading for.",
    keywords: ["aged", "aging", "long-term storage"],
  },
  {
    href: "/inventory/bundles",
    label: "Bundles",
    icon: Package,
    plane: "amazon",
    description: "Inventory: bundles made from your own SKUs.",
    keywords: ["bundle", "kit", "multipack"],
  },
  {
    href: "/research/compare",
    label: "Compare products",
    icon: Columns3,
    description: "Product Research: compare products side by side.",
    keywords: ["compare", "side by side"],
  },
  {
    href: "/sellers/compare",
    label: "Compare sellers",
    icon: Columns3,
    description: "Sellers: compare sellers side by side.",
    keywords: ["compare", "sellers", "competitors"],
  },
  {
    href: "/repricer/strategies",
    label: "Repricer strategies",
    icon: CircleDollarSign,
    plane: "amazon",
    description: "Repricer: the rules that set your prices.",
    keywords: ["strategy", "min max", "rules"],
  },
  {
    href: "/repricer/workflows",
    label: "Repricer workflows",
    icon: CircleDollarSign,
    plane: "amazon",
    description: "Repricer: scheduled and automatic workflows.",
    keywords: ["workflow", "schedule", "automation"],
  },
  {
    href: "/repricer/analytics",
    label: "Repricer analytics",
    icon: ChartLine,
    plane: "amazon",
    description: "Repricer: Buy Box share and profit from repricing.",
    keywords: ["analytics", "buy box share"],
  },
  {
    href: "/settings/notifications",
    label: "Notification settings",
    icon: Bell,
    description: "Settings: how and where you are notified (email, Discord, in the app).",
    keywords: ["email", "discord", "digest"],
  },
  {
    href: "/settings/repricer",
    label: "Repricer settings",
    icon: Settings,
    description: "Settings: the repricer's defaults and connected marketplaces.",
    keywords: ["repricer"],
  },
  {
    href: "/settings/sku-formats",
    label: "SKU formats",
    icon: Barcode,
    description: "Settings: how new SKUs are named.",
    keywords: ["sku", "template", "format"],
  },
  {
    href: "/settings/keepa-tokens",
    label: "Keepa tokens",
    icon: Coins,
    description: "Settings: your Keepa token balance and what spends it.",
    keywords: ["keepa", "tokens", "budget"],
  },
  {
    href: "/settings/data-sources",
    label: "Data sources",
    icon: Database,
    description: "Settings: where each figure comes from and which sources are on.",
    keywords: ["providers", "licences"],
  },
  {
    href: "/settings/audit-log",
    label: "Audit log",
    icon: Database,
    description: "Settings: who changed what in this workspace.",
    keywords: ["audit", "history", "log"],
  },
];
