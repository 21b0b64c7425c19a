/*
 * Runs the brand page against a controllable service and checks research from both the observed
 * and the Keepa view. Faults limited to one use make the first request fail and let the next
 * succeed, and held responses keep research running while the test navigates. The recorded
 * requests then show how often research was started and whether it was confirmed.
 */
import { fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { qk } from "#core/api/endpoints.ts";
import { brandLink } from "#frame/navigation/page-links.ts";
import { openPage } from "#testing/open-page.tsx";

/**
 * The slash and the space have to survive being part of a path, and the dot and slash also matter
 * for the export's file name.
 */
const BRAND = "Kitchen/Craft Co.";
const RESEARCH = "POST /keepa/discover/brands/research";

test("the research summary stays open when an unobserved brand gets its full page", async () => {
  const page = await openPage(brandLink(BRAND, "amazon"), {
    // Only the first brand request returns 404, so the brand starts out unobserved and a later
    // load finds it.
    beforeRender: ({ control }) => control.fault({ path: "/brands/*", status: 404, times: 1 }),
  });
  await page.user.click(page.main.getByRole("button", { name: "Research this brand" }));
  await page.user.click(screen.getByRole("button", { name: "Research" }));
  await page.main.findByText("Product opportunities");
  await screen.findByText(/listings matched “Kitchen\/Craft Co.”/);
  await page.user.click(screen.getAllByRole("button", { name: "Close" })[0]!);

  const table = page.main.getByRole("table", { name: /^Observed products/ });
  // Row 0 is the header, so index 1 is the first product.
  fireEvent.contextMenu(within(table).getAllByRole("row")[1]!);
  await page.user.click(await screen.findByRole("menuitem", { name: "Eligibility & fees" }));
  await screen.findByText("Max cost: the most you can pay");

  // At the max cost, the profit after freight is exactly the minimum that the targets require: $3 and 30%.
  const split = screen.getByRole("figure", { name: /^Sale price/ }).getAttribute("aria-label")!;
  // `slice(1)` drops the full match and leaves the two captured amounts.
  const [cost = 0, profit] = /Max cost \$([\d.]+).*profit \$([\d.]+)/.exec(split)!.slice(1).map(Number);
  // A cost of $20 needs a profit of $6, since 30% exceeds $3, while a cost of $8 needs $3. One
  // decimal of precision allows for the rounding of the displayed amounts.
  expect(profit).toBeCloseTo(Math.max(3, cost * 0.3), 1);
});

test("opening a brand without Keepa research starts it once, and the button stays if it fails", async () => {
  // The path decodes once to "100% nobody", which is the name the request below must carry.
  const page = await openPage("/brands/100%25%20nobody", {
    beforeRender: ({ control }) =>
      control.fault({ path: "/keepa/discover/brands/research", status: 500, times: 1 }),
  });
  // Refetching the profile after the failure must not start the research again, so exactly one
  // request is expected.
  await page.cache.invalidateQueries({ queryKey: qk.brandProfile("100% nobody") });
  await page.waitUntilSettled();
  expect(page.getRequests(RESEARCH).map(({ body }) => body)).toEqual([
    { brand: "100% nobody", confirm: false },
  ]);
  // The fault was used up by the automatic start, so this click gets a real answer.
  await page.user.click(await page.main.findByRole("button", { name: /^Research with Keepa/ }));
  await page.main.findByText("Keepa returned too little data to score this brand.");
});

test("leaving and returning during confirmed research doesn't pay for it twice, whatever the spelling", async () => {
  const page = await openPage(brandLink("nobody"), {
    beforeRender: ({ control }) =>
      control.fault({
        path: "/keepa/discover/brands/research",
        status: 409,
        body: { detail: { code: "confirm_tokens", estimate: 90 } },
        times: 1,
      }),
  });
  // Set after the 409 has been answered, so it holds the confirmed request that "Run" sends.
  const heldResponse = page.holdResponse(RESEARCH);
  await page.user.click(screen.getByRole("button", { name: "Run" }));
  await page.go("/brands");
  // The research hasn't finished yet.
  page.control.fault({ path: "/keepa/discover/brands/NoBody", status: 404 });
  // The different capitals show that running research is found by brand and not by exact spelling.
  await page.go(brandLink("NoBody"));
  const button = page.main.getByRole("button", { name: /^Research with Keepa/ });
  expect(button.getAttribute("aria-busy")).toBe("true");
  await heldResponse.release();
  await page.main.findByText("Keepa returned too little data to score this brand.");
  // One unconfirmed request and one confirmed. A third would mean that returning to the page had
  // started the research again.
  expect(page.getRequests(RESEARCH).map(({ body }) => Object(body).confirm)).toEqual([false, true]);
});

test("shows research for any spelling, sorts prices highest first, and names the file after the brand key", async () => {
  const page = await openPage(`${brandLink(BRAND.toUpperCase())}?tab=products`);
  await page.user.click(await page.main.findByRole("button", { name: /^Research again/ }));
  await page.waitUntilSettled();
  page.main.getByText(/researched just now/);

  await page.user.click(page.main.getByRole("button", { name: /^Buy Box/ }));
  const prices = page.main.getAllByText(/^\$\d/).map((cell) => Number(cell.textContent.slice(1)));
  // `toSorted` returns a copy. Sorting in place would compare the array with itself and always
  // pass.
  expect(prices).toEqual(prices.toSorted((a, b) => b - a));
  await page.user.click(page.main.getByRole("button", { name: "Export CSV" }));
  expect(page.files[0]?.name).toBe("zanquill-kitchen-craft-co--keepa-products.csv");
});
