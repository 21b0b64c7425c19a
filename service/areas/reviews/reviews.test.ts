/*
 * Runs the review routes against a simulated service, checking campaigns, manual requests and the
 * blocklist by their answers. Tests choose Amazon's reply with control.flip and move time with
 * control.advance. Due requests are sent when a route catches up or the daily routine runs, so a
 * test advances the clock and then fetches to see the effect. Many tests rely on the sample
 * campaigns and their order: the first is already on with a 10-day delay, and the second covers
 * all orders but is off until a test activates it.
 */
import { expect, test } from "vitest";
import type {
  ReviewActionResult,
  ReviewBlock,
  ReviewCampaign,
  ReviewCampaignPreview,
  ReviewOrderList,
  ReviewOverview,
  ReviewRequestList,
} from "#core/api/records/reviews.ts";
import { DAY, HOUR } from "#service/kernel/clock.ts";
import { testService } from "#service/testing.ts";
import { catchUpReviews } from "./reviews.ts";

const { fetchBody, sendRequest, control, getWorkspace } = testService();

const fetchCampaigns = () => fetchBody<ReviewCampaign[]>("GET /reviews/campaigns");
const fetchRequests = (query: string) => fetchBody<ReviewRequestList>(`GET /reviews/requests?${query}`);

/** Requests a review for an order that has no request yet. Skips orders for which Amazon doesn't allow one. */
async function sendReviewRequest(): Promise<ReviewActionResult["request"]> {
  const { items } = await fetchBody<ReviewOrderList>("GET /reviews/orders?eligible_only=true&limit=500");
  for (const { amazon_order_id: id, can_request, request_state } of items) {
    // An order that already has a request in any state is passed over, so the request returned is
    // a new one.
    if (!can_request || request_state) continue;
    const { request } = await fetchBody<ReviewActionResult>(`POST /reviews/orders/${id}/request`);
    // Amazon can still turn down an order that is listed as eligible. The loop then tries the next
    // order, while any other state, even a failed one, is returned.
    if (request.state !== "ineligible") return request;
  }
  throw new Error("No order is left.");
}

// The first column is Amazon's simulated reply, and the second is the state that the request must
// then have.
test.each([
  ["accepted", "sent"],
  ["unknown", "unknown"],
  ["in_progress", "sending"],
])(
  "a request that Amazon may have received (%s) isn't sent again, manually or by a campaign",
  async (amazon, state) => {
    control.flip({ amazon });
    const request = await sendReviewRequest();
    expect(request).toMatchObject({ state, retry_allowed: false, can_recheck: state === "unknown" });
    // Amazon would accept a request from here on, so the 409 answers below can only come from the
    // state of the stored request.
    control.flip({ amazon: "accepted" });
    expect((await sendRequest(`POST /reviews/orders/${request.amazon_order_id}/request`)).status).toBe(409);
    expect((await sendRequest(`POST /reviews/requests/${request.id}/retry`)).status).toBe(409);

    // This campaign covers all orders, so it could claim this one. The origin has to stay manual,
    // because canSchedule only lets a campaign replace skipped and blocked requests.
    await fetchBody(`POST /reviews/campaigns/${(await fetchCampaigns())[1]!.id}/activate`);
    control.advance(DAY);
    expect((await fetchRequests(`q=${request.id}`)).items).toMatchObject([{ origin: "manual" }]);
  },
);

test("a campaign matches its preview, and sends nothing after it's paused", async () => {
  const [, campaign] = await fetchCampaigns();
  const campaignQuery = `campaign_id=${campaign!.id}`;
  // The preview is taken before the activation and at the same clock time, so both work from the
  // same orders.
  const preview = await fetchBody<ReviewCampaignPreview>("POST /reviews/campaigns/preview", {
    body: campaign,
  });
  await fetchBody(`POST /reviews/campaigns/${campaign!.id}/activate`);
  // Requests to send now count as scheduled too: a campaign's first run comes after the moment it
  // was turned on, so nothing has left yet.
  expect((await fetchRequests(campaignQuery)).counts.scheduled).toBe(
    preview.would_schedule + preview.send_now,
  );

  // An hour is enough for a run and for the answer a minute later. A campaign turned on at 10:07
  // sends at 10:15 and has its answers at 10:16.
  control.advance(HOUR);
  const {
    sent = 0,
    failed = 0,
    unknown = 0,
    ineligible = 0,
    scheduled,
  } = (await fetchRequests(`${campaignQuery}&state=sent`)).counts;
  // Not all requests are sent, because some orders were delivered late.
  expect(sent + failed + unknown + ineligible).toBeGreaterThan(0.9 * preview.send_now);
  expect(scheduled).toBeGreaterThan(0);

  await fetchBody(`POST /reviews/campaigns/${campaign!.id}/pause`);
  control.advance(10 * DAY);
  // Ten days would bring more requests to their send day, so an unchanged sent count shows that
  // the pause held.
  expect((await fetchRequests(campaignQuery)).counts).toMatchObject({ sent });
  expect((await fetchRequests(`${campaignQuery}&state=scheduled`)).total).toBe(0);
});

