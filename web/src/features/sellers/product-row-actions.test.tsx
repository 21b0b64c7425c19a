/*
 * Tests the actions on a product row, saving it as a lead and adding it to a watchlist, through
 * the requests they send and the messages they show.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { ProductRowActions } from "./product-row-actions.tsx";

const ASIN = "B0SB000001";

test("saves a storefront product as a Keepa lead, and the message links to it", async () => {
  const page = await openComponent(<ProductRowActions asin={ASIN} />);
  await page.user.click(screen.getByRole("button", { name: `Save ${ASIN} to leads` }));
  await page.user.click(await screen.findByRole("button", { name: "Open lead" }));
  expect(page.getRequests("POST /keepa/leads").map(({ body }) => body)).toMatchObject([
    { asin: ASIN, title: null, analyze: false },
  ]);
  // The lead ID varies, so only the shape of the address is checked.
  expect(page.getAddress()).toMatch(/^\/leads\?lead=[\w-]+&plane=keepa$/);
});

test("trying again after an error keeps the typed text and doesn't create a second watchlist", async () => {
  const page = await openComponent(<ProductRowActions asin={ASIN} />, { workspace: "bare" });
  // The pattern matches requests below a watchlist, not the one that creates it. The first attempt
  // therefore creates the list and then fails to add the product.
  page.control.fault({ method: "POST", path: "/keepa/watchlists/*", status: 500, times: 1 });

  await page.user.click(screen.getByRole("button", { name: "Add to watchlist" }));
  await screen.findByLabelText("New watchlist name");
  await page.user.type(screen.getByLabelText(/^Target buy cost/), "1,234.5{Enter}");
  await screen.findByText(`Couldn't add ${ASIN} to the watchlist. Try again.`);
  await page.waitUntilSettled();
  // Pressing Enter without typing again proves that the form kept its text.
  await page.user.keyboard("{Enter}");
  await screen.findByText(`${ASIN} added to watchlist`);

  // Exactly one creation request means that the retry reused the first watchlist.
  expect(page.getRequests("POST /keepa/watchlists").map(({ body }) => body)).toEqual([
    { name: "My watchlist" },
  ]);
  // The cost is sent as text without the thousands separator.
  expect(page.getRequests("POST */items").at(-1)?.body).toEqual({
    asin: ASIN,
    source: "keepa_seller_tracking",
    target_buy_cost: "1234.5",
    note: null,
  });
  expect(screen.queryByRole("dialog")).toBeNull();
});
