/*
 * Drives the new-offer page as a user would, by typing and clicking, and then checks the text on
 * screen, the address, the toasts and the requests that were sent. openOffer opens the page and
 * fills in the price 24.99, and getSentOffers later recognises sent offers by that same ASIN and
 * price, so the two must stay in step. type and press wait until the page has settled, so the line
 * after them sees the finished state. Tests about timing hold a response, act while it is pending,
 * and then release or lose it.
 */
import { act, fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { BuyBoxRecord, ListingList, SubmissionList } from "#core/api/records/listings.ts";
import type { Lead } from "#core/api/records/sourcing.ts";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage, type PageOptions } from "#testing/open-page.tsx";

const ASIN = "B0SB000001";
const LAYOUTS = ["sleek", "aura"] as const;

/**
 * A string label must match the field's whole accessible name, so labels that carry more text,
 * such as the unit cost, are passed as a pattern. Throws if the field is missing.
 */
const getField = (page: OpenPage, label: string | RegExp) =>
  page.main.getByRole<HTMLInputElement>("textbox", { name: label });
/**
 * Returns null instead of throwing when the button is missing, so tests can assert its absence.
 * press throws in that case, which makes each press also a check that the button is there.
 */
const findButton = (page: OpenPage, name: string) => page.main.queryByRole("button", { name });

/**
 * Sets the whole value in one change event, replacing what the field held. The page therefore
 * never sees a half-typed ASIN.
 */
async function type(page: OpenPage, label: string | RegExp, value: string) {
  fireEvent.change(getField(page, label), { target: { value } });
  await page.waitUntilSettled();
}

async function press(page: OpenPage, name: string) {
  await page.user.click(page.main.getByText(name, { selector: "button" }));
  await page.waitUntilSettled();
}

/**
 * The query is appended after the ASIN parameter, so it has to start with "&". Typing the price
 * also gives the form an unsaved change.
 */
async function openOffer(options?: PageOptions, query = "") {
  const page = await openPage(`/listings/new?asin=${ASIN}${query}`, options);
  await type(page, "Price", "24.99");
  return page;
}

// The lead costs 9.5 and the user types 9. In "live", clicking the cost button turns the field
// into 9.50; in "europe" there is no such button to click, so the typed 9 stays.
test.each([
  ["live", "9.50"],
  ["europe", "9"],
] as const)(
  "offers the lead's supplier, and its cost if the workspace sells in dollars (%s)",
  async (workspace, cost) => {
    const page = await openOffer({
      workspace,
      // The lead has to exist before the page renders, so that the page can find it. The PATCH
      // needs the id that the POST returns.
      async beforeRender({ callService }) {
        const { id } = await callService<Lead>("POST /leads", { asin: ASIN, acquisition_cost: "9.5" });
        await callService(`PATCH /leads/${id}/fields`, { supplier_name: "Acme" });
      },
    });
    await type(page, /^Unit cost/, "9");
    screen.getByText(/^In its lead: \$9.50/);
    // The pattern matches the cost button as well as the supplier button, so the same loop works
    // whether one or both are shown.
    for (const button of screen.getAllByLabelText(/^Use (\$9.50|Acme)$/)) await page.user.click(button);
    const values = [/^Unit cost/, /^Supplier/].map(
      (name) => screen.getByLabelText<HTMLInputElement>(name).value,
    );
    expect(values).toEqual([cost, "Acme"]);
    expect(screen.queryByText("use")).toBeNull();
  },
);

/**
 * Saved drafts have no submitted_at and don't count. The price is compared as text, so an offer
 * whose price a test has changed isn't found either.
 */
const getSentOffers = async (page: OpenPage) =>
  (await page.callService<SubmissionList>("GET /listings/submissions")).items.filter(
    (it) => it.asin === ASIN && it.submitted_at && it.payload?.price === "24.99",
  );

