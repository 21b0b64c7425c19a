import { expect, test } from "vitest";
import { HOUR } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { accountOf } from "#service/shop/account.ts";
import { isListed } from "#service/shop/sku.ts";
import { testService } from "#service/testing.ts";

const { ask, call, control, workspace } = testService();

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
const read = () => Promise.all(PAGES.map((page) => ask(`GET ${page}`)));

test("after all kinds of changes, a restart doesn't change any figures", async () => {
  const dice = random("a busy week");
  const own = accountOf(workspace()).skus.filter(isListed).slice(0, 4);
  const amount = (cents: number) => ((cents / 100) * dice.between(0.7, 1.1)).toFixed(2);
  await read();
  for (let turn = 0; turn < 8; turn++) {
    for (const { sku, asin, offer } of own) {
      const account = accountOf(workspace());
      await dice.pick([
        () => call("POST /leads", { asin, acquisition_cost: amount(offer.price / 3) }),
        () => call(`POST /products/${asin}/analyze`, { cost: amount(offer.price / 3) }),
        () =>
          account.setPrices(account.sku(sku)!, { price: Math.round(offer.price * dice.between(0.7, 1.1)) }),
        () =>
          call("POST /finance/cost-lots", {
            seller_sku: sku,
            units: dice.int(1, 40),
            unit_cost: amount(offer.price / 3),
            acquired_on: "2026-02-20",
          }),
      ])();
    }
    control.advance(dice.int(0, 20) * HOUR);
    const shown = await read();
    control.restart();
    expect(await read()).toEqual(shown);
  }
});
