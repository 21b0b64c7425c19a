/** The topics that users can ask about. The figures in the answers match those on the pages. */

import type { BusinessOverview, RankedProduct } from "#core/api/records/business.ts";
import type { ApprovalRecord, ApprovalState } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { SubmissionList } from "#core/api/records/listings.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { getRepricedListings } from "#service/areas/repricer/listings.ts";
import { getLimits } from "#service/areas/repricer/pricing/limits.ts";
import { findStages } from "#service/areas/sourcing/leads/parse-description.ts";
import { requirePermission } from "#service/kernel/access.ts";
import { DAY, toIsoDate } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import { countNames } from "#service/kernel/statistics.ts";
import { formatCount, formatCurrency, formatPercent } from "#shared/format.ts";

/**
 * What a topic's summarizer returns. The counts can cover more records than the examples, which
 * are often narrowed to one state or to the best few.
 */
export interface Summary {
  /**
   * Left out by the summarizers for profit and product rankings, which have no number of records
   * to report.
   */
  total?: number;
  /** How many records are in each state. */
  counts: [state: string, count: number][];
  /** Describes the examples, such as "Out of stock". */
  heading?: string;
  /**
   * Finished lines of text, in the order in which they should appear. Some summarizers return all
   * matches here, so the list can be longer than MAX_EXAMPLES.
   */
  examples: string[];
}

interface Topic {
  subject: string;
  /**
   * The topics are tried in order, so a narrow pattern has to come before a broad one. "Which SKUs
   * are out of stock?" matches both the stock pattern and the later one for costs and SKUs, and
   * must reach the first.
   */
  pattern: RegExp;
  link: { href: string; label: string };
  /** If undefined, the answer only links to the page. */
  summarize?: (context: Context, question: string) => Promise<Summary>;
}

export const MAX_EXAMPLES = 5;
/**
 * The states in which an approval is still listed as an example. Approvals in other states appear
 * only in the counts.
 */
const PENDING_STATES: readonly ApprovalState[] = ["not_started", "gathering_documents", "submitted"];

/**
 * The type is a cast and isn't checked at runtime, so each caller has to name the type that
 * matches its path.
 */
const fetchData = <Data>(context: Context, path: string) => context.fetchPath(path) as Promise<Data>;
const formatCode = (code: string) => code.replaceAll("_", " ");

/**
 * The fields shared by the different lists that createListSummarizer reads. A list fills in only
 * some of them: a lead tag, for example, may have just a name.
 */
interface NamedRecord {
  name: string;
  status?: string;
  enabled?: boolean;
  active?: boolean;
  /** Only set for review campaigns. */
  authorized?: boolean;
  /** Only set for alert rules. */
  amazon_authorized?: boolean;
}

/**
 * The order of the checks decides the result. A record that is enabled but not authorized is "not
 * authorized", while a disabled one is "off" whether or not it is authorized. A record with
 * neither a status nor a switch, such as a lead tag, gives null.
 */
function describeStatus({ status, enabled, active, ...authorization }: NamedRecord): string | null {
  // The ?? operator keeps a false value of enabled and moves on to active only if enabled is
  // missing.
  const isOn = enabled ?? active;
  // Compares with false because most kinds of record have no authorization field, and a missing
  // one must not count as unauthorized.
  if (isOn && (authorization.authorized ?? authorization.amazon_authorized) === false)
    return "not authorized";
  if (status) return formatCode(status);
  if (isOn === undefined) return null;
  return isOn ? "on" : "off";
}

/** Summarizes lists that aren't paginated. */
const createListSummarizer =
  (...paths: string[]) =>
  async (context: Context) => {
    // The responses keep the order of the paths, whichever arrives first. If one request fails,
    // the whole summary fails, so a partial total is never shown.
    const responses = await Promise.all(
      paths.map((path) => fetchData<NamedRecord[] | { items: NamedRecord[] }>(context, path)),
    );
    // Some endpoints return a bare array and others an object with items. Both are merged into one
    // list.
    const records = responses.flatMap((response) => (Array.isArray(response) ? response : response.items));
    // Records without a status are part of the total but not of the counts. Five lead tags without
    // a status give a total of 5, no counts, and examples that are just names.
    return {
      total: records.length,
      counts: countNames(records.map(describeStatus).filter((status) => status !== null)),
      examples: records.map((it) => [it.name, describeStatus(it)].filter(Boolean).join(": ")),
    };
  };

