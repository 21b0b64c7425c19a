import { type ReactNode, useId, useState } from "react";
import { toast } from "sonner";
import { listingsApi } from "#core/api/operations/listings.ts";
import type { Listing, ListingSubmission } from "#core/api/records/listings.ts";
import { formatDateTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { useTypedWork } from "#ui/form/cut-off-work.ts";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { sendWhole } from "#ui/form/read-then-write.ts";
import { editsOf, isSame } from "#ui/form/values.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { listingsMutations, useListingsMutation } from "../../data/mutations.ts";
import { useListingPermissions } from "../../data/permissions.ts";
import { AmazonStatusBadge, BadgeRow, SubmissionStatusBadge } from "../../parts/badges.tsx";
import { AmazonIssueList } from "../../parts/issue-list.tsx";
import { ListingErrorAlert, ListingRoleNotice } from "../../parts/notices.tsx";
import { ButtonRow } from "../../parts/page-frame.tsx";
import { isAccepted, issuesOrPreview } from "../../parts/statuses.ts";
import { tellSent } from "../../parts/tell-sent.ts";
import { ANSWER_LOST } from "../../parts/words.ts";
import { useLowPriceConfirm } from "../../use-low-price-confirm.tsx";
import { DetailSection } from "../chosen-rows.tsx";
import { type PriceValues, priceAndLimitErrors, priceErrors } from "./price-rules.ts";

const PANEL = byLayout(
  {
    labels: { price: "Price", min: "Minimum", max: "Maximum" },
    marksOptional: true,
    typed: (text: string) => text,
    errorsOf: priceErrors,
    analyst: "Changing the price at Amazon needs an admin or owner. You can validate it.",
    validated: (_: ListingSubmission) => "Amazon checked the new price. Nothing changed at Amazon.",
    sent: (answer: ListingSubmission): ReactNode => (
      <>
        Price change <AmazonStatusBadge value={answer.amazon_status} />{" "}
        <SubmissionStatusBadge status={answer.status} />
      </>
    ),
    noIssues: "No issues reported.",
  },
  {
    labels: { price: "Price", min: "Min", max: "Max" },
    marksOptional: false,
    typed: (text) => text.trim(),
    errorsOf: priceAndLimitErrors,
    analyst: "Analysts can validate a new price with Amazon (nothing changes). Changing it needs an admin.",
    validated: ({ preview_status }) =>
      `Amazon checked the new price: ${preview_status ?? "no status"}. Nothing changed.`,
    sent: (answer) => (
      <>
        Amazon answered <AmazonStatusBadge value={answer.amazon_status} />
      </>
    ),
    noIssues: "Amazon reported no issues.",
  },
);

const storedValues = ({ price, min_price, max_price }: Listing): PriceValues => ({
  price: String(price ?? ""),
  min: String(min_price ?? ""),
  max: String(max_price ?? ""),
});

export function ChangePricePanel({ listing }: { listing: Listing }) {
  const { canDraft, canSubmit } = useListingPermissions();
  const id = useId();
  const [typed, setTyped] = useState<Partial<PriceValues>>({});
  const values: PriceValues = { ...storedValues(listing), ...typed };
  const isUnsent = !isSame(values, storedValues(listing));
  useTypedWork("this listing's price", isUnsent ? typed : undefined, setTyped, listing.id);
  const errors = PANEL.errorsOf(values);
  const bodyOf = ({ price, min, max }: PriceValues) => ({
    price,
    min_price: min || null,
    max_price: max || null,
  });
  const { changePrice } = listingsMutations;
  // All three prices are always sent, so refetch those that weren't edited. The repricer may have changed them.
  const send = (input: Parameters<typeof changePrice.send>[0]) =>
    sendWhole(
      listing.id,
      async () => storedValues(await listingsApi.listing(listing.id)),
      (whole) => changePrice.send({ ...input, ...bodyOf(whole) }),
    )(typed);
  const change = useListingsMutation(
    { ...changePrice, send },
    {
      key: ["listings", "price", listing.id],
      fallback: "Price change failed",
      waitsForRefresh: true,
      onSuccess(answer, { validate_only }) {
        if (validate_only) toast.success(PANEL.validated(answer));
        else
          tellSent(
            answer,
            `Amazon accepted the new price for ${listing.sku}.`,
            "Amazon didn't accept the price change. See the issues.",
          );
      },
    },
  );

  const lowPrice = useLowPriceConfirm("current price", listing.currency);
  const run = (validate_only: boolean) =>
    change.run(
      { id: listing.id, ...bodyOf(values), validate_only },
      // Forget the values that Amazon has accepted, so that they aren't sent again. Keep any later edits.
      {
        onSuccess(answer) {
          if (!validate_only && isAccepted(answer)) setTyped((now) => editsOf(now, typed));
        },
      },
    );
  const sending = (validate_only: boolean) => ({
    disabled: change.pending || !values.price || Object.keys(errors).length > 0,
    loading: change.running.some((input) => input.validate_only === validate_only),
    onClick: () =>
      validate_only ? run(true) : lowPrice.confirm(values.price, listing.price, () => run(false)),
  });

  if (!canDraft) {
    return (
      <DetailSection title="Change price">
        <ListingRoleNotice>Changing prices needs an analyst (validate) or an admin.</ListingRoleNotice>
      </DetailSection>
    );
  }
  return (
    <DetailSection title="Change price">
      <div className="grid grid-cols-[repeat(auto-fit,minmax(7.5rem,1fr))] items-start gap-2.5">
        {(["price", "min", "max"] as const).map((name) => (
          <FormField
            key={name}
            label={PANEL.labels[name]}
            htmlFor={id + name}
            optional={PANEL.marksOptional && name !== "price"}
            error={errors[name]}
          >
            <UnitInput
              {...fieldA11yProps(id + name, errors[name])}
              value={values[name]}
              onChange={({ target }) => setTyped({ ...typed, [name]: PANEL.typed(target.value) })}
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
        <Button variant="amazon" {...sending(true)}>
          Validate price
        </Button>
        {canSubmit && (
          <Button variant="primary" {...sending(false)}>
            Change price on Amazon
          </Button>
        )}
      </ButtonRow>
      {lowPrice.dialog}
      {!canSubmit && <ListingRoleNotice>{PANEL.analyst}</ListingRoleNotice>}
      <ListingErrorAlert error={change.error} />
      {change.answer && <PriceAnswer answer={change.answer} isValidation={change.input?.validate_only} />}
    </DetailSection>
  );
}

const PriceAnswer = ({ answer, isValidation }: { answer: ListingSubmission; isValidation?: boolean }) => (
  <div role="status" className="grid gap-2">
    {answer.status === "unknown" ? (
      <BadgeRow>
        <SubmissionStatusBadge status={answer.status} /> {ANSWER_LOST}
      </BadgeRow>
    ) : (
      <>
        <BadgeRow>
          {isValidation ? (
            <>
              Validation <AmazonStatusBadge value={answer.preview_status} preview />
            </>
          ) : (
            PANEL.sent(answer)
          )}
        </BadgeRow>
        <AmazonIssueList issues={issuesOrPreview(answer)} empty={PANEL.noIssues} />
      </>
    )}
  </div>
);
