/*
 * Tests the product finder through the whole page: they act as a user would, then check the
 * requests sent and the text shown. `openFinder` opens the page and adds helpers for fields,
 * buttons and run requests. Automatic runs start after a delay, so tests advance the time before
 * they count requests. `getRuns()` covers the whole test, which is why later checks compare totals
 * or slice off the earlier runs.
 */
import { screen, within } from "@testing-library/react";
import { expect, it } from "vitest";
import { openPage, type PageOptions } from "#testing/open-page.tsx";

/**
 * Matches unconfirmed and confirmed requests alike, so a search that first asks the user counts
 * more than once.
 */
const RUN_REQUEST = "POST /keepa/finder/run";
const CHANGED_NOTICE = /filters changed since this run/;

async function openFinder(options?: PageOptions, address = "/keepa") {
  const page = await openPage(address, options);
  const { user } = page;
  // Throws if the label is missing or matches several elements, so a bare `getField(...)` call
  // also serves as an assertion.
  const getField = (name: string) => screen.getByLabelText(name);
  return {
    ...page,
    getField,
    getNote: () => document.getElementById("finder-run-note")!.textContent,
    async press(text: string | RegExp) {
      // A string must match the whole text, so “Run” doesn't match “Run Product Finder”. The
      // selector skips headings and labels with the same text, and includes buttons in dialogs.
      await user.click(screen.getByText(text, { selector: "#main button, [role=dialog] button" }));
      await page.waitUntilSettled();
    },
    async enter(name: string, text: string) {
      await user.clear(getField(name));
      // Enter saves the text but leaves the focus in the field. Calling `user.type` without it
      // leaves a half-typed draft, which some tests need.
      await user.type(getField(name), `${text}{Enter}`);
    },
    getRuns: () => page.getRequests(RUN_REQUEST).map(({ body }) => body),
  };
}

it("runs a cheap search automatically, once, and again after Reset", async () => {
  const finder = await openFinder();
  expect(finder.getNote()).toBe("Set at least one filter to run the finder.");
  expect(finder.getRequests("POST /keepa/finder/validate")).toEqual([]);

  await finder.enter("Lowest price", "60");
  expect(document.activeElement).toBe(finder.getField("Lowest price"));
  await finder.advanceTime(400);
  // The first wait lets the automatic run start; this longer one would reveal a second run.
  await finder.advanceTime(2000);
  // The price is sent in cents: 60 × 100 = 6000. `toMatchObject` also compares the array's length,
  // so this proves that there was exactly one run.
  expect(finder.getRuns()).toMatchObject([
    {
      selection: {
        current_BUY_BOX_SHIPPING_gte: 6000,
        sort: [["current_SALES", "asc"]],
        perPage: 50,
        page: 0,
      },
      confirm: false,
      ip_filter: "off",
    },
  ]);
  expect(finder.getNote()).toBe("About 36 Keepa tokens · runs by itself · cached results cost nothing");

  await finder.press("Reset");
  screen.getByText("Find products worth researching");
  // Enters the same price as before, to show that Reset also forgets which search has already run.
  await finder.enter("Lowest price", "60");
  await finder.advanceTime(400);
  expect(finder.getRuns()).toHaveLength(2);
});

it("runs a search again when it's reopened, even if its filters are still set", async () => {
  const finder = await openFinder();
  for (let run = 1; run <= 2; run++) {
    // The second pass loads the same preset while its filters are still set, so the number of runs
    // must equal the number of the pass.
    await finder.press("At a 90-day low");
    await finder.advanceTime(400);
    expect(finder.getRuns()).toHaveLength(run);
    await finder.control.advance(3 * 86_400_000);
  }
});

it("includes half-typed text when the user presses Run, but never runs automatically with it", async () => {
  const finder = await openFinder();
  await finder.user.type(finder.getField("Lowest price"), "60");
  // Clicking the button takes the focus from the field, which saves “60” before the run starts.
  await finder.press("Run Product Finder");
  await finder.advanceTime(1000);
  expect(finder.getRuns()).toMatchObject([{ selection: { current_BUY_BOX_SHIPPING_gte: 6000 } }]);

  await finder.enter("Lowest price", "70");
  // “3” could be the start of a longer number. While it is being typed, even the saved change to
  // 70 must not run, so the count stays at one.
  await finder.user.type(finder.getField("Highest price"), "3");
  await finder.advanceTime(1000);
  expect(finder.getRuns()).toHaveLength(1);
});

