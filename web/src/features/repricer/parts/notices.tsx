/*
 * Notes and alerts that explain what the user can do and what went wrong. They read the role and
 * automation state from shared hooks, so callers pass only the error or their own wording.
 */
import type { ReactNode } from "react";
import { isApiError, needsConnection } from "#core/api/api-error.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { Callout } from "#ui/status/callout.tsx";
import { ConnectionNeeded } from "#ui/status/states.tsx";
import { repricerErrorMessage } from "./error-message.ts";
import { useRepricerIntegrations } from "./queries.ts";
import { useRepricerRole } from "./requests.ts";
import { describeSending } from "./vocabulary.ts";

/** Shown to users who can't change anything, once their role has loaded. */
export function RepricerRoleNote({
  children = "Your role can view the repricer. An admin or owner changes settings and submits prices.",
}: {
  children?: ReactNode;
}) {
  const { canWrite } = useRepricerRole();
  // Waits for `me`, because until then the role is undefined and an admin could briefly see the
  // note.
  return useAuth().me && !canWrite && <p className="text-ink-3 text-label">{children}</p>;
}

/** Says whether a change that affects many listings also sends prices to Amazon. */
export function SendingNote({ fallback }: { fallback?: string }) {
  const automation = useRepricerIntegrations().data?.automation;
  return automation && describeSending(automation, fallback);
}

export function RepricerErrorAlert({ error }: { error: unknown }) {
  if (!error) return null;
  // A missing connection is handled first because it gets its own panel instead of plain error
  // text.
  if (needsConnection(error))
    return <ConnectionNeeded capability={error.capability ?? "repricer"} reason={error.reason} />;
  // Throttling (429) is temporary, so it is shown as a caution and not as a failure.
  return (
    <Callout variant={isApiError(error) && error.status === 429 ? "caution" : "down"}>
      {repricerErrorMessage(error)}
    </Callout>
  );
}
