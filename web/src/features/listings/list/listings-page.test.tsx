/*
 * Drives the listings page through a real route, user clicks and a simulated service, then checks
 * toasts, visible text, the address and the requests that the page sent. A typical test opens the
 * page, reads its data through `callService`, opens a record by its link and presses buttons in
 * the details panel. Calls made through `callService` stand for another user or another part of
 * the program: `getRequests` doesn't count them. `page.control` sets Amazon's next answers,
 * service faults and the clock, so it has to be called before the press that should meet them.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type {
  BuyBoxRecord,
  ListingList,
  ListingSubmission,
  SubmissionList,
} from "#core/api/records/listings.ts";
import type { RepricerDashboard } from "#core/api/records/repricer.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Looks the panel up on each call, because the element may be replaced or removed between two
 * steps. Use `isPanelOpen` to check that it is absent.
 */
const getPanel = () => within(document.querySelector<HTMLElement>("[data-slot=inspector]")!);
const isPanelOpen = () => document.querySelector("[data-slot=inspector]") !== null;

/**
 * Clicks a button by its exact text and waits for the page to settle, so the caller can check the
 * outcome on the next line. The default place is looked up only when the caller passes none, so
 * pressing a button in `page.main` works without an open panel.
 */
async function press(page: OpenPage, name: string, place = getPanel()) {
  await page.user.click(place.getByText(name, { selector: "button" }));
  await page.waitUntilSettled();
}

/** Opens a listing that isn't on the first page. */
async function openListing(page: OpenPage) {
  // Pages hold 50 rows, so offset 60 lies on the second page, and the panel has to find the
  // listing by its id alone.
  const [listing] = (await page.callService<ListingList>("GET /listings?status=buyable&offset=60")).items;
  await page.go(`/listings?listing=${listing!.id}`);
  return listing!;
}

test("the first import fills the list, and a search goes back to the first page", async () => {
  const page = await openPage("/listings", { workspace: "quiet" });
  page.main.getByText("No listings stored yet");
  await press(page, "Import my listings", page.main);
  // The `\1` requires the number of new listings to equal the number imported, as it must when
  // nothing was stored before.
  expect(page.getToasts()[0]).toMatch(/^Imported (\d+) listings: \1 new, 0 updated, 0 removed\.$/);
  await press(page, "Next", page.main);
  page.main.getByText(/^51–100 of/);

  // Starts from the second page, with spaces around the text, to show that a search trims its
  // input and resets the offset from 50 to 0.
  fireEvent.change(page.main.getByLabelText("Search listings"), { target: { value: " no such thing " } });
  // The search isn't sent on the keystroke itself, so the clock has to move on first.
  await page.advanceTime(350);
  expect(page.getRequests("GET /listings").at(-1)?.query).toEqual({
    q: "no such thing",
    limit: "50",
    offset: "0",
  });
  page.main.getByText("No listings match these filters.");
});

