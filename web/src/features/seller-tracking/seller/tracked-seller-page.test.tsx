/*
 * Drives the tracked seller page as a user would and checks its toasts, requests, files and stored
 * data. Each test opens one tab through the same helper. Some also call the service directly,
 * which plays the part of a colleague whose change the page hasn't seen. Where a response is held,
 * the order of steps is the point of the test: whatever happens between hold and release happens
 * during a save.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { StorefrontAsinPage, TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { openPage } from "#testing/open-page.tsx";

/**
 * The wildcard takes the place of the seller's id, which is known only once the page is open.
 */
const PATCH_REQUEST = "PATCH /keepa/competitors/*";

/**
 * Opens an unknown seller first, because the app must be running before the service can be asked
 * for a real id. The first seller in the list is then used.
 */
async function openSellerPage(tab: string) {
  const page = await openPage("/competitors/nobody");
  page.main.getByText("Back to Seller Tracking");
  const [seller] = await page.callService<TrackedSeller[]>("GET /keepa/competitors");
  await page.go(`/competitors/${seller!.id}?tab=${tab}`);
  // Waits for the page to settle so that the next step doesn't race with the effects of the click.
  const press = async (text: string) => {
    await page.user.click(page.main.getByText(text));
    await page.waitUntilSettled();
  };
  return { page, press, seller: seller! };
}

it("checks on request, explains why it can't check again yet, and exports the whole list", async () => {
  const { page, press, seller } = await openSellerPage("products");
  await press("Check storefront now");
  // Repeated on purpose: the second check comes too soon and must produce an explanation, not
  // another success.
  await press("Check storefront now");
  await press("Export CSV");
  const { total } = await page.callService<StorefrontAsinPage>(
    `GET /keepa/competitors/${seller.id}/storefront/asins`,
  );
  expect(page.getToasts()).toEqual([
    "Storefront checked",
    expect.stringMatching(/checked minutes ago/),
    `Exported ${total} products`,
  ]);
  expect(page.files[0]!.name).toBe(`storefront-${seller.seller_id}-2026-03-11.csv`);
  // One line for the headings and one for each product. Trimming removes a line break at the end,
  // which would otherwise count as one more line.
  expect((await page.files[0]!.text()).trim().split("\n")).toHaveLength(total + 1);
});

it("keeps edits made during a save, and shows a colleague's change to another field", async () => {
  const { page, press, seller } = await openSellerPage("settings");
  const isOn = (name: string) => screen.getByLabelText(name).getAttribute("aria-checked") === "true";
  await page.user.click(screen.getByLabelText("Email"));
  // From here until the release, the save of the Email setting is unanswered, and the next edits
  // fall into that gap.
  const heldResponse = page.holdResponse(PATCH_REQUEST);
  await press("Save alert settings");
  await page.user.click(screen.getByLabelText("Price changes"));
  await page.user.type(screen.getByLabelText("Your name for this seller"), "Rival");
  await page.callService(`PATCH /keepa/competitors/${seller.id}`, {
    prefs: { desktop: false },
    tags: ["theirs"],
  });
  await heldResponse.release();
  // Email was saved, the price switch is an edit still unsaved, and the pop-ups show the
  // colleague's value.
  expect(["Email", "Price changes", "Desktop pop-ups"].map(isOn)).toEqual([true, true, false]);

  // Focus is still in the name field after the typing above, so Enter submits the notes form.
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  await press("Watch this seller's storefront");
  // The first request is the save of the alert settings. The name save must carry the name alone,
  // since sending tags too would overwrite the colleague's "theirs".
  expect(
    page
      .getRequests(PATCH_REQUEST)
      .slice(1)
      .map(({ body }) => body),
  ).toEqual([{ display_name: "Rival" }, { status: "paused" }]);
  page.main.getByText("Paused: no checks, no alerts.");
});

it("only offers desktop pop-ups with in-app notifications, and remembers the choice", async () => {
  const { page } = await openSellerPage("settings");
  const popUps = screen.getByLabelText<HTMLButtonElement>("Desktop pop-ups");
  const getSwitchState = () => [popUps.disabled, popUps.getAttribute("aria-checked")];
  const toggleInApp = () => page.user.click(screen.getByLabelText("In-app notifications"));
  await toggleInApp();
  page.main.getByText(/^Desktop pop-ups need in-app notifications/);
  // Disabled but still checked: the choice is kept while in-app notifications are off and applies
  // again once they are back on.
  expect(getSwitchState()).toEqual([true, "true"]);
  await toggleInApp();
  expect(getSwitchState()).toEqual([false, "true"]);
});

