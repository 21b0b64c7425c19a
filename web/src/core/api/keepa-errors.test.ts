import { expect, test } from "vitest";
import { ApiError } from "./api-error.ts";
import { keepaErrorText, keepaTokenEstimate } from "./keepa-errors.ts";

const failure = (status: number, detail?: unknown) => new ApiError("unknown", status, "Refused", { detail });

test.each([
  [failure(409, { code: "confirm_tokens", estimate: 120 }), 120],
  [failure(409, { code: "confirm_tokens", estimate: "120" }), null],
  [failure(409, { code: "stale", estimate: 120 }), null],
  [failure(429, { code: "confirm_tokens", estimate: 120 }), null],
])("only an error that asks to confirm tokens has an estimate (%#)", (error, estimate) => {
  expect(keepaTokenEstimate(error)).toBe(estimate);
});

test.each([
  ["a; b", failure(422, { errors: ["a", "b"], reason: "Ignored" })],
  ["Not enough Keepa tokens. Try again in 3 s", failure(429, { retry_after_seconds: 2.1 })],
  ["Budget spent", failure(429, { errors: [], retry_after_seconds: 0, reason: "Budget spent" })],
  ["Refused", failure(500)],
  ["Refused", failure(422, { errors: [{}], reason: "" })],
  ["Something went wrong", new TypeError("x is undefined")],
])("shows an error as %j", (text, error) => {
  expect(keepaErrorText(error)).toBe(text);
});
