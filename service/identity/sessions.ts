import { createHash, randomBytes, randomUUID } from "node:crypto";
import { recordEvent } from "../kernel/audit.ts";
import { type Service, workspacesOf } from "../kernel/service.ts";
import { derivedOf, stateOf } from "../kernel/state.ts";
import type { User } from "../kernel/workspace.ts";
import { type Claims, sign, verify } from "./tokens.ts";
import { admit, isDeleted } from "./users.ts";

/** A client can repeat a refresh for this long, in case it never got the response. */
const LEEWAY_MS = 60_000;
const CODE_MS = 60_000;
const REFRESH_SECONDS = 30 * 24 * 60 * 60;
/** Developer sessions can't be refreshed, so they last as long as a refresh token. */
const DEV_SECONDS = REFRESH_SECONDS;

export interface Grant {
  user: User;
  clientId: string;
  redirectUri: string;
  challenge: string;
  nonce: string | null;
  until: number;
}

interface Session {
  /** How many times the session's refresh token has been exchanged. */
  turn: number;
  turnedAt: number;
  over: boolean;
}

const codes = derivedOf((_: Service) => new Map<string, Grant>());
const sessions = stateOf("identity.sessions", (_: Service) => new Map<string, Session>());

export function issueCode(service: Service, grant: Omit<Grant, "until">): string {
  const code = randomBytes(24).toString("base64url");
  codes(service).set(code, { ...grant, until: Date.now() + CODE_MS });
  return code;
}

/** Exchanges a code for its grant. This works once, and only for the client that got the code. */
export function redeemCode(
  service: Service,
  code: string,
  { clientId, redirectUri, verifier }: { clientId: string; redirectUri: string; verifier: string },
): Grant | undefined {
  const grant = codes(service).get(code);
  codes(service).delete(code);
  const proven = createHash("sha256").update(verifier).digest("base64url") === grant?.challenge;
  const fits = grant?.clientId === clientId && grant.redirectUri === redirectUri && grant.until > Date.now();
  return proven && fits ? grant : undefined;
}

function claims(user: User, use: Claims["use"], sid: string, seconds: number, more = {}): Claims {
  const iat = Math.floor(Date.now() / 1000);
  return {
    use,
    sub: user.id,
    email: user.email,
    name: user.name ?? undefined,
    sid,
    iat,
    exp: iat + seconds,
    ...more,
  };
}

/** Returns the claims of a valid token, unless its account has been deleted. */
function validClaims(service: Service, token: string, use: Claims["use"]): Claims | undefined {
  const claimed = verify(token, use);
  return claimed && !isDeleted(service, claimed.sub) ? claimed : undefined;
}

/** Adds the sign-in to the audit log of all the user's workspaces. */
export function recordSignIn(service: Service, user: User): void {
  const now = service.clock.now();
  for (const workspace of workspacesOf(service, user)) recordEvent({ workspace, user, now }, "auth.sign_in");
}

export const devAccess = (user: User) => ({
  access_token: sign(claims(user, "access", randomUUID(), DEV_SECONDS)),
  token_type: "Bearer",
  expires_in: DEV_SECONDS,
});

function tokens(service: Service, user: User, sid: string, turn: number) {
  const seconds = service.accessSeconds;
  return {
    access_token: sign(claims(user, "access", sid, seconds)),
    refresh_token: sign(claims(user, "refresh", sid, REFRESH_SECONDS, { turn })),
    token_type: "Bearer",
    expires_in: seconds,
  };
}

/** Starts a session and returns its tokens. */
export function openSession(service: Service, { user, nonce, clientId }: Grant) {
  recordSignIn(service, user);
  const sid = randomUUID();
  sessions(service).set(sid, { turn: 0, turnedAt: 0, over: false });
  const identity = claims(user, "id", sid, service.accessSeconds, { aud: clientId, ...(nonce && { nonce }) });
  return { ...tokens(service, user, sid, 0), id_token: sign(identity) };
}

/**
 * Returns new tokens for a refresh token. If the refresh token was already used a while ago, someone may have stolen
 * it, so the session ends.
 */
export function renewSession(service: Service, refreshToken: string) {
  const claimed = validClaims(service, refreshToken, "refresh");
  if (!claimed) return undefined;
  const turn = Number(claimed.turn);
  const session = sessions(service).get(claimed.sid) ?? { turn, turnedAt: 0, over: false };
  sessions(service).set(claimed.sid, session);
  const repeated = turn === session.turn - 1 && Date.now() - session.turnedAt < LEEWAY_MS;
  if (turn !== session.turn && !repeated) session.over = true;
  if (session.over) return undefined;
  if (!repeated) Object.assign(session, { turn: turn + 1, turnedAt: Date.now() });
  return tokens(service, admit(service, claimed.email, claimed.name ?? null), claimed.sid, session.turn);
}

export function endSession(service: Service, refreshToken: string): void {
  const claimed = verify(refreshToken, "refresh");
  if (claimed) sessions(service).set(claimed.sid, { turn: 0, turnedAt: 0, over: true });
}

/** Returns the user of an access token, unless the session has ended. */
export function userOfToken(service: Service, token: string): User | undefined {
  const claimed = validClaims(service, token, "access");
  if (!claimed || sessions(service).get(claimed.sid)?.over) return undefined;
  return admit(service, claimed.email, claimed.name ?? null);
}
