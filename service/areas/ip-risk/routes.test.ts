/*
 * Tests the IP risk check against the sample marketplace, partly through HTTP routes and partly by
 * calling the assessment functions directly. Both ways use the same test service, so results can
 * be compared with its world, clock and token balance. Products are picked by their properties
 * instead of by fixed IDs, so the sample data must keep containing matching ones.
 */
import { expect, test } from "vitest";
import type { IpRiskAssessment, IpRiskEstimate } from "#core/api/records/ip-risk.ts";
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import type { ProductHistory } from "#core/api/records/research.ts";
import { HOUR } from "#service/kernel/clock.ts";
import { getTokensLeft } from "#service/kernel/tokens.ts";
import { testService } from "#service/testing.ts";
import { isOnComplaintsList } from "./complaints.ts";
import { assessIpRisk, filterByIpRisk } from "./ip-risk.ts";

const { fetchBody, sendRequest, control, getWorkspace, getWorld } = testService();
/**
 * A function rather than a constant, so that each call sees the clock after `control.advance`.
 */
const getContext = () => ({ workspace: getWorkspace(), now: getWorkspace().clock.now() });
const assessAll = (options?: Parameters<typeof assessIpRisk>[2]) =>
  getWorld().products.map((product) => assessIpRisk(getContext(), product, options));

test("an expensive check asks for confirmation, is only paid for once, and is reused until it expires", async () => {
  // Many sellers make the enriched check costly enough to need confirmation.
  const { asin } = getWorld().products.find(({ sellers }) => sellers.length > 40)!;
  const getCheckRoute = (query = "") => `GET /keepa/ip-risk/${asin}?enrich=true&cache_hours=2${query}`;
  const { tokens_max } = await fetchBody<IpRiskEstimate>(`GET /keepa/ip-risk/${asin}/estimate?enrich=true`);
  expect(await sendRequest(getCheckRoute())).toMatchObject({
    status: 409,
    body: { detail: { code: "confirm_tokens", estimate: tokens_max } },
  });

  // Read after the refused request, so the difference covers just the confirmed check.
  const balance = getTokensLeft(getContext());
  const first = await fetchBody<IpRiskAssessment>(getCheckRoute("&confirm=true"));
  expect([first.cost.tokens_spent, balance - getTokensLeft(getContext())]).toEqual([tokens_max, tokens_max]);

  // One hour is within the two cache hours, so no confirmation is needed. The assessment is
  // computed again as of the cached time, which is why everything but the cost must be equal.
  control.advance(HOUR);
  expect(await fetchBody(getCheckRoute())).toEqual({
    ...first,
    cost: { tokens_spent: 0, cached: true, cached_at: first.computed_at },
  });
  // The age is now two hours, and a cached check must be younger than that. This also shows that
  // the cached request an hour ago didn't extend the period, because it stored the original time
  // again.
  control.advance(HOUR);
  expect((await fetchBody<IpRiskAssessment>(getCheckRoute("&confirm=true"))).cost.cached).toBe(false);
});

test("assessments match the marketplace and the complaints list", () => {
  for (const { asin, category, seller_count, buy_box, events, external } of assessAll()) {
    const product = getWorld().findProduct(asin)!;
    // Leaves out Amazon, as the `count` of a reading does.
    const countSellersAt = (at?: number) =>
      getWorkspace()
        .world.getOffers(product, at)
        .filter(({ fulfillment }) => fulfillment !== "AMZ").length;
    expect(seller_count.stats.current).toBe(countSellersAt());
    // For a drop, `start` is the reading before it and `at` the one after it, so the marketplace
    // must give the same counts at these two times.
    for (const { values, start, at } of events.filter(({ type }) => type === "seller_drop")) {
      expect([values.before, values.after]).toEqual(
        [start, at].map((time) => countSellersAt(Date.parse(time))),
      );
    }
    // A precision of -0.5 allows a difference of about 1.58. Each share is rounded to a tenth, so
    // the rounding errors of many winners can add up.
    expect(
      buy_box.winners.reduce((total, { share_pct }) => total + share_pct, buy_box.no_winner_pct ?? 0),
    ).toBeCloseTo(100, -0.5);
    expect(external.records.length > 0).toBe(isOnComplaintsList(product));
    // A strong drop alone gives "elevated". It takes a place on the complaints list to make it
    // "high".
    if (category === "high") expect(external.records).not.toEqual([]);
  }
});

