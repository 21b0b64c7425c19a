/*
 * Tells clients how to sign in, signs developers in by email address, and finds the user behind a
 * request's access token. The service's authMode decides which way is open: the OAuth URLs are
 * given only for "oidc", and the developer sign-in works only for "dev".
 */
import { z } from "zod";
import { parseOrReject, rejectRequest } from "../kernel/refusal.ts";
import type { Service } from "../kernel/service.ts";
import type { User } from "../kernel/workspace.ts";
import { createDevTokens, findUserByToken, recordSignIn } from "./sessions.ts";
import { findOrCreateUser } from "./users.ts";

export const CLIENT_ID = "zanquill-desktop";

/** Handles GET /auth/config, which returns how people sign in to this server. */
export function getAuthConfig(service: Service, origin: string) {
  const isOidc = service.authMode === "oidc";
  // In other modes every URL is null, as is the client ID, so a client can tell that there is no
  // OAuth flow to start.
  const getUrl = (path: string) => (isOidc ? `${origin}/oauth/${path}` : null);
  return {
    auth_mode: service.authMode,
    demo_mode: false,
    authorize_url: getUrl("authorize"),
    token_url: getUrl("token"),
    logout_url: getUrl("logout"),
    signup_url: getUrl("signup"),
    revoke_url: getUrl("revoke"),
    signup_enabled: service.signupEnabled,
    require_mfa: service.requireMfa,
    desktop_client_id: isOidc ? CLIENT_ID : null,
    scopes: ["openid", "email", "profile"],
  };
}

const devSignInSchema = z.object({ email: z.email(), name: z.string().default("") });

/** Handles POST /auth/dev-token, the developer sign-in with any email address. */
export function signInDeveloper(service: Service, body: unknown) {
  // Comes before the body is parsed, so a server in another mode gives the same 403 for any body.
  if (service.authMode !== "dev") rejectRequest(403, "Developer sign-in is off on this server.");
  const { email, name } = parseOrReject(devSignInSchema, body, "body");
  const user = findOrCreateUser(service, email, name);
  recordSignIn(service, user);
  return createDevTokens(user);
}

/** Returns the user whose access token the request contains. */
export function requireUser(service: Service, request: Request): User {
  // The scheme matches in any case. A missing header is read as empty text and gives no token,
  // which skips the lookup and ends in the same 401 as an unknown token.
  const token = /^Bearer (.+)$/i.exec(request.headers.get("authorization") ?? "")?.[1];
  const user = token && findUserByToken(service, token);
  return user || rejectRequest(401, "Your session has expired", { "www-authenticate": "Bearer" });
}
