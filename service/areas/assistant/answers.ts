/*
 * Writes the assistant's answers from product data and workspace records, without calling a
 * language model here. A product question yields a bulleted description plus two suggested
 * lookups, each stored for the member under a token. When a stored proposal is run, it fetches the
 * live offers or the stock count. Other questions are matched to a topic, whose summary becomes
 * the text. Answers carry the facts, sources and tools behind them, so the caller can compare the
 * figures in the text with the data.
 */
import { randomUUID } from "node:crypto";
import type { AssistantToolUse, ChatAnswer, ProposedAction } from "#core/api/records/assistant.ts";
import { hasAmazon } from "#service/kernel/access.ts";
import { formatBullets } from "#service/kernel/bullets.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { HttpError, rejectRequest } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { defineMemberState } from "#service/kernel/state.ts";
import type { Product } from "#service/world/world.ts";
import { sumBy } from "#shared/arithmetic.ts";
import { MAX_EXAMPLES, type Summary, TOPICS } from "./topics.ts";

/** An answer, with the facts that its figures should come from. */
interface Finding extends Partial<Omit<ChatAnswer, "answer">> {
  answer: string;
  facts?: unknown;
}

interface Proposal {
  /**
   * Tied to the keys of LOOKUPS, so a proposal can't name a lookup that has no function.
   */
  lookup: keyof typeof LOOKUPS;
  asin: string;
  tries: number;
  isDone: boolean;
}
/** The lookups that were suggested to a member, by token. */
export const getProposals = defineMemberState("assistant.proposals", () => new Map<string, Proposal>());

/**
 * The functions are declared further down, which works because function declarations are hoisted.
 */
const LOOKUPS = { offers: describeOffers, stock: describeStock };

function createProposal(
  context: Context,
  label: string,
  lookup: Proposal["lookup"],
  asin: string,
): ProposedAction {
  // The caller gets only the token and the label. The lookup and the ASIN stay in the member's
  // state, so running a proposal can't change its target.
  const token = randomUUID();
  getProposals(context).set(token, { lookup, asin, tries: 0, isDone: false });
  return { token, label };
}

/** The stock lookup fails on the first try, to show what an error looks like. */
export function runLookup(context: Context, proposal: Proposal): string {
  // The increment sits on the left of the condition, so it happens for both lookups. It compares
  // the old count: the first stock call sees 0 and is rejected, the second sees 1 and goes on.
  if (proposal.tries++ === 0 && proposal.lookup === "stock") {
    rejectRequest(503, "Amazon took too long to answer. Try again.");
  }
  // Not reached when the first stock try is rejected, so that proposal stays open for another
  // attempt.
  proposal.isDone = true;
  // The assertion relies on proposals being created only after the product was found.
  return LOOKUPS[proposal.lookup](context, context.world.findProduct(proposal.asin)!);
}

const formatMoney = (amount: number) => `$${amount.toFixed(2)}`;
const formatNumber = (amount: number) => amount.toLocaleString("en-US");
/**
 * Only exactly 1 takes the singular, so 0 gives "0 sellers offer".
 */
const formatPlural = (amount: number, singular: string, pluralForm: string) =>
  `${formatNumber(amount)} ${amount === 1 ? singular : pluralForm}`;

/** Describes a product. The answer includes revenue or fees if the question asks for them. */
export function describeProduct(context: Context, asin: string, message: string): Finding {
  const { workspace, world, now } = context;
  // One of the two connections is enough, so this stops only when both are missing.
  if (!hasAmazon(workspace) && !workspace.hasKeepa)
    return {
      answer: "I can't look up products yet. Connect Amazon or Keepa first.",
      links: [{ href: "/integrations", label: "Integrations" }],
    };
  const product = world.findProduct(asin);
  const pageLink = { href: `/research/${asin}`, label: "Product Research" };
  // The details are spread last, so a call can override the defaults, as the price history does to
  // add its 90 days.
  const createToolUse = (name: string, details: Partial<AssistantToolUse> = {}) => {
    return { name, input: { asin }, ok: true, withheld: false, proposed: false, ...details };
  };
  if (!product) {
    return {
      answer: `I found no product with the ASIN ${asin}, so I can't say anything about it.`,
      tools_used: [createToolUse("product_facts", { ok: false, note: "No such product" })],
      links: [pageLink],
    };
  }

  const { price, rank, offerCount, monthlySales } = world.getMarket(product);
  // Days without a price are removed first, because Math.min would treat null as 0 and report a
  // false low.
  const prices = world
    .getHistory(asin, 90)
    .map((day) => day.price)
    .filter((dailyPrice) => dailyPrice !== null);
  const low = Math.min(...prices);
  const high = Math.max(...prices);
  // Conditions that don't hold leave false in the list instead of a line. Offers and sales are
  // mentioned only when there is a current price.
  const lines = [
    price === null
      ? "No one is selling it right now."
      : `It sells at **${formatMoney(price)}** [product.price]. Over the last 90 days, the price ranged from ${formatMoney(low)} to ${formatMoney(high)}.`,
    rank !== null && `It ranks ${formatNumber(rank)} in ${product.category.name}.`,
    price !== null && `${formatPlural(offerCount, "seller offers", "sellers offer")} it.`,
    price !== null && `About ${formatNumber(monthlySales)} are sold a month.`,
    product.hazmat && "It's classed as dangerous goods: check the storage rules first.",
  ];
  // The answer is a placeholder until the end, because the checks below can still add lines and
  // notes.
  const finding: Finding = {
    facts: [product.title, { price, rank, offerCount, monthlySales, low, high, days: 90 }],
    tools_used: [
      createToolUse("product_facts"),
      createToolUse("price_history", { input: { asin, days: 90 } }),
    ],
    sources: [
      { tool: "product_facts", label: "marketplace figures", as_of: toIsoString(now), source: "marketplace" },
    ],
    links: [pageLink],
    proposed_actions: [
      createProposal(context, "Read today's offers", "offers", asin),
      createProposal(context, "Count the sellers' stock", "stock", asin),
    ],
    answer: "",
  };
  // Multiplies price by monthly sales: $20 and 300 sales give $6,000. Without a current price
  // there is nothing to multiply, so the line is left out.
  if (/revenue|turnover|earn/i.test(message) && price !== null) {
    // This figure isn't in the facts, so the answer marks it as unverified.
    lines.push(
      `All sellers together take in roughly $${formatNumber(Math.round(price * monthlySales))} a month.`,
    );
  }
  // The word boundaries let "fee", "fees" and "eligible" match but not "profitable". The answer
  // gets no fee figures; it records that they were withheld and links to the product page.
  if (/\b(buying|fees?|profit|eligib\w*)\b/i.test(message)) {
    finding.tools_used?.push(createToolUse("account_fees", { withheld: true }));
    finding.sources?.push({ tool: "account_fees", label: "your fees", as_of: null, source: "amazon_spapi" });
    finding.not_shared = [{ what: "Fees and selling eligibility", ...pageLink }];
    finding.policy_notes = ["Figures from your Amazon account were left out of this answer."];
  }
  finding.answer = `**${product.title}**\n${formatBullets(lines)}`;
  return finding;
}