test.each(LAYOUTS)(
  "%s: a draft is saved, changed, validated and submitted once, and the shipment gets its SKU",
  async (layout) => {
    // The return path has a query of its own. Encoding keeps it together as one value of the
    // page's "return" parameter.
    const page = await openOffer({ layout }, `&return=${encodeURIComponent("/shipments?step=pack")}`);
    // The supplier is typed while the first save is still waiting for its answer. When the answer
    // arrives, the form must still count as changed: "Save changes" has to be there for the next
    // press, not "Draft saved".
    const saving = page.holdResponse("POST /listings/drafts");
    await press(page, "Save draft");
    await type(page, /^Supplier/, "Acme");
    await saving.release();
    await press(page, "Save changes");
    page.main.getByText("Draft saved");
    await press(page, "Validate with Amazon");
    // Changing a field after validation shows the stale notice but leaves the submit button in
    // place, as the next step relies on it.
    await type(page, /^Supplier/, "Other");
    page.main.getByText(/You changed the offer after validating it/);

    const submit = findButton(page, "Submit to Amazon")!;
    // Both clicks happen inside one act, before React renders the button as disabled. The disabled
    // attribute therefore can't stop the second click, and the flow itself has to ignore it.
    act(() => {
      submit.click();
      submit.click();
    });
    await page.waitUntilSettled();
    const [offer, ...others] = await getSentOffers(page);
    expect(others).toEqual([]);
    // One validate and one submit, both with the id of the offer that was finally sent: the page
    // kept updating the same draft instead of creating a second one.
    expect(page.getRequests("POST /listings/offers").map(({ body }) => body)).toMatchObject([
      { mode: "validate", draft_id: offer!.id },
      { mode: "submit", draft_id: offer!.id },
    ]);
    // The return path already contains "?", so the new parameters are joined to it with "&".
    expect(page.getAddress()).toBe(`/shipments?step=pack&created_sku=${offer!.sku}&created_asin=${ASIN}`);
  },
);

test.each(LAYOUTS)(
  "%s: asks before losing what the user typed, but not what the page filled in",
  async (layout) => {
    const address = `/listings/new?asin=${ASIN}`;
    const page = await openPage(address, { layout });
    // The lookup may fill in fields, but the user has typed nothing yet, so leaving the page goes
    // through without a question.
    await press(page, "Look up again");
    await page.go("/listings");
    expect(page.getAddress()).toBe("/listings");

    await page.go(address);
    await type(page, "Price", "24.99");
    await page.go("/listings");
    screen.getByText(/^You have unsaved changes to this offer\. /);
    // The address must not change while the question is open.
    expect(page.getAddress()).toBe(address);

    await page.press("Keep editing");
    // Saving leaves nothing unsaved, so the same navigation that was stopped above now succeeds.
    await press(page, "Save draft");
    await page.go("/listings");
    expect(page.getAddress()).toBe("/listings");
  },
);

test("a form with errors shows them all, focuses the first field and sends nothing", async () => {
  const page = await openPage("/listings/new");
  await press(page, "Validate with Amazon");
  // The pattern needs the ASIN error before the price error. Just one of the two layouts lists the
  // messages in this note, so the test doesn't run over LAYOUTS.
  page.main.getByText(/^Fix the highlighted fields first: Enter a valid ASIN.*Enter a price/);
  expect(document.activeElement).toBe(getField(page, "ASIN"));
  expect(page.getRequests("POST /listings/*")).toEqual([]);
});

test.each(LAYOUTS)(
  "%s: asks before submitting a new offer far below the Buy Box, but not a used one",
  async (layout) => {
    const page = await openOffer({ layout });
    const { price } = await page.callService<BuyBoxRecord>(`GET /listings/buy-box/${ASIN}`);
    // A tenth of the Buy Box price: 30.00 would give "3.00". toFixed keeps the two decimals of a
    // typed price.
    await type(page, "Price", (Number(price) / 10).toFixed(2));
    await press(page, "Validate with Amazon");
    await press(page, "Submit to Amazon");
    // The one request is the validation. The submit is still waiting for the user's answer in the
    // dialog.
    expect(page.getRequests("POST /listings/offers")).toHaveLength(1);
    await page.user.click(screen.getByRole("button", { name: "Cancel" }));
    await page.waitUntilSettled();
    // With the same low price but a used condition, the submit goes out without a question and
    // becomes the second request.
    await page.user.selectOptions(page.main.getByLabelText("Condition"), "used_good");
    await press(page, "Submit to Amazon");
    expect(page.getRequests("POST /listings/offers")).toHaveLength(2);
  },
);

