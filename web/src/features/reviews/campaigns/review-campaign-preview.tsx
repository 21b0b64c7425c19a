/*
 * Asks the server what a campaign would do with the stored orders and shows the counts. Settings
 * pass from the panel through a debounced JSON string into the query key and the request, so the
 * server is asked about a pause in the typing and not about each keystroke. Null settings travel
 * the same path and switch the query off.
 */
import { skipToken, useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { ReviewCampaignPreview, ReviewCampaignSettings } from "#core/api/records/reviews.ts";
import { formatInteger } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { useAge } from "#ui/hooks/use-age.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";
import { Surface } from "#ui/page/surface.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { reviewErrorText } from "../page/vocabulary.ts";

/**
 * Labels for the reason codes that the server counts under `skipped`. A code that is not listed
 * here is shown as it is.
 */
const REVIEW_SKIP_REASONS = new Map([
  ["cancelled", "Cancelled"],
  ["fbm", "Merchant-fulfilled (FBM)"],
  ["refunded", "Refunded or returned"],
  ["promotion", "With a promotion"],
  ["excluded_product", "Excluded SKU or ASIN"],
  ["send_day_passed", "Send day already passed"],
  ["window_closed", "Window already closed"],
]);

/**
 * Settings are debounced as text, because equal settings then compare as equal even if the caller
 * builds a new object on each render. `active` is fixed to false, so it can't lead to a second
 * request for otherwise equal settings.
 */
function useReviewCampaignPreview(settings: ReviewCampaignSettings | null) {
  const settingsJson = useDebouncedValue(JSON.stringify(settings && { ...settings, active: false }), 400);
  // Null settings become the text "null" and are parsed back to null, which selects `skipToken`
  // below.
  const body = JSON.parse(settingsJson);
  // The key starts with the shared reviews key, so invalidating that prefix covers previews too.
  // Without retries, a failure is shown after the first try.
  return useQuery({
    queryKey: [...qk.reviewsAll, "preview", body],
    queryFn: body ? ({ signal }) => endpoints.previewReviewCampaign(body, signal) : skipToken,
    retry: false,
  });
}

/** Shows what a campaign would do with the stored orders. `settings` is null while the form has problems. */
export function ReviewCampaignPreviewPanel({ settings }: { settings: ReviewCampaignSettings | null }) {
  const { data, error } = useReviewCampaignPreview(settings);
  const syncAge = useAge(data?.as_of);

  // Checks `settings` first, because the query follows them 400 ms late: counts for the previous
  // settings may still be there when the form gets a problem. An error comes before data, since a
  // failed refetch can leave older data in place.
  function renderBody() {
    if (!settings) return <p>Complete the form to see what it would do.</p>;
    if (error) return <p className="text-negative">{reviewErrorText(error, "Couldn't preview")}</p>;
    if (data) return <PreviewCounts preview={data} />;
    return (
      <p className="flex items-center gap-2">
        <Spinner />
        Counting…
      </p>
    );
  }
  return (
    <Surface
      level={2}
      aria-label="Preview with your stored orders"
      className="grid gap-2 text-copy text-ink-2"
    >
      <div className="flex flex-wrap items-baseline justify-between gap-x-4">
        <h3 className={GROUP_TITLE}>With your stored orders of the last 45 days</h3>
        <span className="text-label">{syncAge ? `Orders synced ${syncAge}` : "Orders not synced yet"}</span>
      </div>
      {renderBody()}
    </Surface>
  );
}

/**
 * Adds one row per skip reason that the server returned, so `{ refunded: 3 }` gives "Skipped:
 * Refunded or returned" with 3. The blocked row is left out at zero.
 */
const PreviewCounts = ({ preview }: { preview: ReviewCampaignPreview }) => (
  <KeyValueList className="*:min-h-8 *:py-1">
    <KeyValueRow label="In scope" detail={`of ${formatInteger(preview.considered)}`}>
      {formatInteger(preview.in_scope)}
    </KeyValueRow>
    <KeyValueRow label="Would be scheduled">{formatInteger(preview.would_schedule)}</KeyValueRow>
    <KeyValueRow label="Sent on the next run">{formatInteger(preview.send_now)}</KeyValueRow>
    <KeyValueRow label="Already requested">{formatInteger(preview.already_requested)}</KeyValueRow>
    {Object.entries(preview.skipped).map(([reason, count]) => (
      <KeyValueRow key={reason} label={`Skipped: ${REVIEW_SKIP_REASONS.get(reason) ?? reason}`}>
        {formatInteger(count)}
      </KeyValueRow>
    ))}
    {preview.blocked > 0 && <KeyValueRow label="Blocked">{formatInteger(preview.blocked)}</KeyValueRow>}
  </KeyValueList>
);