/**
 * The paths are chosen for each request, because whether Keepa is connected depends on the
 * workspace. With Keepa, the rules of both services add up to one total.
 */
const summarizeAlertRules = (context: Context) =>
  createListSummarizer(
    "/alerts/rules",
    ...(context.workspace.hasKeepa ? ["/keepa/alerts/rules"] : []),
  )(context);

/**
 * Describes either the Amazon leads or the Keepa leads, never a mix. The Keepa leads are used only
 * if there are no Amazon leads.
 */
async function summarizeLeads(context: Context, question: string): Promise<Summary> {
  // One row is enough, because only the total and the counts by stage are read from this response.
  const amazonLeads = await fetchData<LeadListPage>(context, "/leads?limit=1");
  const hasAmazonLeads = Boolean(amazonLeads.total);
  const leadsPath = hasAmazonLeads ? "/leads" : "/keepa/leads";
  const { total, stage_counts } = hasAmazonLeads
    ? amazonLeads
    : await fetchData<LeadListPage>(context, `${leadsPath}?limit=1`);
  // If the question names several stages, only the first one returned is used. If it names none,
  // the examples come from all stages.
  const [requestedStage] = findStages(question);
  // The stage narrows the examples, not the total or the counts above. "Which leads were
  // rejected?" requests /leads?sort=-roi_pct&limit=5&status=rejected.
  const { items } = await fetchData<LeadListPage>(
    context,
    `${leadsPath}?sort=-roi_pct&limit=${MAX_EXAMPLES}${requestedStage ? `&status=${requestedStage}` : ""}`,
  );
  // Stages are listed in their fixed order, and those without leads show 0. Leads without an ROI
  // are removed after the limit was applied, so there can be fewer than five examples.
  return {
    total,
    counts: LEAD_STATUSES.map((stage) => [
      LEAD_STATUS_LABELS[stage].replace(/^./, (first) => first.toLowerCase()),
      Number(stage_counts?.[stage] ?? 0),
    ]),
    heading: requestedStage ? `The best ROI in ${LEAD_STATUS_LABELS[requestedStage]}` : "The best ROI",
    examples: items
      .filter(({ roi_pct }) => roi_pct !== null)
      .map(({ title, asin, roi_pct }) => `${title ?? asin}: **${formatPercent(roi_pct)}**`),
  };
}

/**
 * The records aren't sorted here, so the heading's "latest first" depends on the order in which
 * /approvals returns them.
 */
async function summarizeApprovals(context: Context): Promise<Summary> {
  const records = await fetchData<Required<ApprovalRecord>[]>(context, "/approvals");
  return {
    total: records.length,
    counts: countNames(records.map(({ state }) => formatCode(state))),
    heading: "Still pending, the latest first",
    examples: records
      .filter(({ state }) => PENDING_STATES.includes(state))
      .map(({ scope_value, state }) => `${scope_value}: ${formatCode(state)}`),
  };
}

/**
 * A question that doesn't contain the word "transit" is answered with the drafts, whatever else it
 * asks about shipments.
 */
async function summarizeShipments(context: Context, question: string): Promise<Summary> {
  // The first value goes into the request and the second into the text, so each pair has to
  // describe the same state.
  const [status, state] = /\btransit\b/i.test(question)
    ? ["IN_TRANSIT", "in transit"]
    : ["draft", "in draft"];
  // The filtered response counts only the matching shipments, so the overall total needs a request
  // of its own.
  const allShipments = await fetchData<Required<ShipmentList>>(context, "/shipments");
  const matchingShipments = await fetchData<Required<ShipmentList>>(context, `/shipments?status=${status}`);
  return {
    total: allShipments.total,
    counts: [[state, matchingShipments.total]],
    heading: `The latest ${state}`,
    examples: matchingShipments.plans.map(({ name }) => name),
  };
}

