import { readSessionItem, writeSessionItem } from "#core/page/storage.ts";
import type { SessionEndReason } from "#shared/ipc.ts";

// The session of a page that runs in a browser without the host. In the desktop application, the host owns the session,
// so nothing is ever stored here.

const SESSION_KEY = "zq.session.v1";
const SIGNED_OUT_KEY = "zq.signed-out.v1";
export const SIGNED_OUT_WINDOW_MS = 900_000;

export interface WebSession {
  accessToken: string;
  organizationId: null;
  email: string;
  name: string | null;
  expiresAt: number | null;
  mode: "oidc";
  refreshToken: string | null;
  idToken: string | null;
  tokenUrl: string;
  clientId: string;
  logoutUrl: string | null;
}

let endReason: SessionEndReason | null = null;

export function setSession(session: WebSession | null, reason?: SessionEndReason): void {
  if (session) endReason = null;
  else if (reason) endReason = reason;
  writeSessionItem(SESSION_KEY, session && JSON.stringify(session));
  if (session) writeSessionItem(SIGNED_OUT_KEY, null);
  else if (reason === "signout") writeSessionItem(SIGNED_OUT_KEY, String(Date.now()));
}

/**
 * Returns whether the user signed out recently. Each call clears the stored sign-out time, but the sign-out reason
 * stays in memory until `clearSignOutReason` is called.
 */
export function wasRecentlySignedOut(now = Date.now()): boolean {
  const signedOutAt = readSessionItem(SIGNED_OUT_KEY);
  writeSessionItem(SIGNED_OUT_KEY, null);
  const age = signedOutAt === null ? Number.POSITIVE_INFINITY : now - Number(signedOutAt);
  return endReason === "signout" || (age >= 0 && age < SIGNED_OUT_WINDOW_MS);
}

export function clearSignOutReason(): void {
  endReason = null;
}
