/** A campaign's form values, their validation and conversion, and a summary of the campaign. */

import type { ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { formatCount, formatInteger, joinWithDots } from "#shared/format.ts";
import { looksLikeAsin } from "#ui/controls/typed-text.ts";
import { formatFirstEntries, REVIEW_WINDOW, splitReviewList } from "../page/vocabulary.ts";

const { minDelay, maxDelay, defaultDelay } = REVIEW_WINDOW;

/**
 * Each key is a field of both the form values and the campaign settings, so an option matched
 * against this list can be bound to a switch by its key.
 */
export const REVIEW_EXCLUSION_KEYS = [
  "exclude_refunded",
  "exclude_promotions",
  "exclude_fbm",
  "exclude_cancelled",
] as const;

/**
 * The lists and `delay_days` are strings because they hold what is typed; `toCampaignInput`
 * converts them. The form type is derived from this object, and the cast on `scope` keeps it from
 * becoming a plain `string` there.
 */
export const REVIEW_CAMPAIGN_DEFAULTS = {
  name: "",
  scope: "all" as ReviewCampaignSettings["scope"],
  includeSkus: "",
  includeAsins: "",
  excludeSkus: "",
  excludeAsins: "",
  timing_basis: "order_date",
  delay_days: String(defaultDelay),
  send_now_if_in_window: true,
  exclude_refunded: true,
  exclude_promotions: false,
  exclude_fbm: false,
  exclude_cancelled: true,
};

export type ReviewCampaignForm = typeof REVIEW_CAMPAIGN_DEFAULTS;

/**
 * Serves both conversions, since the flags have the same names in the form and in the settings.
 * Listing them one by one keeps other properties of a campaign out of the result.
 */
const pickFlags = (values: ReviewCampaignForm | ReviewCampaignSettings) => ({
  send_now_if_in_window: values.send_now_if_in_window,
  exclude_refunded: values.exclude_refunded,
  exclude_promotions: values.exclude_promotions,
  exclude_fbm: values.exclude_fbm,
  exclude_cancelled: values.exclude_cancelled,
});

/**
 * The reverse of `toCampaignInput`. Lists are joined with line breaks, which `splitReviewList`
 * separates again.
 */
export const campaignToForm = (campaign: ReviewCampaignSettings): ReviewCampaignForm => ({
  name: campaign.name,
  scope: campaign.scope === "selected" ? "selected" : "all",
  includeSkus: campaign.include_skus.join("\n"),
  includeAsins: campaign.include_asins.join("\n"),
  excludeSkus: campaign.exclude_skus.join("\n"),
  excludeAsins: campaign.exclude_asins.join("\n"),
  timing_basis: campaign.timing_basis,
  delay_days: String(campaign.delay_days),
  ...pickFlags(campaign),
});

/**
 * Uppercases before splitting, so entries that differ only in case are dropped as duplicates. SKUs
 * skip this step because their case counts.
 */
const splitAsins = (text: string) => splitReviewList(text.toUpperCase());

/**
 * Include lists are emptied unless the scope is “selected”, so text left in the hidden fields
 * isn't sent. Exclusions apply to both scopes. Nothing is validated here: an empty `delay_days`
 * becomes 0.
 */
export const toCampaignInput = (form: ReviewCampaignForm): ReviewCampaignSettings => ({
  name: form.name.trim(),
  scope: form.scope,
  include_skus: form.scope === "selected" ? splitReviewList(form.includeSkus) : [],
  include_asins: form.scope === "selected" ? splitAsins(form.includeAsins) : [],
  exclude_skus: splitReviewList(form.excludeSkus),
  exclude_asins: splitAsins(form.excludeAsins),
  timing_basis: form.timing_basis,
  delay_days: Number(form.delay_days),
  ...pickFlags(form),
});

const findInvalidAsins = (values: readonly string[]) => values.filter((value) => !looksLikeAsin(value));

export function validateCampaignForm(form: ReviewCampaignForm): string[] {
  const {
    name,
    scope,
    delay_days: delayDays,
    include_skus,
    include_asins,
    exclude_asins,
  } = toCampaignInput(form);
  // Reads the included ASINs from the form, because the converted list is empty when the campaign
  // covers all SKUs. A wrong entry is therefore reported for either scope.
  const invalidAsins = findInvalidAsins([...splitAsins(form.includeAsins), ...exclude_asins]);
  // Both bounds are allowed, so 5 and 30 pass. An empty field gives 0 and fails the lower bound,
  // “7.5” fails the integer test, and other text gives NaN, which fails it too.
  const isValidDelay = Number.isInteger(delayDays) && delayDays >= minDelay && delayDays <= maxDelay;
  const problems: string[] = [];
  if (name === "") problems.push("Give the campaign a name.");
  if (!isValidDelay) problems.push(`Choose a send day between ${minDelay} and ${maxDelay}.`);
  if (scope === "selected" && include_skus.length + include_asins.length === 0)
    problems.push("Add at least one SKU or ASIN, or cover all SKUs.");
  if (invalidAsins.length > 0) problems.push(`Not ASINs: ${formatFirstEntries(invalidAsins, 5)}.`);
  return problems;
}

export function campaignSummary(campaign: ReviewCampaignSettings): { scope: string; rule: string } {
  const includedCount = campaign.include_skus.length + campaign.include_asins.length;
  const excludedCount = campaign.exclude_skus.length + campaign.exclude_asins.length;
  // A condition that doesn't hold leaves false in the array, which `filter(Boolean)` removes.
  // Excluded SKUs and ASINs count together: one SKU and two ASINs give “3 products”.
  const exclusions = [
    campaign.exclude_refunded && "refunds",
    campaign.exclude_promotions && "promotions",
    campaign.exclude_fbm && "FBM",
    campaign.exclude_cancelled && "cancelled",
    excludedCount > 0 && `${formatInteger(excludedCount)} products`,
  ].filter(Boolean);
  const rule = joinWithDots(
    `day ${campaign.delay_days} after the order date`,
    campaign.send_now_if_in_window && "sends now when already in the window",
    exclusions.length > 0 && `leaves out ${exclusions.join(", ")}`,
  );
  return {
    scope: campaign.scope === "selected" ? `${formatCount(includedCount, "selected SKU")}/ASINs` : "All SKUs",
    rule,
  };
}
