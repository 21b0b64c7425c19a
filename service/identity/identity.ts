import { z } from "zod";
import { parse, refuse } from "../kernel/refusal.ts";
import type { Service } from "../kernel/service.ts";
import type { User } from "../kernel/workspace.ts";
import { devAccess, recordSignIn, userOfToken } from "./sessions.ts";
import { admit } from "./users.ts";

export const CLIENT_ID = "zanquill-desktop";

/** Handles GET /auth/config, which returns how people sign in to this server. */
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
    desktop_client_id: oidc ? CLIENT_ID : null,
    scopes: ["openid", "email", "profile"],
  };
}

const devSignIn = z.object({ email: z.email(), name: z.string().default("") });

/** Handles POST /auth/dev-token, the developer sign-in with any email address. */
export function devToken(service: Service, body: unknown) {
  if (service.authMode !== "dev") refuse(403, "Developer sign-in is off on this server.");
  const { email, name } = parse(devSignIn, body, "body");
  const user = admit(service, email, name);
  recordSignIn(service, user);
  return devAccess(user);
}

/** Returns the user whose access token the request contains. */
export function signedIn(service: Service, request: Request): User {
  const token = /^Bearer (.+)$/i.exec(request.headers.get("authorization") ?? "")?.[1];
  const user = token && userOfToken(service, token);
  return user || refuse(401, "Your session has expired", { "www-authenticate": "Bearer" });
}
