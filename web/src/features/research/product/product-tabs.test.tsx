/*
 * Checks the product page's tabs, and the overview that sums them up, against a simulated service.
 * The tests follow state that must outlast a tab switch, such as open details and an unsaved note,
 * and data that two tabs share. They also check which values are sent when the user asks the
 * assistant or saves a lead, and which requests must not be sent at all. The clock is simulated,
 * so dates in the texts are fixed.
 */
import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { MINUTE_MS } from "#shared/durations.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

const { asin } = EXAMPLE_PRODUCT;
const PRODUCT = `/products/${asin}`;
const openProduct = (query = "", options?: PageOptions) => openPage(`/research/${asin}${query}`, options);
const getButton = (name: string | RegExp) => screen.getByRole("button", { name });
const getField = (name: string | RegExp) => screen.getByLabelText<HTMLInputElement>(name);

test("a flag in the overview opens its details, which stay open while the user switches tabs", async () => {
  const { user, main, waitUntilSettled } = await openProduct();
  await user.click(getButton(/^IP risk/));
  await waitUntilSettled();
  within(main.getByRole("region", { name: "IP risk details" })).getByRole("list", { name: "IP checks" });
  await user.click(getButton(/^Eligibility/));
  await user.click(main.getByRole("tab", { name: "Offers" }));
  await user.click(main.getByRole("tab", { name: "Eligibility & risks" }));
  // `getByRole` fails if it finds more than one match, so this also shows that opening the
  // eligibility details closed those for IP risk.
  expect(main.getByRole("region", { name: / details$/ }).textContent).toContain("Condition: New · checked");
});

test("the overview and the history show the same average, and a failed request shows an error instead", async () => {
  const { user, main, getRequests, control, waitUntilSettled } = await openProduct();
  // Taken from the overview, to be compared with the text in the history tab.
  const average = main.getByText("90-day average").nextSibling?.textContent;
  await user.click(getButton("See History"));
  expect(main.getByText("Buy Box now").closest("div")?.textContent).toContain(`avg ${average} over 90 days`);
  // Both tabs read the same query, so opening the history must not request it again.
  expect(getRequests(`GET ${PRODUCT}/history`)).toHaveLength(1);

  control.fault({ path: `${PRODUCT}/history`, status: 500 });
  // Another period is another query, so the 90-day data in the cache can't hide the failure. The
  // old figures must disappear and not pass for those of the year.
  await user.click(getButton("1y"));
  await waitUntilSettled();
  main.getByRole("alert");
  expect(main.queryByText("Buy Box now")).toBeNull();
});

test("keeps an unsaved note while the user switches tabs, and asks before leaving the page", async () => {
  const page = await openProduct("?tab=notes");
  await page.user.type(getField("Note"), "Quote");
  await page.user.click(screen.getByRole("tab", { name: /^Offers/ }));
  await page.user.click(screen.getByRole("tab", { name: /^Notes/ }));
  expect(getField("Note").value).toBe("Quote");
  // The note is on a hidden tab when the user leaves, and the page must still ask.
  await page.user.click(screen.getByRole("tab", { name: /^Offers/ }));
  await page.go("/leads");
  screen.getByText(/^You have unsaved changes to your note/);
});

test("a note can't be edited while it's being saved, and then shows in the overview", async () => {
  const page = await openProduct("?tab=notes");
  // While this response is held, the note is still being saved, and the typing below must have no
  // effect.
  const saving = page.holdResponse(`POST ${PRODUCT}/notes`);
  await page.user.type(getField("Note"), " First ");
  // The repeated tag is sent once, and Enter in this field submits the note.
  await page.user.type(getField(/^Tags/), "q4, q4{Enter}");
  await page.user.type(getField("Note"), "second");
  expect(getField("Note").value).toBe(" First ");
  await saving.release();
  // The spaces around " First " are removed in the request, while the field keeps them until the
  // save is done.
  expect(page.getRequests(`POST ${PRODUCT}/notes`)).toMatchObject([
    { body: { body: "First", tags: ["q4"] } },
  ]);
  expect([getField("Note").value, getField(/^Tags/).value]).toEqual(["", ""]);

  await page.user.click(page.main.getByRole("tab", { name: "Overview" }));
  page.main.getByText("Latest of 1 note");
  await page.user.click(getButton("See Notes"));
  await page.user.click(getButton("Delete note"));
  await page.main.findByText(/^No notes yet/);
});

test("shows the notes from the product's lead next to the team's notes", async () => {
  const notes = "Don't buy yet: the brand wrote to two sellers.";
  const { main } = await openProduct("", {
    beforeRender: ({ callService }) =>
      callService("POST /leads", { asin, notes, source: "manual", analyze: false }),
  });
  await main.findByText(notes);
});

