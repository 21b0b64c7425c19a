/*
 * Drives the bulk import sheet through its labels and buttons, from pasted text to the result. The
 * tests start from openReview, which fills in the list and submits it, and then inspect the
 * requests, hold a response back or lose it to see what the sheet does meanwhile. Rows are
 * addressed by the line number in their field labels.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { openComponent } from "#testing/open-page.tsx";
import { BulkImportSheet } from "./bulk-import-sheet.tsx";

const PREVIEW_REQUEST = "POST /keepa/competitors/import/preview";
/**
 * Builds an "A" followed by 13 digits: 1 becomes A0000000000001. Different numbers give different
 * IDs, so no row is a duplicate by accident.
 */
const createSellerId = (n: number) => `A${String(n).padStart(13, "0")}`;
const getField = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
/**
 * Sets the whole value in one change event. Where single keystrokes matter, as in the tags field,
 * the tests type instead.
 */
const fillField = (name: string, value: string) => fireEvent.change(getField(name), { target: { value } });
const getStatusText = () => screen.getByText(/ ready · /).textContent;

/**
 * The callback receives a seller that is already tracked, so a test can put one into its list.
 */
async function openReview(createText: (seller: TrackedSeller) => string, file?: File) {
  const page = await openComponent(<BulkImportSheet />);
  const press = async (name: string) => {
    await page.user.click(screen.getByText(name));
    await page.waitUntilSettled();
  };
  const [trackedSeller] = await page.callService<TrackedSeller[]>("GET /keepa/competitors");
  await press("Add sellers in bulk");
  fillField("Paste sellers", createText(trackedSeller!));
  if (file) await page.user.upload(screen.getByLabelText(/Drop a CSV/), file);
  await press("Review list");
  return { page, press, trackedSeller: trackedSeller! };
}

it("imports a corrected list with its options, and keeps the result until the user adds more", async () => {
  const { page, press, trackedSeller } = await openReview(
    (it) => `${createSellerId(1)}, First\ntypo\nnobody\n${it.seller_id}`,
  );
  // The four lines fall into three groups: the first ID is ready, "typo" and "nobody" need
  // attention, and the last seller is already tracked.
  expect(getStatusText()).toMatch(/^1 ready · 2 need attention · 1 already tracked/);
  fillField("Seller for line 2", createSellerId(2));
  // The separators must survive typing. Were the field to show only the parsed tags, the final
  // comma would disappear, although the request below contains just "a" and "b".
  await page.user.type(getField("Tags for line 2"), "a; b,");
  expect(getField("Tags for line 2").value).toBe("a; b,");
  await press("Check corrections");
  await press("Drop rows that need attention");
  await page.user.click(getField("Update sellers already tracked"));
  await page.user.click(getField("Email"));
  await press("Import 3 sellers");

  expect(page.getRequests("POST /keepa/competitors/import")[0]!.body).toMatchObject({
    rows: [
      { input: createSellerId(1), name: "First" },
      { input: createSellerId(2), tags: ["a", "b"] },
      { input: trackedSeller.seller_id },
    ],
    update_existing: true,
    prefs: { email: true },
  });
  expect(page.getToasts()).toEqual(["Tracking 2 new sellers · 1 already tracked was updated"]);
  // Done closes the sheet without a reset, so reopening it shows the same result until "Add more"
  // is pressed.
  await press("Done");
  await press("Add sellers in bulk");
  screen.getByText("2 sellers added, 1 updated, 0 skipped.");
  await press("Add more");
  expect(getField("Paste sellers").value).toBe("");
});

it("locks the list during a check, and keeps the names unless a row is split", async () => {
  const { page, press } = await openReview(() =>
    [1, 2].map((n) => `${createSellerId(n)}, Shop ${n}`).join("\n"),
  );
  const getColumnValues = (name: RegExp) =>
    screen.getAllByLabelText<HTMLInputElement>(name).map(({ value }) => value);
  fillField("Seller for line 2", createSellerId(3));
  // Keeps the check pending, so that the typing and the click below meet locked fields.
  const heldResponse = page.holdResponse(PREVIEW_REQUEST);
  await press("Check corrections");
  await page.user.type(getField("Name for line 1"), "lost");
  await page.user.click(getField("Drop line 1"));
  await heldResponse.release();
  expect([getColumnValues(/^Seller for/), getColumnValues(/^Name for/)]).toEqual([
    [createSellerId(1), createSellerId(3)],
    ["Shop 1", "Shop 2"],
  ]);

  // The space makes the service read two entries. Three checked rows then face two sent ones, so
  // the edits can't be matched by position.
  fillField("Seller for line 1", "A000000 0000001");
  await press("Check corrections");
  expect(getColumnValues(/^Seller for/)).toEqual(["A000000", "0000001", createSellerId(3)]);
});

it("checks more than 500 rows in several requests without losing any, and keeps the file after Back", async () => {
  // Ten IDs go in as text and 500 as a file, so the count also proves that both sources are
  // combined.
  const ids = Array.from({ length: 510 }, (_, n) => createSellerId(n));
  const { page, press } = await openReview(
    () => ids.slice(0, 10).join("\n"),
    new File([ids.slice(10).join("\n")], "more.csv"),
  );
  // One of the 510 rows becomes invalid, which leaves 509 ready.
  fireEvent.change(screen.getAllByLabelText(/^Seller for/)[0]!, { target: { value: "typo" } });
  await press("Check corrections");
  expect(getStatusText()).toMatch(/^509 ready · 1 need attention .* more sellers$/);

  const heldResponse = page.holdResponse(PREVIEW_REQUEST);
  await press("Check corrections");
  // A check without an answer must leave the current rows in place.
  await heldResponse.lose();
  expect(getStatusText()).toMatch(/^509 ready/);
  await press("Back");
  screen.getByText(/Selected: more.csv/);
});

it("pressing Enter twice on Review list doesn't import anything", async () => {
  const { page } = await openReview(() => createSellerId(1));
  // The click on "Review list" is followed by Enter at once. The key may not reach the Import
  // button that has taken its place.
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests("POST /keepa/competitors/import")).toEqual([]);
});

it("ignores a response if the list has been closed", async () => {
  const { page, press } = await openReview(() => createSellerId(1));
  await press("Back");
  const heldResponse = page.holdResponse(PREVIEW_REQUEST);
  await press("Review list");
  // Escape closes the sheet while the preview is still pending. The late answer must not bring the
  // review back, nor may the old text return.
  await page.user.keyboard("{Escape}");
  await heldResponse.release();
  await press("Add sellers in bulk");
  expect(getField("Paste sellers").value).toBe("");
});

it("shows at its field why a preference is refused, even in a collapsed section", async () => {
  const { page, press } = await openReview(() => createSellerId(1));
  const limit = screen.getByLabelText("Notifications per day");
  fireEvent.change(limit, { target: { value: "99" } });
  // The limit of 99 is outside 0 to 24, so the import stops with a message, the section opens and
  // the field gets the focus.
  await press("Import 1 seller");
  screen.getByText("Enter a whole number from 0 to 24.");
  expect([document.activeElement, limit.closest("details")?.open]).toEqual([limit, true]);
  expect(page.getToasts()).toEqual([]);
});