// Runs in both layouts, since the panel takes its labels, validation and messages from the layout.
test.each(["sleek", "aura"] as const)(
  "%s: a price can be validated, and a lost answer isn't shown as a rejection",
  async (layout) => {
    const page = await openPage("/listings", { layout });
    const { id, price } = await openListing(page);
    await press(page, "Validate price");
    // Nothing was typed, so the listing's own price is what gets validated.
    expect(page.getRequests(`POST /listings/items/${id}/price`)[0]?.body).toMatchObject({
      price,
      validate_only: true,
    });
    getPanel().getByText("VALID (preview)");

    // An unknown outcome must be told apart from a refusal, because the price may have changed at
    // Amazon all the same.
    page.control.flip({ amazon: "unknown" });
    await press(page, "Change price on Amazon");
    expect(page.getToasts().at(-1)).toMatch(/^Amazon's answer never arrived/);

    // Three decimals make the price invalid, which disables the button. The count stays at two:
    // the first validation and the change with the lost answer.
    fireEvent.change(getPanel().getByLabelText("Price"), { target: { value: "12.345" } });
    await press(page, "Validate price");
    getPanel().getByText("Enter a price above 0.");
    expect(page.getRequests("POST /listings/items/*")).toHaveLength(2);
  },
);

test("asks before sending Amazon a price that is far too low", async () => {
  const page = await openPage("/listings");
  const { price } = await openListing(page);
  // A slipped decimal point: 25.00 becomes 2.50.
  const mistypedPrice = (Number(price) / 10).toFixed(2);
  fireEvent.change(getPanel().getByLabelText("Price"), { target: { value: mistypedPrice } });
  // An empty minimum can't conflict with the very low price, so only the question about the low
  // price is left to test.
  fireEvent.change(getPanel().getByLabelText(/^Minimum/), { target: { value: "" } });
  await press(page, "Validate price");
  // Validating changes nothing at Amazon, so it goes out without a question.
  expect(page.getRequests("POST /listings/items/*")).toHaveLength(1);

  await press(page, "Change price on Amazon");
  // The dialog opens twice in this test, so it is looked up anew each time.
  const getDialog = () => within(screen.getByRole("dialog"));
  getDialog().getByText(`Set the price to $${mistypedPrice}?`);
  getDialog().getByText(new RegExp(`^The current price is \\$${price},`));
  await press(page, "Cancel", getDialog());
  // Still one request: cancelling sent nothing.
  expect(page.getRequests("POST /listings/items/*")).toHaveLength(1);
  await press(page, "Change price on Amazon");
  await press(page, `Set $${mistypedPrice}`, getDialog());
  expect(page.getRequests("POST /listings/items/*")[1]?.body).toMatchObject({
    price: mistypedPrice,
    validate_only: false,
  });

  // With a price of 25.00 this types 10.00, four times the 2.50 that was just sent, and it goes
  // out without a question.
  fireEvent.change(getPanel().getByLabelText("Price"), {
    target: { value: (Number(price) * 0.4).toFixed(2) },
  });
  await press(page, "Change price on Amazon");
  expect(page.getRequests("POST /listings/items/*")).toHaveLength(3);
});

test("sends a new price with the limits that a colleague has changed since", async () => {
  const page = await openPage("/listings");
  const { id, price } = await openListing(page);
  const limits = { min_price: "1.23", max_price: "987.65" };
  // Changes the limits behind the page's back, so the open panel still holds the old ones.
  await page.callService(`POST /listings/items/${id}/price`, { price, ...limits, validate_only: false });
  fireEvent.change(getPanel().getByLabelText("Price"), { target: { value: "45.67" } });
  await press(page, "Change price on Amazon");
  // Matching against an array also fixes its length: the page sent one request, with the typed
  // price and the limits as they are now, not as the panel first loaded them.
  expect(page.getRequests("POST /listings/items/*")).toMatchObject([{ body: { price: "45.67", ...limits } }]);
});

test("says that the repricer may change the price again", async () => {
  const page = await openPage("/listings");
  const { items } = await page.callService<RepricerDashboard>(
    "GET /repricer/dashboard?limit=500&channel=amazon",
  );
  // The note needs a listing that the repricer would really price, so this takes one that is
  // enabled and in automatic mode.
  const { sku } = items.find(({ enabled, mode }) => enabled && mode === "automatic")!;
  const { items: listings } = await page.callService<ListingList>(`GET /listings?q=${sku}`);
  const queryRepricerNote = () => getPanel().queryByText(/^The repricer sets this listing's price/);
  await page.go(`/listings?listing=${listings[0]!.id}`);
  // Automation as a whole is still off here, so being enabled on the listing isn't enough for the
  // note.
  expect(queryRepricerNote()).toBeNull();
  await page.callService("PUT /repricer/automation", { enabled: true });
  // Clearing the cache and visiting another page makes the listing load afresh, with the
  // repricer's new state.
  page.cache.clear();
  await page.go("/calculator");
  await page.go(`/listings?listing=${listings[0]!.id}`);
  expect(queryRepricerNote()).not.toBeNull();
});

test("a price that is set during a temporary price stays after it, and the page says so", async () => {
  const page = await openPage("/listings");
  const { items } = await page.callService<RepricerDashboard>(
    "GET /repricer/dashboard?limit=500&channel=amazon",
  );
  // Takes a listing that isn't enabled in the repricer, which can still be given a temporary
  // price.
  const { sku, settings_id, current_price } = items.find(
    ({ enabled, mode }) => !enabled && mode === "automatic",
  )!;
  const fetchListing = async () => (await page.callService<ListingList>(`GET /listings?q=${sku}`)).items[0]!;
  const { id, min_price, max_price } = await fetchListing();
  const queryTemporaryPriceNote = () =>
    getPanel().queryByText(/^The repricer has set a temporary price until Mar 12, 2026/);
  await page.go(`/listings?listing=${id}`);
  expect(queryTemporaryPriceNote()).toBeNull();
  await page.callService("PUT /repricer/automation", { enabled: true });
  // With a current price of 20.00, the temporary price is 16.00 and the one set further down is
  // 18.00.
  const sale = { price: (Number(current_price) * 0.8).toFixed(2), until: "2026-03-12T15:00:00Z" };
  await page.callService(`POST /repricer/listings/${settings_id}/manual-price`, sale);
  page.cache.clear();
  await page.go("/calculator");
  await page.go(`/listings?listing=${id}`);
  expect(queryTemporaryPriceNote()).not.toBeNull();

  const price = (Number(current_price) * 0.9).toFixed(2);
  await page.callService(`POST /listings/items/${id}/price`, { price, min_price, max_price });
  // Moves the clock to a day after the temporary price ends. The listing must then keep the 18.00
  // and not return to 20.00.
  page.control.setTime("2026-03-13T15:00:00Z");
  expect((await fetchListing()).price).toBe(price);
});

test("an accepted price isn't sent again with a later limit, and a rejected one stays in its field", async () => {
  const page = await openPage("/listings");
  const { id } = await openListing(page);
  const type = (label: RegExp, value: string) =>
    fireEvent.change(getPanel().getByLabelText(label), { target: { value } });
  // The answers are used in order: the first change is refused, the second accepted.
  page.control.flip({ amazon: ["refused", "accepted"] });
  type(/^Price/, "40.29");
  await press(page, "Change price on Amazon");
  // Nothing is typed in between, so this sends 40.29 again only if the refused price stayed in its
  // field.
  await press(page, "Change price on Amazon");
  // Someone else sets 41.29 after 40.29 was accepted. The next press edits only the minimum, so it
  // must carry 41.29 and not bring back 40.29.
  await page.callService(`POST /listings/items/${id}/price`, { price: "41.29", validate_only: false });
  type(/^Minimum/, "1.23");
  await press(page, "Change price on Amazon");
  const prices = page
    .getRequests("POST /listings/items/*")
    .map(({ body }) => (body as { price: string }).price);
  expect(prices).toEqual(["40.29", "40.29", "41.29"]);
});

test("the panel stays open if Amazon rejects a deletion, and closes if Amazon accepts it", async () => {
  const page = await openPage("/listings");
  const { sku } = await openListing(page);
  fireEvent.change(getPanel().getByLabelText(`Type ${sku} to confirm`), { target: { value: sku } });
  page.control.flip({ amazon: ["refused", "accepted"] });
  await press(page, "Delete listing");
  // The toast and the panel are compared together, so a failure shows both. One toast in the list
  // also means that nothing reported success.
  expect([page.getToasts(), isPanelOpen()]).toEqual([["Amazon answered INVALID."], true]);
  await press(page, "Delete listing");
  // The bare address shows that the listing's id has left the URL too, so a reload wouldn't open
  // the deleted listing.
  expect([page.getAddress(), isPanelOpen()]).toEqual(["/listings", false]);
});

test("switching to another workspace closes the open listing", async () => {
  const page = await openPage("/listings");
  await openListing(page);
  // The workspace changes outside any user event, so `act` is needed for React to process the
  // update.
  act(() => chooseWorkspace(WORKSPACES.demo.id));
  await page.waitUntilSettled();
  // Finding the table first proves that the list has rendered, so the missing panel isn't just a
  // blank page.
  page.main.getByRole("table");
  expect(isPanelOpen()).toBe(false);
});

test("links open a tab, a SKU and a submission, and deleting a draft asks first", async () => {
  const page = await openPage("/listings");
  const [draft] = (await page.callService<SubmissionList>("GET /listings/submissions?status=draft")).items;
  await page.go(`/listings?tab=submissions&sku=${draft!.sku}&submission=${draft!.id}`);
  await press(page, "Delete draft");
  // The first press only asks. The button that confirms has the same name, so the second press is
  // the one that deletes.
  expect(page.getRequests("DELETE *")).toEqual([]);
  await press(page, "Delete draft");
  page.main.getByText("No submissions match");
  // The SKU filter outlives the deleted draft, so the list is empty until the filter is removed.
  // Only the tab then remains in the address.
  await page.user.click(screen.getByLabelText(`Show every SKU (now SKU ${draft!.sku})`));
  expect(page.getAddress()).toBe("/listings?tab=submissions");
});

test("asks before submitting a draft with a price that is far too low", async () => {
  const page = await openPage("/listings");
  const asin = "B0SB000001";
  const { price } = await page.callService<BuyBoxRecord>(`POST /listings/buy-box/${asin}/fetch`);
  // Creates a draft priced at a share of the buy box price and presses Submit once. With a buy box
  // price of 20.00, a share of 0.1 gives 2.00.
  const submitDraftAtShare = async (share: number) => {
    const offer = { asin, price: (Number(price) * share).toFixed(2) };
    const { id } = await page.callService<ListingSubmission>("POST /listings/drafts", offer);
    await page.go(`/listings?tab=submissions&submission=${id}`);
    await press(page, "Submit");
  };
  await submitDraftAtShare(0.1);
  expect(page.getRequests("POST *")).toEqual([]);
  await press(page, "Cancel", within(screen.getByRole("dialog")));
  await submitDraftAtShare(0.5);
  expect(page.getRequests("POST */submit")).toHaveLength(1);
  // Without a buy box price there is nothing to compare with. A share of 0.6 is then held back on
  // the first press, although 0.5 went straight through before.
  page.control.fault({ path: "/listings/buy-box/*", status: 503 });
  await submitDraftAtShare(0.6);
  expect(page.getRequests("POST */submit")).toHaveLength(1);
});

test("a draft can be deleted again if the first answer was lost", async () => {
  const page = await openPage("/listings");
  const [draft] = (await page.callService<SubmissionList>("GET /listings/submissions?status=draft")).items;
  await page.go(`/listings?tab=submissions&sku=${draft!.sku}&submission=${draft!.id}`);
  await press(page, "Delete draft");
  // Holds back the answer to the deletion, so that the test can drop it after the request has gone
  // out.
  const deletion = page.holdResponse("DELETE *");
  // Reloading the list fails as well, so the page can't learn from a fresh list what became of the
  // draft.
  page.control.fault({ method: "GET", path: "/listings/submissions", status: 503 });
  await press(page, "Delete draft");
  await deletion.lose();
  // One press is enough here: the question is still open after the lost answer.
  await press(page, "Delete draft");
  expect(page.getToasts().at(-1)).toBe(`Draft ${draft!.sku} deleted.`);
});

test("goes back to the last page if the current one no longer exists", async () => {
  const page = await openPage("/listings?tab=submissions");
  await press(page, "Next", page.main);
  // A single SKU has too few submissions for a second page, so the offset left from Next would
  // point past the end.
  const { sku } = (await page.callService<SubmissionList>("GET /listings/submissions")).items[0]!;
  await page.go(`/listings?tab=submissions&sku=${sku}`);
  // Looks inside table cells, because the SKU also appears in the filter and would be found there
  // even with an empty table.
  page.main.getAllByText(sku, { selector: "td *" });
  expect(page.getRequests("GET /listings/submissions").at(-1)?.query).toMatchObject({ sku, offset: "0" });
});
