/*
 * Covers both helpers of keepa-errors.ts with tables of errors and expected results. The errors
 * are built directly as ApiError objects, so no request is sent.
 */
import { expect, test } from "vitest";
import { ApiError } from "./api-error.ts";
import { keepaErrorText, keepaTokenEstimate } from "./keepa-errors.ts";

const createError = (status: number, detail?: unknown) =>
  new ApiError("unknown", status, "Refused", { detail });

// Each row after the first breaks one condition: the estimate is a string, the code differs, or
// the status isn't 409. All of these must give null.
test.each([
  [createError(409, { code: "confirm_tokens", estimate: 120 }), 120],
  [createError(409, { code: "confirm_tokens", estimate: "120" }), null],
  [createError(409, { code: "stale", estimate: 120 }), null],
  [createError(429, { code: "confirm_tokens", estimate: 120 }), null],
])("only an error that asks to confirm tokens has an estimate (%#)", (error, estimate) => {
  expect(keepaTokenEstimate(error)).toBe(estimate);
});

// The rows follow the order of precedence: error list, waiting time, reason, message. A wait of
// 2.1 s is rounded up to 3, and a wait of 0 is skipped.
test.each([
  ["a; b", createError(422, { errors: ["a", "b"], reason: "Ignored" })],
  ["Not enough Keepa tokens. Try again in 3 s", createError(429, { retry_after_seconds: 2.1 })],
  ["Budget spent", createError(429, { errors: [], retry_after_seconds: 0, reason: "Budget spent" })],
  ["Refused", createError(500)],
  ["Refused", createError(422, { errors: [{}], reason: "" })],
  ["Something went wrong", new TypeError("x is undefined")],
])("shows an error as %j", (text, error) => {
  expect(keepaErrorText(error)).toBe(text);
});
