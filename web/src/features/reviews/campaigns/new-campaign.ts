import { isApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { newIdempotencyKey } from "#core/api/idempotency.ts";
import type { ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { rememberSession, stopUnless } from "#core/session/session-store.ts";

export type SaveNewCampaign = ReturnType<typeof newCampaign>;

/**
 * Saves one new campaign, in as many presses as that takes. It is made turned off, and turned on last: a press
 * whose answer got lost leaves no second campaign behind, and none that writes to buyers unasked.
 */
export function newCampaign() {
  let made: { settings: ReviewCampaignSettings; key: string } | undefined;
  let mayBeOn = false;

  return async (settings: ReviewCampaignSettings, turnsOn: boolean): Promise<void> => {
    const isCurrent = rememberSession();
    const isFirst = made === undefined;
    made ??= { settings, key: newIdempotencyKey() };
    let id: string | undefined;
    try {
      // The same request again gets the same answer: the campaign that there is.
      ({ id } = await endpoints.createReviewCampaign({ ...made.settings, active: false }, made.key));
      stopUnless(isCurrent);
      if (mayBeOn && !turnsOn) await endpoints.pauseReviewCampaign(id);
      if (!isFirst) await endpoints.updateReviewCampaign(id, settings);
      stopUnless(isCurrent);
      mayBeOn ||= turnsOn;
      if (turnsOn) await endpoints.activateReviewCampaign(id);
    } catch (error) {
      const status = isApiError(error) ? error.status : 0;
      // Refused, or deleted by somebody since: the next press makes another.
      if (id ? status === 404 : status >= 400 && status < 500) made = undefined;
      throw error;
    }
  };
}
