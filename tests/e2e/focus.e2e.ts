/*
 * Checks where the keyboard focus goes in the real application: while a button is busy, in lists
 * and tables, behind bars that stay in place, and after going back. All tests share one
 * application and its data, so each one opens its own path first, and the tests that depend on the
 * window's size set it themselves. Most checks of the focus poll, because the application may move
 * it a little after the key press.
 */
import { expect, test } from "vitest";
import { expectFocus, openDemo } from "./demo.ts";

const demo = openDemo();

const expectFocused = (selector: string) => expectFocus(demo.page, selector);

async function open(path: string): Promise<void> {
  // Loads a new document, so focus and scroll position don't carry over from the previous test.
  // The path is resolved against the current URL, which keeps the origin.
  await demo.page.goto(new URL(path, demo.page.url()).href);
  await demo.page.locator("#main h1").waitFor();
}

test("a busy button keeps the focus, and a long URL doesn't make the assistant wider", async () => {
  const { page } = demo;
  await open("/research");
  await page.keyboard.press("Control+j");
  await expectFocused("textarea");
  // Set before the form is submitted, so that it already applies to this question.
  demo.service.control.fault({ path: "/ai/chat", silent: true });
  await page.keyboard.insertText(`https://example.com/${"a".repeat(300)}`);
  // Submitting and focusing happen in one evaluation, because a round trip between them would give
  // the page time to show the button as busy.
  await page.locator("#assistant-dock form").evaluate((form: HTMLFormElement) => {
    form.requestSubmit();
    // Focus the button before it is shown as busy.
    form.querySelector("button")!.focus();
  });
  await page.getByText("Looking that up…").waitFor();
  const question = await page.locator("#assistant-dock [data-role=user] p").boundingBox();
  expect(question!.width).toBeLessThan(420);
  // The callback of the second frame runs after the first frame has been rendered, so a loss of
  // focus caused by the busy state would show by now.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  await expectFocused("[aria-label='Send message'][aria-disabled]");
});

test("enters a scanned ASIN completely, and going back doesn't focus a field", async () => {
  const { page } = demo;
  await open("/research");
  // The focus starts outside the field, so the first character has to reach it too, not just those
  // typed after the field has the focus.
  await page.locator("#main").focus();
  await page.keyboard.type("B0SB000001");
  expect(await page.locator("#main [data-search-shortcut]").inputValue()).toBe("B0SB000001");

  await page.getByRole("link", { name: "Profit Calculator" }).last().click();
  await page.getByLabel("Sale price").first().waitFor();
  await page.goBack();
  await page.getByRole("heading", { name: "Look up a product" }).waitFor();
  // This also matches the body, which is the active element when nothing has the focus.
  await expectFocused(":not(input)");
});

test("Tab stops at only one row of a list, and the header never covers it", async () => {
  const { page } = demo;
  await page.setViewportSize({ width: 1024, height: 500 });
  await open("/alerts");
  const rules = page.getByRole("list", { name: "Alert rules" }).getByRole("switch");
  // Wait for this row, because it loads separately from the others.
  await rules.and(page.getByLabel("Seller activity")).focus();
  await page.keyboard.press("ArrowDown");
  expect(await rules.nth(1).evaluate((it) => it === document.activeElement)).toBe(true);

  // Moves the focus out of the list, so that Shift+Tab has to enter it again. Meanwhile, the row
  // is scrolled to 20 pixels below the window's top, and coming back must move it below 100.
  await page.keyboard.press("Tab");
  await rules.nth(1).evaluate((it) => scrollBy(0, it.getBoundingClientRect().top - 20));
  await page.keyboard.press("Shift+Tab");
  await expect.poll(async () => (await rules.nth(1).boundingBox())!.y).toBeGreaterThan(100);
  await page.keyboard.press("Shift+Tab");
  // If a second row were a tab stop, the focus would still be inside the list here.
  await expectFocused(":not([aria-label='Alert rules'] *)");
});

