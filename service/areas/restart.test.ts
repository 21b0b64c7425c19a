/*
 * Checks that the service shows the same figures before and after a restart. In each of eight
 * turns, it makes one random change per listed SKU, moves the clock, reads a fixed set of pages,
 * restarts and reads them again. The random choices come from one named generator, so the order of
 * the calls to `dice` is part of the scenario.
 */
import { expect, test } from "vitest";
import { HOUR } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { getAccount } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const PAGES = [
  "/inventory/overview",
  "/listings?limit=200",
  "/repricer/dashboard?limit=200",
  "/business/overview?period=30d",
  "/leads?limit=500",
  "/watchlists",
  "/competitors/products",
  "/shipments",
];
const readPages = () => Promise.all(PAGES.map((page) => fetchBody(`GET ${page}`)));

test("after all kinds of changes, a restart doesn't change any figures", async () => {
  const dice = createRandom("a busy week");
  const own = getAccount(getWorkspace()).skus.filter(isListed).slice(0, 4);
  // Takes cents and returns a decimal string. An offer of 3000 gives 1000 cents here, so the
  // result lies between "7.00" and "11.00".
  const amount = (cents: number) => ((cents / 100) * dice.between(0.7, 1.1)).toFixed(2);
  await readPages();
  for (let turn = 0; turn < 8; turn++) {
    for (const { name, asin, offer } of own) {
      // Fetched again for each change, because a restart has happened since the previous turn.
      const account = getAccount(getWorkspace());
      await dice.pick([
        () => sendRequest("POST /leads", { body: { asin, acquisition_cost: amount(offer.price / 3) } }),
        () => sendRequest(`POST /products/${asin}/analyze`, { body: { cost: amount(offer.price / 3) } }),
        () =>
          account.setPrices(account.findSku(name)!, {
            price: Math.round(offer.price * dice.between(0.7, 1.1)),
          }),
        () =>
          sendRequest("POST /finance/cost-lots", {
            body: {
              seller_sku: name,
              units: dice.int(1, 40),
              unit_cost: amount(offer.price / 3),
              acquired_on: "2026-02-20",
            },
          }),
      ])();
    }
    control.advance(dice.int(0, 20) * HOUR);
    // The clock moves before this reading and not between the two, so passing hours can't explain
    // a difference.
    const shown = await readPages();
    control.restart();
    expect(await readPages()).toEqual(shown);
  }
});
