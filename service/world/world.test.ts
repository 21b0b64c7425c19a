import { expect, test } from "vitest";
import { createClock, DAY } from "../kernel/clock.ts";
import { dayOf, type Offer, offersOn } from "./market.ts";
import { checkDigit } from "./products.ts";
import { createWorld } from "./world.ts";

const START = "2026-03-01T12:00:00Z";

test("barcodes end in their check digit", () => {
  // The examples of the barcode standard.
  expect([checkDigit("629104150021"), checkDigit("03600029145")]).toEqual(["3", "2"]);
  const { products } = createWorld("a", createClock(START));
  for (const { upc, ean } of products) {
    expect(upc).toMatch(/^\d{12}$/);
    expect(ean.at(-1)).toBe(checkDigit(ean.slice(0, -1)));
  }
});

test("the past stays as it was while the clock moves on", () => {
  const clock = createClock(START);
  const world = createWorld("a", clock);
  const product = world.products.find((it) => it.listedAt < clock.now() - 400 * DAY)!;
  const before = world.history(product.asin, 365);
  expect(before).toHaveLength(365);
  expect(before.at(-1)).toEqual(world.market(product));

  clock.advance(10 * DAY);
  expect(world.history(product.asin, 365).slice(0, 355)).toEqual(before.slice(10));
  expect(createWorld("a", clock).history(product.asin, 30)).toEqual(world.history(product.asin, 30));
});

test("today's figures and today's offers tell the same story", () => {
  const world = createWorld("a", createClock(START));
  for (const product of world.products) {
    const market = world.market(product);
    const offers = world.offers(product);
    expect(offers).toHaveLength(market.offerCount);
    expect(offers.filter(({ buyBox }) => buyBox).map(({ price }) => price)).toEqual(
      market.price === null ? [] : [market.price],
    );
  }
});

test("nobody sells or ranks a product before it is listed", () => {
  const world = createWorld("a", createClock(START));
  const [product] = world.products;
  const nothing = { price: null, rank: null, offerCount: 0, monthlySales: 0, rating: null, reviewCount: 0 };
  expect(world.market(product!, product!.listedAt - DAY)).toMatchObject(nothing);
});

test("what a seller has in stock doesn't hang on who else sells", () => {
  const { products } = createWorld("a", createClock(START));
  const day = dayOf(Date.parse(START));
  const product = products.find((it) => offersOn(it, day).length > 5)!;
  const [, ...others] = product.sellers;
  const stock = (offers: Offer[]) => new Map(offers.map((it) => [it.seller.id, it.stock]));
  expect([...stock(offersOn(product, day))]).toEqual(
    expect.arrayContaining([...stock(offersOn({ ...product, sellers: others }, day))]),
  );
});

test("search wants every word, and finds by ASIN and barcode", () => {
  const world = createWorld("a", createClock(START));
  const [product] = world.products;
  const { asin, upc, brand, size } = product!;
  for (const text of [asin.toLowerCase(), upc, ` ${size}  ${brand} `])
    expect(world.search(text)).toContain(product);
  expect(world.search(`${asin} nothing`)).toEqual([]);
});

test("what the application suggests to look up is one product", () => {
  const world = createWorld("a", createClock(START));
  const example = world.product("B0SB000001")!;
  expect(world.search("008600000017")).toEqual([example]);
  expect(world.search("water bottle")).toContain(example);
});
