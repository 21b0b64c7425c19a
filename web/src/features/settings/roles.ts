/*
 * Holds the wording and the data that explain the workspace roles: their names, a summary of each,
 * and a list of rights with the lowest role that has them. `CAPABILITIES` is one flat object whose
 * keys begin with an area, and `createArea` picks out the entries of one area by that prefix.
 * `CAPABILITY_AREAS` does this for each area while the module loads, so `CAPABILITIES` and
 * `createArea` have to be defined before it. Everything here is plain data for display and lookup;
 * no function in it checks a user's permission.
 */
import type { WorkspaceRole } from "#core/api/records/account.ts";

/**
 * The `Record` type requires a label for each role, so adding a role to `WorkspaceRole` doesn't
 * compile until it has a name here.
 */
export const ROLE_LABELS: Record<WorkspaceRole, string> = {
  viewer: "Viewer",
  analyst: "Analyst",
  admin: "Admin",
  owner: "Owner",
};

/**
 * These summaries are written by hand and not derived from `CAPABILITIES`, so the two have to be
 * kept in step. If "listings.submit" moved from admin to analyst, for example, the analyst's
 * "never changes anything at Amazon" would no longer be true.
 */
export const ROLE_DESCRIPTIONS: Record<WorkspaceRole, string> = {
  viewer: "Sees everything, researches products, changes nothing.",
  analyst: "Day-to-day work and reads from Amazon; never changes anything at Amazon.",
  admin: "Changes things at Amazon, plus members, billing and connections.",
  owner: "Everything, plus ownership and deleting the organization.",
};

/**
 * One right, as a row in its area. It names a single role, so code that shows which roles have the
 * right must work out the higher ones from the ranking: a `minRole` of "analyst" also covers
 * admins and owners, but not viewers.
 */
export interface CapabilityRow {
  /**
   * The text for people. The row doesn't contain its `CAPABILITIES` key, so code that gets only a
   * row can't tell which "area.action" it stands for.
   */
  label: string;
  /** The lowest role with this right. */
  minRole: WorkspaceRole;
  /**
   * Null if there's nothing to add. `defineCapability` fills that in, so the field is present in
   * each row.
   */
  note: string | null;
}

/**
 * A titled group of rights, built by `createArea`.
 */
export interface CapabilityArea {
  /**
   * The part of the capability keys before the dot, such as "team" for "team.see". It has to match
   * exactly, including the underscore in "sourcing_settings".
   */
  key: string;
  title: string;
  /**
   * Applies to the whole area, while a row's own note explains just that right.
   */
  note: string | null;
  /**
   * In the order in which `CAPABILITIES` lists them. The list is empty if no key has the area's
   * prefix.
   */
  capabilities: CapabilityRow[];
}

/**
 * Builds a row from positional arguments, with the role before the text.
 * `defineCapability("viewer", "Preview a SKU template")` gives a row with that label, the
 * `minRole` "viewer" and the note null. Because the parameter is typed as `WorkspaceRole`, a
 * misspelt role in the list below doesn't compile.
 */
const defineCapability = (
  minRole: WorkspaceRole,
  label: string,
  note: string | null = null,
): CapabilityRow => ({
  label,
  minRole,
  note,
});

/**
 * The lowest role for each "area.action". The service's routes use the same list, so the page shows what the service
 * checks.
 */
