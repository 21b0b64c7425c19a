/*
 * Drives the brands page through the rendered app and checks what reaches the server, the screen
 * and the address bar. Each test opens a URL with `openPage`, acts as a user would, and then
 * inspects recorded requests, toasts, files or ARIA states. Where timing matters, `holdResponse`
 * comes before the action that sends the request, so the test can act while the answer is pending
 * and release it later.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { savedItemLink } from "#features/sourcing/saved/saved-item-link.ts";
import { openPage } from "#testing/open-page.tsx";
import { DEFAULT_BRAND_FILTERS, toSavedBrandList } from "../database/brand-filters.ts";

type Page = Awaited<ReturnType<typeof openPage>>;
const KEEPA_SEARCH = "POST /keepa/discover/brands/search/keepa";

/**
 * Takes the first match, because names such as "Research" can occur once per row. It searches the
 * whole screen, so it also finds menus and popovers outside `page.main`. It waits for the page to
 * settle, so steps that must happen while a response is held click through `page.user` instead.
 */
async function clickFirst(page: Page, name: string | RegExp, role = "button") {
  await page.user.click(screen.getAllByRole(role, { name })[0]!);
  await page.waitUntilSettled();
}

test("paging and saving use the search on screen, which survives a change of tabs", async () => {
  const address = "/brands?tab=discover&run=1&source=keepa&mode=name&q=er";
  const page = await openPage(address);
  // The address has `run=1` and a complete form, yet no request may go out before the click on
  // Search.
  expect(page.getRequests(KEEPA_SEARCH)).toEqual([]);
  await clickFirst(page, "Search");
  // The box now holds "erhalf", but this text isn't submitted. Paging must still send "er", the
  // search whose results are on screen.
  await page.user.type(page.main.getByLabelText("Brand name"), "half");
  await clickFirst(page, "Next page");
  expect(page.getRequests(KEEPA_SEARCH).at(-1)?.body).toMatchObject({ query: "er", page: 1 });

  await clickFirst(page, "Save search");
  await clickFirst(page, /No folder/, "menuitemcheckbox");
  await page.user.keyboard("{Escape}");
  await clickFirst(page, "Saved searches", "tab");
  page.main.getByText("Brands: er · Keepa");
  // The saved link equals the current address, so opening it must reset the box from "erhalf" to
  // "er" without reloading the page or losing the results table.
  await clickFirst(page, "Open");
  expect(page.main.getByRole("combobox")).toHaveProperty("value", "er");
  page.main.getByRole("table", { name: "Brands found" });
  // The two requests are the first search and its second page. Opening the saved search must not
  // add a third.
  expect([page.getAddress(), page.getRequests(KEEPA_SEARCH).length]).toEqual([address, 2]);
});

test("the search entry stays highlighted when suggestions load above it", async () => {
  const page = await openPage("/brands", {
    // Puts the brand on the watchlist before the page renders, so that it can be suggested for
    // "zyz".
    beforeRender: ({ callService }) =>
      callService("POST /keepa/discover/brands/watchlist", { brand: "Zyzzyva" }),
  });
  // The arrow key is pressed right after typing, before the test waits for the suggestion. When
  // the suggestion then appears above the search entry, Enter must still search "zyz" and not
  // "Zyzzyva".
  await page.user.type(page.main.getByRole("combobox"), "zyz{ArrowDown}");
  await page.main.findByRole("option", { name: /Zyzzyva/ });
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests(KEEPA_SEARCH).map(({ body }) => Object(body).query)).toEqual(["zyz"]);
});

test("the arrow keys select a suggestion, and its full name is searched", async () => {
  const page = await openPage("/brands", {
    beforeRender: ({ callService }) =>
      callService("POST /keepa/discover/brands/watchlist", { brand: "Zyzzyva" }),
  });
  await page.user.type(page.main.getByRole("combobox"), "zyz");
  await page.main.findByRole("option", { name: /Zyzzyva/ });
  // The suggestion is above the search entry, so one step up reaches it. The message then quotes
  // the full name, which proves that "zyz" wasn't what was searched.
  await page.user.keyboard("{ArrowUp}{Enter}");
  await page.main.findByText(/Nothing matched “Zyzzyva”/);
});

test("shows the latest of two catalog searches, and Load more continues it", async () => {
  const path = "POST /discover/brands/search/amazon";
  const page = await openPage("/brands?source=amazon&q=nothing at all");
  const box = page.main.getByRole("combobox");
  const heldResponse = page.holdResponse(path);
  await page.user.type(box, "{Enter}");
  await page.user.clear(box);
  // Submits "er" before the hold is released, then types an "x" that is never submitted. Load more
  // must therefore continue "er", not "nothing at all" or "erx".
  await page.user.type(box, "er{Enter}x");
  await heldResponse.release();
  await clickFirst(page, "Load more");
  expect(page.getRequests(path).at(-1)?.body).toMatchObject({ query: "er", page_token: "from-20" });
});

