import { endpoints } from "#core/api/endpoints.ts";
import type { ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { createOnce } from "#ui/form/create-once.ts";

interface NewCampaign {
  settings: ReviewCampaignSettings;
  turnsOn: boolean;
}

export type SaveNewCampaign = ReturnType<typeof newCampaign>;

/** Saves one new campaign. It is made turned off, and turned on last, so that none writes to buyers unasked. */
export function newCampaign() {
  let mayBeOn = false;
  return createOnce(
    ({ settings }: NewCampaign) => endpoints.createReviewCampaign({ ...settings, active: false }),
    ({ id }, { settings }) => endpoints.updateReviewCampaign(id, settings),
    async ({ id }, { turnsOn }) => {
      const isOff = !turnsOn && !mayBeOn;
      mayBeOn ||= turnsOn;
      if (!isOff) await (turnsOn ? endpoints.activateReviewCampaign(id) : endpoints.pauseReviewCampaign(id));
    },
  );
}
