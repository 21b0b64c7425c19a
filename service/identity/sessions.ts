import { createHash, randomBytes, randomUUID } from "node:crypto";
import { recordAuditEvent } from "../kernel/audit.ts";
import { getUserWorkspaces, type Service } from "../kernel/service.ts";
import { defineCache, defineState } from "../kernel/state.ts";
import type { User } from "../kernel/workspace.ts";
import { type Claims, signToken, verifyToken } from "./tokens.ts";
import { findOrCreateUser, isUserDeleted } from "./users.ts";

/** A client can repeat a refresh for this long, in case it never got the response. */
const REPEAT_LEEWAY_MS = 60_000;
const CODE_LIFETIME_MS = 60_000;
const REFRESH_TOKEN_SECONDS = 30 * 24 * 60 * 60;
/** Developer sessions can't be refreshed, so they last as long as a refresh token. */
const DEV_TOKEN_SECONDS = REFRESH_TOKEN_SECONDS;

export interface Grant {
  user: User;
  clientId: string;
  redirectUri: string;
  challenge: string;
  nonce: string | null;
  expiresAt: number;
}

interface Session {
  /** How many times the session's refresh token has been exchanged. */
  refreshCount: number;
  refreshedAt: number;
  hasEnded: boolean;
}

const getGrants = defineCache((_: Service) => new Map<string, Grant>());
const getSessions = defineState("identity.sessions", (_: Service) => new Map<string, Session>());

export function issueCode(service: Service, grant: Omit<Grant, "expiresAt">): string {
  const code = randomBytes(24).toString("base64url");
  getGrants(service).set(code, { ...grant, expiresAt: Date.now() + CODE_LIFETIME_MS });
  return code;
}

/** Exchanges a code for its grant. This works once, and only for the client that got the code. */
export function redeemCode(
  service: Service,
  code: string,
  { clientId, redirectUri, verifier }: { clientId: string; redirectUri: string; verifier: string },
): Grant | undefined {
  const grant = getGrants(service).get(code);
  getGrants(service).delete(code);
  if (!grant || grant.expiresAt <= Date.now()) return undefined;
  const isVerified = createHash("sha256").update(verifier).digest("base64url") === grant.challenge;
  const isSameClient = grant.clientId === clientId && grant.redirectUri === redirectUri;
  return isVerified && isSameClient ? grant : undefined;
}

function createClaims(
  user: User,
  use: Claims["use"],
  sid: string,
  lifetimeSeconds: number,
  extraClaims = {},
): Claims {
  const iat = Math.floor(Date.now() / 1000);
  return {
    use,
    sub: user.id,
    email: user.email,
    name: user.name ?? undefined,
    sid,
    iat,
    exp: iat + lifetimeSeconds,
    ...extraClaims,
  };
}

/** Returns the claims of a valid token, unless its account has been deleted. */
function verifyClaims(service: Service, token: string, use: Claims["use"]): Claims | undefined {
  const claims = verifyToken(token, use);
  return claims && !isUserDeleted(service, claims.sub) ? claims : undefined;
}

/** Adds the sign-in to the audit log of all the user's workspaces. */
export function recordSignIn(service: Service, user: User): void {
  const now = service.clock.now();
  for (const workspace of getUserWorkspaces(service, user))
    recordAuditEvent({ workspace, user, now }, "auth.sign_in");
}

export const createDevTokens = (user: User) => ({
  access_token: signToken(createClaims(user, "access", randomUUID(), DEV_TOKEN_SECONDS)),
  token_type: "Bearer",
  expires_in: DEV_TOKEN_SECONDS,
});

function createTokens(service: Service, user: User, sid: string, turn: number) {
  const lifetimeSeconds = service.accessSeconds;
  return {
    access_token: signToken(createClaims(user, "access", sid, lifetimeSeconds)),
    refresh_token: signToken(createClaims(user, "refresh", sid, REFRESH_TOKEN_SECONDS, { turn })),
    token_type: "Bearer",
    expires_in: lifetimeSeconds,
  };
}

/** Starts a session and returns its tokens. */
export function openSession(service: Service, { user, nonce, clientId }: Grant) {
  recordSignIn(service, user);
  const sid = randomUUID();
  getSessions(service).set(sid, { refreshCount: 0, refreshedAt: 0, hasEnded: false });
  const idClaims = createClaims(user, "id", sid, service.accessSeconds, {
    aud: clientId,
    ...(nonce && { nonce }),
  });
  return { ...createTokens(service, user, sid, 0), id_token: signToken(idClaims) };
}

/**
 * Returns new tokens for a refresh token. If the refresh token was already used a while ago, someone may have stolen
 * it, so the session ends.
 */
export function renewSession(service: Service, refreshToken: string) {
  const claims = verifyClaims(service, refreshToken, "refresh");
  if (!claims) return undefined;
  /** The session's refresh count when this token was created. */
  const turn = Number(claims.turn);
  // Accept a session that the service doesn't know, because its data may have been reset since.
  const session = getSessions(service).get(claims.sid) ?? {
    refreshCount: turn,
    refreshedAt: 0,
    hasEnded: false,
  };
  getSessions(service).set(claims.sid, session);
  const isCurrentToken = turn === session.refreshCount;
  const isRepeatedRequest =
    turn === session.refreshCount - 1 && Date.now() - session.refreshedAt < REPEAT_LEEWAY_MS;
  if (!isCurrentToken && !isRepeatedRequest) session.hasEnded = true;
  if (session.hasEnded) return undefined;
  if (isCurrentToken) Object.assign(session, { refreshCount: turn + 1, refreshedAt: Date.now() });
  return createTokens(
    service,
    findOrCreateUser(service, claims.email, claims.name ?? null),
    claims.sid,
    session.refreshCount,
  );
}

export function endSession(service: Service, refreshToken: string): void {
  const claims = verifyToken(refreshToken, "refresh");
  if (claims) getSessions(service).set(claims.sid, { refreshCount: 0, refreshedAt: 0, hasEnded: true });
}

/** Returns the user of an access token, unless the session has ended. */
export function findUserByToken(service: Service, token: string): User | undefined {
  const claims = verifyClaims(service, token, "access");
  if (!claims || getSessions(service).get(claims.sid)?.hasEnded) return undefined;
  return findOrCreateUser(service, claims.email, claims.name ?? null);
}
