/*
 * Drives the application's frame, mostly by keyboard, and checks where the focus, the address and
 * the open overlays end up. The first test is one long chain: each step starts from the page,
 * focus and layout that the previous step left, so steps can't be moved or removed on their own.
 * It goes through the launcher first, then switches to the other layout by a command.
 */
import { expect, test } from "vitest";
import { expectFocus, openDemo } from "./demo.ts";

const demo = openDemo();

test("keyboard navigation always puts the focus in the right place, in both layouts", async () => {
  const { page } = demo;
  const { keyboard } = page;
  const getDialog = (name: string) => page.getByRole("dialog", { name });
  const waitForPath = (path: string) => page.waitForURL((url) => url.pathname === path);
  const expectFocused = (selector: string) => expectFocus(page, selector);
  // Waits for the focus before it types. Otherwise the letters would go to the element that had
  // the focus before, and the frame could take them as shortcuts.
  const runCommand = async (query: string) => {
    await keyboard.press("Control+k");
    await expectFocused("[data-slot=command-input]");
    await keyboard.type(query);
    await keyboard.press("Enter");
  };

  // Wait until the frame listens for keys. By then, it has added this page to the recent pages.
  await expect.poll(() => page.evaluate(() => localStorage.getItem("zq-recent-pages"))).toBe('["/"]');
  await keyboard.press("g");
  await keyboard.press("i");
  await waitForPath("/inventory");

  // The command starts from a button outside the main area, so the check below shows that a page
  // change moves the focus to the new page and not back to this button.
  await page.getByTitle("Search pages and products").focus();
  await runCommand("alert");
  await waitForPath("/alerts");
  await expectFocused("#main");

  await runCommand("product research");
  await waitForPath("/research");
  // This page puts the focus in its own search field instead of `#main`.
  await expectFocused("[data-search-shortcut]");
  await page.getByTitle("Search pages and products").focus();
  await runCommand("keyboard");
  await getDialog("Keyboard shortcuts").waitFor();
  await keyboard.press("Escape");
  // Here the command opened a dialog without changing the page, so the focus returns to where it
  // was before the command.
  await expectFocused("[title='Search pages and products']");
  await keyboard.press("?");
  await getDialog("Keyboard shortcuts").waitFor();
  // While the dialog is open, these keys must not navigate. The address must still be `/research`
  // afterwards, and the same kind of shortcut works again once the dialog is gone.
  await keyboard.type("gw");
  await keyboard.press("Escape");
  await getDialog("Keyboard shortcuts").waitFor({ state: "detached" });
  await waitForPath("/research");
  await keyboard.type("gl");
  await waitForPath("/leads");

  await keyboard.press("Control+b");
  await expectFocused("#launcher-search");
  await keyboard.type("stock");
  await keyboard.press("Enter");
  await waitForPath("/inventory");
  await expectFocused("#main");

  await keyboard.press("Control+b");
  await expectFocused("#launcher-search");
  // The command search now opens from within the launcher. After the page change, the focus must
  // not return to the launcher's field.
  await runCommand("alert");
  await waitForPath("/alerts");
  await expectFocused("#main");

  await keyboard.press("Control+k");
  await getDialog("Search").waitFor();
  await keyboard.press("Control+b");
  await expectFocused("#launcher-search");
  // The launcher was opened over the search dialog, yet Escape must lead back to the page, where
  // the focus was before both.
  await keyboard.press("Escape");
  await expectFocused("#main");

  await runCommand("aura");
  await page.locator("html[data-ui=aura]").waitFor();
  await expectFocused("#main");
  await keyboard.press("Control+b");
  await page.getByRole("button", { name: "Expand the sidebar" }).waitFor();
  await runCommand("show the assistant");
  await page.locator("#assistant-dock").waitFor();
});

test("clicking outside the account menu only closes the menu", async () => {
  const { page } = demo;
  await page.setViewportSize({ width: 1000, height: 700 });
  await page.keyboard.press("Control+k");
  await expectFocus(page, "[data-slot=command-input]");
  await page.keyboard.type("sleek");
  await page.keyboard.press("Enter");
  // The layout that commands and stored settings call "sleek" has the value `tide` in this
  // attribute.
  await page.locator("html[data-ui=tide]").waitFor();
  const sidebar = page.locator("#sleek-sidebar");
  await page.getByRole("button", { name: "Expand the sidebar" }).click();
  await sidebar.locator("[aria-haspopup=menu]").last().click();
  await page.getByRole("menu").waitFor();
  const address = page.url();
  const link = (await page.locator("main a").first().boundingBox())!;
  // Clicks by coordinates, because a locator's click would wait until nothing covers the link. The
  // point lies on a link, so a click that got through to the page would change the address.
  await page.mouse.click(link.x + 5, link.y + 5);
  await page.getByRole("menu").waitFor({ state: "detached" });
  expect([await sidebar.isVisible(), page.url()]).toEqual([true, address]);
});
