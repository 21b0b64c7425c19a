/*
 * Puts six repriced listings through 80 turns of random user actions, workflow runs and clock
 * jumps, and checks after each jump that every price can be explained. The actions record in
 * `manualPriceById` what a person last set, and the checks compare that with the decisions in each
 * listing's activity. In each turn, the limits are saved after the actions and before the clock
 * moves, because a jump can change them. Two weekly workflows change the limits of the first two
 * listings along the way.
 */
import { expect, test } from "vitest";
import type { Listing, ListingSubmission } from "#core/api/records/listings.ts";
import type {
  RepricerDashboard,
  RepricerDecision,
  RepricerListingDetail,
  RepricerListingSettings,
} from "#core/api/records/repricer.ts";
import { DAY, HOUR, MINUTE, toIsoString } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { getAccount } from "#service/shop/account.ts";
import { testService } from "#service/testing.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

/** Sale prices end in .07, so that the test can recognize them. */
const toSalePrice = (price: string) => `${Math.floor(Number(price))}.07`;

/**
 * The sale price of 14.07 is within these limits but below the min of WEEK, so a sale price that
 * outlasts its sale breaks the weekday limits.
 */
const SALE = { min_price: "14.00", max_price: "60.00" };
const WEEK = { min_price: "22.00", max_price: "60.00" };

const RULE = { min_kind: "roi", min_value: "20", max_kind: "multiple_of_min", max_value: "2" };

