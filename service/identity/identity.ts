import { randomUUID } from "node:crypto";
import { z } from "zod";
import { parse, refuse } from "../kernel/refusal.ts";
import { addUser, type Service, userByEmail, WORKSPACES } from "../kernel/service.ts";
import type { User } from "../kernel/workspace.ts";
import { sign, verify } from "./tokens.ts";

const DEV_SECONDS = 12 * 60 * 60;

export function authConfig(service: Service, origin: string) {
  const oidc = service.authMode === "oidc";
  const at = (path: string) => (oidc ? `${origin}/oauth/${path}` : null);
  return {
    auth_mode: service.authMode,
    demo_mode: false,
    authorize_url: at("authorize"),
    token_url: at("token"),
    logout_url: at("logout"),
    signup_url: at("signup"),
    revoke_url: at("revoke"),
    signup_enabled: service.signupEnabled,
    require_mfa: service.requireMfa,
    desktop_client_id: oidc ? "zanquill-desktop" : null,
    scopes: ["openid", "email", "profile"],
  };
}

const devSignIn = z.object({ email: z.email(), name: z.string().default("") });

/** Developer sign-in: any address will do, and a new one owns the seeded workspaces. */
export function devToken(service: Service, body: unknown) {
  if (service.authMode !== "dev") refuse(403, "Developer sign-in is off on this server.");
  const { email, name } = parse(devSignIn, body, "body");
  const known = userByEmail(service, email);
  const user = known ?? addUser(service, email, name);
  if (!known) {
    for (const { id } of Object.values(WORKSPACES)) service.workspaces.get(id)?.members.set(user.id, "owner");
  }
  return {
    access_token: accessToken(user, randomUUID(), DEV_SECONDS),
    token_type: "Bearer",
    expires_in: DEV_SECONDS,
  };
}

export function accessToken(user: User, sid: string, seconds: number): string {
  const iat = Math.floor(Date.now() / 1000);
  return sign({ use: "access", sub: user.id, email: user.email, sid, iat, exp: iat + seconds });
}

/** The user whose access token a request carries. */
export function signedIn(service: Service, request: Request): User {
  const token = /^Bearer (.+)$/i.exec(request.headers.get("authorization") ?? "")?.[1];
  const claims = token ? verify(token, "access") : undefined;
  if (!claims) refuse(401, "Your session has expired", { "www-authenticate": "Bearer" });
  return userByEmail(service, claims.email) ?? refuse(401, "This account no longer exists");
}