async function summarizeStock(context: Context, question: string): Promise<Summary> {
  const { rows = [], kpis } = await fetchData<InventoryOverview>(context, "/inventory/overview");
  // There is no word boundary, so "reorder" and "re-order" match as well as "order".
  const isAboutOrders = /order|restock/i.test(question);
  // Only the examples are filtered here. The counts come from the page's own key figures, so they
  // can't differ from what the page shows.
  const matchingRows = rows.filter(
    ({ hidden, reorder_now, status }) => !hidden && (isAboutOrders ? reorder_now : status === "out_of_stock"),
  );
  return {
    total: kpis?.skus,
    counts: [
      ["out of stock", kpis?.out_of_stock ?? 0],
      ["to reorder now", kpis?.reorder_now ?? 0],
    ],
    heading: isAboutOrders ? "To reorder now" : "Out of stock",
    examples: matchingRows.map(({ seller_sku, reorder_qty }) =>
      isAboutOrders && reorder_qty ? `${seller_sku}: **${formatCount(reorder_qty, "unit")}**` : seller_sku,
    ),
  };
}

const findMetric = ({ metrics }: BusinessOverview, name: string) => metrics.find(({ key }) => key === name);

/**
 * Puts last month before the current one, although the current month is fetched first: its start
 * date is needed to find the month before.
 */
async function summarizeProfit(context: Context): Promise<Summary> {
  const thisMonth = await fetchData<BusinessOverview>(context, "/business/overview?period=mtd");
  // One day before the start of the month is the last day of the previous one, whatever its
  // length. A start of 2026-03-01 gives 2026-02-28, and its first seven characters plus "-01" give
  // 2026-02-01.
  const lastMonthEnd = toIsoDate(Date.parse(thisMonth.start!) - DAY);
  const lastMonth = await fetchData<BusinessOverview>(
    context,
    `/business/overview?period=custom&start=${lastMonthEnd.slice(0, 7)}-01&end=${lastMonthEnd}`,
  );
  const formatMonth = (label: string, overview: BusinessOverview) => {
    // The default covers a missing metric, so a missing value and a null value are handled alike
    // below.
    const { value = null, note } = findMetric(overview, "net_profit") ?? {};
    const margin = formatPercent(findMetric(overview, "margin")?.value);
    const marginText = margin ? `, a margin of **${margin}**` : "";
    // A profit of zero is still shown, because only null is left out. Without a value, the line
    // consists of the label and the note, which is all that remains after filtering.
    const amount = value !== null && `**${formatCurrency(value, overview.currency)}**${marginText}.`;
    return `${label}: ${[amount, note].filter(Boolean).join(" ")}`;
  };
  return {
    counts: [],
    examples: [formatMonth("Last month", lastMonth), formatMonth("This month so far", thisMonth)],
  };
}

/**
 * Builds the summarizers for the best and the worst products. getProducts can filter the ranking
 * before it is cut, as the topic for losses does to drop products that made a profit.
 */
const createProductSummarizer =
  (heading: string, getProducts: (overview: BusinessOverview) => RankedProduct[]) =>
  async (context: Context): Promise<Summary> => {
    const overview = await fetchData<BusinessOverview>(context, "/business/overview?period=30d");
    // Leave room for the note. It says whether the ranking lacks products without a buy cost.
    const products = getProducts(overview).slice(0, MAX_EXAMPLES - 1);
    // The note belongs to the profit metric of the same overview, so it covers the same 30 days as
    // the ranking.
    const { note } = findMetric(overview, "net_profit") ?? {};
    const lines = products.map(({ title, seller_sku, net_profit }) => {
      const name = title ? `${title} (${seller_sku})` : seller_sku;
      return `${name}: **${formatCurrency(net_profit, overview.currency)}**`;
    });
    // Has to run before the note is added. Otherwise an empty ranking with a note would look like
    // a list with one entry.
    if (lines.length === 0) lines.push("None found.");
    return { counts: [], heading, examples: note ? [...lines, note] : lines };
  };

/**
 * Hidden rows are removed before anything is counted, so the two counts add up to the total.
 */
async function summarizeCosts(context: Context): Promise<Summary> {
  const { rows = [], currency } = await fetchData<InventoryOverview>(context, "/inventory/overview");
  const visibleRows = rows.filter(({ hidden }) => !hidden);
  // A saved cost of zero counts as a cost. Only null means that none was saved.
  const rowsWithCost = visibleRows.filter(({ landed_unit_cost }) => landed_unit_cost !== null);
  return {
    total: visibleRows.length,
    counts: [
      ["with a saved cost", rowsWithCost.length],
      ["without one", visibleRows.length - rowsWithCost.length],
    ],
    heading: "Some with their landed cost",
    examples: rowsWithCost
      .slice(0, MAX_EXAMPLES)
      .map((row) => `${row.seller_sku}: **${formatCurrency(row.landed_unit_cost, currency)}**`),
  };
}

