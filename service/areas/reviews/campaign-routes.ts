/*
 * Lists, previews, creates, changes, pauses and deletes review campaigns. The handlers start from
 * the state that `catchUpReviews` returns, change it in place and build their response from it.
 * Routes that name a campaign share `createChangeHandler`, and creating an active campaign goes
 * through the same `turnOn` as activating one. The preview runs the campaign rules over the stored
 * orders and saves nothing.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ReviewCampaign, ReviewCampaignPreview } from "#core/api/records/reviews.ts";
import { getOrdersSyncedAt } from "#service/areas/business/syncs.ts";
import { assertRequirements, hasAmazon } from "#service/kernel/access.ts";
import { toIsoStringOrNull } from "#service/kernel/clock.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { campaignSchema, createCampaignRules } from "./campaign-rules.ts";
import { getReviewWindow, getStoredOrders } from "./orders.ts";
import { countByState } from "./requests.ts";
import {
  type Campaign,
  canSchedule,
  catchUpReviews,
  isSending,
  type Reviews,
  scheduleRequests,
  turnOff,
} from "./reviews.ts";

const permission = "reviews.campaigns";
const NOT_CONNECTED_NOTE = "Nothing is sent while no Amazon seller account is connected.";

function toCampaignResponse(
  workspace: Workspace,
  { requests }: Reviews,
  { id, settings, onSince, pausedAt, ranAt, stoppedFor }: Campaign,
): ReviewCampaign {
  // Manual requests have no campaign id, so they don't count here.
  const counts = countByState([...requests.values()].filter(({ campaign }) => campaign === id));
  // A campaign with a stop reason but a start time is still `active`, though not `authorized`, and
  // that reason takes precedence over the note about the missing connection. The zeros come before
  // the real counts, so a state without requests still shows 0.
  return {
    id,
    ...settings,
    active: onSince !== null,
    authorized: onSince !== null && stoppedFor === undefined,
    paused_at: toIsoStringOrNull(pausedAt),
    last_run_at: toIsoStringOrNull(ranAt),
    last_run_note: stoppedFor ?? (onSince !== null && !hasAmazon(workspace) ? NOT_CONNECTED_NOTE : null),
    counts: { sent: 0, scheduled: 0, ineligible: 0, failed: 0, unknown: 0, ...counts },
  };
}

/** Creates a route handler that changes a campaign and returns it. */
const createChangeHandler =
  (change: (campaign: Campaign, reviews: Reviews, context: Context) => void) =>
  (context: Context & { params: { id: string } }) => {
    // Catching up comes first, so the change applies to the current state.
    const reviews = catchUpReviews(context.workspace);
    const campaign = requireFound(
      reviews.campaigns.find(({ id }) => id === context.params.id),
      "This campaign no longer exists.",
    );
    // The response is built after the change. A deleted campaign can still be described, because
    // this variable keeps the object after the list has dropped it.
    change(campaign, reviews, context);
    return toCampaignResponse(context.workspace, reviews, campaign);
  };

function turnOn(campaign: Campaign, reviews: Reviews, { workspace, now }: Context): void {
  // Must come before the changes below. When a new campaign is refused here, it hasn't been added
  // to the list yet, so nothing remains of it.
  assertRequirements(workspace, "real", "amazon");
  // Activating a campaign that is already sending keeps its start time. Moving it would change
  // which orders count as too old, because the skip rules measure from that time.
  if (!isSending(campaign)) Object.assign(campaign, { onSince: now, stoppedFor: undefined });
  reviews.roleRefusal = null;
  scheduleRequests(workspace, reviews, campaign);
}

