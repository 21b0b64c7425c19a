/*
 * Checks which redirect targets come back unchanged and which give the fallback, such as other
 * hosts, sign-in pages and values that aren't strings.
 */
import { expect, test } from "vitest";
import { safeRedirect } from "./safe-redirect.ts";

// "/login-help" and "/Login" are kept because the sign-in pattern is case-sensitive and needs a
// slash or the end after the name.
test.each(["/", "/leads?tab=open", "/login-help", "/Login", "/brands/Caf%C3%A9#top"])("keeps %s", (next) => {
  expect(safeRedirect(next, "/home")).toBe(next);
});

test.each([
  "//evil.example",
  "/\\evil.example",
  "/a\\b",
  "/.//evil.example",
  "/leads/%2e%2e//evil.example",
  "/leads/../login",
  "https://evil.example",
  "leads",
  "",
  "/login",
  "/login?next=/x",
  "/login/",
  "/auth/callback#x",
  "/le\tads",
  "/leads\n",
  "/leads\u007f",
  undefined,
  ["/leads"],
])("returns the fallback for %j", (next) => {
  expect(safeRedirect(next, "/home")).toBe("/home");
});
