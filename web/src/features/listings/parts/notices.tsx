/*
 * Provides the short messages of the listing pages: notes, progress, missing permissions and
 * failed requests.
 */
import { Lock } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { isApiError, needsConnection } from "#core/api/api-error.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Callout } from "#ui/status/callout.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { ConnectionNeeded } from "#ui/status/states.tsx";
import { listingErrorMessage } from "../data/listing-errors.ts";

export const Note = ({ className, ...attributes }: ComponentProps<"p">) => (
  <p className={mergeClasses("text-ink-3 text-label", className)} {...attributes} />
);

/**
 * The status role lets screen readers announce the message without moving the focus.
 */
export const ProgressMessage = ({ children }: { children: ReactNode }) => (
  <p role="status" className="flex items-center gap-2 text-copy text-ink-2">
    <Spinner />
    {children}
  </p>
);

/**
 * The keys are the role that an action requires, not the role that the user has. The admin text
 * therefore addresses users who can already save drafts.
 */
const ROLE_NOTICES = {
  admin: "Sending to Amazon needs an admin or owner. You can still save drafts and validate.",
  analyst: "Your role can view listings only. An analyst, admin or owner can create and check them.",
};

/** Explains why a control is missing for the user's role. */
export const ListingRoleNotice = ({
  requiredRole = "analyst",
  children,
}: {
  requiredRole?: keyof typeof ROLE_NOTICES;
  children?: ReactNode;
}) => (
  <Note className="flex gap-1.5">
    <Lock aria-hidden="true" className="h-lh w-3.5 shrink-0" />
    {children ?? ROLE_NOTICES[requiredRole]}
  </Note>
);

/**
 * Accepts any thrown value, and renders nothing for null or undefined, so it can be placed without
 * a condition.
 */
export function ListingErrorAlert({ error }: { error: unknown }) {
  if (!error) return null;
  // Checked before the general alert, because connecting an account is a different remedy than
  // trying again.
  if (needsConnection(error))
    return <ConnectionNeeded capability={error.capability ?? "listings"} reason={error.reason} />;
  // Status 429 means too many requests, which passes with time, so it is shown as a caution and
  // not as a failure.
  return (
    <Callout variant={isApiError(error) && error.status === 429 ? "caution" : "down"}>
      {listingErrorMessage(error)}
    </Callout>
  );
}
