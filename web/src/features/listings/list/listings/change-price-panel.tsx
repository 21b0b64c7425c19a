/*
 * Lets a user validate a listing's price and limits with Amazon or change them there, and shows
 * the answer. Typed values live in `edits`, apart from the listing, and are laid over it for
 * display and validation. On sending, `usePriceMutation` lays the same edits over freshly fetched
 * prices, so fields the user didn't touch go out with their latest values. An accepted change
 * removes the sent edits, after which the fields follow the listing again. `PANEL_OPTIONS`
 * supplies the wording and validation that differ by layout.
 */
import { type ReactNode, useId, useState } from "react";
import { toast } from "sonner";
import { listingsApi } from "#core/api/operations/listings.ts";
import type { Listing, ListingSubmission } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { getEdits, isSame } from "#ui/form/values.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useListingPermissions } from "../../data/permissions.ts";
import { AmazonStatusBadge, BadgeRow, SubmissionStatusBadge } from "../../parts/badges.tsx";
import { RESPONSE_LOST_MESSAGE } from "../../parts/format.ts";
import { AmazonIssueList } from "../../parts/issue-list.tsx";
import { ListingErrorAlert, ListingRoleNotice } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { showSubmissionResult } from "../../parts/show-submission-result.ts";
import { isAccepted, issuesOrPreview } from "../../parts/statuses.ts";
import { useLowPriceConfirm } from "../../use-low-price-confirm.tsx";
import { DetailSection } from "../rows-with-detail.tsx";
import { type PriceValues, validatePrice, validatePriceAndLimits } from "./price-rules.ts";

/**
 * Both layouts must offer the same keys, as the panel reads them without knowing which layout is
 * active.
 */
const PANEL_OPTIONS = byLayout(
  {
    labels: { price: "Price", min: "Minimum", max: "Maximum" },
    marksOptional: true,
    // Keeps the text as typed, so `validatePrice` sees any spaces around the number.
    normalizeInput: (text: string) => text,
    validate: validatePrice,
    analystNotice: "Changing the price at Amazon needs an admin or owner. You can validate it.",
    getValidatedMessage: (_: ListingSubmission) => "Amazon checked the new price. Nothing changed at Amazon.",
    // Used for real changes only. Validations and lost answers are rendered by `PriceResult`
    // itself.
    renderResult: (submission: ListingSubmission): ReactNode => (
      <>
        Price change <AmazonStatusBadge value={submission.amazon_status} />{" "}
        <SubmissionStatusBadge status={submission.status} />
      </>
    ),
    noIssuesMessage: "No issues reported.",
  },
  {
    labels: { price: "Price", min: "Min", max: "Max" },
    marksOptional: false,
    // Trims on every change, so a pasted " 12.50 " is stored, validated and sent as "12.50".
    normalizeInput: (text) => text.trim(),
    validate: validatePriceAndLimits,
    analystNotice:
      "Analysts can validate a new price with Amazon (nothing changes). Changing it needs an admin.",
    // Names the preview status, because a finished validation may still carry a bad verdict from
    // Amazon.
    getValidatedMessage: ({ preview_status }) =>
      `Amazon checked the new price: ${preview_status ?? "no status"}. Nothing changed.`,
    renderResult: (submission) => (
      <>
        Amazon answered <AmazonStatusBadge value={submission.amazon_status} />
      </>
    ),
    noIssuesMessage: "Amazon reported no issues.",
  },
);

/**
 * Turns the listing into text for the inputs. A missing price or limit becomes an empty string,
 * while `??` keeps a 0 as "0".
 */
const toPriceValues = ({ price, min_price, max_price }: Listing): PriceValues => ({
  price: String(price ?? ""),
  min: String(min_price ?? ""),
  max: String(max_price ?? ""),
});

/**
 * The way back from the inputs to a request: an emptied limit is sent as null, so clearing the
 * field is an edit of its own and not "leave as it is". An empty price isn't converted, as the
 * buttons are disabled without one.
 */
const toPriceChange = ({ price, min, max }: PriceValues) => ({
  price,
  min_price: min || null,
  max_price: max || null,
});

/**
 * Always sends all three prices. Refetches those that weren't edited first, because the repricer may have changed them.
 */
function usePriceMutation(listing: Listing, edits: Partial<PriceValues>) {
  const { changePrice } = listingsMutations;
  // The prices in `input` are overwritten here, since the fetched and edited ones are spread after
  // it. Only the id and `validate_only` survive from the caller.
  const sendWithLatestPrices = (input: Parameters<typeof changePrice.send>[0]) => {
    // Example: the user typed only the price 45.67, and the limits are now 1.23 and 987.65. The
    // listing is read, the edit is laid over it, and 45.67, 1.23 and 987.65 are sent together.
    const sendPrices = createPartialUpdate(
      listing.id,
      async () => toPriceValues(await listingsApi.listing(listing.id)),
      (latestValues) => changePrice.send({ ...input, ...toPriceChange(latestValues) }),
    );
    return sendPrices(edits);
  };
  // Replaces just the sending step and keeps the rest of the shared mutation.
  return useListingsMutation(
    { ...changePrice, send: sendWithLatestPrices },
    {
      key: ["listings", "price", listing.id],
      fallbackMessage: "Price change failed",
      awaitsRefetch: true,
      // A validation gets a plain success toast, as nothing was changed. The outcome of a real
      // change may be a refusal, so that is left to `showSubmissionResult`.
      onSuccess(submission, { validate_only }) {
        if (validate_only) toast.success(PANEL_OPTIONS.getValidatedMessage(submission));
        else
          showSubmissionResult(
            submission,
            `Amazon accepted the new price for ${listing.sku}.`,
            "Amazon didn't accept the price change. See the issues.",
          );
      },
    },
  );
}