test("a gap in the report also appears in Keepa's chart and in the product's history", async () => {
  // Compares milliseconds, because the sources may write the same time differently: events drop
  // ".000" from `at`.
  const getGapTimes = ({ events }: Pick<IpRiskAssessment, "events">) =>
    events.filter(({ type }) => type === "coverage_gap").map(({ at }) => Date.parse(at));
  const { asin } = assessAll().find((assessment) => getGapTimes(assessment).length === 2)!;
  const { ip_risk, series } = await fetchBody<KeepaProductAnalysis & { ip_risk: IpRiskAssessment }>(
    `GET /keepa/products/${asin}?ip_risk=true`,
  );
  const history = await fetchBody<ProductHistory>(`GET /products/${asin}/history?days=90`);
  const gaps = getGapTimes(ip_risk);
  expect(gaps).toHaveLength(2);
  // A null point marks the start of a gap. Only the last two are compared, so earlier gaps in this
  // series don't matter.
  expect(
    series.COUNT_NEW?.points.flatMap(([at, count]) => (count === null ? Date.parse(at) : [])).slice(-2),
  ).toEqual(gaps);
  // Here no other gaps are allowed, because the request is limited to 90 days.
  expect(history.series.offer_count?.flatMap(({ t, v }) => (v === null ? Date.parse(t) : []))).toEqual(gaps);
});

test("a three-day-old listing has too little history to be assessed", () => {
  const product = getWorld().products[0]!;
  // After 48 hours, the listing has existed on three calendar days. New listings are measured
  // against the full window, so over 90 days that is at most 3.3% coverage, far below the minimum
  // of 50.
  const assessment = assessIpRisk({ ...getContext(), now: product.listedAt + 48 * HOUR }, product);
  expect(assessment).toMatchObject({ category: "insufficient_data", confidence: { level: "low" } });
});

test("the sample data has every kind of assessment, and a higher sensitivity finds more", () => {
  const all = assessAll();
  // `getCategory` has five possible results, so the sample data must produce each of them.
  expect(new Set(all.map(({ category }) => category)).size).toBe(5);
  expect(all.some(({ findings }) => !findings)).toBe(true);
  expect(all.some(({ events }) => events.length === 0)).toBe(true);
  expect(all.some(({ events }) => events.length >= 10)).toBe(true);
  const countLowRisk = (assessments: typeof all) =>
    assessments.filter(({ category }) => category === "low").length;
  // Lower thresholds turn more drops into findings, which moves products out of "low".
  expect(countLowRisk(assessAll({ window_days: 90, sensitivity: "aggressive" }))).toBeLessThan(
    countLowRisk(all),
  );
});

test("a list hides products with strong anomalies", () => {
  const all = assessAll();
  const rows = all.map(({ asin }) => ({ asin }));
  // Products with insufficient data stay visible, because the filter hides just the two highest
  // categories.
  const visibleAssessments = all.filter(({ category }) => category !== "high" && category !== "elevated");
  // The summaries must have the same categories as the full assessments, and the rows must keep
  // their order.
  expect(
    filterByIpRisk(getContext(), rows, {
      ip_filter: "hide_elevated",
      ip_window_days: 90,
      ip_sensitivity: "balanced",
    }),
  ).toMatchObject({
    rows: visibleAssessments.map(({ asin, category }) => ({ asin, ip_risk_summary: { category } })),
    ip_filter: { hidden: all.length - visibleAssessments.length },
  });
});
