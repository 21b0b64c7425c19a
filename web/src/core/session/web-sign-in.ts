/*
 * Finishes an OpenID Connect sign-in in the browser. The transaction stored before the redirect is
 * taken out of session storage and matched with the callback's query, then its code is exchanged
 * for tokens, from which the session is built. Failures along the way that the user should hear
 * about are thrown as `OidcError`, with a code for the program and a message to show. Token claims
 * are only decoded here, never verified.
 */
import { isRecord } from "#core/api/api-error.ts";
import { safeRedirect } from "#core/api/safe-redirect.ts";
import { readSessionJson, writeSessionItem } from "#core/page/storage.ts";
import { cleanDisplayName } from "./display-name.ts";
import type { WebSession } from "./web-session.ts";

const TRANSACTION_KEY = "zq.oidc.tx.v1";

/** The data that the page stores before it opens the identity provider. */
export interface OidcTransaction {
  state: string;
  /**
   * Sent as `code_verifier` in the token request.
   */
  verifier: string;
  nonce: string;
  tokenUrl: string;
  clientId: string;
  /**
   * Sent again with the code, because the token endpoint compares it with the one from the
   * authorization request.
   */
  redirectUri: string;
  logoutUrl: string | null;
  next: string;
}

type OidcErrorCode =
  "token_exchange_failed" | "idp_error" | "state_mismatch" | "missing_code" | "nonce_mismatch";

export class OidcError extends Error {
  override readonly name = "OidcError";
  readonly code: OidcErrorCode;
  /** The identity provider's own error code, if it has sent one. */
  readonly idpError?: string;

  constructor(code: OidcErrorCode, message: string, idpError?: string) {
    super(message);
    this.code = code;
    this.idpError = idpError;
  }
}

export const OIDC_ERROR_MESSAGES: Record<string, string> = {
  access_denied: "You cancelled sign-in, or the sign-in service denied access.",
  login_required: "Sign in to continue.",
  consent_required: "Give your consent to continue.",
  interaction_required: "The sign-in service needs you to finish signing in.",
  temporarily_unavailable: "The sign-in service is temporarily unavailable. Try again in a moment.",
  server_error: "The sign-in service had a problem. Try again in a moment.",
  invalid_request: "The identity provider rejected the sign-in request.",
  unauthorized_client:
    "This app isn't allowed to sign in with the identity provider. Contact your administrator.",
  invalid_scope: "The identity provider rejected the requested permissions.",
};

type Fetch = typeof fetch;

interface SignInCompletion {
  session: WebSession;
  next: string;
}

/**
 * Checks the identity provider's response and exchanges its code for tokens. Each attempt can only be completed once.
 */
export async function completeSignInCallback(
  query: URLSearchParams,
  options: { fetch?: Fetch; now?: number } = {},
): Promise<SignInCompletion> {
  const now = options.now ?? Date.now();
  const stored = readSessionJson(TRANSACTION_KEY);
  // Removed before any check, so a failed attempt uses it up too. Reloading the callback page then
  // ends in "state_mismatch" instead of sending the same code twice.
  writeSessionItem(TRANSACTION_KEY, null);
  const transaction = isRecord(stored) ? (stored as unknown as OidcTransaction) : null;

  // Comes before the state check, so that a refusal is reported with its own message even if the
  // transaction is gone.
  throwIfRejected(query);
  const state = query.get("state");
  if (!transaction || !state || state !== transaction.state) {
    throw new OidcError(
      "state_mismatch",
      "This sign-in link expired, or you opened it in a different tab. Start signing in again.",
    );
  }
  const code = query.get("code");
  if (!code) {
    throw new OidcError("missing_code", "The sign-in service didn't return an authorization code.");
  }

  const { tokenUrl, clientId, logoutUrl, redirectUri, verifier, nonce, next } = transaction;
  const tokens = await requestTokens(
    tokenUrl,
    {
      grant_type: "authorization_code",
      code,
      redirect_uri: redirectUri,
      client_id: clientId,
      code_verifier: verifier,
    },
    options.fetch,
  );
  const receivedNonce = tokens.id_token ? readJwtClaims(tokens.id_token)?.nonce : undefined;
  if (receivedNonce !== undefined && receivedNonce !== nonce) {
    throw new OidcError("nonce_mismatch", "Zanquill couldn't verify the sign-in response. Sign in again.");
  }
  return {
    session: sessionFromTokens(tokens, { tokenUrl, clientId, logoutUrl, now }),
    next: safeRedirect(next),
  };
}