it("asks before an expensive search, and keeps the old result if the user cancels", async () => {
  const finder = await openFinder();
  await finder.enter("Lowest price", "1");
  await finder.advanceTime(400);
  await finder.control.advance(2 * 3_600_000);
  // The larger page raises the estimate to 63 tokens, above the limit of 40, so the search has to
  // ask first.
  await finder.user.selectOptions(finder.getField("Results per page"), "250");
  await finder.advanceTime(400);
  screen.getByText("Use about 63 Keepa tokens?");
  await finder.press("Cancel");
  screen.getByText(CHANGED_NOTICE);
  expect(finder.getNote()).toMatch(/^About 63 Keepa tokens: above the 40-token auto-run limit/);

  await finder.press("Run Product Finder");
  await finder.press("Run");
  // The unconfirmed requests are the first search, the changed page size and the press of “Run
  // Product Finder”. Only “Run” in the dialog sends `confirm: true`.
  expect(finder.getRuns().map((body) => Object(body).confirm)).toEqual([false, false, false, true]);
  screen.getByText(/^Details are loaded for the first 100 ASINs/);
  expect(screen.queryByText(CHANGED_NOTICE)).toBeNull();
});

it("starts at the first page if the filters have changed when the user turns the page", async () => {
  const finder = await openFinder();
  await finder.enter("Lowest price", "1");
  await finder.advanceTime(400);
  await finder.enter("Lowest price", "90");
  // Turns the page before the automatic run has had time to start. The next page of the old search
  // would mean nothing for the new filters, so a single request for page 0 is expected.
  await finder.user.click(finder.getField("Next page"));
  await finder.advanceTime(400);
  expect(finder.getRuns().slice(1)).toMatchObject([
    { selection: { current_BUY_BOX_SHIPPING_gte: 9000, page: 0 } },
  ]);
});

it("focuses the search field when the list of all filters opens", async () => {
  const finder = await openFinder();
  await finder.press("Browse every filter");
  expect(document.activeElement).toBe(finder.getField("Search filters"));
});

it("ignores a result that arrives after Reset", async () => {
  const finder = await openFinder();
  // Must come before the price is entered, so that the automatic run's response is held back. It
  // is released after Reset, when it must no longer replace the empty state.
  const heldResponse = finder.holdResponse(RUN_REQUEST);
  await finder.enter("Lowest price", "60");
  await finder.advanceTime(400);
  await finder.press("Reset");
  await heldResponse.release();
  await finder.waitUntilSettled();
  screen.getByText("Find products worth researching");
});

it("an invalid text blocks the search while its field is on the page", async () => {
  const finder = await openFinder();
  await finder.press("More filters");
  await finder.user.type(finder.getField("Search filters"), "category ids");
  await finder.user.type(finder.getField("Outside category IDs"), "12, x");
  // Leaving the field triggers the check. The text stays in the input, marked as invalid, and
  // isn't saved.
  await finder.user.tab();
  expect(finder.getNote()).toMatch(/^Fix the highlighted filters/);
  expect(screen.getByDisplayValue("12, x").getAttribute("aria-invalid")).toBe("true");

  // Choosing a section clears the search, so the invalid field leaves the page and stops blocking.
  // The note then asks for a filter, which shows that “12, x” never became one.
  await finder.press("Dates");
  expect(finder.getNote()).toBe("Set at least one filter to run the finder.");
});

// Covers both editors of the same price: the core field and the catalog field that the search
// brings up.
it.each(["Lowest price", "Buy Box minimum"])("doesn't search while the %s is ambiguous", async (name) => {
  const finder = await openFinder();
  await finder.press("More filters");
  await finder.user.type(finder.getField("Search filters"), "current_BUY_BOX_SHIPPING");
  await finder.user.type(finder.getField(name), "1.250");
  await finder.press("Run Product Finder");
  await finder.advanceTime(1000);
  screen.getByText("“1.250” can mean 1250 or 1.25. Write the one you mean.");
  expect(finder.getRuns()).toEqual([]);
});

