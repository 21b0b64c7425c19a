/*
 * Checks that the generated marketplace agrees with itself and stays the same over time. Each test
 * creates a world from the same seed and start time. World data is cached by product count, first
 * day and seed, so worlds with equal arguments share their product objects, and a test must not
 * modify them. Several tests get the same facts in two ways, such as a product's figures and its
 * offers, and compare them. Others read values, advance the clock and read again.
 */
import { expect, test } from "vitest";
import { createClock, DAY, toUtcDay } from "../kernel/clock.ts";
import { getOffersOn, type Offer } from "./market.ts";
import { getCheckDigit } from "./products.ts";
import { type CategoryNode, createWorld, PRODUCT_COUNTS } from "./world.ts";

const START = "2026-03-01T12:00:00Z";

// The weights 3 and 1 alternate from the right end, which is why one example has 12 digits and the
// other 11. For 03600029145 the weighted sum is 58, so the digit 2 brings it to 60.
test("barcodes end with a valid check digit", () => {
  // Examples from the barcode standard.
  expect([getCheckDigit("629104150021"), getCheckDigit("03600029145")]).toEqual(["3", "2"]);
  const { products } = createWorld("a", createClock(START));
  for (const { upc, ean } of products) {
    expect(upc).toMatch(/^\d{12}$/);
    expect(ean.at(-1)).toBe(getCheckDigit(ean.slice(0, -1)));
  }
});

test("past figures don't change when the clock moves on", () => {
  const clock = createClock(START);
  const world = createWorld("a", clock);
  // The history leaves out days before the listing, so only a product older than 365 days gives a
  // full one.
  const product = world.products.find((it) => it.listedAt < clock.now() - 400 * DAY)!;
  const before = world.getHistory(product.asin, 365);
  expect(before).toHaveLength(365);
  expect(before.at(-1)).toEqual(world.getMarket(product));

  clock.advance(10 * DAY);
  // The window has moved by 10 days, so its first 355 entries are the old entries 10 to 364.
  expect(world.getHistory(product.asin, 365).slice(0, 355)).toEqual(before.slice(10));
  // The new world takes its first day from the advanced clock, so it has separate data. The same
  // ASIN must still have the same past.
  expect(createWorld("a", clock).getHistory(product.asin, 30)).toEqual(world.getHistory(product.asin, 30));
});

test("a product's figures match its offers", () => {
  const world = createWorld("a", createClock(START));
  for (const product of world.products) {
    const market = world.getMarket(product);
    const offers = world.getOffers(product);
    expect(offers).toHaveLength(market.offerCount);
    expect(offers.find(({ fulfillment }) => fulfillment === "AMZ")?.price ?? null).toBe(market.amazonPrice);
    // Exactly one offer has the Buy Box if the product has a price, and none otherwise.
    expect(offers.filter(({ buyBox }) => buyBox).map(({ price }) => price)).toEqual(
      market.price === null ? [] : [market.price],
    );
    expect(offers.filter(({ price }) => price < market.price!)).toEqual([]);
  }
});

test("used units cost less than new ones", () => {
  const world = createWorld("a", createClock(START));
  const used = world.products.filter((it) => world.getPrice(it) && world.getUsedOffers(it).length > 0);
  // Without this, the next check would also pass on an empty list.
  expect(used.length).toBeGreaterThan(100);
  // Used offers are sorted by price, so the last one is the most expensive. If it costs less than
  // a new unit, they all do.
  expect(used.filter((it) => world.getUsedOffers(it).at(-1)!.price >= world.getPrice(it)!)).toEqual([]);
});

test("new products keep coming out, and don't depend on how far the clock moves at a time", () => {
  const clock = createClock(START);
  const world = createWorld("a", clock);
  for (const days of [40, 160, 200]) {
    const before = world.products;
    clock.advance(days * DAY);
    const newest = world.products.at(-1)!;
    // New products may only be added at the end.
    expect(world.products.slice(0, before.length)).toEqual(before);
    expect(clock.now() - newest.listedAt).toSatisfy((age: number) => age >= 0 && age < 6 * DAY);
    // Finding the newest product shows that the indexes were rebuilt along with the list.
    expect([world.findProduct(newest.asin), ...world.searchProducts(newest.upc)]).toEqual([newest, newest]);
    expect(world.getSellerProducts(newest.sellers[1]!.seller)).toContain(newest);
  }
  // The clock is now 400 days ahead, so the first day must be passed explicitly. This world adds
  // all new products in one step instead of three.
  expect(createWorld("a", clock, PRODUCT_COUNTS.small, toUtcDay(Date.parse(START))).products).toEqual(
    world.products,
  );
});

