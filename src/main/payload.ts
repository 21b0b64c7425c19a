/*
 * Checks unknown input against a Zod schema and returns the parsed output, or throws an error that
 * describes the first issue.
 */
import type { z } from "zod";

class InvalidPayload extends Error {
  override name = "InvalidPayload";
}

export function readPayload<T extends z.ZodType>(schema: T, payload: unknown): z.output<T> {
  const result = schema.safeParse(payload);
  if (result.success) return result.data;
  const { code, path, message } = result.error.issues[0]!;
  // Custom messages stand alone; others start with the field's path, such as `query.stage: `.
  throw new InvalidPayload(
    code === "custom" || path.length === 0 ? message : `${path.join(".")}: ${message}`,
  );
}