test("over many weeks, each price was set by a person or logged as sent, and is within its limits", async () => {
  const rng = createRandom("weeks");
  const start = getWorkspace().clock.now();
  const { items } = await fetchBody<RepricerDashboard>("GET /repricer/dashboard?limit=500&channel=amazon");
  // A listing without a min or without stock is left out.
  const watchedListings = items
    .filter(({ min_price, inventory }) => min_price && inventory.quantity)
    .slice(0, 6);
  // The price route takes the id of the offer, while the repricer's routes take `settings_id`. The
  // SKU links the two.
  const offers = await fetchBody<{ items: Listing[] }>("GET /listings?limit=200");
  const offerIdBySku = new Map(offers.items.map((it) => [it.sku, it.id]));
  // Reads the account anew on each call, so that the last assertion can tell whether the price of
  // any SKU outside the dashboard has moved.
  const getOtherPrices = () =>
    getAccount(getWorkspace())
      .skus.filter(({ name }) => !items.some((it) => it.sku === name))
      .map(({ offer: currentOffer }) => currentOffer?.price);
  const originalOtherPrices = getOtherPrices();
  // The starting price stands in for a manual price until a decision is logged. `isLast` is true
  // only while the price route was the last to set a price by hand, which the strictest check
  // below depends on.
  const manualPriceById = new Map(
    watchedListings.map((it) => [it.settings_id, { price: it.current_price, at: start, isLast: false }]),
  );

  const buildOfferPath = (sku: string) => `/listings/items/${offerIdBySku.get(sku)}`;
  const fetchDetail = (id: string) => fetchBody<RepricerListingDetail>(`GET /repricer/listings/${id}/detail`);

  const userActions = {
    price: async (id: string, price: string, sku: string) => {
      const { price: currentPrice, ...limits } = await fetchBody<Listing>(`GET ${buildOfferPath(sku)}`);
      // Sending the current price again only counts as setting it if the limits stay the same.
      const { min_price, max_price } = price === currentPrice ? limits : { min_price: null, max_price: null };
      const priceRequest = { price, min_price, max_price };
      const { body } = await sendRequest<ListingSubmission>(`POST ${buildOfferPath(sku)}/price`, {
        body: priceRequest,
      });
      // With any other status the price wasn't taken over, so the expected price stays as it was.
      if (["processing", "unknown"].includes(body.status))
        manualPriceById.set(id, { price, at: getWorkspace().clock.now(), isLast: true });
    },
    // Sends the current price and min again and changes only the max. At a price of 20.00 and a
    // factor of 2.5, the max becomes 50.00.
    limit: async (_: string, price: string, sku: string) => {
      const currentListing = await fetchBody<Listing>(`GET ${buildOfferPath(sku)}`);
      const max_price = (Number(price) * rng.between(2, 3)).toFixed(2);
      const priceRequest = { price: currentListing.price, min_price: currentListing.min_price, max_price };
      return sendRequest(`POST ${buildOfferPath(sku)}/price`, { body: priceRequest });
    },
    fix: (id: string, price: string) => {
      // From here on, a fixed price in the log may come from this action and not just from the
      // workflow, so the check of known prices is skipped until the price route is used again.
      manualPriceById.get(id)!.isLast = false;
      // A price with an end gets the .07 ending, so 23.40 is sent as 23.07. One without an end is
      // sent unchanged.
      const until = rng.chance(0.9) ? toIsoString(getWorkspace().clock.now() + rng.int(1, 30) * HOUR) : null;
      return sendRequest(`POST /repricer/listings/${id}/manual-price`, {
        body: { price: until ? toSalePrice(price) : price, until },
      });
    },
    resume: (id: string) => sendRequest(`POST /repricer/listings/${id}/resume`),
    // The max can be as low as the min, which leaves the strategy hardly any room.
    limits: (id: string, price: string) =>
      sendRequest(`PATCH /repricer/listings/${id}`, {
        body: { min_price: price, max_price: (Number(price) * rng.between(1, 1.5)).toFixed(2) },
      }),
    // Clears the fixed limits, so that they come from the rule. The cost is a third of the price,
    // such as 10.00 for 30.00.
    rule: (id: string, price: string) =>
      sendRequest(`PATCH /repricer/listings/${id}`, {
        body: {
          min_price: null,
          max_price: null,
          buy_cost_override: (Number(price) / 3).toFixed(2),
          additional_costs_override: "0",
          limit_rule: { ...RULE, reduced_kind: "breakeven" },
        },
      }),
    turn: (id: string) =>
      sendRequest(`PATCH /repricer/listings/${id}`, { body: { enabled: rng.chance(0.3) } }),
  };

  const workflowSkus = watchedListings.slice(0, 2).map(({ sku }) => sku);
  const sale = { type: "pause", price: toSalePrice("14"), minutes: 2 * 24 * 60 };
  // Monday is 0, so the sale starts on Friday and the weekday limits return on Monday, a day after
  // the two-day pause ends. The limits come before the pause because a pause price below the
  // current min is raised to it: with a min of 22.00, 14.07 would become 22.00.
  for (const [weekday, ...actions] of [
    [4, { type: "set_limits", ...SALE }, sale],
    [0, { type: "set_limits", ...WEEK }],
  ])
    await fetchBody("POST /repricer/workflows", {
      body: {
        name: `Day ${weekday}`,
        enabled: true,
        trigger: { type: "schedule", schedule: { kind: "weekly", time_utc: "06:00", weekdays: [weekday] } },
        filters: { skus: workflowSkus },
        actions,
      },
    });

  for (let turn = 0; turn < 80; turn++) {
    // Four of the seven entries are "accepted", so that most submissions go through while the
    // others still occur often.
    control.flip({
      amazon: rng.pick(["accepted", "accepted", "accepted", "accepted", "unknown", "throttled", "refused"]),
    });
    await fetchBody("PUT /repricer/automation", { body: { enabled: rng.chance(0.9) } });
    // `current_price` is the one from the first dashboard request, so the amounts stay near the
    // starting price and don't drift over the turns.
    for (const { settings_id: id, sku, current_price } of rng.sample(watchedListings, 3)) {
      // The list has ten entries: three for a fixed price, two for the price route and one for
      // each of the other five actions.
      const performAction = rng.pick([
        userActions.fix,
        userActions.fix,
        userActions.price,
        ...Object.values(userActions),
      ]);
      await performAction(id, (Number(current_price) * rng.pick([0.8, 1, 1.3])).toFixed(2), sku);
    }
    // Decisions after this moment were made during the jump, not by the actions above.
    const since = getWorkspace().clock.now();
    const previousLimits = new Map<string, RepricerListingSettings["computed_limits"]>();
    for (const { settings_id: id } of watchedListings)
      previousLimits.set(id, (await fetchDetail(id)).settings.computed_limits);
    control.advance(rng.pick([5 * MINUTE, 5 * MINUTE, HOUR, 9 * HOUR, DAY, 3 * DAY, 10 * DAY]));

    for (const { settings_id: id, sku } of watchedListings) {
      const { settings, activity, diagnostics } = await fetchDetail(id);
      const lastManualPrice = manualPriceById.get(id)!;
      // The activity is read as newest first, so index 0 is the last price sent since a person set
      // one. Failed submissions don't count, because they leave the price unchanged.
      const sentDecisions = activity.filter(
        ({ status, created_at }) =>
          (status === "submitted" || status === "accepted") && Date.parse(created_at) > lastManualPrice.at,
      );
      const { current_price: price, mode, map_price, computed_limits } = settings;
      // The turn and the SKU are on both sides only so that a failure shows where it happened.
      expect([turn, sku, price]).toEqual([turn, sku, sentDecisions[0]?.new_price ?? lastManualPrice.price]);

      // A jump of several days can pass both workflows, so a price may have been sent under the
      // old limits, those of the sale or those of the week.
      const workflowLimits = workflowSkus.includes(sku) ? [previousLimits.get(id), SALE, WEEK] : [];
      // A missing min becomes 0, a missing max Infinity and a MAP of null 0, so that none of them
      // restricts the price.
      const ranges = [computed_limits, ...workflowLimits].map((it) =>
        [it?.min_price ?? 0, it?.max_price ?? Infinity, map_price].map(Number),
      ) as [min: number, max: number, map: number][];
      const isSale = price === toSalePrice(String(price)) && sentDecisions[0]?.reason_code === "fixed_price";
      // If the fixed price is over but is still the current one, the listing has to say so, unless
      // the price happens to equal one of the limits.
      if (mode !== "manual" && isSale && !ranges.flat().includes(Number(price)))
        expect(diagnostics.map(({ code }) => code)).toContain("ended_price_stands");

      const isNew = ({ created_at }: RepricerDecision) => Date.parse(created_at) > since;
      // Leaves out the returns from a temporary price that are being checked below, as they would
      // otherwise confirm themselves.
      const strategyDecisions = sentDecisions.filter(
        (it) =>
          it.reason_code !== "fixed_price" && !(it.reason_code === "temporary_price_ended" && isNew(it)),
      );
      for (const { reason_code, new_price } of sentDecisions.filter(isNew)) {
        const isFixed = reason_code === "fixed_price";
        // The min and the MAP win over a lower max. With a min of 14, a max of 60 and a MAP of 70,
        // only 70 is within the range.
        const isWithin = ([min, max, map]: [number, number, number]) =>
          Number(new_price) >= Math.max(min, map) && Number(new_price) <= Math.max(min, max, map);
        if (!isFixed) expect(ranges).toSatisfy(() => ranges.some(isWithin));
        // After a price from the price route, only the workflow can fix a price. A fixed price or
        // a return from one must then be a price known from elsewhere: the manual one, the sale
        // price, one that a strategy sent, or a limit.
        if (lastManualPrice.isLast && (isFixed || reason_code === "temporary_price_ended"))
          expect(
            [
              lastManualPrice.price,
              sale.price,
              ...strategyDecisions.map((it) => it.new_price),
              ...ranges.flat(),
            ].map(Number),
          ).toContain(Number(new_price));
      }
    }
  }
  expect(getOtherPrices()).toEqual(originalOtherPrices);
});
