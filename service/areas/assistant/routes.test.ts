/*
 * Asks the assistant questions over HTTP and compares its answers with the figures that other
 * endpoints return. Most tests fetch a page's own data first, then look for the same numbers or
 * names in the answer text, so they fail when the assistant and the page disagree. Others cover
 * how a follow-up question finds its product, when figures are reported as unverified, how
 * suggested lookups are confirmed, and who may ask. The expected texts copy the answer format
 * exactly, including the bold markers and line breaks.
 */
import { expect, test } from "vitest";
import type { ChatAnswer } from "#core/api/records/assistant.ts";
import type { BusinessOverview } from "#core/api/records/business.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { ShipmentList } from "#core/api/records/shipments.ts";
import type { LeadListPage } from "#core/api/records/sourcing.ts";
import { testService } from "#service/testing.ts";
import { formatCurrency, formatPercent } from "#shared/format.ts";

const { fetchBody, sendRequest, getWorld } = testService();

/**
 * Returns only the body. Tests that check a refusal call sendRequest themselves, because they need
 * the status.
 */
const askAssistant = async (message: string, history: unknown[] = []) =>
  (await sendRequest<ChatAnswer>("POST /ai/chat", { body: { message, history } })).body;

test("an answer about a product lists its sources, and the figures that couldn't be verified", async () => {
  const product = getWorld().products.find((it) => getWorld().getMarket(it).price)!;
  // The route converts texts to upper case before it looks for an ASIN, so a lower-case one has to
  // work too.
  const plain = await askAssistant(`What about ${product.asin.toLowerCase()}?`);
  expect(plain.answer).toContain(product.title);
  expect(plain).toMatchObject({ ungrounded_numbers: [], not_shared: [], is_demo_data: false });
  expect(plain.sources).toHaveLength(1);
  const advice = await askAssistant(`What should I check before buying ${product.asin}?`);
  expect(advice.not_shared).toHaveLength(1);

  // An assistant message counts as context only if its signature matches its text, so the
  // signature has to be sent back unchanged.
  const history = [{ role: "assistant", text: plain.answer, signature: plain.answer_signature }];
  expect((await askAssistant("What are its fees?", history)).not_shared).toHaveLength(0);
  // User messages need no signature. The ASIN in this one is what "it" and "its" in the next
  // question refer to.
  const reminded = [{ role: "user", text: `What about ${product.asin}?` }, ...history];
  const more = await askAssistant("What revenue does it make, and what are its fees?", reminded);
  expect(more.ungrounded_numbers).toHaveLength(1);
  expect(more.not_shared).toHaveLength(1);
  expect(more.tools_used?.some(({ withheld }) => withheld)).toBe(true);
});

test("an answer about the workspace matches its pages", async () => {
  await sendRequest("POST /lead-tags", { body: { name: "Only here", color: null } });
  // The total of 5 includes the tag just created. Without the m flag, $ matches only at the end of
  // the answer, so the new tag must be on its last line.
  expect((await askAssistant("Which tags do I have?")).answer).toMatch(
    /^Your lead tags: \*\*5\*\*\n.*- Only here$/s,
  );
  // B0NOSUCH00 has the form of an ASIN, so the question is treated as one about a product, and the
  // lookup itself has to fail.
  const unknown = await askAssistant("What about B0NOSUCH00?");
  expect(unknown.tools_used).toMatchObject([{ ok: false }]);
});

test.for([
  ["Summarise my lead pipeline by status.", "/leads?limit=1", ""],
  ["How many of my shipments are still drafts?", "/shipments?status=draft", " in draft"],
  ["Do any of my listing submissions need attention?", "/listings/submissions?limit=1", ""],
  ["How many repriced listings are missing a min or max?", "/repricer/dashboard?limit=1", ""],
])(
  "“%s” is answered with the number of all records, not just one page",
  async ([question = "", path, state]) => {
    // The page size of 1 makes the difference visible: an answer that counted the rows of a page
    // would say 1, not the total.
    const { total } = (await sendRequest<{ total: number }>(`GET ${path}`)).body;
    const { answer, ungrounded_numbers } = await askAssistant(question);
    expect(total).toBeGreaterThan(0);
    // A count for one state appears in parentheses, such as "(3 in draft)", while a total is bold
    // and has thousands separators, such as "**1,234**".
    expect(answer).toContain(state ? `(${total}${state})` : `**${total.toLocaleString("en-US")}**`);
    expect(ungrounded_numbers).toEqual([]);
  },
);