test.each(LAYOUTS)("%s: asks before submitting a price if the Buy Box can't be loaded", async (layout) => {
  const page = await openOffer({
    layout,
    // The fault is set before the page renders, so that the page's own first read of the Buy Box
    // fails too.
    beforeRender: ({ control }) => control.fault({ path: "/listings/buy-box/*", status: 503 }),
  });
  await press(page, "Submit to Amazon");
  within(screen.getByRole("dialog")).getByText(/^The Buy Box price couldn't be loaded/);
  // Nothing may be sent while the question is open. The offer goes out after the user confirms the
  // price below.
  expect(page.getRequests("POST /listings/offers")).toEqual([]);
  await page.press("Set $24.99");
  expect(await getSentOffers(page)).toHaveLength(1);
});

test.each(["status", "error"])(
  "an unknown outcome, reported as %s, stays unknown until it is checked",
  async (reportedAs) => {
    const page = await openOffer();
    // Sets up a submit whose outcome stays unknown. The two values of reportedAs are two ways in
    // which the service can report that, and the page must treat them alike.
    page.control.flip({
      amazon: ["unknown", "accepted"],
      "listings.lost": "dropped",
      "listings.lost_as": reportedAs,
    });
    await press(page, "Submit to Amazon");
    // An unknown outcome must not be shown as a refusal, because Amazon may have applied the
    // offer.
    expect(page.main.queryByText(/didn't accept/)).toBeNull();
    // A validation in between must not bring the submit button back, since the earlier submit is
    // still unresolved.
    await press(page, "Validate with Amazon");
    expect(findButton(page, "Submit to Amazon")).toBeNull();

    // The check finds no listing at Amazon, which settles the outcome. "Check outcome" then gives
    // way to "Submit to Amazon", which the next press needs.
    await press(page, "Check outcome");
    expect(page.getToasts()).toContain(
      "Amazon has no such listing: the request wasn't applied. You can send it again.",
    );
    await press(page, "Submit to Amazon");
    expect(await getSentOffers(page)).toMatchObject([{ status: "processing" }]);
  },
);

test("submitting again after a lost answer shows the result without sending the offer twice", async () => {
  const page = await openOffer();
  const answer = page.holdResponse("POST /listings/offers");
  await press(page, "Submit to Amazon");
  // The page never learns how the first submit ended, so the user submits again. The second click
  // has to show the result while the list still holds one sent offer.
  await answer.lose();
  await press(page, "Submit to Amazon");
  page.main.getByText(/^Amazon accepted /);
  expect(await getSentOffers(page)).toHaveLength(1);
});

test.each(["refused", "lost"])(
  "typing another ASIN after an offer was %s keeps the first submission",
  async (outcome) => {
    const page = await openOffer();
    // In the "refused" case the first submit is throttled. In the "lost" case a draft is saved
    // instead and its answer is dropped, so the page never learns the draft's id.
    if (outcome === "refused") page.control.flip({ amazon: ["throttled", "accepted"] });
    const answer = outcome === "lost" ? page.holdResponse("POST /listings/drafts") : undefined;
    await press(page, answer ? "Save draft" : "Submit to Amazon");
    await answer?.lose();
    const other = page.control.service.world.products.find(({ isResold }) => isResold)!.asin;
    await type(page, "ASIN", other);
    await type(page, "Price", "24.99");
    // Makes just the next save fail, so the first click below gets a 503 and the second one
    // succeeds. The failed save must leave no submission behind.
    page.control.fault({ method: "POST", path: "/listings/drafts", status: 503, times: 1 });
    await press(page, "Save draft");
    await press(page, "Save draft");
    const { items } = await page.callService<SubmissionList>("GET /listings/submissions");
    // The newest submission comes first. The one for the first ASIN must still be there, neither
    // overwritten nor moved to the other product.
    expect(items.slice(0, 2).map(({ asin }) => asin)).toEqual([other, ASIN]);
  },
);

test.each(["Save changes", "Validate with Amazon", "Submit to Amazon"])(
  "after a colleague has deleted the draft, the second click creates a new one (%s)",
  async (name) => {
    const page = await openOffer();
    await press(page, "Save draft");
    const fetchLatestSubmission = async () =>
      (await page.callService<SubmissionList>("GET /listings/submissions")).items[0]!;
    const { id } = await fetchLatestSubmission();
    await page.callService(`DELETE /listings/submissions/${id}`);
    // The new price makes the form differ from the saved draft; without it the page would show
    // "Draft saved" and no "Save changes" button.
    await type(page, "Price", "19.99");
    await press(page, name);
    expect(page.getToasts().at(-1)).toMatch(/doesn't exist/);
    // The failed click makes the page forget the deleted draft, so the save button reads "Save
    // draft" again. The other two buttons keep their names.
    await press(page, name === "Save changes" ? "Save draft" : name);
    expect(await fetchLatestSubmission()).toMatchObject({ payload: { price: "19.99" } });
  },
);

test("failed automatic lookups are sent once and show one toast", async () => {
  const page = await openPage(`/listings/new?asin=${ASIN}`, {
    workspace: "quiet",
    beforeRender: ({ control }) => control.flip({ amazon: "throttled" }),
  });
  // Clears the ASIN and types the same one in lower case. The page must recognise it and not
  // repeat the lookups that have already failed.
  await type(page, "ASIN", "");
  await type(page, "ASIN", ASIN.toLowerCase());
  // Sorted, because the order in which the two lookups start doesn't matter here.
  expect(
    page
      .getRequests("POST /listings/*")
      .map(({ path }) => path)
      .sort(),
  ).toEqual([`/listings/buy-box/${ASIN}/fetch`, `/listings/catalog/${ASIN}/lookup`]);
  // Two requests failed with the same message, but the user sees it once.
  expect(page.getToasts()).toEqual([
    "Amazon is busy (throttled) and Zanquill didn't retry. Try again in a moment.",
  ]);
});

test.each(LAYOUTS)("%s: values from one ASIN are never used for another", async (layout) => {
  const page = await openPage(`/listings/new?asin=${ASIN}`, { layout });
  const other = (await page.callService<ListingList>("GET /listings?status=buyable")).items.find(
    ({ asin }) => asin !== ASIN,
  )!.asin!;
  await press(page, "Look up again");
  await press(page, "Use Buy Box price");
  expect(getField(page, "Price").value).toMatch(/^\d+\.\d\d$/);
  // The product type line appears in the "aura" layout alone, so the other layout expects none.
  expect(page.main.queryAllByText(/^Product type: /)).toHaveLength(layout === "aura" ? 1 : 0);

  // The answer for the first ASIN arrives after the user has switched to another. The price filled
  // in earlier must be gone, and the late answer must not fill it in again.
  const heldBuyBox = page.holdResponse("POST /listings/buy-box/*");
  await press(page, "Fetch again");
  await type(page, "ASIN", other);
  await heldBuyBox.release();
  expect(getField(page, "Price").value).toBe("");
  expect(page.main.queryByText(/^Product type: /)).toBeNull();

  // A price the user typed is different: it survives a change of ASIN.
  await type(page, "Price", "12");
  await type(page, "ASIN", ASIN);
  expect(getField(page, "Price").value).toBe("12");
});

test("a viewer sends nothing to Amazon, and a demo workspace only saves drafts", async () => {
  const viewer = await openOffer({ role: "viewer" });
  // Even the lookups that an ASIN in the URL would start are left out for a viewer.
  expect(viewer.getRequests("POST /listings/*")).toEqual([]);
  expect(findButton(viewer, "Save draft")).toBeNull();
  viewer.close();

  const demo = await openOffer({ workspace: "demo" });
  // The first two buttons are disabled in a demo workspace, so clicking them does nothing and just
  // the draft is saved.
  for (const name of ["Validate with Amazon", "Submit to Amazon", "Save draft"]) await press(demo, name);
  expect(demo.getRequests("POST /listings/offers")).toEqual([]);
  demo.main.getByText("Draft saved");
});

test("after an offer is validated, other pages refetch whether products may be sold", async () => {
  const page = await openPage("/inventory");
  const countEligibilityRequests = () => page.getRequests("GET /ungating/inventory").length;
  // Counted after the first visit, so that the comparison covers just the refetch caused by the
  // validation.
  const before = countEligibilityRequests();
  await page.go(`/listings/new?asin=${ASIN}`);
  await type(page, "Price", "24.99");
  await press(page, "Validate with Amazon");
  await page.go("/inventory");
  expect(countEligibilityRequests()).toBe(before + 1);
});

// The last column is the number of offers sent. A normal price needs no confirmation, so that
// offer still goes out after the user leaves the page. A low price needs an answer nobody can give
// any more, and after a change of workspace nothing may be sent.
test.each<[string, string, (page: OpenPage) => unknown, number]>([
  ["workspace", "24.99", () => act(async () => chooseWorkspace(WORKSPACES.quiet.id)), 0],
  ["page with a low price", "1.49", (page) => page.go("/listings"), 0],
  ["page", "24.99", (page) => page.go("/listings"), 1],
])(
  "leaving the %s while the price is checked either sends the offer or says that it wasn't sent",
  async (_, price, leave, sent) => {
    const page = await openPage("/listings/new?asin=B0SB000001");
    await page.user.type(page.main.getByRole("textbox", { name: "Price" }), price);
    // Holding the Buy Box read keeps the submit in its price check, so the user leaves at exactly
    // that point.
    const reading = page.holdResponse("GET /listings/buy-box/*");
    await page.press("Submit to Amazon");
    await leave(page);
    await reading.release();
    expect(page.getRequests("POST /listings/offers")).toHaveLength(sent);
    // Searches the whole screen, because the form that started the submit is no longer shown.
    await screen.findByText(sent ? /^Amazon accepted/ : /wasn't set, because you left/);
  },
);
