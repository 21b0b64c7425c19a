import { expect, test } from "vitest";
import type { ProductSearchResult } from "#core/api/records/research.ts";
import { testService } from "#service/testing.ts";
import { EXAMPLE } from "#service/world/products.ts";

const { call, world } = testService();

const search = (q: string, id_type = "AUTO") =>
  call<ProductSearchResult>("POST /products/search", { q, id_type });
const kept = (q: string, id_type = "AUTO") => call(`GET /products/search?q=${q}&id_type=${id_type}`);

test("a search is kept under its words and type", async () => {
  expect(await kept("lamp")).toMatchObject({ status: 404, body: { detail: { code: "not_run" } } });
  const made = await search("lamp");
  expect(made.body.items.length).toBeGreaterThan(1);
  expect((await kept("lamp")).body).toEqual(made.body);
  expect((await kept("lamp", "KEYWORD")).status).toBe(404);
});

test("a text is taken for what it looks like", async () => {
  const { asin, upc, ean } = world().products[0]!;
  const printed = `${upc.slice(0, 1)} ${upc.slice(1, 6)}-${upc.slice(6)}`;
  for (const [text, type, normalized] of [
    [printed, "UPC", upc],
    [ean, "EAN", ean],
    [asin.toLowerCase(), "ASIN", asin],
  ] as const) {
    const { body } = await search(text);
    expect(body).toMatchObject({ detected_type: type, normalized, items: [{ asin }] });
  }
  // As a spreadsheet leaves it; ten digits could be an ISBN.
  expect((await search(String(Number(EXAMPLE.upc)))).body).toMatchObject({
    detected_type: "UPC",
    normalized: EXAMPLE.upc,
    items: [{ asin: EXAMPLE.asin }],
  });
  // The example of the ISBN standard, as it is printed and as a spreadsheet leaves it.
  for (const isbn of ["0-306-40615-2", "306406152"])
    expect((await search(isbn)).body).toMatchObject({ detected_type: "ISBN", normalized: "9780306406157" });
  expect((await search("lamp", "UPC")).status).toBe(422);
});

test("without a seller account there is no catalog", async () => {
  expect((await call("POST /products/search", { q: "lamp" }, { in: "setup" })).status).toBe(424);
});

test.for([
  ["coffee beans", "Bean Coffee"],
  ["toys for dogs", "Dog Chew Toy"],
  ["water bott", "Water Bottle"],
  ["headphones", "Earbuds"],
  ["water (bottle", null],
  ["xyzzy", null],
] as const)("keywords find products, also under their everyday names: %j", async ([words, title]) => {
  const { items } = (await search(words)).body;
  if (title === null) expect(items).toEqual([]);
  else expect(items[0]?.title).toContain(title);
});