// The delay drops from 10 days to 7. An order placed 8 days ago was due in 2 days and is now a day
// overdue, but it must still be sent because it was already planned.
test.each([{ name: "Renamed" }, { delay_days: 7 }])(
  "changing %o keeps the campaign's scheduled requests",
  async (change) => {
    const [{ id }] = (await fetchCampaigns()) as [ReviewCampaign];
    control.advance(DAY);
    const planned = (await fetchRequests(`campaign_id=${id}&state=scheduled`)).total;
    expect(planned).toBeGreaterThan(0);
    await fetchBody(`PATCH /reviews/campaigns/${id}`, { body: change });
    expect((await fetchRequests(`campaign_id=${id}&state=scheduled`)).total).toBeGreaterThanOrEqual(planned);
    control.advance(HOUR);
    expect(
      (await fetchRequests(`campaign_id=${id}&state=skipped`)).items.filter(({ reason }) =>
        /send day/.test(reason!),
      ),
    ).toEqual([]);
  },
);

test("a failed request for a refunded order can only be retried if the campaign allows it", async () => {
  const [{ id: campaign }] = (await fetchCampaigns()) as [ReviewCampaign];
  const { items } = await fetchBody<ReviewOrderList>("GET /reviews/orders?eligible_only=true&limit=500");
  const { amazon_order_id: id } = items.find(({ refunded, request_state }) => refunded && !request_state)!;
  const failedRequest = {
    id,
    campaign,
    state: "failed",
    at: 0,
    reason: "You can try again.",
    code: null,
  } as const;
  // The failed request is written straight into the stored state, under its order id. It belongs
  // to the first campaign, which excludes refunded orders.
  catchUpReviews(getWorkspace()).requests.set(id, failedRequest);
  expect((await fetchRequests(`q=${id}`)).items).toMatchObject([
    { retry_allowed: false, reason: "The order was refunded." },
  ]);
  // Once refunds are allowed, the stored reason shows again, so the refund reason above must not
  // have replaced it.
  await fetchBody(`PATCH /reviews/campaigns/${campaign}`, { body: { exclude_refunded: false } });
  expect((await fetchRequests(`q=${id}`)).items).toMatchObject([
    { retry_allowed: true, reason: "You can try again." },
  ]);
});

test("a manual request that is too early for Amazon keeps the order scheduled", async () => {
  await fetchBody(`POST /reviews/campaigns/${(await fetchCampaigns())[1]!.id}/activate`);
  const { items } = await fetchRequests("state=scheduled&limit=500");
  const now = control.service.clock.now();
  // A scheduled request only has a reason if it was postponed for a late delivery. The due time
  // over a day ahead makes sure that it isn't about to be sent.
  const delayedRequest = items.find(({ reason, due_at }) => reason && Date.parse(due_at!) > now + DAY)!;
  await fetchBody(`POST /reviews/orders/${delayedRequest.id}/request`);
  expect((await fetchRequests(`q=${delayedRequest.id}`)).items).toEqual([delayedRequest]);
});

test("doesn't send requests for blocked orders, and names those whose request was already sent", async () => {
  const [planned] = (await fetchRequests("state=scheduled")).items;
  const [sent] = (await fetchRequests("state=sent")).items;
  const order_ids = [planned!.amazon_order_id, sent!.amazon_order_id];
  // The sent order counts as added as well, since its block is stored. It's too late only for the
  // request, which applyBlock leaves unchanged.
  expect(await fetchBody("POST /reviews/blocklist", { body: { order_ids, note: null } })).toEqual({
    added: 2,
    already: 0,
    too_late: [order_ids[1]],
  });

  // Twelve days is longer than the campaign's 10-day delay, so the request would have been sent
  // without the block.
  control.advance(12 * DAY);
  expect((await fetchRequests(`q=${order_ids[0]}`)).items).toMatchObject([{ state: "blocked" }]);
  expect((await sendRequest(`POST /reviews/orders/${order_ids[0]}/request`)).body).toEqual({
    detail: "On your blocklist.",
  });
});

test("an order that is unblocked after its send day is included in the next run", async () => {
  const id = (await fetchRequests("state=scheduled")).items[0]!.id;
  await fetchBody("POST /reviews/blocklist", { body: { order_ids: [id], note: null } });
  control.advance(12 * DAY);
  // The blocklist is sorted newest first, so the block created above is at the front.
  const [block] = await fetchBody<ReviewBlock[]>("GET /reviews/blocklist");
  await fetchBody(`DELETE /reviews/blocklist/${block!.id}`);
  const unblockedAt = (await fetchRequests(`q=${id}`)).items[0]!.last_checked_at!;
  control.advance(HOUR);
  // Unblocking leaves the request skipped. A run that skipped it again would keep it as it was, so
  // a later time shows that it was scheduled anew.
  expect(Date.parse((await fetchRequests(`q=${id}`)).items[0]!.last_checked_at!)).toBeGreaterThan(
    Date.parse(unblockedAt),
  );
});