test("shows the date of an analysis that isn't from today", async () => {
  const { main, advanceTime } = await openProduct();
  const advice = "Analyzed on Mar 11, 2026: run it again for today's price.";
  expect(main.queryByText(advice)).toBeNull();
  main.getByText("Buy Box now");
  main.getByText("Who sells it now, and at what price.");
  // Moves the date two days ahead without a reload. The page has to notice this by itself within
  // the next minute.
  vi.setSystemTime("2026-03-13T15:00:00Z");
  await advanceTime(MINUTE_MS);
  main.getByText("Buy Box on Mar 11, 2026");
  main.getByText("Who sold it on Mar 11, 2026, and at what price.");
  main.getByText(advice);
});

test("sends the typed cost and price with a question, and then hides the previous answer", async () => {
  // The address can hold an amount as a person would type it, with a dollar sign and a comma.
  const page = await openProduct("?tab=ask&cost=$1,234.50&sale_price=24.14&fulfillment=FBM");
  await page.user.click(getButton("Is this worth sourcing at my cost?"));
  await page.main.findByText(/At a cost of \$1,234\.50 and a price of \$24\.14/);
  expect(page.getRequests(`POST ${PRODUCT}/assistant`)).toMatchObject([{ body: { fulfillment: "FBM" } }]);
  // Once a second question is on its way, the first answer must be gone, or it would look like the
  // answer to the new question.
  const late = page.holdResponse(`POST ${PRODUCT}/assistant`);
  await page.user.click(getButton("Why is Max Cost this value?"));
  await page.waitUntilSettled();
  expect(page.main.queryByText(/At a cost of/)).toBeNull();
  await late.lose();
  // A lost response gives one message in the page and no toast, so the user isn't told twice.
  expect([page.main.getAllByRole("alert").length, page.getToasts()]).toEqual([1, []]);
});

test("tells viewers that the assistant isn't available for their role", async () => {
  const page = await openProduct("?tab=assistant", { role: "viewer" });
  await page.user.click(getButton("What are the main risks?"));
  await page.main.findByText("The assistant isn't available for your role");
  // Without a cost in the address, the request says so explicitly with `no_cost`.
  expect(page.getRequests(`POST ${PRODUCT}/assistant`)).toMatchObject([
    { body: { question: "What are the main risks?", no_cost: true } },
  ]);
});

test("saving as a lead sends the typed cost, and the overview links to the lead", async () => {
  const page = await openProduct("?cost=$7.50", { workspace: "europe" });
  await page.user.click(getButton("Save as lead"));
  await page.waitUntilSettled();
  // The dollar sign is removed from the cost, and the price is null because the user didn't type
  // one.
  expect(page.getRequests("POST /leads")[0]?.body).toMatchObject({
    upc: EXAMPLE_PRODUCT.upc,
    acquisition_cost: "7.50",
    sale_price: null,
  });
  expect(page.main.getByText("Lead").nextSibling?.firstChild?.firstChild).toHaveProperty(
    "pathname",
    "/leads",
  );
});

// The note names what the existing lead keeps. A typed 19.25 doesn't replace 27.97, and a lead
// without a cost doesn't receive one. In the last case, 7 and "7.00" are the same amount, so the
// note mentions the stage and not the cost.
test.each([
  ["", { status: "rejected", acquisition_cost: "7" }, "Its stage is Rejected."],
  ["?cost=19.25", { acquisition_cost: "27.97" }, "Its cost stays $27.97."],
  ["?cost=19.25", {}, "It has no cost yet."],
  ["?cost=7", { status: "rejected", acquisition_cost: "7.00" }, "Its stage is Rejected."],
])(
  "saving a product again with %j says what stays the same in its lead %j",
  async (query, lead, unchangedNote) => {
    const page = await openProduct(query, { workspace: "europe" });
    // The lead is added behind the open page's back, so the user can still press the button for a
    // product that is already saved.
    await page.callService("POST /leads", { asin, ...lead });
    await page.user.click(getButton("Save as lead"));
    await screen.findByText(`${asin} was saved before; nothing new was added. ${unchangedNote}`);
  },
);

test("without Keepa, links to Integrations and sends no requests to Keepa", async () => {
  const page = await openProduct("", { workspace: "quiet" });
  page.main.getByRole("link", { name: /^Keepa report: Keepa is off/ });
  // With Keepa off, the sales figure has to come from the estimate in the analysis.
  page.main.getByText("rough estimate from rank");
  expect([...page.getRequests("/keepa/products*"), ...page.getRequests("/keepa/ip-risk/*")]).toEqual([]);
});

test("sends no requests for an invalid URL", async () => {
  // The escape sequence is cut off, so decoding it throws an error. The page must treat that as an
  // unknown ASIN and not crash.
  const page = await openPage("/research/%E0%A4%A");
  page.main.getByText("ASIN not found");
  expect(page.getRequests("/products/*")).toEqual([]);
});
