import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ReviewCampaign, ReviewCampaignPreview } from "#core/api/records/reviews.ts";
import { ordersSyncedAt } from "#service/areas/business/syncs.ts";
import { hasAmazon, need } from "#service/kernel/access.ts";
import { isoOrNull } from "#service/kernel/clock.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { campaignFields, rulesOf } from "./campaign-rules.ts";
import { storedOrders, windowOf } from "./orders.ts";
import { countsOf } from "./requests.ts";
import { type Campaign, isFree, isSending, type Reviews, reviewsOf, schedule, turnOff } from "./reviews.ts";

const right = "reviews.campaigns";
const ON_HOLD = "Nothing is sent while no Amazon seller account is connected.";

function answerOf(
  workspace: Workspace,
  { requests }: Reviews,
  { id, settings, onSince, pausedAt, ranAt, stoppedFor }: Campaign,
): ReviewCampaign {
  const counts = countsOf([...requests.values()].filter(({ campaign }) => campaign === id));
  return {
    id,
    ...settings,
    active: onSince !== null,
    authorized: onSince !== null && stoppedFor === undefined,
    paused_at: isoOrNull(pausedAt),
    last_run_at: isoOrNull(ranAt),
    last_run_note: stoppedFor ?? (onSince !== null && !hasAmazon(workspace) ? ON_HOLD : null),
    counts: { sent: 0, scheduled: 0, ineligible: 0, failed: 0, unknown: 0, ...counts },
  };
}

/** Creates a route handler that changes a campaign and returns it. */
const changing =
  (change: (campaign: Campaign, reviews: Reviews, context: Context) => void) =>
  (context: Context & { params: { id: string } }) => {
    const reviews = reviewsOf(context.workspace);
    const campaign = found(
      reviews.campaigns.find(({ id }) => id === context.params.id),
      "This campaign no longer exists.",
    );
    change(campaign, reviews, context);
    return answerOf(context.workspace, reviews, campaign);
  };

function turnOn(campaign: Campaign, reviews: Reviews, { workspace, now }: Context): void {
  need(workspace, "real", "amazon");
  if (!isSending(campaign)) Object.assign(campaign, { onSince: now, stoppedFor: undefined });
  reviews.roleRefusal = null;
  schedule(workspace, reviews, campaign);
}

function preview({ workspace, body, now }: Context): ReviewCampaignPreview {
  const rules = rulesOf(body(campaignFields));
  const { requests, blocks } = reviewsOf(workspace);
  const considered = storedOrders(workspace).filter(({ at }) => windowOf(at, now).status !== "closed");
  const covered = considered.filter(rules.covers);
  const counts = { would_schedule: 0, send_now: 0, already_requested: 0, blocked: 0 };
  const skipped: Record<string, number> = {};
  for (const order of covered) {
    const skip = rules.skips(order, now);
    if (!isFree(requests.get(order.id))) counts.already_requested++;
    else if (blocks.has(order.id)) counts.blocked++;
    else if (skip) skipped[skip] = (skipped[skip] ?? 0) + 1;
    else counts[rules.dueAt(order) <= now ? "send_now" : "would_schedule"]++;
  }
  return {
    as_of: ordersSyncedAt(workspace),
    considered: considered.length,
    in_scope: covered.length,
    skipped,
    ...counts,
  };
}

export const campaignRoutes = [
  get("/reviews/campaigns", "reviews.see", ({ workspace }) => {
    const reviews = reviewsOf(workspace);
    return reviews.campaigns.map((campaign) => answerOf(workspace, reviews, campaign));
  }),
  post("/reviews/campaigns/preview", { right, audit: false }, preview),
  post("/reviews/campaigns", { right, needs: ["amazon"], audit: "review_campaign.create" }, (context) => {
    const { active, ...settings } = context.body(campaignFields.extend({ active: z.boolean() }));
    const reviews = reviewsOf(context.workspace);
    const campaign: Campaign = { id: randomUUID(), settings, onSince: null, pausedAt: null, ranAt: null };
    if (active) turnOn(campaign, reviews, context);
    reviews.campaigns.push(campaign);
    return created(answerOf(context.workspace, reviews, campaign));
  }),
  patch(
    "/reviews/campaigns/:id",
    { right, audit: "review_campaign.update" },
    changing((campaign, reviews, { workspace, body }) => {
      Object.assign(campaign.settings, body(campaignFields.partial()));
      // The new rules apply only to the time since the last run.
      campaign.onSince &&= Math.max(campaign.onSince, campaign.ranAt ?? 0);
      schedule(workspace, reviews, campaign);
    }),
  ),
  post("/reviews/campaigns/:id/activate", { right, audit: "review_campaign.activate" }, changing(turnOn)),
  post(
    "/reviews/campaigns/:id/pause",
    { right, audit: "review_campaign.pause" },
    changing((campaign, reviews, { now }) => turnOff(reviews, campaign, now, "Its campaign was paused.")),
  ),
  del(
    "/reviews/campaigns/:id",
    { right, audit: "review_campaign.delete" },
    changing((campaign, reviews, { now }) => {
      turnOff(reviews, campaign, now, "Its campaign was deleted.");
      reviews.campaigns = reviews.campaigns.filter((other) => other !== campaign);
    }),
  ),
];
