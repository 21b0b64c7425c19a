/*
 * Bundles the page's writes into one object and keeps the latest outcome per id for the rows to
 * show. The writes share their error texts and the refresh of the review queries through common
 * options. Sending, retrying and re-checking also store an outcome, on success and on failure,
 * while the campaign and blocklist writes report through messages alone.
 */
import { useState } from "react";
import { toast } from "sonner";
import { requireSameSession } from "#core/api/api-error.ts";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type {
  ReviewActionResult,
  ReviewBlockResult,
  ReviewCampaignSettings,
  ReviewOverview,
  ReviewRequestState,
} from "#core/api/records/reviews.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { pluralize } from "#shared/format.ts";
import { createRecordReader, type Edit, sendEdit } from "#ui/form/read-then-write.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { campaignToForm, toCampaignInput } from "../campaigns/campaign-form.ts";
import { reviewErrorText } from "./vocabulary.ts";

export interface ReviewActionOutcome {
  /**
   * Depends on the action: after sending or retrying, just "sent" is ok, whereas a re-check is ok
   * with any state but "unknown".
   */
  ok: boolean;
  message?: string;
  /** Undefined if the request failed. */
  state?: ReviewRequestState;
}

interface NewCampaign {
  settings: ReviewCampaignSettings;
  shouldTurnOn: boolean;
}

/**
 * Creates the campaign turned off, then turns it on. Otherwise, a campaign whose creation got no response could send
 * requests to buyers without the user knowing.
 */
async function createCampaign({ settings, shouldTurnOn }: NewCampaign) {
  // Must be created before the first await, so that it stands for the session in which the user
  // pressed save. It is checked between the two calls because the session can change while the
  // first one is pending.
  const isSameSession = createSessionCheck();
  // `active` comes after the spread, so it overrides a value in the settings.
  const { id } = await endpoints.createReviewCampaign({ ...settings, active: false });
  requireSameSession(isSameSession);
  if (!shouldTurnOn) return { hasExpectedState: true };
  // A failed activation becomes a normal result, because the campaign exists by then. If it were
  // rejected, the user would read "Couldn't save the campaign" and might create it again.
  return endpoints.activateReviewCampaign(id).then(
    () => ({ hasExpectedState: true }),
    () => ({ hasExpectedState: false }),
  );
}

/**
 * The stored campaign goes through the form's conversions and back, which gives it the same shape
 * as settings that come from the form.
 */
const updateCampaign = ({ id, ...edit }: Edit<ReviewCampaignSettings> & { id: string }) =>
  sendEdit(
    id,
    edit,
    createRecordReader(endpoints.reviewCampaigns, id, (campaign) =>
      toCampaignInput(campaignToForm(campaign)),
    ),
    (settings) => endpoints.updateReviewCampaign(id, settings),
  );

/**
 * Derived from the hook, so a write added there reaches the tabs without a second declaration.
 */
export type ReviewActions = ReturnType<typeof useReviewActions>;

/** The props of every tab. */
export interface ReviewTabProps {
  overview: ReviewOverview;
  actions: ReviewActions;
}

const SEND_ERROR_MESSAGE = "Couldn't send the request";

/**
 * Refreshes the review queries as a group, since one write can affect several of them: a sent
 * request changes its row as well as the counts in the overview.
 */
const createWriteOptions = (fallbackMessage: string) => ({
  invalidates: [qk.reviewsAll],
  errorMessage: (error: unknown) => reviewErrorText(error, fallbackMessage),
});

