/*
 * Turns Zod's validation issues into short instructions for the person filling in a form.
 * `validate` passes `describeIssue` to a single parse, so Zod's global settings stay untouched.
 * Where the map returns undefined, Zod falls back to its own message.
 */
import type { z } from "zod";
import { formatCount } from "#shared/format.ts";

const TYPE_MESSAGES: Record<string, string> = {
  number: "Enter a number",
  int: "Enter a whole number",
  string: "Enter some text",
  boolean: "Choose yes or no",
};

const FORMAT_MESSAGES: Record<string, string> = {
  date: "Enter a date as YYYY-MM-DD",
  datetime: "Enter a date and time",
  email: "Enter an email address",
  url: "Enter a web address",
};

/**
 * Zod's `origin` arrives as `valueType`. Origins not handled here, such as dates, give undefined.
 */
function describeLimit(comparison: string, valueType: string, limit: number): string | undefined {
  if (valueType === "string") return `Enter ${comparison} ${formatCount(limit, "character")}`;
  if (valueType === "array") return `Choose ${comparison} ${limit.toLocaleString("en-US")}`;
  if (valueType === "number" || valueType === "int")
    return `Enter ${comparison} ${limit.toLocaleString("en-US")}`;
}

const describeIssue: z.core.$ZodErrorMap = (issue) => {
  switch (issue.code) {
    case "too_big":
      return describeLimit(
        issue.inclusive === false ? "less than" : "at most",
        issue.origin,
        Number(issue.maximum),
      );
    case "too_small":
      // An empty string gets this message whatever the minimum is. The number 0 doesn't match, so
      // `positive()` gives "Enter more than 0".
      return issue.input === ""
        ? "Fill this in"
        : describeLimit(
            issue.inclusive === false ? "more than" : "at least",
            issue.origin,
            Number(issue.minimum),
          );
    case "invalid_type":
      // The loose comparison covers both null and undefined, so a missing field isn't described as
      // a wrong type.
      return issue.input == null ? "Fill this in" : TYPE_MESSAGES[issue.expected];
    case "invalid_format":
      return FORMAT_MESSAGES[issue.format] ?? "This isn't in the right format";
    case "invalid_value":
      return `Choose one of ${issue.values.join(", ")}`;
  }
};

/** Validates a value. If a rule has no message of its own, users get a plain one instead of Zod's. */
export const validate = <Schema extends z.ZodType>(schema: Schema, value: unknown) =>
  schema.safeParse(value, { error: describeIssue });
