/*
 * Checks what the schemas for messages from the page let through, and which paths count as pages.
 * Accepted payloads are compared with the parsed result, because parsing can add defaults and drop
 * fields. Refused ones must yield an issue, whose text is compared where the row gives one.
 */
import { expect, test } from "vitest";
import type { z } from "zod";
import { APP_ROUTE_PATTERNS, isNavPath } from "./app-routes.ts";
import {
  ApiCancelSchema,
  ApiRequestSchema,
  AppearanceSchema,
  NavigateSchema,
  UpdateInstallSchema,
  UploadStageSchema,
} from "./ipc.ts";

test("accepts only paths of the application's pages", () => {
  // Patterns with a parameter are left out, because a literal ":" isn't valid in a parameter's
  // value.
  const accepted = [
    ...APP_ROUTE_PATTERNS.filter((pattern) => !pattern.includes(":")),
    "/research/B0EXAMPLE1",
    "/competitors/abc%20def",
    "/brands/St.%20Ives",
    "/finder",
  ];
  // The two long paths hit different limits. 64 escapes count as only 64 of the 96 characters that
  // a parameter may have, but the whole path has 9 + 192 = 201 characters, one over the limit of
  // 200. The 97 letters break the parameter's own limit.
  const refused = [
    "",
    "research",
    "//",
    "/research/",
    "/research/a/b",
    "/research/%2F",
    "/research/a%5cb",
    "/research/%zz",
    "/research/..",
    "/research/a?b=c",
    "/research/a#b",
    "/finder/x",
    "/login",
    `/sellers/${"%20".repeat(64)}`,
    `/sellers/${"a".repeat(97)}`,
    null,
  ];
  expect(accepted.filter(isNavPath)).toEqual(accepted);
  expect(refused.filter(isNavPath)).toEqual([]);
});

const request = { method: "GET", url: "http://127.0.0.1:8000/api/v1/me" };
const createParts = (count: number) =>
  Array.from({ length: count }, () => ({ kind: "text", name: "a", value: "" }) as const);
const createFormRequest = (count: number) => ({
  ...request,
  method: "POST",
  body: { kind: "form", parts: createParts(count) },
});
const createUpload = (size: number) => ({ filename: "a.csv", type: "", data: new Uint8Array(size) });

// An unknown field is dropped here because the request uses a plain object schema. The strict
// schemas refuse one, as a row in the next table shows.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "adds missing headers and drops unknown fields",
    ApiRequestSchema,
    { ...request, extra: 1 },
    { ...request, headers: {} },
  ],
  ["accepts 50 parts", ApiRequestSchema, createFormRequest(50), { ...createFormRequest(50), headers: {} }],
  ["accepts a missing payload", UpdateInstallSchema, undefined, {}],
  ["accepts a query", NavigateSchema, { path: "/leads", query: { stage: "new" } }, expect.anything()],
])("a schema %s", (_, schema, payload, accepted) => {
  expect(schema.parse(payload)).toEqual(accepted);
});

// 52,428,801 is 50 × 1024 × 1024 + 1, so that file is one byte too large.
test.each<[string, z.ZodType, unknown, string?]>([
  ["a lowercase method", ApiRequestSchema, { ...request, method: "get" }],
  ["a relative URL", ApiRequestSchema, { ...request, url: "/api/v1/me" }],
  ["51 parts", ApiRequestSchema, createFormRequest(51)],
  ["an unknown field", ApiCancelSchema, { requestId: "r1_abcdef", all: true }],
  ["an unknown appearance", AppearanceSchema, { appearance: "aura-blue" }],
  ["an empty file", UploadStageSchema, createUpload(0), "invalid size"],
  ["a file over 50 MiB", UploadStageSchema, createUpload(52_428_801), "invalid size"],
  ["a path that isn't a page", NavigateSchema, { path: "/login" }, "not a page of the app"],
  ["an uppercase query key", NavigateSchema, { path: "/leads", query: { Stage: "new" } }],
])("a schema refuses %s", (_, schema, payload, message) => {
  // There is no error if the payload was accepted, so the issue is undefined and the next check
  // fails.
  const issue = schema.safeParse(payload).error?.issues[0];
  expect(issue).toBeDefined();
  if (message) expect(issue?.message).toBe(message);
});
