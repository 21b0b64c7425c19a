import { expect, test } from "vitest";
import type { Listing, ListingSubmission } from "#core/api/records/listings.ts";
import type {
  RepricerDashboard,
  RepricerDecision,
  RepricerListingDetail,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import { DAY, HOUR, iso, MINUTE } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { accountOf } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";

const { ask, call, control, workspace } = testService();

/** Sale prices end in .07, so that the test can recognize them. */
const saleOf = (price: string) => `${Math.floor(Number(price))}.07`;

const SALE = { min_price: "14.00", max_price: "60.00" };
const WEEK = { min_price: "22.00", max_price: "60.00" };

const RULE = { min_kind: "roi", min_value: "20", max_kind: "multiple_of_min", max_value: "2" };

test("over many weeks, each price was set by a person or logged as sent, and is within its limits", async () => {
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

  const offer = (sku: string) => `/listings/items/${offerOf.get(sku)}`;
  const detailOf = (id: string) => ask<RepricerListingDetail>(`GET /repricer/listings/${id}/detail`);

  const acts = {
    price: async (id: string, price: string, sku: string) => {
      const { price: standing, ...limits } = await ask<Listing>(`GET ${offer(sku)}`);
      // Sending the current price again only counts as setting it if the limits stay the same.
      const { min_price, max_price } = price === standing ? limits : { min_price: null, max_price: null };
      const wish = { price, min_price, max_price };
      const { body } = await call<ListingSubmission>(`POST ${offer(sku)}/price`, wish);
      if (["processing", "unknown"].includes(body.status))
        typed.set(id, { price, at: workspace().clock.now(), isLast: true });
    },
    limit: async (_: string, price: string, sku: string) => {
      const standing = await ask<Listing>(`GET ${offer(sku)}`);
      const max_price = (Number(price) * dice.between(2, 3)).toFixed(2);
      const wish = { price: standing.price, min_price: standing.min_price, max_price };
      return call(`POST ${offer(sku)}/price`, wish);
    },
    fix: (id: string, price: string) => {
      typed.get(id)!.isLast = false;
      const until = dice.chance(0.9) ? iso(workspace().clock.now() + dice.int(1, 30) * HOUR) : null;
      return call(`POST /repricer/listings/${id}/manual-price`, {
        price: until ? saleOf(price) : price,
        until,
      });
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

  const byWorkflow = watched.slice(0, 2).map(({ sku }) => sku);
  const sale = { type: "pause", price: saleOf("14"), minutes: 2 * 24 * 60 };
  for (const [weekday, ...actions] of [
    [4, { type: "set_limits", ...SALE }, sale],
    [0, { type: "set_limits", ...WEEK }],
  ])
    await ask("POST /repricer/workflows", {
      name: `Day ${weekday}`,
      enabled: true,
      trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "06:00", weekdays: [weekday] } },
      filters: { skus: byWorkflow },
      actions,
    });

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
    const before = new Map<string, RepricerListingSettings["computed_limits"]>();
    for (const { settings_id: id } of watched) before.set(id, (await detailOf(id)).settings.computed_limits);
    control.advance(dice.pick([5 * MINUTE, 5 * MINUTE, HOUR, 9 * HOUR, DAY, 3 * DAY, 10 * DAY]));

    for (const { settings_id: id, sku } of watched) {
      const { settings, activity, diagnostics } = await detailOf(id);
      const last = typed.get(id)!;
      const sent = activity.filter(
        ({ status, created_at }) =>
          (status === "submitted" || status === "accepted") && Date.parse(created_at) > last.at,
      );
      const { current_price: price, mode, map_price, computed_limits } = settings;
      expect([turn, sku, price]).toEqual([turn, sku, sent[0]?.new_price ?? last.price]);

      const byRun = byWorkflow.includes(sku) ? [before.get(id), SALE, WEEK] : [];
      const ranges = [computed_limits, ...byRun].map((it) =>
        [it?.min_price ?? 0, it?.max_price ?? Infinity, map_price].map(Number),
      ) as [min: number, max: number, map: number][];
      const isSale = price === saleOf(String(price)) && sent[0]?.reason_code === "fixed_price";
      if (mode !== "manual" && isSale && !ranges.flat().includes(Number(price)))
        expect(diagnostics.map(({ code }) => code)).toContain("ended_price_stands");

      const isNew = ({ created_at }: RepricerDecision) => Date.parse(created_at) > since;
      const byRule = sent.filter(
        (it) =>
          it.reason_code !== "fixed_price" && !(it.reason_code === "temporary_price_ended" && isNew(it)),
      );
      for (const { reason_code, new_price } of sent.filter(isNew)) {
        const isFixed = reason_code === "fixed_price";
        const isWithin = ([min, max, map]: [number, number, number]) =>
          Number(new_price) >= Math.max(min, map) && Number(new_price) <= Math.max(min, max, map);
        if (!isFixed) expect(ranges).toSatisfy(() => ranges.some(isWithin));
        if (last.isLast && (isFixed || reason_code === "temporary_price_ended"))
          expect(
            [last.price, sale.price, ...byRule.map((it) => it.new_price), ...ranges.flat()].map(Number),
          ).toContain(Number(new_price));
      }
    }
  }
  expect(others()).toEqual(untouched);
});