it("only runs pasted filters when the user presses Run, even if other settings change first", async () => {
  const finder = await openFinder();
  await finder.enter("Lowest price", "90");
  await finder.advanceTime(400);
  await finder.press("Paste Keepa filters");
  await finder.user.click(finder.getField("Keepa filter list"));
  await finder.user.paste("Buy Box $\nCurrent\n≥ 60");
  await finder.press("Read filters");
  await finder.press("Use these");
  await finder.advanceTime(2000);
  await finder.enter("Highest price", "80");
  await finder.user.selectOptions(finder.getField("Sort direction"), "desc");
  await finder.advanceTime(2000);
  // The one run is the search for $90. Neither the pasted filters nor the later price and sort
  // changes have started another.
  expect(finder.getRuns()).toHaveLength(1);
  // Anchored at both ends, so a note that also announced an automatic run would fail.
  expect(finder.getNote()).toMatch(/^About \d+ Keepa tokens$/);

  // Pressing Run ends the waiting state, so the change to $70 afterwards runs automatically again:
  // one request with 8000 cents, then one with 7000.
  await finder.press("Run Product Finder");
  await finder.enter("Highest price", "70");
  await finder.advanceTime(400);
  expect(finder.getRuns().slice(1)).toMatchObject([
    { selection: { current_BUY_BOX_SHIPPING_gte: 6000, current_BUY_BOX_SHIPPING_lte: 8000 } },
    { selection: { current_BUY_BOX_SHIPPING_lte: 7000 } },
  ]);
});

it("doesn't announce an automatic run while the token limit is unknown", async () => {
  const finder = await openFinder({
    // The status request fails, so the token limit stays unknown. The note must then give the
    // estimate alone, and the search must not start by itself.
    beforeRender: ({ control }) => control.fault({ path: "/keepa/status", status: 500 }),
  });
  await finder.enter("Lowest price", "60");
  await finder.advanceTime(2000);
  expect([finder.getNote(), finder.getRuns()]).toEqual(["About 36 Keepa tokens", []]);
});

it("applies pasted filters, and saves the selected products as leads", async () => {
  const finder = await openFinder();
  await finder.press("Paste Keepa filters");
  await finder.user.click(finder.getField("Keepa filter list"));
  await finder.user.paste("Buy Box $\nCurrent\n≥ 60");
  await finder.press("Read filters");
  await finder.press("Use these");
  finder.getField("Remove Buy Box at least $60");
  await finder.press("Run Product Finder");

  const row = within(screen.getAllByText("Not saved")[0]!.closest("tr")!);
  await finder.user.click(row.getByRole("checkbox"));
  expect(screen.getByText("Compare", { selector: "#main button" }).title).toBe("Pick 2 to 10 products");
  await finder.press("Save to Leads");
  // Saves the same product again, to check that it is reported as already there instead of being
  // added twice.
  await finder.press("Save to Leads");
  // Skips the first toast, which confirmed the pasted filters.
  expect(finder.getToasts().slice(1)).toEqual(["1 saved to Leads", "0 saved to Leads (1 already there)"]);
  row.getByText("In leads");
});

it("starts with the category in the URL, and remembers the tab", async () => {
  // The tab name is in capitals to show that case doesn't matter. The category from the address is
  // set as a filter and runs without any input from the user.
  const finder = await openFinder({}, "/keepa?tab=FINDER&category_id=12&root=1");
  finder.getField("Remove Category: 12");
  expect(finder.getRuns()).toMatchObject([{ selection: { rootCategory: ["12"] } }]);

  await finder.press("Price drops");
  expect(finder.getAddress()).toBe("/keepa?category_id=12&root=1&tab=price-drops");
  await finder.go("/keepa?tab=other");
  screen.getByText("Scan settings");
  // The storefronts tab leads to another page, and the seller must survive the redirect.
  await finder.go("/keepa?tab=storefronts&seller=A1B2");
  expect(finder.getAddress()).toBe("/competitors?tab=analyze&seller=A1B2");
});

it("only shows a notice while Keepa is off", async () => {
  await openFinder({ workspace: "quiet" });
  screen.getByText("Keepa isn't switched on for this workspace");
  // `queryByLabelText` returns null where `getByLabelText` would throw, so it can check that
  // something is absent.
  expect(screen.queryByLabelText("Ways to find products")).toBeNull();
});
