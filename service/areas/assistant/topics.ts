/** The topics that users can ask about. The figures in the answers match those on the pages. */

import type { BusinessOverview } from "#core/api/records/business.ts";
import type { ApprovalRecord, ApprovalState } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { SubmissionList } from "#core/api/records/listings.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { listingsOf } from "#service/areas/repricer/listings.ts";
import { limitsOf } from "#service/areas/repricer/pricing/limits.ts";
import { stagesIn } from "#service/areas/sourcing/leads/described.ts";
import { demand } from "#service/kernel/access.ts";
import { DAY, isoDate } from "#service/kernel/clock.ts";
import type { Context } from "#service/kernel/route.ts";
import { tally } from "#service/kernel/statistics.ts";
import { countOf, formatCurrency, formatPercent } from "#shared/format.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#ui/product/lead-status.ts";

export interface Summary {
  total?: number;
  /** How many records are in each state. */
  counts: [state: string, count: number][];
  /** Describes the examples, such as "Out of stock". */
  heading?: string;
  examples: string[];
}

interface Topic {
  things: string;
  words: RegExp;
  link: { href: string; label: string };
  /** If undefined, the answer only links to the page. */
  summarize?: (member: Context, question: string) => Promise<Summary>;
}

export const MOST_EXAMPLES = 5;
const PENDING: readonly ApprovalState[] = ["not_started", "gathering_documents", "submitted"];

const read = <Answer>(member: Context, path: string) => member.read(path) as Promise<Answer>;
const inWords = (code: string) => code.replaceAll("_", " ");

interface Named {
  name: string;
  status?: string;
  enabled?: boolean;
  active?: boolean;
  /** Only set for review campaigns. */
  authorized?: boolean;
  /** Only set for alert rules. */
  amazon_authorized?: boolean;
}

function standingOf({ status, enabled, active, ...granted }: Named): string | null {
  const isOn = enabled ?? active;
  if (isOn && (granted.authorized ?? granted.amazon_authorized) === false) return "not authorized";
  if (status) return inWords(status);
  if (isOn === undefined) return null;
  return isOn ? "on" : "off";
}

/** Summarizes lists that aren't paginated. */
const named =
  (...paths: string[]) =>
  async (member: Context) => {
    const answers = await Promise.all(paths.map((path) => read<Named[] | { items: Named[] }>(member, path)));
    const all = answers.flatMap((answer) => (Array.isArray(answer) ? answer : answer.items));
    return {
      total: all.length,
      counts: tally(all.flatMap((it) => standingOf(it) ?? [])),
      examples: all.map((it) => [it.name, standingOf(it)].filter(Boolean).join(": ")),
    };
  };

const alertRules = (member: Context) =>
  named("/alerts/rules", ...(member.workspace.hasKeepa ? ["/keepa/alerts/rules"] : []))(member);

async function leads(member: Context, question: string): Promise<Summary> {
  const ofAmazon = await read<LeadListPage>(member, "/leads?limit=1");
  const plane = ofAmazon.total ? "" : "/keepa";
  const { total, stage_counts } = plane
    ? await read<LeadListPage>(member, `${plane}/leads?limit=1`)
    : ofAmazon;
  const [asked] = stagesIn(question);
  const { items } = await read<LeadListPage>(
    member,
    `${plane}/leads?sort=-roi_pct&limit=${MOST_EXAMPLES}${asked ? `&status=${asked}` : ""}`,
  );
  return {
    total,
    counts: LEAD_STATUSES.map((stage) => [
      LEAD_STATUS_LABELS[stage].replace(/^./, (first) => first.toLowerCase()),
      Number(stage_counts?.[stage] ?? 0),
    ]),
    heading: asked ? `The best ROI in ${LEAD_STATUS_LABELS[asked]}` : "The best ROI",
    examples: items.flatMap(({ title, asin, roi_pct }) =>
      roi_pct === null ? [] : `${title ?? asin}: **${formatPercent(roi_pct)}**`,
    ),
  };
}

async function approvals(member: Context): Promise<Summary> {
  const all = await read<Required<ApprovalRecord>[]>(member, "/approvals");
  return {
    total: all.length,
    counts: tally(all.map(({ state }) => inWords(state))),
    heading: "Still pending, the latest first",
    examples: all
      .filter(({ state }) => PENDING.includes(state))
      .map(({ scope_value, state }) => `${scope_value}: ${inWords(state)}`),
  };
}

async function shipments(member: Context, question: string): Promise<Summary> {
  const [status, state] = /\btransit\b/i.test(question)
    ? ["IN_TRANSIT", "in transit"]
    : ["draft", "in draft"];
  const all = await read<Required<ShipmentList>>(member, "/shipments");
  const asked = await read<Required<ShipmentList>>(member, `/shipments?status=${status}`);
  return {
    total: all.total,
    counts: [[state, asked.total]],
    heading: `The latest ${state}`,
    examples: asked.plans.map(({ name }) => name),
  };
}