test("campaigns send nothing while Amazon is disconnected, and say so", async () => {
  const [before] = await fetchCampaigns();
  await fetchBody("POST /integrations/amazon_spapi/revoke");
  control.advance(5 * DAY);
  const [after] = await fetchCampaigns();
  expect(after!.counts.sent).toBe(before!.counts.sent);
  expect(after!.last_run_note).toMatch(/^Nothing is sent/);
});

test("today's synced orders come first in the list, and are too early for a request", async () => {
  control.advance(12 * HOUR);
  await fetchBody("POST /business/sync", { body: { days: 7 } });
  const [latest] = await fetchBody<{ amazon_order_id: string }[]>("GET /orders?limit=1");
  const [first] = (await fetchBody<ReviewOrderList>("GET /reviews/orders")).items;
  expect(first).toMatchObject({
    amazon_order_id: latest!.amazon_order_id,
    status: "Pending",
    can_request: false,
  });
});

test("once Amazon refuses the role, a campaign sends nothing until it's turned on again", async () => {
  control.flip({ amazon: ["permission_missing", "accepted"] });
  await expect(sendReviewRequest()).rejects.toThrow("role_missing");
  const [stopped] = await fetchCampaigns();
  // Stopping a campaign sets its stop reason but keeps the time it was turned on, so it's still
  // active though not authorized.
  expect(stopped).toMatchObject({
    active: true,
    authorized: false,
    last_run_note: expect.stringContaining("role"),
  });
  control.advance(2 * DAY);
  // Stopping skipped the scheduled requests. Comparing all counts also shows that no request
  // changed state in the two days.
  expect((await fetchCampaigns())[0]!.counts).toEqual({ ...stopped!.counts, scheduled: 0 });
  const fetchRoleError = async () =>
    (await fetchBody<ReviewOverview>("GET /reviews/overview")).role_check?.detail;
  expect(await fetchRoleError()).toMatch(/Solicitations denied/);
  expect(await fetchBody(`POST /reviews/campaigns/${stopped!.id}/activate`)).toMatchObject({
    authorized: true,
    last_run_note: null,
  });
  expect(await fetchRoleError()).toBeNull();
});

test("a request for an order that was delivered late waits for Amazon's window", async () => {
  const delayedRequests = (await fetchRequests("state=scheduled&limit=500")).items.filter(
    ({ reason }) => reason,
  );
  expect(delayedRequests.length).toBeGreaterThan(0);
  control.advance(12 * DAY);
  const sent = new Set((await fetchRequests("state=sent&limit=500")).items.map(({ id }) => id));
  // Some is enough, because a postponed request can also end as ineligible or unknown.
  expect(delayedRequests.some(({ id }) => sent.has(id))).toBe(true);
});

test("requests that need attention come first, and a re-check names the order and the outcome", async () => {
  control.flip({ amazon: "unknown" });
  const { id } = await sendReviewRequest();
  control.flip({ amazon: "accepted" });
  const { items, counts } = await fetchRequests("limit=500");
  // The first index with another state equals the number of problems only if they all come first:
  // with 3 unknown and 1 failed, it's 4.
  const problemCount = items.findIndex(({ state }) => state !== "unknown" && state !== "failed");
  expect(problemCount).toBe(counts.unknown! + (counts.failed ?? 0));
  const { request, message } = await fetchBody<ReviewActionResult>(`POST /reviews/requests/${id}/recheck`);
  expect(message).toContain(`Order ${id}: ${request.state}.`);
});

test("campaigns retry failed requests, but not those without a response", async () => {
  const { sent = 0, failed = 0, unknown = 0 } = (await fetchRequests("")).counts;
  // A request fails only if three attempts in a row draw below 4 out of 100, about 1 in 15,600. An
  // attempt that draws exactly 4 is unknown and ends the retries.
  expect([sent > 400, failed, unknown > 0]).toEqual([true, 0, true]);
});

test("a campaign sends the same requests even if nobody opens the page for months", async () => {
  const countSentAfter = async (visits: number) => {
    // The sample campaigns take their start times from the clock, so they're created before it
    // moves.
    await fetchCampaigns();
    for (let i = 0; i < visits; i++) {
      // The same 90 days pass in one step or in 18 steps of 5 days. The counts can match because a
      // request's outcome is tied to its due time and not to the visit.
      control.advance((90 / visits) * DAY);
      await fetchCampaigns();
    }
    return (await fetchCampaigns())[0]!.counts;
  };
  const countsWithoutVisits = await countSentAfter(1);
  control.reset();
  expect(countsWithoutVisits).toEqual(await countSentAfter(18));
});
