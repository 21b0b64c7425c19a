import { endpoints } from "#core/api/endpoints.ts";
import type { ReviewCampaign, ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { changeOrCreate, createOnce } from "#ui/form/create-once.ts";
import { type Edit, readListed, sendEdit } from "#ui/form/read-then-write.ts";
import { campaignToForm, refuseIfScopeMoved, toCampaignInput } from "./campaign-form.ts";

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

export const settingsOf = (campaign: ReviewCampaign) => toCampaignInput(campaignToForm(campaign));

/** Saves the campaign that an editor was opened with. One that is made in its place is turned off. */
export const campaignSaver = (opened: string | undefined, create: SaveNewCampaign) =>
  changeOrCreate(
    opened,
    (id, edit: Edit<ReviewCampaignSettings>): Promise<unknown> =>
      sendEdit(
        edit,
        readListed(endpoints.reviewCampaigns, id, (campaign) => {
          const stored = settingsOf(campaign);
          refuseIfScopeMoved(edit, stored);
          return stored;
        }),
        (campaign) => endpoints.updateReviewCampaign(id, campaign),
      ),
    ({ edited }) => create({ settings: edited, turnsOn: false }),
  );