test("a star changes immediately, and is off again after two failed clicks", async () => {
  const page = await openPage("/brands?q=er");
  await clickFirst(page, "Search");
  // Two failures, one for each of the two clicks below.
  page.control.fault({ path: "/keepa/discover/brands/watchlist*", status: 500, times: 2 });
  const heldResponse = page.holdResponse("POST /keepa/discover/brands/watchlist");
  const star = page.main.getAllByRole("button", { name: /^Watch / })[0]!;
  await page.user.click(star);
  // Checked before the response is released, so the star can't be waiting for the server.
  expect(star.getAttribute("aria-pressed")).toBe("true");
  await page.user.click(star);
  await heldResponse.release();
  await page.waitUntilSettled();
  // The star must return to its state before the first click, not to the "on" state between the
  // clicks. The two failures together show a single toast.
  expect([star.getAttribute("aria-pressed"), page.getToasts()]).toEqual([
    "false",
    ["Couldn't update the watchlist. Try again."],
  ]);
});

test("a star stays on while the watchlist can't be loaded", async () => {
  const page = await openPage("/brands?q=er");
  await clickFirst(page, "Search");
  // Only GET fails, so the click itself can be stored while reading the watchlist back fails. That
  // failure must not undo the star.
  page.control.fault({ method: "GET", path: "/keepa/discover/brands/watchlist", status: 500 });
  const star = page.main.getAllByRole("button", { name: /^Watch / })[0]!;
  await page.user.click(star);
  await page.waitUntilSettled();
  expect(star.getAttribute("aria-pressed")).toBe("true");
});

test("removing a star under Starred brands also removes it from the search", async () => {
  const page = await openPage("/brands?q=er");
  await clickFirst(page, "Search");
  await clickFirst(page, /^Watch /);
  // Keeps a reference to the button in Discover. The tab stays mounted while hidden, so the same
  // element can be checked after coming back.
  const name = page.main.getAllByRole("button", { name: /^Remove .* from watchlist$/ })[0]!;
  await clickFirst(page, "Starred brands", "tab");
  for (const remove of page.main.getAllByRole("button", { name: /^Remove / })) await page.user.click(remove);
  await page.waitUntilSettled();
  await clickFirst(page, "Discover", "tab");
  expect(name.getAttribute("aria-pressed")).toBe("false");
});

test("research that finishes after the user has left shows a message, but doesn't change the page", async () => {
  const page = await openPage("/brands?q=er");
  await clickFirst(page, "Search");
  const heldResponse = page.holdResponse("POST /keepa/discover/brands/research");
  await page.user.click(page.main.getAllByRole("button", { name: "Research" })[0]!);
  await page.go("/settings/audit-log");
  await heldResponse.release();
  expect([page.getAddress(), page.getToasts()]).toEqual([
    "/settings/audit-log",
    [expect.stringMatching(/^Researched /)],
  ]);
});

test("a saved list opens with its filters, and an invalid number keeps the current rows", async () => {
  // The comma and the leading space are deliberate: the request must carry "9000000" and "e".
  const filters = { ...DEFAULT_BRAND_FILTERS, maxBsr: "9,000,000" };
  const page = await openPage(
    savedItemLink(toSavedBrandList({ q: " e", filters, sort: "name", desc: false }))!,
  );
  expect(page.getRequests("GET /brands")[0]?.query).toMatchObject({
    q: "e",
    max_bsr: "9000000",
    sort: "name",
    desc: "false",
  });

  // While the newly sorted rows are pending, Export must not write a file, because the rows on
  // screen don't match the chosen order yet.
  const heldResponse = page.holdResponse("GET /brands");
  await page.user.click(page.main.getByRole("button", { name: /^Sort ascending/ }));
  await page.user.click(page.main.getByRole("button", { name: "Export" }));
  expect(page.files).toEqual([]);
  await heldResponse.release();

  await clickFirst(page, "Filters (1)");
  await page.user.type(screen.getByLabelText("Min FBA %"), "abc{Enter}");
  await clickFirst(page, "Export");
  // The two requests are the first load and the new sort order. "abc" sends no third one, and the
  // rows already loaded can still be exported.
  expect([page.getRequests("GET /brands").length, page.files[0]?.name]).toEqual([
    2,
    "zanquill-brands-page-1.csv",
  ]);
});