test("Tab never stops at a control that a bar covers", async () => {
  const { page } = demo;
  await page.setViewportSize({ width: 1280, height: 720 });
  // Each place has a step that opens a panel or sets the focus, from which the Tab presses start.
  const places: [path: string, start: () => Promise<void>][] = [
    ["/alerts", () => page.getByRole("button", { name: "New rule" }).click()],
    [
      "/leads",
      async () => {
        await page.locator("#main tr[data-row-index='1']").press("Enter");
        await page.getByLabel("Your cost per unit ($)").focus();
      },
    ],
    ["/calculator", () => page.locator("#main").focus()],
  ];
  /** Returns the focused control if another element covers its center. */
  const findCoveredControl = () =>
    page.evaluate(() => {
      const control = document.activeElement!;
      const { x, y, width, height } = control.getBoundingClientRect();
      // Null if the center is outside the window, so a control that wasn't scrolled into view
      // counts as covered too.
      const top = document.elementFromPoint(x + width / 2, y + height / 2);
      // The topmost element can be an icon inside the control, or an element around it. Neither
      // counts as a cover.
      const isVisible = top !== null && (control.contains(top) || top.contains(control));
      return isVisible ? null : control.outerHTML.slice(0, 200);
    });
  for (const [path, start] of places) {
    await open(path);
    await start();
    // Going back matters as well: forward, controls tend to enter the window from below, and
    // backward from above, where a header could hide them.
    for (const key of [...Array(25).fill("Tab"), ...Array(25).fill("Shift+Tab")]) {
      await page.keyboard.press(key);
      // Polls so that scrolling can finish. A failure names the step, such as "Shift+Tab on
      // /leads", and shows the start of the control's HTML.
      await expect.poll(findCoveredControl, { message: `${key} on ${path}` }).toBeNull();
    }
  }
});

test("the focus returns to its row after closing the details, and after going back", async () => {
  const { page } = demo;
  const row = "#main tr[data-row-index='1']";
  await page.setViewportSize({ width: 1280, height: 700 });
  await open("/leads");
  await page.locator(row).press("Enter");
  // Takes the focus off the row first, so it can only be there again if closing the details puts
  // it back.
  await page.getByLabel("Rows per page").focus();
  await page.locator("[data-split-panel]").press("Escape");
  await expectFocused(row);
  await expect.poll(async () => (await page.locator(row).boundingBox())!.y).toBeGreaterThan(60);

  await page.keyboard.type("gc");
  await page.getByLabel("Sale price").first().waitFor();
  await page.goBack();
  await expectFocused(row);
});

test("Shift+Tab returns to the row that Tab left, even past the end of the page", async () => {
  const { page } = demo;
  const row = "#main tr[data-row-index='1']";
  await open("/ungating");
  await page.locator(row).focus();
  // The row is the last tab stop, so Tab wraps around to the link at the start of the document.
  await page.keyboard.press("Tab");
  await expectFocused("a[href='#main']");
  await page.keyboard.press("Shift+Tab");
  // Waits until the focus is back in the table, so that the next line can compare the exact row
  // without polling.
  await expectFocused("#main tbody *");
  expect(await page.locator(row).evaluate((it) => it === document.activeElement)).toBe(true);
});

test("moving through the roles with the keyboard saves nothing until Enter is pressed", async () => {
  const { page } = demo;
  await open("/settings/workspace");
  const role = page.locator("select[aria-label^='Role for ']:enabled").first();
  const before = await role.inputValue();
  await role.focus();
  // Opens, moves and types in the list, but leaves it with Escape or without Enter, so the role
  // must stay at `before`.
  for (const key of ["ArrowUp", "ArrowUp", "Escape", "v", " ", "/", "Escape", "Home", "PageDown"])
    await page.keyboard.press(key);
  await expectFocused("select[aria-label^='Role for ']");
  expect(await role.inputValue()).toBe(before);

  for (const key of ["v", "Enter"]) await page.keyboard.press(key);
  await page.getByText("Role updated").waitFor();
  await expect.poll(() => role.inputValue()).toBe("viewer");
});

test("scrolling with an arrow key doesn't change a lead's stage", async () => {
  const { page } = demo;
  await open("/leads");
  await page.locator("#main tr[data-row-index='1']").press("Enter");
  const stage = page.getByRole("form", { name: "Edit lead" }).getByLabel("Stage");
  await stage.focus();
  // Enter opens the list, Home and ArrowDown move to the second stage, and Enter chooses it. The
  // same kind of keys must do nothing once the list is closed.
  for (const key of ["Enter", "Home", "ArrowDown", "Enter"]) await page.keyboard.press(key);
  expect(await stage.inputValue()).toBe("researching");
  for (const key of ["ArrowDown", "s"]) await page.keyboard.press(key);
  expect(await stage.inputValue()).toBe("researching");
});

test("clicking a message doesn't take the focus from a field later", async () => {
  const { page } = demo;
  await open("/shipments");
  await page.getByRole("link", { name: "Weekend buys" }).click();
  await page.getByRole("button", { name: "Continue to packing" }).click();
  await page.getByLabel("Find box number").fill("99");
  await page.keyboard.press("Enter");
  // The click on the message comes first, so a delayed return to the box number would take the
  // focus from the length field.
  await page.getByText("There's no box 99").click();
  await page.getByLabel("Length of box 1").click();
  await expectFocused("[aria-label='Length of box 1']");
});