/** All of the page's actions, and the latest result for each order or request. */
export function useReviewActions() {
  const [lastResult, setLastResult] = useState<ReadonlyMap<string, ReviewActionOutcome>>(new Map());
  // Copies the map because React compares state by reference and would ignore a change made in
  // place. The updater function keeps both outcomes if two writes finish close together.
  const saveOutcome = (id: string, outcome: ReviewActionOutcome) =>
    setLastResult((previous) => new Map(previous).set(id, outcome));

  const singleRequestOptions = {
    ...createWriteOptions(SEND_ERROR_MESSAGE),
    // Keeps the button disabled until the refetched row shows what can be done next.
    awaitsRefetch: true,
    // Leaves `state` out, so the note in the row gets the "fail" tone.
    onError: (error: unknown, id: string) =>
      saveOutcome(id, { ok: false, message: reviewErrorText(error, SEND_ERROR_MESSAGE) }),
  };
  // Success of the call doesn't mean that the request was sent, so the state decides. States other
  // than "sent" and "unknown" show the message from the response, or "Not sent" if it is empty.
  function onSent({ request: { state }, message }: ReviewActionResult, id: string): void {
    saveOutcome(id, { ok: state === "sent", message, state });
    if (state === "sent") toast.success("Review request sent. Amazon emails the buyer its standard request.");
    else if (state === "unknown")
      toast.warning("Amazon may have received this request. It won't be resent: use Re-check.");
    else toast(message || "Not sent");
  }

  return {
    lastResult,
    requestReview: useWrite({ ...singleRequestOptions, send: endpoints.requestReview, onSuccess: onSent }),
    retry: useWrite({ ...singleRequestOptions, send: endpoints.retryReviewRequest, onSuccess: onSent }),
    recheck: useWrite({
      ...singleRequestOptions,
      send: endpoints.recheckReviewRequest,
      // A re-check is meant to settle an uncertain state, so even "failed" is a good outcome here.
      // Without a message there is no toast, just the updated row.
      onSuccess({ request: { state }, message }, id) {
        saveOutcome(id, { ok: state !== "unknown", message, state });
        if (message) toast(message);
      },
    }),
    createCampaign: useWrite({
      ...createWriteOptions("Couldn't save the campaign"),
      send: createCampaign,
      // Undefined after a failed activation, so that "Campaign saved" doesn't appear beside the
      // warning below.
      successMessage: ({ hasExpectedState }) => (hasExpectedState ? "Campaign saved" : undefined),
      onSuccess({ hasExpectedState }) {
        if (!hasExpectedState)
          toast.warning("The campaign is saved, but may still be off", {
            description: "Check its switch in the list.",
          });
      },
    }),
    updateCampaign: useWrite({
      ...createWriteOptions("Couldn't update the campaign"),
      send: updateCampaign,
      successMessage: "Campaign updated",
    }),
    activate: useWrite({
      ...createWriteOptions("Couldn't turn the campaign on"),
      send: endpoints.activateReviewCampaign,
      successMessage: "Campaign on: the next scheduled run sends requests for due orders",
    }),
    pause: useWrite({
      ...createWriteOptions("Couldn't pause the campaign"),
      send: endpoints.pauseReviewCampaign,
      successMessage: "Campaign paused: it sends nothing more",
    }),
    remove: useWrite({
      ...createWriteOptions("Couldn't delete the campaign"),
      send: endpoints.deleteReviewCampaign,
      successMessage: "Campaign deleted",
    }),
    block: useWrite({
      ...createWriteOptions("Couldn't block those orders"),
      send: ({ orderIds, note }: { orderIds: string[]; note: string }) =>
        endpoints.addReviewBlocks(orderIds, note),
      successMessage: describeBlockResult,
      onSuccess: warnIfTooLate,
    }),
    unblock: useWrite({
      ...createWriteOptions("Couldn't remove it"),
      send: endpoints.removeReviewBlock,
      successMessage: "Removed from the blocklist",
    }),
  };
}

/**
 * Adding 2 orders when 1 more was on the list gives "Blocked 2 orders (1 already blocked)".
 */
function describeBlockResult({ added, already }: ReviewBlockResult): string {
  if (added === 0) return "You already blocked those orders";
  return `Blocked ${added} ${pluralize(added, "order")}${already > 0 ? ` (${already} already blocked)` : ""}`;
}

/**
 * Comes in addition to the success message, because the block itself took effect. A missing or
 * empty list shows nothing.
 */
function warnIfTooLate({ too_late: ids }: ReviewBlockResult): void {
  if (!ids?.length) return;
  const subject = ids.length === 1 ? "A review request was" : `${ids.length} review requests were`;
  toast.warning(`${subject} already sent for ${ids.join(", ")}`, {
    description: "The block applies from now on but can't recall a request Amazon already has.",
  });
}
