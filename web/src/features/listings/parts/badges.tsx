/*
 * Renders listing, submission and Amazon answer statuses as colored text, along with small helpers
 * for codes, missing values and rows. Each status badge finds a `StatusDisplay` and hands it to
 * `ListingToneBadge`, which translates its tone for `StatusText`. Submission and answer codes
 * without an entry still appear, in a neutral tone.
 */
import type { ComponentProps } from "react";
import type { Listing, SubmissionStatus } from "#core/api/records/listings.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { UnknownValue } from "#ui/overlay/explain.tsx";
import { formatCode } from "./format.ts";
import {
  AMAZON_ANSWER_STATUSES,
  LISTING_TONE_STATUS,
  listingStatusOf,
  type StatusDisplay,
  SUBMISSION_STATUSES,
} from "./statuses.ts";

export const NotReported = ({ why = "Not reported" }: { why?: string }) => (
  <UnknownValue why={why} className="font-normal" />
);

/** Text in which every character matters, such as a SKU or a pattern. */
export const Code = ({ className, ...attributes }: ComponentProps<"code">) => (
  <code className={mergeClasses("wrap-anywhere font-mono text-[0.92em]", className)} {...attributes} />
);

/**
 * The help is given twice: as a tooltip for the pointer and as hidden text for screen readers.
 */
export const ListingToneBadge = ({ label, tone, help }: StatusDisplay) => (
  <StatusText tone={LISTING_TONE_STATUS[tone]} title={help} className="relative whitespace-nowrap">
    {label}
    {help && <span className="sr-only">: {help}</span>}
  </StatusText>
);

export const ListingStatusBadge = ({ listing }: { listing: Listing }) => (
  <ListingToneBadge {...listingStatusOf(listing)} />
);

/**
 * The fallback handles a status that the server sends but the table lacks.
 */
export const SubmissionStatusBadge = ({ status }: { status: SubmissionStatus }) => (
  <ListingToneBadge {...(SUBMISSION_STATUSES[status] ?? { label: formatCode(status), tone: "neutral" })} />
);

export function AmazonStatusBadge({
  value,
  isPreview = false,
}: {
  value: string | null;
  isPreview?: boolean;
}) {
  if (!value) return <NotReported why="Amazon hasn't answered yet" />;
  const status = AMAZON_ANSWER_STATUSES.find(({ label }) => label === value);
  // The order of the props matters. A match overrides the neutral tone, and the label comes last
  // so that the match can't remove the suffix: "VALID" in a preview becomes a positive "VALID
  // (preview)".
  return <ListingToneBadge tone="neutral" {...status} label={isPreview ? `${value} (preview)` : value} />;
}

/** Text and badges in a row that wraps. */
export const BadgeRow = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div className={mergeClasses("flex flex-wrap items-baseline gap-x-3 gap-y-1", className)} {...attributes} />
);
