import type { z } from "zod";
import { check } from "./plain-words.ts";

/** An error response. Its `detail` is a sentence, a record or a list of field errors. */
export class Refusal extends Error {
  readonly status: number;
  readonly detail: unknown;
  readonly headers: Record<string, string>;

  constructor(status: number, detail: unknown, headers: Record<string, string> = {}) {
    super(typeof detail === "string" ? detail : JSON.stringify(detail));
    this.status = status;
    this.detail = detail;
    this.headers = headers;
  }

  response(): Response {
    return Response.json({ detail: this.detail }, { status: this.status, headers: this.headers });
  }
}

export function refuse(status: number, detail: unknown, headers?: Record<string, string>): never {
  throw new Refusal(status, detail, headers);
}

/** Returns the value, or refuses with 404 if there is none. */
export function found<T>(value: T | undefined | null, what = "Not found"): T {
  return value ?? refuse(404, what);
}

type Place = "body" | "query" | "path";

/** Refuses with an error at one field, in the same format as schema errors. */
export function refuseField(place: Place, field: string, msg: string): never {
  refuse(422, [{ loc: [place, field], msg, type: "value_error" }]);
}

export function parse<T extends z.ZodType>(schema: T, value: unknown, place: Place): z.output<T> {
  const result = check(schema, value);
  if (result.success) return result.data;
  refuse(
    422,
    result.error.issues.map(({ path, message, code }) => ({
      loc: [place, ...path],
      msg: message,
      type: code,
    })),
  );
}