function previewCampaign({ workspace, parseBody, now }: Context): ReviewCampaignPreview {
  // Uses the unsaved settings from the request, so a campaign can be previewed before it exists.
  const rules = createCampaignRules(parseBody(campaignSchema));
  const { requests, blocks } = catchUpReviews(workspace);
  // Leaves out orders more than 45 days old, although orders are stored for longer.
  const consideredOrders = getStoredOrders(workspace).filter(
    ({ at }) => getReviewWindow(at, now).status !== "closed",
  );
  const coveredOrders = consideredOrders.filter(rules.covers);
  const counts = { would_schedule: 0, send_now: 0, already_requested: 0, blocked: 0 };
  const skipped: Record<string, number> = {};
  // Each covered order adds to exactly one figure, and the first match wins, so the four counts
  // and the skipped orders add up to `in_scope`. For example, an order placed 10 days ago with a
  // delay of 7 days counts as `send_now` if late sending is on, and otherwise as skipped. With a
  // delay of 14 days it counts as `would_schedule`.
  for (const order of coveredOrders) {
    // Passes the current time as the start, as if the campaign were turned on now.
    const skipReason = rules.getSkipReason(order, now);
    if (!canSchedule(requests.get(order.id))) counts.already_requested++;
    else if (blocks.has(order.id)) counts.blocked++;
    else if (skipReason) skipped[skipReason] = (skipped[skipReason] ?? 0) + 1;
    else counts[rules.getDueTime(order) <= now ? "send_now" : "would_schedule"]++;
  }
  return {
    as_of: getOrdersSyncedAt(workspace),
    considered: consideredOrders.length,
    in_scope: coveredOrders.length,
    skipped,
    ...counts,
  };
}

export const campaignRoutes = [
  get("/reviews/campaigns", "reviews.see", ({ workspace }) => {
    const reviews = catchUpReviews(workspace);
    return reviews.campaigns.map((campaign) => toCampaignResponse(workspace, reviews, campaign));
  }),
  post("/reviews/campaigns/preview", { permission, audit: false }, previewCampaign),
  post(
    "/reviews/campaigns",
    { permission, requirements: ["amazon"], audit: "review_campaign.create" },
    (context) => {
      // Separates `active` from the settings, because a campaign stores its start time instead of
      // a flag.
      const { active, ...settings } = context.parseBody(campaignSchema.extend({ active: z.boolean() }));
      const reviews = catchUpReviews(context.workspace);
      const campaign: Campaign = { id: randomUUID(), settings, onSince: null, pausedAt: null, ranAt: null };
      if (active) turnOn(campaign, reviews, context);
      reviews.campaigns.push(campaign);
      return respondCreated(toCampaignResponse(context.workspace, reviews, campaign));
    },
  ),
  patch(
    "/reviews/campaigns/:id",
    { permission, audit: "review_campaign.update" },
    createChangeHandler((campaign, reviews, { workspace, parseBody }) => {
      // Fields missing from the request keep their values.
      Object.assign(campaign.settings, parseBody(campaignSchema.partial()));
      // The new rules apply only to the time since the last run.
      campaign.onSince &&= Math.max(campaign.onSince, campaign.ranAt ?? 0);
      // Must follow both changes above, so that scheduling uses the new settings and the new start
      // time. A paused campaign keeps its null start.
      scheduleRequests(workspace, reviews, campaign);
    }),
  ),
  post(
    "/reviews/campaigns/:id/activate",
    { permission, audit: "review_campaign.activate" },
    createChangeHandler(turnOn),
  ),
  post(
    "/reviews/campaigns/:id/pause",
    { permission, audit: "review_campaign.pause" },
    createChangeHandler((campaign, reviews, { now }) =>
      turnOff(reviews, campaign, now, "Its campaign was paused."),
    ),
  ),
  del(
    "/reviews/campaigns/:id",
    { permission, audit: "review_campaign.delete" },
    createChangeHandler((campaign, reviews, { now }) => {
      turnOff(reviews, campaign, now, "Its campaign was deleted.");
      // Compares the objects themselves. A request that still holds the deleted campaign's id is
      // then shown without a campaign name.
      reviews.campaigns = reviews.campaigns.filter((other) => other !== campaign);
    }),
  ),
];
