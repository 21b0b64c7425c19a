/*
 * Runs one bad value through each schema and compares the first issue's message with the exact
 * wording users see.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { validate } from "./plain-words.ts";

// The " " row is trimmed to "" before its length is checked, so it reads as unfilled.
test.each([
  [z.number().max(500_000), 999_999, "Enter at most 500,000"],
  [z.number().positive(), 0, "Enter more than 0"],
  [z.coerce.number(), "many", "Enter a number"],
  [z.number().int(), 1.5, "Enter a whole number"],
  [z.string().trim().min(1), " ", "Fill this in"],
  [z.string().max(2), "abc", "Enter at most 2 characters"],
  [z.string().max(2, "Keep it short"), "abc", "Keep it short"],
  [z.iso.date(), "20266-01-01", "Enter a date as YYYY-MM-DD"],
])("explains in plain words why a value is refused (%#)", (schema, value, words) => {
  expect(validate(schema, value).error?.issues[0]?.message).toBe(words);
});