export const CAPABILITIES = {
  "inventory.see": defineCapability("viewer", "See stock, costs, aging, restock and export CSV"),
  "inventory.marketplaces": defineCapability("viewer", "See the connected account's marketplaces"),
  "inventory.edit": defineCapability(
    "analyst",
    "Change preferences, SKU settings, bundles, hidden SKUs and buy costs (incl. CSV imports)",
  ),
  "inventory.sync": defineCapability(
    "analyst",
    "Sync inventory, aging and listings reports from Amazon (reads)",
  ),

  "ungating.see": defineCapability(
    "viewer",
    "See eligibility results, bulk-check history, approval records and documents; export CSV",
  ),
  "ungating.check_table": defineCapability(
    "viewer",
    'Eligibility of a table\'s products (Seller Tracking products, Brands page; checked by itself for rows in view, "Recheck" on demand, up to 25 at a time)',
    "Product research on Amazon is open to every member, like search and analysis.",
  ),
  "ungating.bulk_check": defineCapability(
    "analyst",
    "Run and delete bulk eligibility checks from Inventory or a pasted list",
  ),
  "ungating.approvals": defineCapability(
    "analyst",
    "Track approval applications: records, checklists, documents, the invoice workflow",
    "Zanquill never submits applications or creates documents; Amazon decides.",
  ),

  "shipments.see": defineCapability("viewer", "See shipment plans, labels and bills of lading"),
  "shipments.plan": defineCapability(
    "analyst",
    "Plan shipments: plans, items, boxes, defaults, label settings, cost lots",
  ),
  "shipments.read": defineCapability(
    "analyst",
    "Read from Amazon: import shipments, refresh status, labels, bills of lading, prep details",
  ),
  "shipments.send": defineCapability(
    "admin",
    "Send to Amazon: create, packing, placement, transport, delivery window, tracking, cancel",
  ),

  "listings.see": defineCapability(
    "viewer",
    "See listings, drafts, submissions, batches, templates and Buy Box data",
  ),
  "listings.preview_template": defineCapability("viewer", "Preview a SKU template"),
  "listings.prepare": defineCapability(
    "analyst",
    "Prepare listings: drafts, bulk batches, own-listings import, catalog and type lookups",
  ),
  "listings.validate": defineCapability(
    "analyst",
    "Validate an offer or a price change with Amazon (preview, nothing changes)",
  ),
  "listings.submit": defineCapability("admin", "Submit an offer or a price change to Amazon"),
  "listings.submit_batches": defineCapability(
    "admin",
    "Submit or retry submissions and batches, delete a listing at Amazon",
  ),
  "listings.templates": defineCapability("admin", "Manage SKU templates"),

  "reviews.see": defineCapability("viewer", "See orders, requests, campaigns and the blocklist"),
  "reviews.request": defineCapability("admin", "Request a review now, retry or re-check one order"),
  "reviews.campaigns": defineCapability(
    "admin",
    "Manage campaigns (create, preview, activate, pause, delete) and the blocklist",
  ),

  "repricer.see": defineCapability(
    "viewer",
    "See repricing listings, strategies, workflows, decisions and events",
  ),
  "repricer.preview": defineCapability("viewer", "Preview imports and workflows (nothing is saved)"),
  "repricer.views": defineCapability("viewer", "Save personal dashboard views (each person's own)"),
  "repricer.configure": defineCapability(
    "admin",
    "Configure repricing: strategies, listing rules, workflows, imports, Walmart",
  ),
  "repricer.change_prices": defineCapability(
    "admin",
    "Change prices at Amazon: manual price, submit a decision, run, recompute, replay, resume",
  ),

  "analytics.see": defineCapability(
    "viewer",
    "See analytics, P&L, daily finance, reports and keyword data; export reports",
  ),
  "analytics.profitability": defineCapability(
    "viewer",
    "See profitability analytics (dashboard, trend, breakdown, compare, sales) and export CSV",
  ),
  "analytics.analyze_listing": defineCapability(
    "viewer",
    "Analyze a listing's keywords (one Amazon catalog lookup)",
    "A one-product read, like product research.",
  ),
  "analytics.sync": defineCapability(
    "analyst",
    "Sync sales and finances from Amazon, import settlements, request keyword reports",
  ),
  "analytics.keyword_lists": defineCapability("analyst", "Manage keyword lists"),

  "ai.see": defineCapability("viewer", "See whether AI is available"),
  "ai.filter_by_rules": defineCapability(
    "viewer",
    "Filter your leads in plain words with the rule-based parser",
  ),
  "ai.filter_by_model": defineCapability(
    "analyst",
    "Filter your leads in plain words with the AI model (metered)",
  ),
  "ai.chat": defineCapability(
    "analyst",
    "Chat with the AI assistant; confirm the Amazon lookups it proposes",
  ),

  "sourcing_settings.see": defineCapability(
    "viewer",
    "See your settings, the workspace's defaults and the templates; drop your personal settings",
  ),
  "sourcing_settings.save_personal": defineCapability("analyst", "Save your personal settings"),
  "sourcing_settings.save_defaults": defineCapability(
    "admin",
    "Save the workspace's defaults (scope=workspace)",
  ),

  "team.see": defineCapability("viewer", "See the plan, connections and data retention"),
  "team.sheets": defineCapability("analyst", "Sync leads to Google Sheets"),
  "team.members": defineCapability(
    "admin",
    "Manage members and invitations (analysts and viewers; never your own membership)",
  ),
  "team.grant_roles": defineCapability("owner", "Grant, change or remove the admin and owner roles"),
  "team.audit_log": defineCapability("admin", "Read and export the audit log"),
  "team.billing": defineCapability("admin", "Billing: checkout, billing portal, cancel, resume"),
  "team.connections": defineCapability(
    "admin",
    "Connect or disconnect Amazon and other services, run the connection check, data retention",
  ),
  "team.delete": defineCapability("owner", "Delete the organization and all its data"),
};

/**
 * Keeps the entries whose key starts with the area's key and a dot, then drops the keys. For "ai"
 * that gives four rows, from "ai.see" to "ai.chat". The dot is needed so that a short key such as
 * "ai" can't also match a longer area name that begins with the same letters. Rows stay in the
 * order of the source, because `Object.entries` follows insertion order for keys like these. A key
 * that matches nothing raises no error and gives an area without rows.
 */
const createArea = (key: string, title: string, note: string | null = null): CapabilityArea => ({
  key,
  title,
  note,
  capabilities: Object.entries(CAPABILITIES)
    .filter(([capabilityKey]) => capabilityKey.startsWith(`${key}.`))
    .map(([, capability]) => capability),
});

/**
 * The order here is the order of the areas. A right with a new prefix belongs to no area until a
 * call for that prefix is added, and the compiler doesn't report the gap. The areas refer to the
 * same row objects as `CAPABILITIES`, so they must not be changed in place.
 */
export const CAPABILITY_AREAS: readonly CapabilityArea[] = [
  createArea("inventory", "Inventory"),
  createArea("ungating", "Selling eligibility and ungating"),
  createArea("shipments", "FBA shipments"),
  createArea("listings", "Listings"),
  createArea("reviews", "Review requests"),
  createArea("repricer", "Repricer"),
  createArea("analytics", "Analytics, finance and keywords"),
  createArea("ai", "AI", "The AI gets no Amazon (SP-API) data unless a member confirms a proposed lookup."),
  createArea(
    "sourcing_settings",
    "Sourcing settings",
    "Viewers read settings only (the Save button is hidden for them). A save changes only the fields it sends; an unknown field is refused.",
  ),
  createArea("team", "Team, billing and connections"),
];
