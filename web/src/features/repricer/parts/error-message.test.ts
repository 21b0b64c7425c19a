/*
 * Checks which message wins for a given status and detail, going through `toApiError` as a real
 * response would.
 */
import { expect, test } from "vitest";
import { toApiError } from "#core/api/api-error.ts";
import { repricerErrorMessage } from "./error-message.ts";

// The two `not_connected` rows show that a reason from the service replaces the built-in advice.
test.each([
  [429, { code: "throttled", reason: "Busy" }, /^Amazon is busy \(throttled\)/],
  [409, { code: "not_connected" }, /Integrations → Amazon/],
  [409, { code: "not_connected", reason: "Reconnect" }, /^Reconnect$/],
  [403, "Admins only", /^Admins only$/],
  [403, {}, /^Your role can't do this/],
  [422, [{ loc: ["body", "price"], msg: "Enter a number" }], /^price: Enter a number$/],
])("explains the error %i with %j", (status, detail, words) => {
  expect(repricerErrorMessage(toApiError(status, { detail }))).toMatch(words);
});
