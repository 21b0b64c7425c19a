/*
 * Tests the competition check, from its pure helpers to the whole Market page. The page tests open
 * it through `openPage`, then hold, replace or count requests to check which ones are sent and
 * which response ends up on screen. Checks that a test needs beforehand are created in
 * `beforeRender`, before the page opens. `openTruncatedList` prepares the shared starting point
 * for the tests of the full offer list.
 */
import { within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { KeepaOffer } from "#core/api/records/keepa.ts";
import type { CompetitionResult } from "#core/api/records/market.ts";
import { DAY_MS, MINUTE_MS } from "#shared/durations.ts";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { getLiveNewOffers, offersLimit } from "./all-offers.ts";
import { competitionLevel } from "./competition-format.ts";

const ASIN = "B0SB000001";
const PATH = `/market/competition/${ASIN}`;

// Pins both sides of each bound. 6.46 would round to 6.5, so this case fails if the score is
// rounded before it is classified.
test.each([
  [3.49, "Light"],
  [3.5, "Moderate"],
  [6.46, "Moderate"],
  [6.5, "Crowded"],
])("a score of %s is %s", (score, word) => {
  expect(competitionLevel(score).word).toBe(word);
});

// The limit is the total rounded up to the next ten and kept between 20 and 100: 20.5 gives 30, 30
// stays, and 250 is cut to 100. An unknown total gets the minimum.
test.each([
  [null, 20],
  [15, 20],
  [20.5, 30],
  [30, 30],
  [31, 40],
  [250, 100],
])("with %s offers, requests %s from Keepa", (total, limit) => {
  expect(offersLimit(total)).toBe(limit);
});

test("sorts live new offers by numeric price, with those without a price last and in their original order", () => {
  // The cast lets an offer have only the fields that matter here. `own` is spread last, so it can
  // override the defaults.
  const createOffer = (seller_id: string, total_price: string | null, own = {}) =>
    ({ seller_id, total_price, is_live: true, condition: "NEW", ...own }) as KeepaOffer;
  // As text, "100.00" would sort before "9.50". "9.50" and "9.5" are equal as numbers, so "a" and
  // "b" must keep their order. The last two are the cheapest and would come first if they weren't
  // filtered out.
  const offers = [
    createOffer("d", null),
    createOffer("c", "100.00"),
    createOffer("e", null),
    createOffer("a", "9.50"),
    createOffer("b", "9.5"),
    createOffer("gone", "1", { is_live: false }),
    createOffer("used", "1", { condition: "Used" }),
  ];
  expect(
    getLiveNewOffers(offers)
      .map((it) => it.seller_id)
      .join(""),
  ).toBe("abcde");
});

test("only shows the stored check for an ASIN from a link, but checks a typed one once", async () => {
  const page = await openPage(`/market?asin=${ASIN.toLowerCase()}`);
  page.main.getByText(`No stored check for ${ASIN}`);
  // The ASIN in the link is enough to look for a stored check, but must not start a new one.
  expect(page.getRequests(`POST ${PATH}`)).toEqual([]);

  // Deletes and retypes the last character, so the field ends up with the same ASIN, now typed by
  // the user.
  await page.user.type(page.main.getByLabelText("ASIN"), "{Backspace}1");
  await page.main.findByText("Competition summary");
  // Completes the same ASIN again, then leaves it one character short. Neither step may send
  // another request or remove the result.
  await page.user.keyboard("{Backspace}1{Backspace}");
  page.main.getByText("Competition summary");
  expect(page.getRequests(`POST ${PATH}`)).toHaveLength(1);

  // The double click must add just one request, for a total of 2. While it is held, the old result
  // is hidden; once it is lost, the result returns along with a single toast.
  const heldCheck = page.holdResponse(`POST ${PATH}`);
  await page.user.dblClick(page.main.getByRole("button", { name: "Refresh" }));
  page.main.getByText("Asking Amazon for the current offers…");
  expect(page.main.queryByText("Competition summary")).toBeNull();
  await heldCheck.lose();
  page.main.getByText("Competition summary");
  expect([page.getRequests(`POST ${PATH}`).length, page.getToasts().length]).toEqual([2, 1]);
});

test("says so if the offers are from another day", async () => {
  const page = await openPage(`/market?asin=${ASIN}`, {
    beforeRender: ({ callService }) => callService(`POST ${PATH}`),
  });
  const advice = /^Analyzed on .* run it again for today's price\.$/;
  expect(page.main.queryByText(advice)).toBeNull();
  // The clock jumps first, then a minute passes on the page so that it can notice the new day
  // without being reopened.
  vi.setSystemTime(Date.now() + 2 * DAY_MS);
  await page.advanceTime(MINUTE_MS);
  page.main.getByText(advice);
});

test("shows the new offers after going back from a product that was analyzed again", async () => {
  const page = await openPage(`/market?asin=${ASIN}`, {
    beforeRender: ({ callService }) => callService(`POST ${PATH}`),
  });
  page.main.getByText("1 past observations");
  // Separates the two observations in time. The visit to Product Research adds the second one, so
  // the count must go from 1 to 2 after going back.
  page.control.advance(MINUTE_MS);
  await page.user.click(page.main.getByText("Open in Product Research"));
  await page.waitUntilSettled();
  history.back();
  await page.main.findByText("2 past observations");
});

test("a slow request or the check of an earlier ASIN doesn't replace a newer result", async () => {
  const page = await openPage("/market");
  // Both held responses are released only after the newer result is on screen: one is for an ASIN
  // that was since replaced, the other is the stored check of the current ASIN.
  const heldCheck = page.holdResponse("POST /market/competition/0123456789");
  const heldStoredCheck = page.holdResponse(`GET ${PATH}`);
  const field = page.main.getByLabelText("ASIN");
  await page.user.type(field, "0123456789");
  await page.user.clear(field);
  await page.user.type(field, ASIN);
  await page.main.findByText("Competition summary");
  await heldStoredCheck.release();
  await heldCheck.release();
  page.main.getByText("Competition summary");
});

// The typed "b0" appears as "B0", and finding it after the first link shows that the field was
// kept. The second link differs only in the case of the tab name, yet must open the keyword tab.
test("a link to another tab resets the page, but a link to the current one doesn't", async () => {
  const page = await openPage("/market?tab=Keywords");
  await page.user.type(page.main.getByLabelText("ASIN"), "b0");
  await page.go("/market?tab=Keywords");
  page.main.getByDisplayValue("B0");
  await page.go("/market?tab=keywords");
  page.main.getByText("Listing keyword analysis");
});

const openTruncatedList = (
  beforeRender?: PageOptions["beforeRender"],
  workspace?: PageOptions["workspace"],
) =>
  openPage(`/market?asin=${ASIN}`, {
    workspace,
    // The order matters: a real check supplies the body, then the fault returns it with a
    // truncated list of 137 offers. The caller's own setup runs last and can build on that.
    async beforeRender(backstage) {
      const result = await backstage.callService<CompetitionResult>(`POST ${PATH}`);
      backstage.control.fault({
        path: PATH,
        status: 200,
        body: { ...result, offers_complete: false, total_offers: 137 },
      });
      await beforeRender?.(backstage);
    },
  });
const OFFERS_REQUEST = `GET /keepa/research/${ASIN}`;

// Follows the panel through declining, confirming, refreshing and declining again. Until the
// confirm button is clicked, no offers may be requested.
test("loading the full list doesn't spend tokens without confirmation, and stops after Not now", async () => {
  const page = await openTruncatedList();
  const panel = within(page.main.getByRole("region", { name: "All 137 offers" }));
  await page.user.click(panel.getByRole("button", { name: "Not now" }));
  expect(panel.queryByRole("status")).toBeNull();
  await page.user.click(panel.getByRole("button", { name: "List every seller" }));
  const confirmButton = await panel.findByRole("button", { name: "Load all offers" });
  expect(page.getRequests(OFFERS_REQUEST)).toEqual([]);

  // The first load is sent with `confirm`, while the refresh right after it succeeds without. Both
  // ask for 100 offers, the upper limit, although the listing has 137.
  await page.user.click(confirmButton);
  await page.user.click(await panel.findByRole("button", { name: "Refresh all offers" }));
  await panel.findByRole("table", { name: "All offers" });
  expect(
    page.getRequests(OFFERS_REQUEST).map(({ query }) => `${query.offers_count} ${query.confirm}`),
  ).toEqual(["100 true", "100 false"]);

  // Two hours exceed the hour for which the list is cached, so a refresh needs confirmation again.
  // Declining it must bring back the table that was already loaded.
  await page.control.advance(2 * 3_600_000);
  await page.user.click(panel.getByRole("button", { name: "Refresh all offers" }));
  await page.user.click(await panel.findByRole("button", { name: "Not now" }));
  panel.getByRole("table", { name: "All offers" });
});

// The estimate claims that the list is cached, so loading starts without asking. The refusal of
// that request then supplies the cost: the text must say 63 tokens, not the 40 of the estimate.
test("asks for confirmation if the list turns out not to be cached", async () => {
  const page = await openTruncatedList(({ control }) =>
    control.fault({
      path: `/keepa/research/${ASIN}/estimate`,
      status: 200,
      body: { cached: true, tokens: 40, sample: false },
    }),
  );
  page.main.getByText("Listing every seller uses about 63 Keepa tokens (cached for an hour).");
});

// `getByRole` throws unless there is exactly one match, so this also checks that the panel offers
// no second button.
test("without Keepa, the full list links to the Integrations page", async () => {
  const page = await openTruncatedList(undefined, "quiet");
  const panel = within(page.main.getByRole("region", { name: "All 137 offers" }));
  panel.getByRole("link", { name: "Integrations" });
  expect(panel.getByRole("button")).toHaveProperty("disabled", true);
});
