/*
 * Checks the campaign form's validation, its conversion to settings and its summary, and then
 * where a send day falls in the review window. Each validation case spreads its changes over a
 * base form that has no problems, so the listed messages come from those changes alone.
 */
import { expect, test } from "vitest";
import {
  campaignSummary,
  REVIEW_CAMPAIGN_DEFAULTS,
  toCampaignInput,
  validateCampaignForm,
} from "./campaign-form.ts";
import { reviewWindowFit } from "./window-fit.ts";

const form = { ...REVIEW_CAMPAIGN_DEFAULTS, name: "Autumn" };
const DAY = "Choose a send day between 5 and 30.";

test.each([
  [{ delay_days: "5" }, []],
  [{ delay_days: "30" }, []],
  [{ delay_days: "7.5" }, [DAY]],
  [{ delay_days: "31" }, [DAY]],
  [{ includeAsins: "a b c d e f" }, ["Not ASINs: A, B, C, D, E…."]],
  [
    { name: " ", delay_days: "", scope: "selected" as const, excludeAsins: "x" },
    ["Give the campaign a name.", DAY, "Add at least one SKU or ASIN, or cover all SKUs.", "Not ASINs: X."],
  ],
])("finds the problems of %j", (changes, problems) => {
  expect(validateCampaignForm({ ...form, ...changes })).toEqual(problems);
});

test("splits lists, only ignores case for ASINs, and leaves out included products if the campaign covers all", () => {
  // The SKU text yields a, A and b: case counts and the repeated “a” is dropped, hence 3 included.
  // The two ASINs differ only in case, so they become one, hence 1 excluded.
  const lists = { ...form, includeSkus: "a;A,,a  b", excludeAsins: "b0sb000001\nB0SB000001" };
  expect(toCampaignInput(lists)).toMatchObject({ include_skus: [], exclude_asins: ["B0SB000001"] });
  expect(campaignSummary(toCampaignInput({ ...lists, scope: "selected" }))).toEqual({
    scope: "3 selected SKUs/ASINs",
    rule: "day 10 after the order date · sends now when already in the window · leaves out refunds, cancelled, 1 products",
  });
});

test.each([
  [5, 3, { fit: "before", open: 8 }],
  [30, 0, { fit: "inside" }],
  [31, 0, { fit: "after" }],
  [60, 20, { fit: "inside", send: 45, close: 45 }],
])("places send day %i for a delivery on day %i", (send, delivery, fit) => {
  expect(reviewWindowFit(send, delivery)).toMatchObject(fit);
});
