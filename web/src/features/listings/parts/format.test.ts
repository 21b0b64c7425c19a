/*
 * Checks the wording of ages, actors and API errors, mainly at the limits where the text changes.
 */
import { expect, test } from "vitest";
import { toApiError } from "#core/api/api-error.ts";
import { actorLabel } from "../amazon-names.ts";
import { listingErrorMessage } from "../data/listing-errors.ts";
import { ageText } from "./format.ts";

// The pairs sit on both sides of a change of unit. 90 seconds are 1.5 minutes, which rounds to 2.
test.each([
  [89, "just now"],
  [90, "2 min ago"],
  [89 * 60, "89 min ago"],
  [90 * 60, "2 h ago"],
  [47 * 3600, "47 h ago"],
  [48 * 3600, "2 d ago"],
  [null, "unknown age"],
])("%s seconds are shown as %s", (seconds, text) => {
  expect(ageText(seconds)).toBe(text);
});

// "constructor" is a property that plain objects inherit, so this case catches a label lookup that
// doesn't exclude inherited names.
test.each([
  ["amazon:patchListingsItem", "Amazon · price change"],
  ["amazon:constructor", "Amazon"],
  ["Amazon", "Amazon"],
  [null, ""],
])("the actor %s is shown as %j", (actor, label) => {
  expect(actorLabel(actor)).toBe(label);
});

// The detail may be an object, text, absent or a list of field errors.
test.each([
  [429, { code: "throttled", reason: "Slow down" }, /^Amazon is busy \(throttled\)/],
  [403, { code: "permission_missing" }, /needs the Product Listing role/],
  [403, "Not yours", /^Not yours$/],
  [403, undefined, /^Your role can't do this/],
  [422, [{ loc: ["body", "price"], msg: "Too low" }], /^price: Too low$/],
])("explains the error %i with %j", (status, detail, text) => {
  expect(listingErrorMessage(toApiError(status, { detail }))).toMatch(text);
});