/** Throws if the identity provider responded with an error instead of a code. */
function throwIfRejected(query: URLSearchParams): void {
  const idpError = query.get("error");
  if (!idpError) return;
  // `Object.hasOwn` keeps inherited keys out: for "toString", a plain lookup would return a
  // function as the message.
  const knownMessage = Object.hasOwn(OIDC_ERROR_MESSAGES, idpError) && OIDC_ERROR_MESSAGES[idpError];
  const message = knownMessage || query.get("error_description") || "Sign-in didn't complete.";
  throw new OidcError("idp_error", message, idpError);
}

interface TokenResponse {
  access_token: string;
  refresh_token?: string;
  id_token?: string;
  expires_in?: number;
}

export async function requestTokens(
  tokenUrl: string,
  fields: Record<string, string>,
  send: Fetch = fetch,
): Promise<TokenResponse> {
  let response: Response;
  // `fetch` only rejects if no response arrives. Responses with an error status are handled
  // further down.
  try {
    response = await send(tokenUrl, {
      method: "POST",
      headers: { "Content-Type": "application/x-www-form-urlencoded", Accept: "application/json" },
      body: new URLSearchParams(fields).toString(),
      cache: "no-store",
      credentials: "omit",
    });
  } catch {
    throw new OidcError(
      "token_exchange_failed",
      "We couldn't reach the sign-in service. Check your connection and try again.",
    );
  }
  // A body that isn't JSON, such as a proxy's HTML page, becomes an empty object and so ends in
  // the general error message below.
  const body: unknown = await response.json().catch(() => null);
  const result = isRecord(body) ? body : {};
  // A successful status isn't enough: without an access token in the answer, there is no session
  // to build.
  if (!response.ok || typeof result.access_token !== "string") {
    const { error, error_description: description } = result;
    throw new OidcError(
      "token_exchange_failed",
      typeof description === "string"
        ? description
        : "The sign-in service didn't accept the request. Sign in again.",
      typeof error === "string" ? error : undefined,
    );
  }
  // Only `access_token` has been checked. The other fields have whatever type the service sent,
  // which is why `getExpiry` takes unknown values.
  return result as unknown as TokenResponse;
}

interface SessionSource extends Pick<WebSession, "tokenUrl" | "clientId" | "logoutUrl"> {
  now: number;
}

/**
 * Also works without an ID token, or with an access token that isn't a JWT: unreadable claims
 * count as empty, and the fields that depend on them fall back.
 */
export function sessionFromTokens(tokens: TokenResponse, { now, ...source }: SessionSource): WebSession {
  const accessClaims = readJwtClaims(tokens.access_token) ?? {};
  const idClaims = readJwtClaims(tokens.id_token) ?? {};
  const username =
    typeof accessClaims.username === "string" && accessClaims.username.includes("@")
      ? accessClaims.username
      : "";
  // The ID token's email comes first, then the access token's. If neither has one, a username
  // containing "@" is used, and otherwise the email is an empty string.
  const email = [idClaims.email, accessClaims.email].find(
    (claim) => typeof claim === "string" && claim !== "",
  );
  return {
    accessToken: tokens.access_token,
    organizationId: null,
    email: (email as string | undefined) ?? username,
    name: cleanDisplayName(idClaims.name) ?? cleanDisplayName(idClaims.preferred_username),
    expiresAt: getExpiry(tokens.expires_in, accessClaims.exp, now),
    mode: "oidc",
    refreshToken: tokens.refresh_token ?? null,
    idToken: tokens.id_token ?? null,
    ...source,
  };
}

/**
 * Returns milliseconds, while both inputs are in seconds. With `now` at 1000, a lifetime of 60
 * gives 61,000. A lifetime that is missing, zero or not a number falls back to the token's `exp`,
 * and null means that the expiry is unknown.
 */
function getExpiry(expiresIn: unknown, exp: unknown, now: number): number | null {
  if (typeof expiresIn === "number" && expiresIn > 0) return now + expiresIn * 1000;
  return typeof exp === "number" ? exp * 1000 : null;
}

/** Returns the claims in a token without verifying them, or null if they can't be read. */
export function readJwtClaims(token: string | undefined): Record<string, unknown> | null {
  // The assertions below can be wrong for a missing token or one without dots. The resulting
  // exception is caught here, like those for bad Base64 or JSON.
  try {
    // JWTs use the URL variant of Base64, which `atob` rejects. It accepts missing padding.
    const base64 = token!.split(".")[1]!.replaceAll("-", "+").replaceAll("_", "/").replace(/=+$/, "");
    // `atob` returns one character per byte, so names with letters such as "ë" need a separate
    // UTF-8 decoding step.
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return isRecord(claims) ? claims : null;
  } catch {
    return null;
  }
}
