/*
 * Tests product search through requests to a test service, from the saved results to the detection
 * of identifiers and the matching of keywords. Identifiers come from the generated sample
 * products, while the keyword cases depend on titles that exist in that data.
 */
import { expect, test } from "vitest";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";

const { sendRequest, getWorld } = testService();

const search = (q: string, id_type = "AUTO") =>
  sendRequest<ProductSearchResult>("POST /products/search", { body: { q, id_type } });
const readStored = (q: string, id_type = "AUTO") =>
  sendRequest(`GET /products/search?q=${q}&id_type=${id_type}`);

// The order matters: the first read must come before any search for "lamp" to get the 404. The
// last read shows that results are saved per type, since a search with AUTO isn't found under
// KEYWORD.
test("saves the results of a search for its text and type", async () => {
  expect(await readStored("lamp")).toMatchObject({ status: 404, body: { detail: { code: "not_run" } } });
  const response = await search("lamp");
  expect(response.body.items.length).toBeGreaterThan(1);
  expect((await readStored("lamp")).body).toEqual(response.body);
  expect((await readStored("lamp", "KEYWORD")).status).toBe(404);
});

test("detects the type of an identifier", async () => {
  const { asin, upc, ean } = getWorld().products[0]!;
  // Imitates the spacing under a printed barcode: 012345678905 becomes "0 12345-678905".
  const printedUpc = `${upc.slice(0, 1)} ${upc.slice(1, 6)}-${upc.slice(6)}`;
  // Each row holds the text to enter, the type to detect and the form it must be normalized to.
  for (const [text, type, normalized] of [
    [printedUpc, "UPC", upc],
    [ean, "EAN", ean],
    [asin.toLowerCase(), "ASIN", asin],
  ] as const) {
    const { body } = await search(text);
    expect(body).toMatchObject({ detected_type: type, normalized, items: [{ asin }] });
  }
  // Spreadsheets drop leading zeros. The ten digits that are left could also be an ISBN.
  expect((await search(String(Number(EXAMPLE_PRODUCT.upc)))).body).toMatchObject({
    detected_type: "UPC",
    normalized: EXAMPLE_PRODUCT.upc,
    items: [{ asin: EXAMPLE_PRODUCT.asin }],
  });
  // The example from the ISBN standard, as printed and as a spreadsheet changes it.
  for (const isbn of ["0-306-40615-2", "306406152"])
    expect((await search(isbn)).body).toMatchObject({ detected_type: "ISBN", normalized: "9780306406157" });
  // An explicit type isn't corrected: a word sent as a UPC is rejected instead of being searched
  // as a keyword.
  expect((await search("lamp", "UPC")).status).toBe(422);
});

test("a search needs a connected seller account", async () => {
  expect((await sendRequest("POST /products/search", { body: { q: "lamp" }, in: "setup" })).status).toBe(424);
});

// Null stands for no results. The cases cover word order, plurals, an unfinished word, another
// name for a product, and an unmatched bracket, which must give an empty list rather than an
// error.
test.for([
  ["coffee beans", "Bean Coffee"],
  ["toys for dogs", "Dog Chew Toy"],
  ["water bott", "Water Bottle"],
  ["headphones", "Earbuds"],
  ["water (bottle", null],
  ["xyzzy", null],
] as const)("finds products by keywords, including other names for them: %j", async ([words, title]) => {
  const { items } = (await search(words)).body;
  // Only the first result is checked, so the best match must also be ranked first.
  if (title === null) expect(items).toEqual([]);
  else expect(items[0]?.title).toContain(title);
});
