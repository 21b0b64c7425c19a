import { expect, test } from "vitest";
import { type FormName, openForm } from "#testing/forms.ts";

const UNREADABLE_ANSWERS = ["{}", "[]", "null", "<html>"];

test.each<[form: FormName, typed: string, saves: string, more?: Record<string, string>]>([
  ["a new review campaign", "Autumn", "POST /reviews/campaigns"],
  ["a new bundle", "DUO", "POST /inventory/bundles", { "Part 1 SKU": "TRADE-SHOW-SAMPLES" }],
  ["the restock defaults", "33", "PUT /inventory/preferences"],
  ["a new keyword list", "Mugs", "POST /keywords/lists"],
  ["a product's note", "Call back", "POST /products/B0SB000001/notes"],
  ["the buying criteria", "37", "PUT /settings/sourcing"],
])(
  "%s: after a save with an unreadable answer, shows one error, keeps the text and can save again",
  async (form, typed, saves, more = {}) => {
    const page = await openForm(form);
    page.type(typed);
    for (const [label, text] of Object.entries(more)) page.type(text, label);
    const [method, path] = saves.split(" ");
    const failed = () =>
      [
        ...page.toasts(),
        ...[...document.querySelectorAll("[role=alert]")].map((it) => it.textContent),
      ].filter((text) => /couldn't read/.test(text));

    for (const body of UNREADABLE_ANSWERS) {
      page.control.fault({ path: path!, method, status: 200, body, times: 1 });
      await page.save();
      expect(page.field()?.value, body).toBe(typed);
      expect(failed(), body).toHaveLength(1);
    }
    await page.save();
    expect(failed()).toEqual([]);
    expect(page.sent(saves)).toHaveLength(UNREADABLE_ANSWERS.length + 1);
  },
);