async function summarizeRepricing(context: Context): Promise<Summary> {
  // The listings are read straight from the workspace here, not through a page's endpoint, so this
  // function has to check the permission itself.
  requirePermission(context, "repricer.see");
  const listings = getRepricedListings(context.workspace);
  // One missing limit is enough to make a listing incomplete. A limit of 0 is a value, so the
  // comparison is with null.
  const incompleteListings = listings.filter((listing) => {
    const { min, max } = getLimits(listing);
    return min === null || max === null;
  });
  return {
    total: listings.length,
    counts: [
      ["with a min and a max", listings.length - incompleteListings.length],
      ["missing one", incompleteListings.length],
    ],
    heading: "Missing a min or max",
    examples: incompleteListings.map(({ settings }) => settings.sku),
  };
}

async function summarizeSubmissions(context: Context): Promise<Summary> {
  // The status filter applies to the items, while the counts still cover all submissions. Taking
  // "all" out of the counts gives the total and keeps it from being listed as if it were a status.
  const { counts: { all = 0, ...byStatus } = {}, items } = await fetchData<SubmissionList>(
    context,
    "/listings/submissions?status=needs_attention",
  );
  return {
    total: all,
    counts: Object.entries(byStatus).map(([status, count]) => [formatCode(status), count]),
    heading: "Needs attention",
    examples: items.map(({ sku }) => sku),
  };
}

/**
 * Two topics can share a subject, as the ones for stock and for costs do, so a subject doesn't
 * identify a topic.
 */
const createTopic = (
  subject: string,
  pattern: RegExp,
  href: string,
  label: string,
  summarize?: Topic["summarize"],
): Topic => ({
  subject,
  pattern,
  link: { href, label },
  summarize,
});

/** The first topic that matches the question is used. */
export const TOPICS = [
  createTopic("lead tags", /\btags?\b/i, "/leads", "Leads", createListSummarizer("/lead-tags")),
  createTopic("leads", /\b(leads?|pipeline)\b/i, "/leads", "Leads", summarizeLeads),
  createTopic("approvals", /\bapprovals?\b/i, "/ungating", "Ungating", summarizeApprovals),
  createTopic("shipments", /\bshipments?\b/i, "/shipments", "Shipments", summarizeShipments),
  createTopic(
    "review campaigns",
    /\breview/i,
    "/reviews",
    "Review requests",
    createListSummarizer("/reviews/campaigns"),
  ),
  createTopic(
    "SKUs",
    /\b(in|of|on|my) stock\b|\bre-?order|\brestock/i,
    "/inventory",
    "Inventory",
    summarizeStock,
  ),
  createTopic(
    "products that lose money",
    /\bunprofitable\b|\blos(e|es|ing|t) money\b|\bat a loss\b/i,
    "/profit-analytics",
    "Profit Analytics",
    createProductSummarizer("The largest losses in the last 30 days", ({ worst_products }) =>
      worst_products.filter(({ net_profit }) => Number(net_profit) < 0),
    ),
  ),
  createTopic(
    "best sellers",
    /\bbest[ -]?sell|\btop[ -]selling\b|\bmost profitable\b/i,
    "/profit-analytics",
    "Profit Analytics",
    createProductSummarizer("The highest profit in the last 30 days", ({ top_products }) => top_products),
  ),
  createTopic("SKUs", /\b(costs?|skus?)\b/i, "/inventory", "Inventory", summarizeCosts),
  createTopic("alert rules", /\b(alerts?|rules?)\b/i, "/alerts", "Alert rules", summarizeAlertRules),
  createTopic(
    "connections",
    /\bconnect/i,
    "/integrations",
    "Integrations",
    createListSummarizer("/integrations"),
  ),
  createTopic("repriced listings", /\brepric/i, "/repricer", "Repricer", summarizeRepricing),
  createTopic("listing submissions", /\bsubmissions?\b/i, "/listings", "Listings", summarizeSubmissions),
  createTopic("listings", /\blistings?\b/i, "/listings", "Listings"),
  createTopic("profit", /\b(profit|margins?)\b/i, "/profit-analytics", "Profit Analytics", summarizeProfit),
];
