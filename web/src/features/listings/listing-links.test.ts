/*
 * Checks which return paths are refused and how a created SKU and ASIN are merged into an accepted
 * path.
 */
import { expect, test } from "vitest";
import { createdSkuReturnPath, safeReturnPath } from "./listing-links.ts";

test.each(["", "//host/x", "/.//host/x", "/\t/host", "/a\\b", "https://host/x"])(
  "rejects %j as a return path",
  (path) => {
    expect(safeReturnPath(path)).toBeNull();
  },
);

test("the return path keeps its query and fragment", () => {
  // The old `created_sku` is replaced in its place, and the new `created_asin` goes to the end of
  // the query.
  expect(createdSkuReturnPath("/shipments/42?step=pack&created_sku=old#boxes", "A-1", "B0ABC12345")).toBe(
    "/shipments/42?step=pack&created_sku=A-1&created_asin=B0ABC12345#boxes",
  );
});
