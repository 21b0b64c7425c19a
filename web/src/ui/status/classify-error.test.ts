/*
 * Checks how errors become the kind, retry advice and texts that the user sees. The table runs
 * `classifyApiError` on one error per rule, and the last test covers the titles and request IDs of
 * `describeError`.
 */
import { expect, test } from "vitest";
import { ApiError, toApiError } from "#core/api/api-error.ts";
import { classifyApiError, describeError } from "./classify-error.ts";

/**
 * Wraps the detail like a response body, so the cases also depend on how `toApiError` reads it.
 */
const createError = (status: number, detail?: unknown) => toApiError(status, { detail });

// Each row holds a name, the error, and the expected kind, retry flag and message. The setup codes
// must match at the end and start at an underscore or at the beginning:
// "price_writer_not_configured" matches, but "feedisabled" and "disabled_now" don't, so their
// status 409 decides. A detail of `retryable: false` turns a 503 into "refused", while a 418 stays
// an "outage" that can't be retried.
test.each([
  ["a thrown string", "boom", "outage", true, "An unexpected error occurred."],
  ["a plain error", new Error("Bad row 4"), "outage", true, "Bad row 4"],
  ["no connection", new ApiError("network", 0, "Offline"), "outage", true, "Offline"],
  ["no permission", createError(403, "Admins only"), "refused", false, "Admins only"],
  [
    "a demo workspace",
    createError(403, { code: "demo_workspace", reason: "Sample data only" }),
    "refused",
    false,
    "Sample data only",
  ],
  [
    "a setup code, whatever the status",
    createError(424, { code: "price_writer_not_configured", reason: "No writer" }),
    "setup",
    false,
    "No writer",
  ],
  [
    "a setup code without a prefix",
    createError(403, { code: "awaiting_credentials" }),
    "setup",
    false,
    "You don't have permission to do this",
  ],
  [
    "a code without underscore",
    createError(409, { code: "feedisabled", reason: "x" }),
    "refused",
    false,
    "x",
  ],
  ["a longer setup code", createError(409, { code: "disabled_now", reason: "x" }), "refused", false, "x"],
  [
    "a missing source",
    createError(424, { capability: "keepa", reason: "No key" }),
    "connect",
    false,
    "No key",
  ],
  ["a server error", createError(503, "Down"), "outage", true, "Down"],
  [
    "a permanent server error",
    createError(503, { retryable: false, reason: "Gone" }),
    "refused",
    false,
    "Gone",
  ],
  [
    "a permanent unknown error",
    createError(418, { retryable: false, reason: "Tea" }),
    "outage",
    false,
    "Tea",
  ],
  ["too many requests", createError(429), "rate_limited", true, "Rate limit exceeded"],
  ["an ended session", createError(401), "signed_out", false, "Your session has expired"],
])("%s", (_name, error, kind, retryable, message) => {
  // Compares only these three fields, so `capability` isn't checked here.
  expect(classifyApiError(error)).toMatchObject({ kind, retryable, message });
});

test("names the missing record, or else what couldn't be loaded", () => {
  expect(describeError(createError(404), { recordType: "upload", dataName: "your upload" }).title).toBe(
    "This upload doesn't exist or was deleted",
  );
  // The empty `request_id` is skipped, and `requestId` is used instead.
  expect(
    describeError(createError(500, { request_id: "", requestId: "r-9" }), { dataName: "your upload" }),
  ).toEqual({
    title: "Couldn't load your upload",
    message: "The Zanquill API had a problem. Try again shortly.",
    status: 500,
    requestId: "r-9",
  });
});
