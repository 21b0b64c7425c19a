/*
 * Checks which URL opens after a workspace switch.
 */
import { expect, test } from "vitest";
import { getUrlAfterSwitch } from "./app-routes.ts";

// Paths are shortened until a listed page is left: "/repricer/listings/5d1f" becomes
// "/repricer/listings", which isn't a page, and then "/repricer".
test.each([
  ["/", "", "/"],
  ["/leads", "?stage=new&lead=1", "/leads"],
  ["/research/B0SB000001", "?cost=5", "/research"],
  ["/research/compare", "", "/research"],
  ["/listings/new", "?asin=B0SB000001", "/listings/new"],
  ["/repricer/listings/5d1f", "", "/repricer"],
  ["/reports", "?period=30d", "/reports?period=30d"],
])("after a switch from %s%s, %s opens in the next workspace", (path, query, url) => {
  expect(getUrlAfterSwitch(path, query)).toBe(url);
});