it("says that price changes need products to be price-checked", async () => {
  const { page } = await openSellerPage("settings");
  const queryNote = () => page.main.queryByText(/No alerts while “Products price-checked per check”/);
  // The note needs both conditions: price changes switched on and no products set to be
  // price-checked. Typing 5 below ends the second one.
  expect(queryNote()).toBeNull();
  await page.user.click(screen.getByLabelText("Price changes"));
  expect(queryNote()).not.toBeNull();
  await page.user.type(screen.getByLabelText(/^Products price-checked per check/), "5");
  expect(queryNote()).toBeNull();
});

it("shows at its field why a number is refused, and focuses the field", async () => {
  const { page, press } = await openSellerPage("settings");
  const field = screen.getByLabelText("Notifications per day");
  // Selects the old number first so that 99 replaces it instead of being added to it.
  await page.user.type(field, "{Control>}a{/Control}99");
  await press("Save alert settings");
  page.main.getByText("Enter a whole number from 0 to 24.");
  // No toast may appear, because the field already gives the reason.
  expect([page.getToasts(), document.activeElement]).toEqual([[], field]);
});

it("saves a product that is in two lists only once, and updates both", async () => {
  const { page } = await openSellerPage("history");
  const select = screen.getByLabelText<HTMLSelectElement>("Compare the latest check with");
  await page.user.selectOptions(select, select.options[select.length - 1]!);
  await page.waitUntilSettled();
  const names = screen
    .getAllByLabelText(/^Save \w+ as lead$/)
    .map((button) => button.getAttribute("aria-label")!);
  // Finds a name listed twice. In A, B, A the third entry has first index 0 but position 2, so A
  // is chosen.
  const name = names.find((it, n) => names.indexOf(it) !== n)!;

  // While this response is held, both buttons get a double click: four clicks that must lead to
  // one request.
  const heldResponse = page.holdResponse("POST /keepa/leads");
  for (const button of screen.getAllByLabelText(name)) await page.user.dblClick(button);
  await heldResponse.release();
  expect([
    page.getRequests("POST /keepa/leads").length,
    page.getToasts(),
    screen.queryByLabelText(name),
  ]).toEqual([1, ["Saved as lead"], null]);
});

it("a name can be changed back after the response to its save was lost", async () => {
  const { page, seller } = await openSellerPage("settings");
  const fetchStoredName = async () =>
    (await page.callService<TrackedSeller[]>("GET /keepa/competitors"))[0]!.display_name;
  const name = screen.getByLabelText("Your name for this seller");
  const heldResponse = page.holdResponse(PATCH_REQUEST);
  await page.user.type(name, "!{Enter}");
  // Proves that the service stored the name before its response is lost. The page itself can't
  // know that yet.
  await expect.poll(fetchStoredName).toBe(`${seller.display_name ?? ""}!`);
  // Makes every request fail for a while, so the page can't learn the stored name by reading it
  // again.
  page.control.fault({ path: "/*", status: 503 });
  await heldResponse.lose();
  page.control.clearFaults();
  // The text is now what the page first loaded. The save must go out all the same, because the
  // stored name still ends in "!".
  await page.user.type(name, "{Backspace}{Enter}");
  await page.waitUntilSettled();
  expect(await fetchStoredName()).toBe(seller.display_name);
});

it("keeps the typed text if a colleague stops tracking the seller", async () => {
  const { page, seller } = await openSellerPage("settings");
  // Looks the field up at each use, so the last check reads the one then on the page.
  const getNameField = () => screen.getByLabelText<HTMLInputElement>("Your name for this seller");
  await page.callService(`DELETE /keepa/competitors/${seller.id}`);
  await page.user.type(getNameField(), " and sons{Enter}");
  await page.waitUntilSettled();
  page.main.getByText(/^This seller isn't tracked anymore/);
  expect(getNameField().value).toMatch(/ and sons$/);
});