test("answers about stock, shipments and profit match the figures on their pages", async () => {
  const { rows, kpis } = (await sendRequest<Required<InventoryOverview>>("GET /inventory/overview")).body;
  // Uses the same filter as the assistant and takes the first match, because the answer lists the
  // rows in the order of the page.
  const soldOut = rows.find(({ hidden, status }) => !hidden && status === "out_of_stock")!;
  const { answer } = await askAssistant("Which SKUs are out of stock?");
  // With a string, toMatch looks for a literal substring, so the asterisks, dots and parentheses
  // in these texts need no escaping.
  expect(answer).toMatch(`${kpis.out_of_stock} out of stock`);
  expect(answer).toMatch(`Out of stock:\n- ${soldOut.seller_sku}`);

  const { plans } = (await sendRequest<Required<ShipmentList>>("GET /shipments?status=IN_TRANSIT")).body;
  expect((await askAssistant("Which shipments are still in transit?")).answer).toMatch(
    `transit:\n- ${plans[0]!.name}`,
  );

  // The assistant derives last month from the start of the current month, so this fixed range
  // matches only while the service's clock is in March 2026.
  const month = "/business/overview?period=custom&start=2026-02-01&end=2026-02-28";
  const { metrics } = (await sendRequest<BusinessOverview>(`GET ${month}`)).body;
  const { value, note } = metrics.find(({ key }) => key === "net_profit")!;
  const margin = formatPercent(metrics.find(({ key }) => key === "margin")!.value);
  // One topic covers both words, so a question about the margin gets the same two lines as one
  // about the profit.
  for (const question of ["What was my profit last month?", "What is my margin?"]) {
    const profit = await askAssistant(question);
    expect(profit.answer).toMatch(
      `- Last month: **${formatCurrency(value)}**, a margin of **${margin}**. ${note}\n- This month so far: `,
    );
    expect(profit.ungrounded_numbers).toEqual([]);
  }
  // "it" counts as a reference to a product, but the history is empty. No ASIN is found, and the
  // question falls through to the topics, none of which match.
  expect((await askAssistant("Will it rain?")).answer).toMatch(/^I can't answer that\. I can look up/);
});

test("names the products with the highest and lowest profit, but still answers questions about costs", async () => {
  // No period is given here, while the assistant asks for the last 30 days. The test depends on
  // both requests ranking the same products first.
  const { top_products, worst_products } = await fetchBody<BusinessOverview>("GET /business/overview");
  const [best, worst] = [top_products, worst_products].map(
    ([product]) => `(${product!.seller_sku}): **${formatCurrency(product!.net_profit)}**`,
  );
  // Some of these questions match several topics. "Which SKUs are unprofitable?" also contains
  // "SKUs", so it gets the right answer only while the topic for losses comes before the one for
  // costs.
  for (const [question, text] of [
    ["Which SKUs are unprofitable?", worst],
    ["Which products lose money?", worst],
    ["What are my best sellers?", best],
    ["How many SKUs do I have?", "with a saved cost"],
    ["Which SKUs have I saved costs for?", "with a saved cost"],
  ] as const)
    expect(await askAssistant(question)).toMatchObject({
      answer: expect.stringContaining(text!),
      ungrounded_numbers: [],
    });
});

test("doesn't look up a product without Amazon and Keepa", async () => {
  // The ASIN is well formed, so the question takes the product path and can't be answered as a
  // topic instead.
  const body = { message: "What about B0SB000001?", history: [] };
  const { answer } = await fetchBody<ChatAnswer>("POST /ai/chat", { body, in: "bare" });
  expect(answer).toBe("I can't look up products yet. Connect Amazon or Keepa first.");
});

test.for([
  ["Is this product worth buying?", true],
  ["Who sells that?", true],
  ["Where do I see my profit for this month?", false],
  ["Which leads that I saved have the best ROI?", false],
] as const)(
  "after a question about a product, “%s” refers to that product: %s",
  async ([question, isAboutIt]) => {
    const { asin, title } = getWorld().products[0]!;
    const { answer } = await askAssistant(question, [{ role: "user", text: asin }]);
    // An answer about a product starts with its title in bold, which tells it apart from an answer
    // about a topic.
    expect(answer.startsWith(`**${title}**`)).toBe(isAboutIt);
  },
);

test("counts Amazon and Keepa alert rules, and lists the leads at the requested stage", async () => {
  // The empty prefix gives /alerts/rules and the other one /keepa/alerts/rules. The answer must
  // show the sum of both lists.
  const rules = await Promise.all(
    ["", "/keepa"].map((prefix) => sendRequest<unknown[]>(`GET ${prefix}/alerts/rules`)),
  );
  expect((await askAssistant("My alerts?")).answer).toContain(
    `**${rules.flatMap(({ body }) => body).length}**`,
  );
  // Uses the sort order that the assistant uses for its examples, so the first lead here is the
  // first one listed there. That lead needs an ROI, since leads without one are left out of the
  // examples.
  const { body } = await sendRequest<LeadListPage>("GET /leads?status=rejected&sort=-roi_pct");
  expect((await askAssistant("Which leads were rejected?")).answer).toContain(
    `Rejected:\n- ${body.items[0]!.title}`,
  );
});

test("a campaign that is no longer authorized doesn't count as on", async () => {
  const { campaigns_active } = (await sendRequest<{ campaigns_active: number }>("GET /reviews/overview"))
    .body;
  // The overview's count is compared with the number of campaigns that the assistant describes as
  // "on". An enabled campaign without authorization is described as "not authorized" instead.
  expect((await askAssistant("Summarise my review request campaigns.")).answer).toContain(
    `${campaigns_active} on`,
  );
});

test("a suggested lookup runs only once, but can be retried after an error", async () => {
  const { asin } = getWorld().products[0]!;
  // A message that is just an ASIN is enough to get suggestions. The test relies on their order:
  // offers first, then stock.
  const [offers, stock] = (await askAssistant(asin)).proposed_actions!;
  const run = async (action: unknown) =>
    (await sendRequest("POST /ai/chat/confirm", { body: { action } })).status;
  // The elements of the array are awaited from left to right, so the second run starts after the
  // first has finished.
  expect([await run(offers), await run(offers)]).toEqual([200, 409]);
  // The first stock lookup fails with 503 and isn't marked as done. The retry succeeds, and only
  // then is another run refused with 409.
  expect([await run(stock), await run(stock), await run(stock)]).toEqual([503, 200, 409]);
  // Proposals are found by their token alone, so the other fields of a real action don't help when
  // the token is unknown.
  expect(await run({ ...offers, token: "made up" })).toBe(404);
});

test("viewers can't ask questions", async () => {
  expect(
    (await sendRequest("POST /ai/chat", { body: { message: "Hello", history: [] }, as: "viewer" })).status,
  ).toBe(403);
});
