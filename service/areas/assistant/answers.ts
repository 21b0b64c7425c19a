import { randomUUID } from "node:crypto";
import type { AssistantToolUse, ChatAnswer, ProposedAction } from "#core/api/records/assistant.ts";
import { bullets } from "#service/kernel/bullets.ts";
import { iso } from "#service/kernel/clock.ts";
import { Refusal, refuse } from "#service/kernel/refusal.ts";
import type { Context } from "#service/kernel/route.ts";
import { memberStateOf } from "#service/kernel/state.ts";
import type { Product } from "#service/world/world.ts";
import { sumOf } from "#shared/arithmetic.ts";
import { MOST_EXAMPLES, type Summary, TOPICS } from "./topics.ts";

/** An answer, with the facts that its figures should come from. */
interface Finding extends Partial<Omit<ChatAnswer, "answer">> {
  answer: string;
  facts?: unknown;
}

interface Proposal {
  lookup: keyof typeof LOOKUPS;
  asin: string;
  tries: number;
  isDone: boolean;
}
/** The lookups that were suggested to a member, by token. */
export const proposals = memberStateOf("assistant.proposals", () => new Map<string, Proposal>());

const LOOKUPS = { offers: offersOf, stock: stockOf };

function propose(member: Context, label: string, lookup: Proposal["lookup"], asin: string): ProposedAction {
  const token = randomUUID();
  proposals(member).set(token, { lookup, asin, tries: 0, isDone: false });
  return { token, label };
}

/** The stock lookup fails on the first try, to show what an error looks like. */
export function runLookup(member: Context, proposal: Proposal): string {
  if (proposal.tries++ === 0 && proposal.lookup === "stock") {
    refuse(503, "Amazon took too long to answer. Try again.");
  }
  proposal.isDone = true;
  return LOOKUPS[proposal.lookup](member, member.world.product(proposal.asin)!);
}

const money = (amount: number) => `$${amount.toFixed(2)}`;
const count = (amount: number) => amount.toLocaleString("en-US");
const plural = (amount: number, one: string, more: string) => `${count(amount)} ${amount === 1 ? one : more}`;

/** Describes a product. The answer includes revenue or fees if the question asks for them. */
export function aboutProduct(member: Context, asin: string, message: string): Finding {
  const { world, now } = member;
  const product = world.product(asin);
  const page = { href: `/research/${asin}`, label: "Product Research" };
  const lookup = (name: string, what: Partial<AssistantToolUse> = {}) => {
    return { name, input: { asin }, ok: true, withheld: false, proposed: false, ...what };
  };
  if (!product) {
    return {
      answer: `I found no product with the ASIN ${asin}, so I can't say anything about it.`,
      tools_used: [lookup("product_facts", { ok: false, note: "No such product" })],
      links: [page],
    };
  }

  const { price, rank, offerCount, monthlySales } = world.market(product);
  const prices = world.history(asin, 90).flatMap((day) => day.price ?? []);
  const [low, high] = [Math.min(...prices), Math.max(...prices)];
  const lines = [
    price === null
      ? "No one is selling it right now."
      : `It sells at **${money(price)}** [product.price]. Over the last 90 days, the price ranged from ${money(low)} to ${money(high)}.`,
    rank !== null && `It ranks ${count(rank)} in ${product.category.name}.`,
    price !== null && `${plural(offerCount, "seller offers", "sellers offer")} it.`,
    price !== null && `About ${count(monthlySales)} are sold a month.`,
    product.hazmat && "It's classed as dangerous goods: check the storage rules first.",
  ];
  const finding: Finding = {
    facts: [product.title, { price, rank, offerCount, monthlySales, low, high, days: 90 }],
    tools_used: [lookup("product_facts"), lookup("price_history", { input: { asin, days: 90 } })],
    sources: [
      { tool: "product_facts", label: "marketplace figures", as_of: iso(now), source: "marketplace" },
    ],
    links: [page],
    proposed_actions: [
      propose(member, "Read today's offers", "offers", asin),
      propose(member, "Count the sellers' stock", "stock", asin),
    ],
    answer: "",
  };
  if (/revenue|turnover|earn/i.test(message) && price !== null) {
    // This figure isn't in the facts, so the answer marks it as unverified.
    lines.push(`All sellers together take in roughly $${count(Math.round(price * monthlySales))} a month.`);
  }
  if (/\b(fees?|profit|eligib\w*)\b/i.test(message)) {
    finding.tools_used?.push(lookup("account_fees", { withheld: true }));
    finding.sources?.push({ tool: "account_fees", label: "your fees", as_of: null, source: "amazon_spapi" });
    finding.not_shared = [{ what: "Fees and selling eligibility", ...page }];
    finding.policy_notes = ["Figures from your Amazon account were left out of this answer."];
  }
  finding.answer = `**${product.title}**\n${bullets(lines)}`;
  return finding;
}

function offersOf({ world }: Context, product: Product): string {
  const offers = world.offers(product).slice(0, 5);
  if (!offers.length) return "No one is selling it right now.";
  return bullets(
    offers.map(
      ({ seller, price, fulfillment, buyBox }) =>
        `${seller.name ?? seller.id}: **${money(price)}**, ${fulfillment}${buyBox ? ", holds the Buy Box" : ""}`,
    ),
  );
}

function stockOf({ world }: Context, product: Product): string {
  const offers = world.offers(product);
  const stock = sumOf(offers, (offer) => offer.stock);
  return `${plural(offers.length, "seller has", "sellers have")} ${count(stock)} in stock.`;
}

/** Answers a question about the workspace's records, such as leads or shipments. */
export async function aboutRecords(member: Context, message: string): Promise<Finding> {
  const topic = TOPICS.find(({ words }) => words.test(message));
  if (!topic) {
    const things = new Set(TOPICS.flatMap((it) => (it.summarize ? it.things : [])));
    const known = new Intl.ListFormat("en").format(things);
    return { answer: `I can't answer that. I can look up a product by its ASIN, and your ${known}.` };
  }
  const { things, link, summarize } = topic;
  const links = [link];
  if (!summarize) return { answer: `You'll find your ${things} under ${link.label}.`, links };

  const lookup = { name: things.toLowerCase().replaceAll(" ", "_"), withheld: false, proposed: false };
  try {
    const summary = await summarize(member, message);
    return {
      answer: summaryText(things, summary),
      facts: [summary, summary.examples.length - MOST_EXAMPLES],
      tools_used: [{ ...lookup, ok: true }],
      sources: [{ tool: lookup.name, label: things, as_of: iso(member.now), source: "workspace_db" }],
      links,
    };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return {
      answer: `I couldn't read your ${things} just now.`,
      tools_used: [{ ...lookup, ok: false }],
      links,
    };
  }
}

function summaryText(things: string, { total, counts, heading, examples }: Summary): string {
  const parts = counts.flatMap(([state, amount]) => (amount ? `${count(amount)} ${state}` : [])).join(", ");
  return [
    `Your ${things}:${total === undefined ? "" : ` **${count(total)}**`}${parts && ` (${parts})`}`,
    heading && examples.length > 0 && `\n${heading}:`,
    bullets([
      ...examples.slice(0, MOST_EXAMPLES),
      examples.length > MOST_EXAMPLES && `and ${count(examples.length - MOST_EXAMPLES)} more`,
    ]),
  ]
    .filter(Boolean)
    .join("\n");
}