test("nobody sells or ranks a product before it is listed", () => {
  const world = createWorld("a", createClock(START));
  const [product] = world.products;
  const nothing = { price: null, rank: null, offerCount: 0, monthlySales: 0, rating: null, reviewCount: 0 };
  expect(world.getMarket(product!, product!.listedAt - DAY)).toMatchObject(nothing);
});

test("a seller's stock doesn't depend on the other sellers", () => {
  const { products } = createWorld("a", createClock(START));
  const day = toUtcDay(Date.parse(START));
  // With more than five offers, there is still enough to compare after one seller is removed.
  const product = products.find((it) => getOffersOn(it, day).length > 5)!;
  const [, ...others] = product.sellers;
  const getStockBySeller = (offers: Offer[]) => new Map(offers.map((it) => [it.seller.id, it.stock]));
  // The full product can have one more offer, from the removed seller, so the smaller set only has
  // to be contained in it. The smaller product is a copy because the original is shared.
  expect([...getStockBySeller(getOffersOn(product, day))]).toEqual(
    expect.arrayContaining([...getStockBySeller(getOffersOn({ ...product, sellers: others }, day))]),
  );
});

test("finds products that match every word, including by ASIN and barcode", () => {
  const world = createWorld("a", createClock(START));
  const [product] = world.products;
  const { asin, upc, brand, size } = product!;
  // Brand and size aren't searched as separate fields, so they must occur in the title or
  // categories. Extra spaces and upper case don't matter.
  for (const text of [asin.toLowerCase(), upc, ` ${size}  ${brand} `])
    expect(world.searchProducts(text)).toContain(product);
  // One word without a match is enough to exclude a product, even if its ASIN matches.
  expect(world.searchProducts(`${asin} nothing`)).toEqual([]);
});

test("all examples that the application suggests find the same product", () => {
  const world = createWorld("a", createClock(START));
  const example = world.findProduct("B0SB000001")!;
  expect(world.searchProducts("008600000017")).toEqual([example]);
  expect(world.searchProducts("water bottle")).toContain(example);
});

test("the large world has enough data for long lists, and products in every category", () => {
  const world = createWorld("a", createClock(START), PRODUCT_COUNTS.large);
  const counts = world.products.map((product) => world.getMarket(product).offerCount);
  expect(new Set(world.products.map(({ asin }) => asin)).size).toBeGreaterThan(10_000);
  expect(counts.filter((count) => count > 100).length).toBeGreaterThan(2);
  // The first seller is Amazon, so this is the largest of the others.
  expect(world.getStorefront(world.sellers[1]!).length).toBeGreaterThan(1000);
  expect(world.sellers.filter((seller) => world.getSellerProducts(seller).length === 0)).toEqual([]);

  const listSubtree = (node: CategoryNode): CategoryNode[] => [node, ...node.children.flatMap(listSubtree)];
  const nodes = world.categories.flatMap(listSubtree);
  // Lists the nodes that fail, so a failure shows which ones. The lookup must return the same
  // object, because products are grouped by node object and not by id.
  expect(
    nodes.filter((node) => world.findCategory(node.id) !== node || !world.getCategoryProducts(node).length),
  ).toEqual([]);
  expect(Math.max(...nodes.map(({ children }) => children.length))).toBeGreaterThan(100);
});

test("a storefront contains exactly the products that its seller offers on that day", () => {
  const world = createWorld("a", createClock(START));
  const seller = world.sellers[2]!;
  for (const at of [Date.parse(START), Date.parse(START) - 100 * DAY]) {
    // Finds the expected products the slow way, from the offers of every product. Both lists
    // follow the order of the products, so they can be compared without sorting.
    const offered = world.products.filter((it) =>
      world.getOffers(it, at).some((offer) => offer.seller === seller),
    );
    expect(world.getStorefront(seller, at).map(({ asin }) => asin)).toEqual(offered.map(({ asin }) => asin));
  }
});
