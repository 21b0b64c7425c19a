/*
 * Checks that `asinProductUrl` tidies the product code and store, falls back to the US store for
 * an unlisted host, and returns null for malformed codes.
 */
import { expect, test } from "vitest";
import { asinProductUrl } from "./product-links.tsx";

test.each([
  [" b0abc12345 ", undefined, "https://www.amazon.com/dp/B0ABC12345"],
  ["B0ABC12345", "HTTPS://www.Amazon.de/gp/home", "https://www.amazon.de/dp/B0ABC12345"],
  ["B0ABC12345", "evil.example", "https://www.amazon.com/dp/B0ABC12345"],
  ["B0ABC1234", "amazon.de", null],
  ["B0ABC-2345", null, null],
])("links to the product %j in the store %j", (asin, home, url) => {
  expect(asinProductUrl(asin, home)).toBe(url);
});
