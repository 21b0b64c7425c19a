import type { ReactNode } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { Callout } from "#ui/callout.tsx";
import { ConnectionNeeded } from "#ui/states.tsx";
import { repricerErrorMessage } from "./error-message.ts";
import { useRepricerRole } from "./requests.ts";

/** Shows to those who can't write. */
export const RepricerRoleNote = ({
  children = "Your role can view the repricer. An admin or owner changes settings and submits prices.",
}: {
  children?: ReactNode;
}) => (useRepricerRole().canWrite ? null : <p className="text-ink-3 text-label">{children}</p>);

export function RepricerErrorAlert({ error }: { error: unknown }) {
  if (!error) return null;
  const known = isApiError(error) ? error : undefined;
  if (known?.kind === "capability_unavailable")
    return <ConnectionNeeded capability={known.capability ?? "repricer"} reason={known.reason} />;
  return (
    <Callout variant={known?.status === 429 ? "caution" : "down"}>{repricerErrorMessage(error)}</Callout>
  );
}
