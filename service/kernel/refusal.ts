import type { z } from "zod";
import { validate } from "./plain-words.ts";

/** An error response. Its `detail` is a sentence, a record or a list of field errors. */
export class HttpError extends Error {
  readonly status: number;
  readonly detail: unknown;
  readonly headers: Record<string, string>;

  constructor(status: number, detail: unknown, headers: Record<string, string> = {}) {
    super(typeof detail === "string" ? detail : JSON.stringify(detail));
    this.status = status;
    this.detail = detail;
    this.headers = headers;
  }

  toResponse(): Response {
    return Response.json({ detail: this.detail }, { status: this.status, headers: this.headers });
  }
}

export function rejectRequest(status: number, detail: unknown, headers?: Record<string, string>): never {
  throw new HttpError(status, detail, headers);
}

/** Returns the value, or refuses with 404 if there is none. */
export function requireFound<T>(value: T | undefined | null, errorMessage = "Not found"): T {
  return value ?? rejectRequest(404, errorMessage);
}

type FieldLocation = "body" | "query" | "path";

/** Refuses with an error at one field, in the same format as schema errors. */
export function rejectField(location: FieldLocation, field: string, msg: string): never {
  rejectRequest(422, [{ loc: [location, field], msg, type: "value_error" }]);
}

export function parseOrReject<T extends z.ZodType>(
  schema: T,
  value: unknown,
  location: FieldLocation,
): z.output<T> {
  const result = validate(schema, value);
  if (result.success) return result.data;
  rejectRequest(
    422,
    result.error.issues.map(({ path, message, code }) => ({
      loc: [location, ...path],
      msg: message,
      type: code,
    })),
  );
}
