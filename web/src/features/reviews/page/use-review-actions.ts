import { useState } from "react";
import { toast } from "sonner";
import { stopUnless } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type {
  ReviewActionResult,
  ReviewBlockResult,
  ReviewCampaignSettings,
  ReviewOverview,
  ReviewRequestState,
} from "#core/api/records/reviews.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { plural } from "#shared/format.ts";
import { type Edit, readListed, sendEdit } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { campaignToForm, toCampaignInput } from "../campaigns/campaign-form.ts";
import { reviewErrorText } from "./vocabulary.ts";

export interface ReviewActionOutcome {
  ok: boolean;
  message?: string;
  /** Undefined if the request failed. */
  state?: ReviewRequestState;
}

interface NewCampaign {
  settings: ReviewCampaignSettings;
  turnsOn: boolean;
}

/**
 * Creates the campaign turned off, then turns it on. Otherwise, a campaign whose creation got no response could send
 * requests to buyers without the user knowing.
 */
async function createCampaign({ settings, turnsOn }: NewCampaign) {
  const isCurrent = rememberSession();
  const { id } = await endpoints.createReviewCampaign({ ...settings, active: false });
  stopUnless(isCurrent);
  if (!turnsOn) return { isAsWanted: true };
  return endpoints.activateReviewCampaign(id).then(
    () => ({ isAsWanted: true }),
    () => ({ isAsWanted: false }),
  );
}

const updateCampaign = ({ id, ...edit }: Edit<ReviewCampaignSettings> & { id: string }) =>
  sendEdit(
    id,
    edit,
    readListed(endpoints.reviewCampaigns, id, (campaign) => toCampaignInput(campaignToForm(campaign))),
    (settings) => endpoints.updateReviewCampaign(id, settings),
  );

export type ReviewActions = ReturnType<typeof useReviewActions>;

/** The props of every tab. */
export interface ReviewTabProps {
  overview: ReviewOverview;
  actions: ReviewActions;
}

const NOT_SENT = "Couldn't send the request";

const write = (fallback: string) => ({
  refreshes: [qk.reviewsAll],
  fails: (error: unknown) => reviewErrorText(error, fallback),
});

/** All of the page's actions, and the latest result for each order or request. */
export function useReviewActions() {
  const [lastResult, setLastResult] = useState<ReadonlyMap<string, ReviewActionOutcome>>(new Map());
  const note = (id: string, outcome: ReviewActionOutcome) =>
    setLastResult((all) => new Map(all).set(id, outcome));

  const forOne = {
    ...write(NOT_SENT),
    // Keeps the button disabled until the refetched row shows what can be done next.
    waitsForRefresh: true,
    onError: (error: unknown, id: string) =>
      note(id, { ok: false, message: reviewErrorText(error, NOT_SENT) }),
  };
  function onSent({ request: { state }, message }: ReviewActionResult, id: string): void {
    note(id, { ok: state === "sent", message, state });
    if (state === "sent") toast.success("Review request sent. Amazon emails the buyer its standard request.");
    else if (state === "unknown")
      toast.warning("Amazon may have received this request. It won't be resent: use Re-check.");
    else toast(message || "Not sent");
  }

  return {
    lastResult,
    requestReview: useWrite({ ...forOne, send: endpoints.requestReview, onSuccess: onSent }),
    retry: useWrite({ ...forOne, send: endpoints.retryReviewRequest, onSuccess: onSent }),
    recheck: useWrite({
      ...forOne,
      send: endpoints.recheckReviewRequest,
      onSuccess({ request: { state }, message }, id) {
        note(id, { ok: state !== "unknown", message, state });
        if (message) toast(message);
      },
    }),
    createCampaign: useWrite({
      ...write("Couldn't save the campaign"),
      send: createCampaign,
      says: ({ isAsWanted }) => (isAsWanted ? "Campaign saved" : undefined),
      onSuccess({ isAsWanted }) {
        if (!isAsWanted)
          toast.warning("The campaign is saved, but may still be off", {
            description: "Check its switch in the list.",
          });
      },
    }),
    updateCampaign: useWrite({
      ...write("Couldn't update the campaign"),
      send: updateCampaign,
      says: "Campaign updated",
    }),
    activate: useWrite({
      ...write("Couldn't turn the campaign on"),
      send: endpoints.activateReviewCampaign,
      says: "Campaign on: the next scheduled run sends requests for due orders",
    }),
    pause: useWrite({
      ...write("Couldn't pause the campaign"),
      send: endpoints.pauseReviewCampaign,
      says: "Campaign paused: it sends nothing more",
    }),
    remove: useWrite({
      ...write("Couldn't delete the campaign"),
      send: endpoints.deleteReviewCampaign,
      says: "Campaign deleted",
    }),
    block: useWrite({
      ...write("Couldn't block those orders"),
      send: ({ orderIds, note }: { orderIds: string[]; note: string }) =>
        endpoints.addReviewBlocks(orderIds, note),
      says: blockedText,
      onSuccess: warnIfTooLate,
    }),
    unblock: useWrite({
      ...write("Couldn't remove it"),
      send: endpoints.removeReviewBlock,
      says: "Removed from the blocklist",
    }),
  };
}

function blockedText({ added, already }: ReviewBlockResult): string {
  if (added === 0) return "You already blocked those orders";
  return `Blocked ${added} ${plural(added, "order")}${already > 0 ? ` (${already} already blocked)` : ""}`;
}

function warnIfTooLate({ too_late: ids }: ReviewBlockResult): void {
  if (!ids?.length) return;
  const who = ids.length === 1 ? "A review request was" : `${ids.length} review requests were`;
  toast.warning(`${who} already sent for ${ids.join(", ")}`, {
    description: "The block applies from now on but can't recall a request Amazon already has.",
  });
}