function describeOffers({ world }: Context, product: Product): string {
  // Shows at most five offers, in the order the world returns them.
  const offers = world.getOffers(product).slice(0, 5);
  if (!offers.length) return "No one is selling it right now.";
  return formatBullets(
    offers.map(
      ({ seller, price, fulfillment, buyBox }) =>
        `${seller.name ?? seller.id}: **${formatMoney(price)}**, ${fulfillment}${buyBox ? ", holds the Buy Box" : ""}`,
    ),
  );
}

function describeStock({ world }: Context, product: Product): string {
  // Counts all offers, not just the five that the offers lookup lists.
  const offers = world.getOffers(product);
  const stock = sumBy(offers, (offer) => offer.stock);
  return `${formatPlural(offers.length, "seller has", "sellers have")} ${formatNumber(stock)} in stock.`;
}

/** Answers a question about the workspace's records, such as leads or shipments. */
export async function describeRecords(context: Context, message: string): Promise<Finding> {
  // The first matching topic wins, so the order of TOPICS decides when a message fits several.
  const topic = TOPICS.find(({ pattern }) => pattern.test(message));
  if (!topic) {
    // Names only topics that can be summarized, since the others offer just a link. The set drops
    // repeated subjects.
    const subjects = new Set(TOPICS.flatMap((it) => (it.summarize ? it.subject : [])));
    const subjectList = new Intl.ListFormat("en").format(subjects);
    return { answer: `I can't answer that. I can look up a product by its ASIN, and your ${subjectList}.` };
  }
  const { subject, link, summarize } = topic;
  const links = [link];
  if (!summarize) return { answer: `You'll find your ${subject} under ${link.label}.`, links };

  // Turns the subject into a tool name: "Buy Orders" would become "buy_orders".
  const lookup = { name: subject.toLowerCase().replaceAll(" ", "_"), withheld: false, proposed: false };
  try {
    // Awaited inside the try block so that a rejected promise reaches the catch below.
    const summary = await summarize(context, message);
    return {
      answer: formatSummary(subject, summary),
      // The answer also says how many examples it leaves out.
      facts: [summary, summary.examples.length - MAX_EXAMPLES],
      tools_used: [{ ...lookup, ok: true }],
      sources: [
        { tool: lookup.name, label: subject, as_of: toIsoString(context.now), source: "workspace_db" },
      ],
      links,
    };
  } catch (error) {
    // Only an HttpError, such as a refused request, becomes a polite answer. Other errors are
    // rethrown so that programming mistakes stay visible.
    if (!(error instanceof HttpError)) throw error;
    return {
      answer: `I couldn't read your ${subject} just now.`,
      tools_used: [{ ...lookup, ok: false }],
      links,
    };
  }
}

function formatSummary(subject: string, { total, counts, heading, examples }: Summary): string {
  // Tests for undefined, so a total of 0 is still printed.
  const totalText = total === undefined ? "" : ` **${formatNumber(total)}**`;
  // States with a count of 0 are dropped. A total of 3 with 3 open and 0 closed reads "**3** (3
  // open)", and with no positive counts the parentheses go too.
  const countText = counts
    .filter(([, amount]) => amount > 0)
    .map(([state, amount]) => `${formatNumber(amount)} ${state}`)
    .join(", ");
  // Parts that don't apply are falsy and are filtered out before joining, so they leave no blank
  // lines. The heading needs at least one example.
  return [
    `Your ${subject}:${totalText}${countText && ` (${countText})`}`,
    heading && examples.length > 0 && `\n${heading}:`,
    formatBullets([
      ...examples.slice(0, MAX_EXAMPLES),
      examples.length > MAX_EXAMPLES && `and ${formatNumber(examples.length - MAX_EXAMPLES)} more`,
    ]),
  ]
    .filter(Boolean)
    .join("\n");
}
