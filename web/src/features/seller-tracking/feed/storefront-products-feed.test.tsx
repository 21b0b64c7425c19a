/*
 * Tests the storefront products feed by rendering it with a test service and using it as a user
 * would: paging, searching, filtering by eligibility, fetching details and switching charts on.
 * The click helpers wait until the page has settled, and the tests move time forward themselves
 * where the feed waits. Assertions read the pager text, the requests sent and the cached images.
 */
import { screen, within } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import { type OpenPage, openComponent, type PageOptions } from "#testing/open-page.tsx";
import { StorefrontProductsFeed } from "./storefront-products-feed.tsx";

const FEED_REQUEST = "GET /keepa/competitors/storefront/feed";
const openFeed = (options?: PageOptions) =>
  openComponent(<StorefrontProductsFeed keepaAvailable={undefined} />, options);
const getPageText = () => screen.getByText(/^Page \d+ of/).textContent;

async function chooseOption(page: OpenPage, select: string, option: string) {
  await page.user.click(screen.getByLabelText(select));
  await page.user.click(within(screen.getByRole("listbox")).getByText(option));
  await page.waitUntilSettled();
}

async function press(page: OpenPage, text: string) {
  await page.user.click(screen.getAllByText(text)[0]!);
  await page.waitUntilSettled();
}

// Restores IntersectionObserver after the chart test, so that no later test runs without it.
afterEach(() => vi.unstubAllGlobals());

it("searches from the first page after a pause, and leaves a page that no longer exists", async () => {
  const page = await openFeed();
  await press(page, "Next");
  await page.user.type(screen.getByLabelText("Search products"), "B0");
  expect(getPageText()).toMatch(/^Page 1 /);
  // Matches the feed's search delay. The check below finds a single q, "B0", so typing the "B"
  // before it sent no search of its own.
  await page.advanceTime(250);
  expect(page.getRequests(FEED_REQUEST).flatMap(({ query }) => query.q ?? [])).toEqual(["B0"]);

  await press(page, "Next");
  await press(page, "Next");
  const sellers = await page.callService<{ id: string; sf_asin_count: number }[]>(
    "GET /keepa/competitors?sort=storefront_size",
  );
  // Keeps only the seller at index 5, so the feed shrinks to one page while its third page is
  // open.
  await page.callService("POST /keepa/competitors/bulk", {
    action: "remove",
    ids: sellers.filter((_, n) => n !== 5).map(({ id }) => id),
  });
  // The sellers were removed by direct service calls, so the feed only learns of the smaller total
  // when its queries are invalidated.
  await page.cache.invalidateQueries();
  await page.advanceTime(10);
  expect(getPageText()).toBe("Page 1 of 1");
});

it("pages through ungated products, and stays on the page while they are rechecked", async () => {
  const page = await openFeed();
  await chooseOption(page, "Your eligibility", "Ungated only");
  // Each turn gives the eligibility checks time to answer. The next line throws unless all
  // products have been checked by then.
  for (let turn = 0; turn < 3; turn++) await page.advanceTime(300);
  screen.getByText(/^All \d+ products checked · \d+ ungated$/);
  while (!screen.getByText<HTMLButtonElement>("Next").matches(":disabled, [aria-disabled=true]"))
    await press(page, "Next");
  const last = getPageText();
  expect(last).not.toBe("Page 1 of 1");
  expect(
    new Set([...document.querySelectorAll("li [data-status]")].map((it) => it.getAttribute("data-status"))),
  ).toEqual(new Set(["eligible"]));

  // Products being rechecked match no filter for a moment, so the page count drops. The feed must
  // not leave the last page because of that.
  await press(page, "Recheck all shown");
  await page.advanceTime(300);
  expect(getPageText()).toBe(last);
});

it("shows products with any eligibility if there is no Amazon account", async () => {
  const page = await openFeed({ workspace: "setup" });
  // The filter can still be chosen here, because the select is only hidden once the feed knows
  // that no account is connected.
  await chooseOption(page, "Your eligibility", "Gated only");
  await page.advanceTime(300);
  expect(screen.queryByLabelText("Your eligibility")).toBeNull();
  screen.getByText(/^Eligible to sell is your Amazon account's result/);
});

it("requests free details once, and only pays for details if the user asks for them", async () => {
  const page = await openFeed({
    async beforeRender({ callService, control }) {
      const { id } = await callService<{ id: string }>("POST /keepa/competitors", {
        input: control.service.world.sellers[1]!.id,
      });
      // Set before the check runs, so that its products still lack details when the feed opens.
      await callService(`PATCH /keepa/competitors/${id}`, { prefs: { enrich_backfill_limit: 0 } });
      await callService(`POST /keepa/competitors/${id}/storefront/check`);
    },
  });
  await press(page, "Fetch details");
  // toMatchObject also compares the length of arrays, so a third request would fail the test.
  expect(page.getRequests("POST */details").map(({ body }) => body)).toMatchObject([
    { confirm: false },
    { confirm: true },
  ]);
  expect(screen.queryByText(/^Details not fetched yet/)).toBeNull();
});

it("revokes the URLs of charts when their cache entries are removed", async () => {
  // Makes charts count as visible at once, so they load without scrolling.
  vi.stubGlobal("IntersectionObserver", undefined);
  const revoke = vi.spyOn(URL, "revokeObjectURL");
  const page = await openFeed();
  await press(page, "Charts");
  const imageUrls = new Set(
    screen.getAllByAltText<HTMLImageElement>(/^Keepa price and sales rank/).map(({ src }) => src),
  );
  expect([localStorage.getItem("zq-feed-keepa-charts"), page.getRequests("GET */graph").length]).toEqual([
    "on",
    imageUrls.size,
  ]);
  // Switching the charts off removes the images from the page but not from the cache, so their
  // URLs must keep working.
  await press(page, "Charts");
  expect(revoke).not.toHaveBeenCalled();
  page.cache.clear();
  expect(new Set(revoke.mock.calls.flat())).toEqual(imageUrls);
});
