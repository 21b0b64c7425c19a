import type { z } from "zod";
import { countOf } from "#shared/format.ts";

const EXPECTED: Record<string, string> = {
  number: "Enter a number",
  int: "Enter a whole number",
  string: "Enter some text",
  boolean: "Choose yes or no",
};

const FORMATS: Record<string, string> = {
  date: "Enter a date as YYYY-MM-DD",
  datetime: "Enter a date and time",
  email: "Enter an email address",
  url: "Enter a web address",
};

function limitWords(side: string, origin: string, limit: number): string | undefined {
  if (origin === "string") return `Enter ${side} ${countOf(limit, "character")}`;
  if (origin === "array") return `Choose ${side} ${limit.toLocaleString("en-US")}`;
  if (origin === "number" || origin === "int") return `Enter ${side} ${limit.toLocaleString("en-US")}`;
}

const wordsFor: z.core.$ZodErrorMap = (issue) => {
  switch (issue.code) {
    case "too_big":
      return limitWords(
        issue.inclusive === false ? "less than" : "at most",
        issue.origin,
        Number(issue.maximum),
      );
    case "too_small":
      return issue.input === ""
        ? "Fill this in"
        : limitWords(
            issue.inclusive === false ? "more than" : "at least",
            issue.origin,
            Number(issue.minimum),
          );
    case "invalid_type":
      return issue.input == null ? "Fill this in" : EXPECTED[issue.expected];
    case "invalid_format":
      return FORMATS[issue.format] ?? "This isn't in the right format";
    case "invalid_value":
      return `Choose one of ${issue.values.join(", ")}`;
  }
};

/** Validates a value. If a rule has no message of its own, users get a plain one instead of Zod's. */
export const check = <Schema extends z.ZodType>(schema: Schema, value: unknown) =>
  schema.safeParse(value, { error: wordsFor });