type PriceAction = "validate" | "change";

/**
 * Holds the form for one listing. Analysts see only the validate button and a notice, and users
 * who may not draft see just the notice.
 */
export function ChangePricePanel({ listing }: { listing: Listing }) {
  const { canDraft, canSubmit } = useListingPermissions();
  const id = useId();
  // Contains only the fields that were typed in. A field without an entry shows the listing's
  // value, and so picks up a refetch by itself.
  const [edits, setEdits] = useState<Partial<PriceValues>>({});
  const values: PriceValues = { ...toPriceValues(listing), ...edits };
  // Compares values and not keys: typing a price and then restoring the old one leaves an entry in
  // `edits` but counts as no change.
  const hasChanges = !isSame(values, toPriceValues(listing));
  // Guards the edits only, not all three values, so that restoring a draft doesn't turn old limits
  // into edits.
  useDraftGuard("this listing's price", hasChanges ? edits : undefined, setEdits, listing.id);
  const errors = PANEL_OPTIONS.validate(values);
  const priceMutation = usePriceMutation(listing, edits);
  const lowPriceConfirm = useLowPriceConfirm("current price", listing.currency);

  // Sends either action through the same mutation, with `validate_only` as the sole difference.
  function sendPrice(action: PriceAction): void {
    priceMutation.run(
      { id: listing.id, ...toPriceChange(values), validate_only: action === "validate" },
      {
        // Forget the values that Amazon has accepted, so that they aren't sent again. Keep any later edits.
        onSuccess(submission) {
          // `edits` is what was sent, and `current` is what the form holds when the answer
          // arrives. If 40.29 was sent and a minimum of 1.23 was typed while waiting, only the
          // minimum remains. After a validation or a refusal nothing is removed, so the user can
          // send the same values again.
          if (action === "change" && isAccepted(submission)) setEdits((current) => getEdits(current, edits));
        },
      },
    );
  }
  const pendingActions = priceMutation.pendingInputs.map(
    ({ validate_only }): PriceAction => (validate_only ? "validate" : "change"),
  );
  // A pending request disables both buttons, so a validation and a change can't overlap, but only
  // the pressed one shows as loading. Any validation error also disables both.
  const getButtonState = (action: PriceAction) => ({
    disabled: priceMutation.pending || !values.price || Object.keys(errors).length > 0,
    loading: pendingActions.includes(action),
  });

  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render.
  if (!canDraft) {
    return (
      <DetailSection title="Change price">
        <ListingRoleNotice>Changing prices needs an analyst (validate) or an admin.</ListingRoleNotice>
      </DetailSection>
    );
  }
  // Only the change button goes through the low price question, which compares the typed price
  // with the listing's current one. Validating calls `sendPrice` directly.
  return (
    <DetailSection title="Change price">
      <div className="grid grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))] items-start gap-2.5">
        {(["price", "min", "max"] as const).map((name) => (
          <FormField
            key={name}
            label={PANEL_OPTIONS.labels[name]}
            htmlFor={id + name}
            optional={PANEL_OPTIONS.marksOptional && name !== "price"}
            error={errors[name]}
          >
            <UnitInput
              {...fieldA11yProps(id + name, errors[name])}
              value={values[name]}
              onChange={({ target }) =>
                setEdits({ ...edits, [name]: PANEL_OPTIONS.normalizeInput(target.value) })
              }
            />
          </FormField>
        ))}
      </div>
      {listing.repriced && (
        <p className="text-ink-2 text-label">
          The repricer sets this listing's price and may change yours within minutes. To keep a price, set it
          as a fixed price in the repricer.
        </p>
      )}
      {listing.temporary_until && (
        <p className="text-ink-2 text-label">
          The repricer has set a temporary price until {formatDateTime(listing.temporary_until)}. If you set a
          price here, it stays after that, and the earlier price doesn't return. To change only the temporary
          price, set another fixed price in the repricer.
        </p>
      )}
      <ButtonRow>
        <Button variant="amazon" {...getButtonState("validate")} onClick={() => sendPrice("validate")}>
          Validate price
        </Button>
        {canSubmit && (
          <Button
            variant="primary"
            {...getButtonState("change")}
            onClick={() => lowPriceConfirm.confirm(values.price, listing.price, () => sendPrice("change"))}
          >
            Change price on Amazon
          </Button>
        )}
      </ButtonRow>
      {lowPriceConfirm.dialog}
      {!canSubmit && <ListingRoleNotice>{PANEL_OPTIONS.analystNotice}</ListingRoleNotice>}
      <ListingErrorAlert error={priceMutation.error} />
      {priceMutation.data && (
        <PriceResult submission={priceMutation.data} isValidation={priceMutation.input?.validate_only} />
      )}
    </DetailSection>
  );
}

/**
 * Shows the latest answer. An unknown status is checked first, for validations too: without an
 * answer there is no verdict or issue list to show, and "no issues" would mislead.
 */
const PriceResult = ({
  submission,
  isValidation,
}: {
  submission: ListingSubmission;
  isValidation?: boolean;
}) => (
  <div role="status" className="grid gap-2">
    {submission.status === "unknown" ? (
      <BadgeRow>
        <SubmissionStatusBadge status={submission.status} /> {RESPONSE_LOST_MESSAGE}
      </BadgeRow>
    ) : (
      <>
        <BadgeRow>
          {isValidation ? (
            <>
              Validation <AmazonStatusBadge value={submission.preview_status} isPreview />
            </>
          ) : (
            PANEL_OPTIONS.renderResult(submission)
          )}
        </BadgeRow>
        <AmazonIssueList issues={issuesOrPreview(submission)} empty={PANEL_OPTIONS.noIssuesMessage} />
      </>
    )}
  </div>
);
