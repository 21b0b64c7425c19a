import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { EXAMPLE } from "#service/world/products.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { type Opening, openPage } from "#testing/open-page.tsx";

const { asin } = EXAMPLE;
const PRODUCT = `/products/${asin}`;
const open = (query = "", opening?: Opening) => openPage(`/research/${asin}${query}`, opening);
const button = (name: string | RegExp) => screen.getByRole("button", { name });
const field = (name: string | RegExp) => screen.getByLabelText<HTMLInputElement>(name);

test("a flag in the overview opens its details, which stay open while the user switches tabs", async () => {
  const { user, main, settled } = await open();
  await user.click(button(/^IP risk/));
  await settled();
  within(main.getByRole("region", { name: "IP risk details" })).getByRole("list", { name: "IP checks" });
  await user.click(button(/^Eligibility/));
  await user.click(main.getByRole("tab", { name: "Offers" }));
  await user.click(main.getByRole("tab", { name: "Eligibility & risks" }));
  expect(main.getByRole("region", { name: / details$/ }).textContent).toContain("Condition: New · checked");
});

test("the overview and the history show the same average, and a failed request shows an error instead", async () => {
  const { user, main, sent, control, settled } = await open();
  const average = main.getByText("90-day average").nextSibling?.textContent;
  await user.click(button("See History"));
  expect(main.getByText("Buy Box now").closest("div")?.textContent).toContain(`avg ${average} over 90 days`);
  expect(sent(`GET ${PRODUCT}/history`)).toHaveLength(1);

  control.fault({ path: `${PRODUCT}/history`, status: 500 });
  await user.click(button("1y"));
  await settled();
  main.getByRole("alert");
  expect(main.queryByText("Buy Box now")).toBeNull();
});

test("keeps an unsaved note while the user switches tabs, and asks before leaving the page", async () => {
  const page = await open("?tab=notes");
  await page.user.type(field("Note"), "Quote");
  await page.user.click(screen.getByRole("tab", { name: /^Offers/ }));
  await page.user.click(screen.getByRole("tab", { name: /^Notes/ }));
  expect(field("Note").value).toBe("Quote");
  await page.user.click(screen.getByRole("tab", { name: /^Offers/ }));
  await page.go("/leads");
  screen.getByText(/^You have unsaved changes to your note/);
});

test("a note can't be edited while it's being saved, and then shows in the overview", async () => {
  const page = await open("?tab=notes");
  const saving = page.hold(`POST ${PRODUCT}/notes`);
  await page.user.type(field("Note"), " First ");
  await page.user.type(field(/^Tags/), "q4, q4{Enter}");
  await page.user.type(field("Note"), "second");
  expect(field("Note").value).toBe(" First ");
  await saving.release();
  expect(page.sent(`POST ${PRODUCT}/notes`)).toMatchObject([{ body: { body: "First", tags: ["q4"] } }]);
  expect([field("Note").value, field(/^Tags/).value]).toEqual(["", ""]);

  await page.user.click(page.main.getByRole("tab", { name: "Overview" }));
  page.main.getByText("Latest of 1 note");
  await page.user.click(button("See Notes"));
  await page.user.click(button("Delete note"));
  await page.main.findByText(/^No notes yet/);
});

test("shows the notes from the product's lead next to the team's notes", async () => {
  const notes = "Don't buy yet: the brand wrote to two sellers.";
  const { main } = await open("", {
    before: ({ ask }) => ask("POST /leads", { asin, notes, source: "manual", analyze: false }),
  });
  await main.findByText(notes);
});

test("shows the date of an analysis that isn't from today", async () => {
  const { main, pass } = await open();
  const advice = "Analyzed on Mar 11, 2026: run it again for today's price.";
  expect(main.queryByText(advice)).toBeNull();
  main.getByText("Buy Box now");
  main.getByText("Who sells it now, and at what price.");
  vi.setSystemTime("2026-03-13T15:00:00Z");
  await pass(MINUTE_MS);
  main.getByText("Buy Box on Mar 11, 2026");
  main.getByText("Who sold it on Mar 11, 2026, and at what price.");
  main.getByText(advice);
});

test("sends the typed cost and price with a question, and then hides the previous answer", async () => {
  const page = await open("?tab=ask&cost=$1,234.50&sale_price=24.14&fulfillment=FBM");
  await page.user.click(button("Is this worth sourcing at my cost?"));
  await page.main.findByText(/At a cost of \$1,234\.50 and a price of \$24\.14/);
  expect(page.sent(`POST ${PRODUCT}/assistant`)).toMatchObject([{ body: { fulfillment: "FBM" } }]);
  const late = page.hold(`POST ${PRODUCT}/assistant`);
  await page.user.click(button("Why is Max Cost this value?"));
  await page.settled();
  expect(page.main.queryByText(/At a cost of/)).toBeNull();
  await late.lose();
  expect([page.main.getAllByRole("alert").length, page.toasts()]).toEqual([1, []]);
});

test("tells viewers that the assistant isn't available for their role", async () => {
  const page = await open("?tab=assistant", { role: "viewer" });
  await page.user.click(button("What are the main risks?"));
  await page.main.findByText("The assistant isn't available for your role");
  expect(page.sent(`POST ${PRODUCT}/assistant`)).toMatchObject([
    { body: { question: "What are the main risks?", no_cost: true } },
  ]);
});

test("saving as a lead sends the typed cost, and the overview links to the lead", async () => {
  const page = await open("?cost=$7.50", { workspace: "europe" });
  await page.user.click(button("Save as lead"));
  await page.settled();
  expect(page.sent("POST /leads")[0]?.body).toMatchObject({
    upc: EXAMPLE.upc,
    acquisition_cost: "7.50",
    sale_price: null,
  });
  expect(page.main.getByText("Lead").nextSibling?.firstChild?.firstChild).toHaveProperty(
    "pathname",
    "/leads",
  );
});

test.each([
  ["", { status: "rejected", acquisition_cost: "7" }, "Its stage is Rejected."],
  ["?cost=19.25", { acquisition_cost: "27.97" }, "Its cost stays $27.97."],
  ["?cost=19.25", {}, "It has no cost yet."],
  ["?cost=7", { status: "rejected", acquisition_cost: "7.00" }, "Its stage is Rejected."],
])("saving a product again with %j says what stays the same in its lead %j", async (query, lead, kept) => {
  const page = await open(query, { workspace: "europe" });
  await page.ask("POST /leads", { asin, ...lead });
  await page.user.click(button("Save as lead"));
  await screen.findByText(`${asin} was saved before; nothing new was added. ${kept}`);
});

test("without Keepa, links to Integrations and sends no requests to Keepa", async () => {
  const page = await open("", { workspace: "quiet" });
  page.main.getByRole("link", { name: /^Keepa report: Keepa is off/ });
  page.main.getByText("rough estimate from rank");
  expect([...page.sent("/keepa/products*"), ...page.sent("/keepa/ip-risk/*")]).toEqual([]);
});

test("sends no requests for an invalid URL", async () => {
  const page = await openPage("/research/%E0%A4%A");
  page.main.getByText("ASIN not found");
  expect(page.sent("/products/*")).toEqual([]);
});
