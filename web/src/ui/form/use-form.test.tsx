/*
 * Runs one scenario against six forms: type a value, save it several times while the service
 * answers with status 200 and a body that can't be used, then save once more normally. A form must
 * recover after each bad answer without a reload, so all saves happen on the same open page.
 */
import { expect, test } from "vitest";
import { type FormName, openForm } from "#testing/forms.ts";

const UNREADABLE_RESPONSES = ["{}", "[]", "null", "<html>"];

test.each<[form: FormName, typed: string, saves: string, more?: Record<string, string>]>([
  ["a new review campaign", "Autumn", "POST /reviews/campaigns"],
  ["a new bundle", "DUO", "POST /inventory/bundles", { "Part 1 SKU": "TRADE-SHOW-SAMPLES" }],
  ["the restock defaults", "33", "PUT /inventory/preferences"],
  ["a new keyword list", "Mugs", "POST /keywords/lists"],
  ["a product's note", "Call back", "POST /products/B0SB000001/notes"],
  ["the buying criteria", "37", "PUT /settings/sourcing"],
])(
  "%s: after a save with an unreadable answer, shows one error, keeps the text and can save again",
  async (form, typed, saveRequest, otherFields = {}) => {
    const page = await openForm(form);
    page.type(typed);
    for (const [label, text] of Object.entries(otherFields)) page.type(text, label);
    const [method, path] = saveRequest.split(" ");
    // Counts toasts and inline alerts together, so an error shown in both places fails the check
    // for one error.
    const findUnreadableErrors = () =>
      [
        ...page.getToasts(),
        ...[...document.querySelectorAll("[role=alert]")].map((it) => it.textContent),
      ].filter((text) => /couldn't read/.test(text));

    for (const body of UNREADABLE_RESPONSES) {
      // The fault is used up by one request, so each round needs its own.
      page.control.fault({ path: path!, method, status: 200, body, times: 1 });
      await page.save();
      expect(page.findField()?.value, body).toBe(typed);
      expect(findUnreadableErrors(), body).toHaveLength(1);
    }
    await page.save();
    expect(findUnreadableErrors()).toEqual([]);
    // Four bad answers and one normal save make five requests. A form that stayed locked after a
    // failure would send fewer.
    expect(page.getRequests(saveRequest)).toHaveLength(UNREADABLE_RESPONSES.length + 1);
  },
);
