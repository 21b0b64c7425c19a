import { expect, test } from "vitest";
import type { Listing, ListingSubmission } from "#core/api/records/listings.ts";
import type { RepricerDashboard, RepricerListingDetail } from "#core/api/records/repricer.ts";
import { DAY, HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { accountOf } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";

const { ask, call, control, workspace } = testService();

const RULE = { min_kind: "roi", min_value: "20", max_kind: "multiple_of_min", max_value: "2" };

test("over weeks, each price is one that a person set or that stands in the log as sent, within its limits", async () => {
  const dice = random("weeks");
  const start = workspace().clock.now();
  const { items } = await ask<RepricerDashboard>("GET /repricer/dashboard?limit=500&channel=amazon");
  const watched = items.filter(({ min_price, inventory }) => min_price && inventory.quantity).slice(0, 6);
  const offers = await ask<{ items: Listing[] }>("GET /listings?limit=200");
  const offerOf = new Map(offers.items.map((it) => [it.sku, it.id]));
  const others = () =>
    accountOf(workspace())
      .skus.filter(({ sku }) => !items.some((it) => it.sku === sku))
      .map(({ offer }) => offer?.price);
  const untouched = others();
  const typed = new Map(
    watched.map((it) => [it.settings_id, { price: it.current_price, at: start, isLast: false }]),
  );

  const acts = {
    price: async (id: string, price: string, sku: string) => {
      const wish = { price, min_price: null, max_price: null, validate_only: false };
      const { body } = await call<ListingSubmission>(`POST /listings/items/${offerOf.get(sku)}/price`, wish);
      if (["processing", "unknown"].includes(body.status))
        typed.set(id, { price, at: workspace().clock.now(), isLast: true });
    },
    fix: (id: string, price: string) => {
      typed.get(id)!.isLast = false;
      const until = dice.chance(0.9) ? iso(workspace().clock.now() + dice.int(1, 30) * HOUR) : null;
      return call(`POST /repricer/listings/${id}/manual-price`, { price, until });
    },
    resume: (id: string) => call(`POST /repricer/listings/${id}/resume`),
    limits: (id: string, price: string) =>
      call(`PATCH /repricer/listings/${id}`, {
        min_price: price,
        max_price: (Number(price) * dice.between(1, 1.5)).toFixed(2),
      }),
    rule: (id: string, price: string) =>
      call(`PATCH /repricer/listings/${id}`, {
        min_price: null,
        max_price: null,
        buy_cost_override: (Number(price) / 3).toFixed(2),
        additional_costs_override: "0",
        limit_rule: { ...RULE, reduced_kind: "breakeven" },
      }),
    turn: (id: string) => call(`PATCH /repricer/listings/${id}`, { enabled: dice.chance(0.3) }),
  };

  for (let turn = 0; turn < 80; turn++) {
    control.flip({
      amazon: dice.pick(["accepted", "accepted", "accepted", "accepted", "unknown", "throttled", "refused"]),
    });
    await ask("PUT /repricer/automation", { enabled: dice.chance(0.9) });
    for (const { settings_id: id, sku, current_price } of dice.sample(watched, 3)) {
      const act = dice.pick([acts.fix, acts.fix, acts.price, ...Object.values(acts)]);
      await act(id, (Number(current_price) * dice.pick([0.8, 1, 1.3])).toFixed(2), sku);
    }
    const since = workspace().clock.now();
    control.advance(dice.pick([5 * MINUTE, 5 * MINUTE, HOUR, 9 * HOUR, DAY, 3 * DAY]));

    for (const { settings_id: id, sku } of watched) {
      const { settings, activity } = await ask<RepricerListingDetail>(`GET /repricer/listings/${id}/detail`);
      const last = typed.get(id)!;
      const sent = activity.filter(
        ({ status, created_at }) =>
          (status === "submitted" || status === "accepted") && Date.parse(created_at) > last.at,
      );
      expect([turn, sku, settings.current_price]).toEqual([turn, sku, sent[0]?.new_price ?? last.price]);

      const { min_price, max_price } = settings.computed_limits ?? {};
      const limits = [min_price ?? "0", max_price ?? "Infinity", settings.map_price];
      for (const { reason_code, new_price } of sent.filter((it) => Date.parse(it.created_at) > since)) {
        const [min, max, map] = limits.map(Number) as [number, number, number];
        const isFixed = reason_code === "fixed_price";
        if (!isFixed) expect(Number(new_price)).toBeGreaterThanOrEqual(Math.max(min, map));
        if (!isFixed) expect(Number(new_price)).toBeLessThanOrEqual(Math.max(min, max, map));
        if (last.isLast && (isFixed || reason_code === "temporary_price_ended"))
          expect([last.price, ...limits]).toContain(new_price);
      }
    }
  }
  expect(others()).toEqual(untouched);
});
