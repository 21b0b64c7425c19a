import { expect, test } from "vitest";
import { expectFocus, openDemo } from "./demo.ts";

const demo = openDemo();

test("keyboard navigation always puts the focus in the right place, in both layouts", async () => {
  const { page } = demo;
  const { keyboard } = page;
  const dialog = (name: string) => page.getByRole("dialog", { name });
  const isAt = (path: string) => page.waitForURL((url) => url.pathname === path);
  const isFocused = (selector: string) => expectFocus(page, selector);
  const choose = async (query: string) => {
    await keyboard.press("Control+k");
    await isFocused("[data-slot=command-input]");
    await keyboard.type(query);
    await keyboard.press("Enter");
  };

  // Wait until the frame listens for keys. By then, it has added this page to the recent pages.
  await expect.poll(() => page.evaluate(() => localStorage.getItem("zq-recent-pages"))).toBe('["/"]');
  await keyboard.press("g");
  await keyboard.press("i");
  await isAt("/inventory");

  await page.getByTitle("Search pages and products").focus();
  await choose("alert");
  await isAt("/alerts");
  await isFocused("#main");

  await choose("product research");
  await isAt("/research");
  await isFocused("[data-search-shortcut]");
  await page.getByTitle("Search pages and products").focus();
  await choose("keyboard");
  await dialog("Keyboard shortcuts").waitFor();
  await keyboard.press("Escape");
  await isFocused("[title='Search pages and products']");
  await keyboard.press("?");
  await dialog("Keyboard shortcuts").waitFor();
  await keyboard.type("gw");
  await keyboard.press("Escape");
  await dialog("Keyboard shortcuts").waitFor({ state: "detached" });
  await isAt("/research");
  await keyboard.type("gl");
  await isAt("/leads");

  await keyboard.press("Control+b");
  await isFocused("#launcher-search");
  await keyboard.type("stock");
  await keyboard.press("Enter");
  await isAt("/inventory");
  await isFocused("#main");

  await keyboard.press("Control+b");
  await isFocused("#launcher-search");
  await choose("alert");
  await isAt("/alerts");
  await isFocused("#main");

  await keyboard.press("Control+k");
  await dialog("Search").waitFor();
  await keyboard.press("Control+b");
  await isFocused("#launcher-search");
  await keyboard.press("Escape");
  await isFocused("#main");

  await choose("aura");
  await page.locator("html[data-ui=aura]").waitFor();
  await isFocused("#main");
  await keyboard.press("Control+b");
  await page.getByRole("button", { name: "Expand the sidebar" }).waitFor();
  await choose("show the assistant");
  await page.locator("#assistant-dock").waitFor();
});

test("clicking outside the account menu only closes the menu", async () => {
  const { page } = demo;
  await page.setViewportSize({ width: 1000, height: 700 });
  await page.keyboard.press("Control+k");
  await expectFocus(page, "[data-slot=command-input]");
  await page.keyboard.type("sleek");
  await page.keyboard.press("Enter");
  await page.locator("html[data-ui=tide]").waitFor();
  const sidebar = page.locator("#sleek-sidebar");
  await page.getByRole("button", { name: "Expand the sidebar" }).click();
  await sidebar.locator("[aria-haspopup=menu]").last().click();
  await page.getByRole("menu").waitFor();
  const address = page.url();
  const link = (await page.locator("main a").first().boundingBox())!;
  await page.mouse.click(link.x + 5, link.y + 5);
  await page.getByRole("menu").waitFor({ state: "detached" });
  expect([await sidebar.isVisible(), page.url()]).toEqual([true, address]);
});
