/*
 * Tests the subcategories page through its rendered controls: opening a category, paging, running
 * out of Keepa tokens and working without Keepa. The two navigation tests hold back a tree
 * response to check the page while it waits, then release it and compare the tree requests made.
 */
import { waitFor, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

const TREE = "GET /keepa/categories/tree";

test("keeps the current level's links while the next one loads, and keeps the keyboard focus", async () => {
  // The page treats a negative `cat` as 0, so this opens the top level. That's why the row has a
  // Brands link and its finder link ends in `root=1`.
  const page = await openPage("/subcategories?cat=-4");
  const next = page.holdResponse(TREE);
  const row = page.main.getByRole("button", { name: "Home & Kitchen" });
  row.focus();
  await page.user.keyboard("{Enter}");
  const getHref = (name: string) =>
    within(row.closest("li")!).getByRole("link", { name }).getAttribute("href");
  expect(getHref("Brands")).toMatch(
    /^\/brands\?tab=discover&source=keepa&mode=category&category_id=\d+&category_name=Home\+%26\+Kitchen$/,
  );
  expect(getHref("Find products")).toMatch(/&category_name=Home\+%26\+Kitchen&root=1$/);

  await next.release();
  // Rows below the top level have no Brands link, so its absence shows that the new level replaced
  // the old one.
  expect(page.main.queryByRole("link", { name: "Brands" })).toBeNull();
  const level = page.main.getByRole("region", { name: "Home & Kitchen" });
  await waitFor(() => expect(level.contains(document.activeElement)).toBe(true));
  await page.user.click(page.main.getByRole("button", { name: "All of Amazon" }));
  // One request was for the top level and one for Home & Kitchen. Returning to the top reuses the
  // cached level.
  expect([page.getAddress(), page.getRequests(TREE).length]).toEqual(["/subcategories", 2]);
});

test("each category starts on its first page, and the next page waits until the current one has loaded", async () => {
  const page = await openPage("/subcategories");
  await page.user.type(page.main.getByRole("textbox", { name: "Find a category" }), " travel {Enter}");
  await page.user.click(await page.main.findByRole("button", { name: /^Travel ·/ }));
  await page.main.findByText(/^1–50 of/);
  const second = page.holdResponse(TREE);
  // The pager is disabled while a page loads, so the second click must not skip to offset 100.
  await page.user.dblClick(page.main.getByText("Next"));
  await second.release();
  page.main.getByText(/^51–100 of/);

  await page.go(-1);
  page.main.getByText("Amazon's top-level categories");
  // The offsets belong to the top level, the first page of Travel and its second page. Going back
  // adds no request.
  expect(page.getRequests(TREE).map(({ query }) => query.offset)).toEqual(["0", "0", "50"]);
});

test("says so if there aren't enough Keepa tokens", async () => {
  const page = await openPage("/subcategories", { beforeRender: ({ control }) => control.setTokens(0) });
  page.main.getByText("Not enough Keepa tokens.");
});

test("without Keepa, the researched categories are still available", async () => {
  const page = await openPage("/subcategories", { workspace: "quiet" });
  page.main.getByText("Amazon's category list isn't available for this workspace yet");
  await page.user.click(page.main.getByRole("tab", { name: "From products you've researched" }));
  await page.main.findByText("All categories at a glance");
});
