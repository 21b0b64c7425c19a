/*
 * Tests the highlighter on its own, then the keywords tab as a user works with it. The page tests
 * type, press buttons and read the recorded requests, because the main rule is about when an
 * analysis is sent. The last test follows one list from a rejected name through saving and
 * selection to its deletion.
 */
import { expect, test } from "vitest";
import { openPage, type PageOptions } from "#testing/open-page.tsx";
import { highlightSegments } from "./highlight.ts";

const openKeywords = (options?: PageOptions) => openPage("/market?tab=keywords", options);
const ANALYZE = "POST /keywords/analyze/*";

// Brackets stand for marks in the expected text. The rows cover overlapping terms, trimming, a
// one-character term that is ignored, a match inside a word, and a dot that must not match the "x"
// in "axb".
test.each([
  ["Steel Spatula and steel", ["steel", "steel spatula"], "[Steel Spatula] and [steel]"],
  ["A spatula (2 pack) x", [" spatula (2 pack) ", "x"], "A [spatula (2 pack)] x"],
  ["Wheat a.b axb", ["heat", "a.b"], "W[heat] [a.b] axb"],
  ["No terms", [], "No terms"],
])('in "%s", highlights %j', (text, terms, marked) => {
  expect(
    highlightSegments(text, terms)
      .map((piece) => (piece.match ? `[${piece.text}]` : piece.text))
      .join(""),
  ).toBe(marked);
});

test("runs the analysis once per change, and again only on request", async () => {
  const page = await openKeywords({ role: "viewer" });
  expect(page.main.queryByRole("button", { name: /^(New list|Edit |Delete )/ })).toBeNull();
  await page.user.type(page.main.getByLabelText("ASIN"), "b0sb000001");
  await page.user.type(page.main.getByLabelText("Keywords"), "water bottle, ,Spatula");
  // Typing keywords sends nothing by itself. Enter submits the form.
  expect(page.getRequests(ANALYZE)).toEqual([]);
  await page.user.keyboard("{Enter}");
  await page.main.findByText("50%");
  page.main.getByText("Water Bottle", { selector: "mark" });

  // Deleting a character leaves nine, which is incomplete, and typing it again restores the input
  // that was last analyzed. Neither step may send a request.
  await page.user.type(page.main.getByLabelText("ASIN"), "{Backspace}1");
  expect(page.getRequests(ANALYZE).map(({ body }) => body)).toEqual([
    { keywords: ["water bottle", "Spatula"] },
  ]);
  await page.user.click(page.main.getByRole("button", { name: "Analyze again" }));
  await page.waitUntilSettled();
  await page.user.selectOptions(
    page.main.getByLabelText("Keywords from"),
    "Insulated water bottle keywords (8)",
  );
  await page.main.findByText(/8 keywords checked/);
  // The three requests are the first run, the forced repeat and the change of source.
  expect(page.getRequests(ANALYZE)).toHaveLength(3);
});

test("keeps a list's input after an error, and handles a selected list that is deleted", async () => {
  const page = await openKeywords();
  async function press(name: string) {
    await page.user.click(page.main.getByRole("button", { name }));
    await page.waitUntilSettled();
  }
  await press("New list");
  await page.user.type(page.main.getByLabelText("Name"), "insulated water bottle keywords");
  // The blank line is dropped and the comma separates, so this makes three keywords.
  await page.user.type(page.main.getByLabelText("Keywords (one per line)"), "a b{Enter}{Enter} c,d");
  await press("Save list");
  expect(page.getToasts().join()).toMatch(/already/);

  // The editor is still open with its input, so this adds to the rejected name. The outer spaces
  // are trimmed on saving.
  await page.user.type(page.main.getByLabelText("Name"), " 2 ");
  await press("Save list");
  await page.main.findByText("3 keywords · a b, c, d");
  const source = page.main.getByLabelText("Keywords from");
  await page.user.selectOptions(source, "insulated water bottle keywords 2 (3)");
  await press("Delete insulated water bottle keywords 2");
  // The form still holds the deleted list's id, which no longer yields any keywords.
  await page.main.findByText("0 of up to 500 keywords");
  page.main.getByDisplayValue("Deleted list");
});
