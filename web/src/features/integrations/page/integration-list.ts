/** The text on the integrations page, and the order of its groups and rows. */
import type { DataPlane } from "#core/api/records/common.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { integrationStatusInfo } from "../integration-status.tsx";

/**
 * `groupIntegrations` doesn't apply this list.
 */
export const HIDDEN_INTEGRATIONS = ["supplier_csv"];
/**
 * The summary sentence counts these and ignores the rest.
 */
const SUMMARY_INTEGRATIONS = ["amazon_spapi", "keepa", "google_sheets"];
const DISCONNECTABLE_INTEGRATIONS = ["amazon_spapi", "google_sheets", "discord"];

export const INTEGRATION_DESCRIPTIONS: Partial<Record<string, string>> = {
  amazon_spapi:
    "Sign in with your Amazon seller account for live fees, selling eligibility, offers, inventory and payouts.",
  keepa: "Price, sales-rank and offer history for the products you research. Provided by Zanquill.",
  sample: "Made-up demo products so you can try every screen before connecting real data.",
  supplier_csv: "Upload price lists from your suppliers and match them to Amazon products.",
  google_sheets: "Connect your Google account to send your leads to your own Google Sheets.",
  discord: "Posts your alerts to a Discord channel you manage.",
};

const INTEGRATION_CATEGORIES = new Map([
  ["Export", "Google account"],
  ["Notifications", "Alerts and messages"],
  ["Development", "Sample data"],
]);

/**
 * An entry here also moves the integration out of its category and into the data group, because
 * `groupIntegrations` splits the list by whether a plane exists.
 */
const PLANE_BY_INTEGRATION = new Map<string, DataPlane>([
  ["amazon_spapi", "amazon"],
  ["keepa", "keepa"],
]);
export const integrationPlane = (key: string) => PLANE_BY_INTEGRATION.get(key);

export const isConnected = ({ status }: Integration) => status === "connected";

export const isDisconnectable = (integration: Integration) =>
  isConnected(integration) && DISCONNECTABLE_INTEGRATIONS.includes(integration.key);

/**
 * While the integration isn't connected, its reason takes precedence over the description. Once
 * connected, the description comes first, and the reason is the fallback for a key without one. An
 * empty reason counts as none while disconnected, because of `||`.
 */
export function integrationSubtitle(integration: Integration): string | null {
  const { key, reason } = integration;
  return (!isConnected(integration) && reason) || INTEGRATION_DESCRIPTIONS[key] || reason;
}

/** Returns the description if the row shows a reason in its place. */
export function getReplacedDescription(integration: Integration): string | undefined {
  // If the subtitle already is the description, repeating it in the details would be redundant.
  // For example, a disconnected Keepa with a reason shows the reason as its subtitle, and this
  // returns the description.
  const description = INTEGRATION_DESCRIPTIONS[integration.key];
  return description === integrationSubtitle(integration) ? undefined : description;
}

/**
 * Discord has details in any status, because they hold the form that sets it up.
 */
export const integrationHasDetail = (integration: Integration) =>
  integration.key === "discord" ||
  isDisconnectable(integration) ||
  integration.capabilities.length > 0 ||
  getReplacedDescription(integration) !== undefined;

/**
 * Sets the order of the parts in the summary. A status without an entry counts as needing
 * attention.
 */
const SUMMARY_LABELS = [
  ["connected", "connected"],
  ["demo", "on sample data"],
  ["available", "ready to connect"],
  ["disabled", "turned off"],
] as const;

/**
 * For one connected, one demo and one "awaiting_credentials" integration, the result is "1
 * connected · 1 on sample data · 1 needs attention."
 */
export function connectionSummary(integrations: readonly Integration[]): string {
  const countedIntegrations = integrations.filter(({ key }) => SUMMARY_INTEGRATIONS.includes(key));
  const byStatus = Map.groupBy(countedIntegrations, ({ status }) => status);
  const parts: string[] = [];
  // Starts at the full count and loses the count of each labelled status, so the remainder also
  // covers statuses this code doesn't know.
  let otherCount = countedIntegrations.length;
  for (const [status, label] of SUMMARY_LABELS) {
    const count = byStatus.get(status)?.length ?? 0;
    if (count > 0) parts.push(`${count} ${label}`);
    otherCount -= count;
  }
  if (otherCount > 0) parts.push(`${otherCount} ${otherCount === 1 ? "needs" : "need"} attention`);
  return parts.length > 0 ? `${parts.join(" · ")}.` : "Nothing connected yet.";
}

interface IntegrationGroup {
  id: string;
  headingId: string;
  title: string;
  rows: Integration[];
}

/** Creates the group of the integrations that provide data. Amazon comes first. */
function createDataGroup(integrations: readonly Integration[]): IntegrationGroup {
  // Filtering twice puts Amazon first and keeps the others in their given order, whatever their
  // status.
  const amazon = integrations.filter(({ key }) => key === "amazon_spapi");
  const others = integrations.filter(({ key }) => key !== "amazon_spapi");
  return {
    id: "data-planes",
    headingId: "grp-data-planes",
    title: "Amazon account and market data",
    rows: [...amazon, ...others],
  };
}

function createCategoryGroup(category: string, integrations: readonly Integration[]): IntegrationGroup {
  // `toSorted` copies the array and is stable, so the input isn't changed and rows with equal
  // status keep their order.
  const getOrder = ({ status }: Integration) => integrationStatusInfo(status).order;
  return {
    id: `cat-${category.toLowerCase().replace(/\W+/g, "-")}`,
    // An ID with a space would count as two in `aria-labelledby`.
    headingId: `grp-${category.replace(/\s+/g, "-")}`,
    title: INTEGRATION_CATEGORIES.get(category) ?? category,
    rows: integrations.toSorted((a, b) => getOrder(a) - getOrder(b)),
  };
}

/**
 * Integrations with a plane go to the first group, and the rest are grouped by category. Unlisted
 * categories come between "Notifications" and "Development", in the order in which they first
 * appear.
 */
export function groupIntegrations(integrations: readonly Integration[]): IntegrationGroup[] {
  const dataIntegrations = integrations.filter(({ key }) => integrationPlane(key));
  const otherIntegrations = integrations.filter(({ key }) => !integrationPlane(key));
  // An empty category shares a group with one that is literally called "Other".
  const byCategory = Map.groupBy(otherIntegrations, ({ category }) => category || "Other");
  const otherCategories = [...byCategory.keys()].filter((category) => !INTEGRATION_CATEGORIES.has(category));
  // The fixed names are the keys of `INTEGRATION_CATEGORIES`. A category added to that map must be
  // added here too: `otherCategories` leaves it out, so its integrations would vanish from the
  // page.
  const categories = ["Export", "Notifications", ...otherCategories, "Development"];
  const groups = [
    createDataGroup(dataIntegrations),
    ...categories.map((category) => createCategoryGroup(category, byCategory.get(category) ?? [])),
  ];
  // The data group and the fixed categories are created even without integrations, so the empty
  // ones are dropped here.
  return groups.filter(({ rows }) => rows.length > 0);
}

/** Returns the key of the integration that a URL hash refers to. */
export function anchorIntegration(hash: string): string | undefined {
  // The hash is expected without its "#". Both names lead to the Amazon row, "int-keepa" gives
  // "keepa", and a bare "int-" gives undefined because the pattern needs at least one more
  // character.
  if (hash === "amazon-data" || hash === "data-planes") return "amazon_spapi";
  return hash === "discord" ? hash : /^int-(.+)/.exec(hash)?.[1];
}