async function stock(member: Context, question: string): Promise<Summary> {
  const { rows = [], kpis } = await read<InventoryOverview>(member, "/inventory/overview");
  const isAboutOrders = /order|restock/i.test(question);
  const asked = rows.filter(
    ({ hidden, reorder_now, status }) => !hidden && (isAboutOrders ? reorder_now : status === "out_of_stock"),
  );
  return {
    total: kpis?.skus,
    counts: [
      ["out of stock", kpis?.out_of_stock ?? 0],
      ["to reorder now", kpis?.reorder_now ?? 0],
    ],
    heading: isAboutOrders ? "To reorder now" : "Out of stock",
    examples: asked.map(({ seller_sku, reorder_qty }) =>
      isAboutOrders && reorder_qty ? `${seller_sku}: **${countOf(reorder_qty, "unit")}**` : seller_sku,
    ),
  };
}

async function profit(member: Context): Promise<Summary> {
  const thisMonth = await read<BusinessOverview>(member, "/business/overview?period=mtd");
  const end = isoDate(Date.parse(thisMonth.start!) - DAY);
  const lastMonth = await read<BusinessOverview>(
    member,
    `/business/overview?period=custom&start=${end.slice(0, 7)}-01&end=${end}`,
  );
  const line = (when: string, { metrics, currency }: BusinessOverview) => {
    const { value = null, note } = metrics.find(({ key }) => key === "net_profit") ?? {};
    const amount = value !== null && `**${formatCurrency(value, currency)}**.`;
    return `${when}: ${[amount, note].filter(Boolean).join(" ")}`;
  };
  return { counts: [], examples: [line("Last month", lastMonth), line("This month so far", thisMonth)] };
}

async function costs(member: Context): Promise<Summary> {
  const { rows = [], currency } = await read<InventoryOverview>(member, "/inventory/overview");
  const shown = rows.filter(({ hidden }) => !hidden);
  const withCost = shown.filter(({ landed_unit_cost }) => landed_unit_cost !== null);
  return {
    total: shown.length,
    counts: [
      ["with a saved cost", withCost.length],
      ["without one", shown.length - withCost.length],
    ],
    heading: "Some with their landed cost",
    examples: withCost
      .slice(0, MOST_EXAMPLES)
      .map((row) => `${row.seller_sku}: **${formatCurrency(row.landed_unit_cost, currency)}**`),
  };
}

async function repriced(member: Context): Promise<Summary> {
  demand(member, "repricer.see");
  const all = listingsOf(member.workspace);
  const open = all.filter((listing) => {
    const { min, max } = limitsOf(listing);
    return min === null || max === null;
  });
  return {
    total: all.length,
    counts: [
      ["with a min and a max", all.length - open.length],
      ["missing one", open.length],
    ],
    heading: "Missing a min or max",
    examples: open.map(({ settings }) => settings.sku),
  };
}

async function submissions(member: Context): Promise<Summary> {
  const { counts: { all = 0, ...byStatus } = {}, items } = await read<SubmissionList>(
    member,
    "/listings/submissions?status=needs_attention",
  );
  return {
    total: all,
    counts: Object.entries(byStatus).map(([status, count]) => [inWords(status), count]),
    heading: "Needs attention",
    examples: items.map(({ sku }) => sku),
  };
}

const topic = (
  things: string,
  words: RegExp,
  href: string,
  label: string,
  summarize?: Topic["summarize"],
): Topic => ({
  things,
  words,
  link: { href, label },
  summarize,
});

/** The first topic that matches the question is used. */
export const TOPICS = [
  topic("lead tags", /\btags?\b/i, "/leads", "Leads", named("/lead-tags")),
  topic("leads", /\b(leads?|pipeline)\b/i, "/leads", "Leads", leads),
  topic("approvals", /\bapprovals?\b/i, "/ungating", "Ungating", approvals),
  topic("shipments", /\bshipments?\b/i, "/shipments", "Shipments", shipments),
  topic("review campaigns", /\breview/i, "/reviews", "Review requests", named("/reviews/campaigns")),
  topic("SKUs", /\b(in|of|on|my) stock\b|\bre-?order|\brestock/i, "/inventory", "Inventory", stock),
  topic("SKUs", /\b(costs?|skus?)\b/i, "/inventory", "Inventory", costs),
  topic("alert rules", /\b(alerts?|rules?)\b/i, "/alerts", "Alert rules", alertRules),
  topic("connections", /\bconnect/i, "/integrations", "Integrations", named("/integrations")),
  topic("repriced listings", /\brepric/i, "/repricer", "Repricer", repriced),
  topic("listing submissions", /\bsubmissions?\b/i, "/listings", "Listings", submissions),
  topic("listings", /\blistings?\b/i, "/listings", "Listings"),
  topic("profit", /\bprofit\b/i, "/profit-analytics", "Profit Analytics", profit),
];
