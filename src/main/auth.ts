import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";
import type { AuthState, BuildChannel, SessionEndReason, SignInIntent } from "#shared/ipc.ts";
import { LAST_WRITES_TIMEOUT_MS } from "#shared/limits.ts";
import { isSecureAddress } from "./build-config.ts";
import { type LoopbackListener, serveSignedOutPage, startLoopback } from "./loopback.ts";
import { createPkcePair, decodeJwtClaims, randomToken } from "./pkce.ts";
import type { TokenStore } from "./token-store.ts";
import type { HttpCall } from "./user-agent.ts";

interface HostSession {
  mode: "oidc" | "dev";
  /** Empty until a restored session has been refreshed. */
  accessToken: string;
  /** Empty for developer sessions, which can't be refreshed. */
  refreshToken: string;
  /** If null, the token is only refreshed after a 401. */
  expiresAt: number | null;
  email: string | null;
  name: string | null;
}

const AuthConfigSchema = z.object({
  auth_mode: z.enum(["dev", "oidc"]),
  demo_mode: z.boolean(),
  authorize_url: z.string().nullable(),
  token_url: z.string().nullable(),
  logout_url: z.string().nullable(),
  signup_url: z.string().nullable(),
  signup_enabled: z.boolean(),
  desktop_client_id: z.string().nullish(),
  revoke_url: z.string().nullish(),
  scopes: z.array(z.string()),
});

type AuthConfig = z.infer<typeof AuthConfigSchema>;

const TokenResponseSchema = z.object({
  access_token: z.string().min(10),
  id_token: z.string().optional(),
  refresh_token: z.string().optional(),
  expires_in: z.number().optional(),
  token_type: z.string().optional(),
});

type TokenResponse = z.infer<typeof TokenResponseSchema>;

const DevTokenSchema = z.object({ access_token: z.string() });

const JSON_HEADERS = { Accept: "application/json" };
const FORM_HEADERS = { "Content-Type": "application/x-www-form-urlencoded" };
const RESPONSE_TIMEOUT_MS = 30_000;
const REVOKE_TIMEOUT_MS = 10_000;
const REFUSAL_STATUSES = [400, 401, 403];
const RENEW_AHEAD_MS = 60_000;

/** An error whose message is written for the user. */
export class AuthError extends Error {
  override name = "AuthError";
  readonly code: string;
  /** Whether the sign-in server itself refused the request. */
  readonly isRefusal: boolean;

  constructor(message: string, code = "auth_error", isRefusal = false) {
    super(message);
    this.code = code;
    this.isRefusal = isRefusal;
  }
}

const createSupersededError = () =>
  new AuthError("A sign-out or a newer sign-in replaced this one.", "superseded");

/** Parses the URL of an endpoint that the server returned. Returns null if it isn't safe to send tokens there. */
export function isAllowedEndpoint(address: string | null | undefined, channel: BuildChannel): URL | null {
  const url = URL.parse(address ?? "");
  return url && isSecureAddress(url, channel) ? url : null;
}

export interface AuthDependencies {
  apiBaseUrl: string;
  channel: BuildChannel;
  loopbackPorts: readonly number[];
  store: Pick<TokenStore, "load" | "save" | "clear">;
  apiFetch: HttpCall;
  /** Resolves when the page has finished its writes, which still need the session's token. */
  waitForWrites?(): Promise<void>;
  openExternal(url: string): Promise<void>;
  now?: () => number;
  startLoopback?: typeof startLoopback;
  serveSignedOutPage?: typeof serveSignedOutPage;
  signInTimeoutMs?: number;
}

/** Owns the session. Its tokens never leave the host: the page only gets the `AuthState`. */
export class AuthManager {
  #deps: Required<AuthDependencies>;
  #session: HostSession | null = null;
  #endReason: SessionEndReason | null = null;
  #config: AuthConfig | null = null;
  #pendingRefresh: Promise<boolean> | null = null;
  #listener: LoopbackListener | null = null;
  /** Increases when a session starts or ends, so that late results from an older session can be ignored. */
  #generation = 0;
  /** Increases with every sign-in and sign-out, because only the latest sign-in may start a session. */
  #attempt = 0;
  #storeQueue: Promise<unknown> = Promise.resolve();
  #listeners = new Set<(state: AuthState) => void>();

  constructor(dependencies: AuthDependencies) {
    this.#deps = {
      now: Date.now,
      startLoopback,
      serveSignedOutPage,
      waitForWrites: async () => {},
      signInTimeoutMs: 5 * 60_000,
      ...dependencies,
    };
  }

  onChange(listener: (state: AuthState) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  get generation(): number {
    return this.#generation;
  }

  get state(): AuthState {
    const { mode = null, email = null, name = null, expiresAt = null } = this.#session ?? {};
    return {
      signedIn: this.#session !== null,
      mode,
      email,
      name,
      expiresAt,
      endReason: this.#endReason,
      generation: this.#generation,
    };
  }

  /**
   * Restores the session of the last run. If the refresh fails because of the network, the next request tries
   * again.
   */
  async restore(): Promise<void> {
    const attempt = this.#attempt;
    const storedSession = await this.#queueStore(() => this.#deps.store.load());
    if (storedSession?.mode !== "oidc" || attempt !== this.#attempt || this.#session) return;
    this.#session = { ...storedSession, accessToken: "", expiresAt: 0 };
    const generation = ++this.#generation;
    let hasExpired = false;
    try {
      hasExpired = !(await this.refresh());
    } catch {}
    if (generation !== this.#generation) return;
    if (hasExpired) await this.#endSession("expired");
    else this.#emit();
  }

  /** Signs in through the user's browser. */
  async signIn(intent: SignInIntent): Promise<AuthState> {
    const config = await this.#fetchConfig();
    const { clientId, authorizeUrl, tokenUrl } = readSignInSettings(config, intent, this.#deps.channel);
    this.#listener?.close();
    const attempt = ++this.#attempt;
    const generation = this.#generation;
    const isLatest = () => attempt === this.#attempt && generation === this.#generation;

    const listener = await this.#deps.startLoopback(this.#deps.loopbackPorts);
    try {
      if (!isLatest()) throw createSupersededError();
      this.#listener = listener;
      const pkce = createPkcePair();
      const state = randomToken(32);
      const nonce = randomToken(16);
      const query = new URLSearchParams({
        response_type: "code",
        client_id: clientId,
        redirect_uri: listener.redirectUri,
        scope: config.scopes.join(" "),
        state,
        nonce,
        code_challenge: pkce.challenge,
        code_challenge_method: "S256",
      });
      const signInUrl = `${authorizeUrl.origin}${authorizeUrl.pathname}?${query}`;
      const code = await this.#requestCode(listener, signInUrl, state);
      const tokens = await this.#fetchTokens(tokenUrl, {
        grant_type: "authorization_code",
        client_id: clientId,
        code,
        redirect_uri: listener.redirectUri,
        code_verifier: pkce.verifier,
      });
      const session = this.#createSession(tokens, nonce);
      if (!isLatest()) throw createSupersededError();
      this.#startSession(session);
      this.#saveSession();
      return this.state;
    } finally {
      listener.close();
      if (this.#listener === listener) this.#listener = null;
    }
  }

  /** Opens the sign-in page in the user's browser, and waits for the code that it sends back. */
  async #requestCode(listener: LoopbackListener, signInUrl: string, state: string): Promise<string> {
    const pendingCode = listener.waitForCode(state, this.#deps.signInTimeoutMs);
    // Don't wait for `openExternal`: on some systems it only returns after the user has signed in.
    const openedBrowser = this.#deps.openExternal(signInUrl);
    return Promise.race([pendingCode, openedBrowser.then(() => pendingCode)]);
  }

  #createSession(tokens: TokenResponse, nonce: string): HostSession {
    const claims = decodeJwtClaims(tokens.id_token);
    if (tokens.id_token && claims.nonce !== nonce) {
      throw new AuthError(
        "The sign-in response did not match this request. Start sign-in again.",
        "nonce_mismatch",
      );
    }
    if (!tokens.refresh_token) {
      throw new AuthError("The server didn't return a refresh token. Sign in again.", "no_refresh_token");
    }
    return {
      mode: "oidc",
      accessToken: tokens.access_token,
      refreshToken: tokens.refresh_token,
      expiresAt: this.#getExpiry(tokens),
      email: typeof claims.email === "string" ? claims.email : null,
      name: (typeof claims.name === "string" && claims.name.trim()) || null,
    };
  }

  /** Signs in without a password. Both the build and the server must be for development. */
  async devSignIn(email: string, name: string): Promise<AuthState> {
    if (this.#deps.channel !== "development") {
      throw new AuthError("This build doesn't allow developer sign-in.", "dev_disabled");
    }
    const config = await this.#fetchConfig();
    if (config.auth_mode !== "dev") {
      throw new AuthError("This server requires a real sign-in.", "oidc_required");
    }
    const attempt = ++this.#attempt;
    const generation = this.#generation;
    const response = await this.#fetch(`${this.#deps.apiBaseUrl}/api/v1/auth/dev-token`, {
      method: "POST",
      headers: { "Content-Type": "application/json", ...JSON_HEADERS },
      body: JSON.stringify({ email, name }),
    });
    if (!response.ok) {
      throw new AuthError(`Developer sign-in failed (HTTP ${response.status}).`, "dev_failed");
    }
    const { access_token: accessToken } = await readResponse(DevTokenSchema, response);
    if (attempt !== this.#attempt || generation !== this.#generation) throw createSupersededError();
    const { exp } = decodeJwtClaims(accessToken);
    const expiresAt = typeof exp === "number" ? exp * 1000 : null;
    this.#startSession({ mode: "dev", accessToken, refreshToken: "", expiresAt, email, name });
    return this.state;
  }

  /**
   * Returns a valid token, refreshed if it is about to expire. Throws if the refresh fails because of the
   * network.
   */
  async accessToken(): Promise<string | null> {
    const generation = this.#generation;
    const expiresAt = this.#session?.expiresAt ?? null;
    const isExpiring = expiresAt !== null && expiresAt - this.#deps.now() < RENEW_AHEAD_MS;
    if (isExpiring && !(await this.refresh())) {
      if (generation === this.#generation) await this.#endSession("expired").catch(() => {});
      return null;
    }
    return generation === this.#generation ? (this.#session?.accessToken ?? null) : null;
  }

  /**
   * Refreshes the token. Simultaneous calls share one request. Returns false if the session can't be
   * refreshed or the server refuses, and throws on network and server errors, which don't end the session.
   */
  refresh(): Promise<boolean> {
    if (this.#pendingRefresh) return this.#pendingRefresh;
    const session = this.#session;
    if (!session?.refreshToken) return Promise.resolve(false);
    const pendingRefresh = this.#requestNewToken(session).finally(() => {
      if (this.#pendingRefresh === pendingRefresh) this.#pendingRefresh = null;
    });
    this.#pendingRefresh = pendingRefresh;
    return pendingRefresh;
  }

  /** Ends the session after a 401 that a new token didn't resolve. */
  async handleUnauthorized(detail: string, generation = this.#generation): Promise<void> {
    if (generation !== this.#generation || !this.#session) return;
    await this.#endSession(/multi-factor|mfa/i.test(detail) ? "mfa" : "unauthorized").catch(() => {});
  }

  async signOut(): Promise<void> {
    const session = this.#session;
    this.#listener?.close();
    this.#attempt++;
    // The identity provider doesn't know developer sessions.
    const clientId = session?.mode === "oidc" && this.#config?.desktop_client_id;
    await Promise.all([
      this.#endSession("signout"),
      clientId && this.#openLogoutPage(clientId),
      clientId && this.#revoke(session, clientId),
    ]);
  }

  /**
   * Opens the provider's logout page without waiting for the last writes. Until that page has loaded, the
   * next person who uses this browser may be able to sign in without a password.
   */
  async #openLogoutPage(clientId: string): Promise<void> {
    const { channel, loopbackPorts, openExternal } = this.#deps;
    const logoutUrl = isAllowedEndpoint(this.#config?.logout_url, channel);
    if (!logoutUrl) return;
    try {
      const signedOutUrl = await this.#deps.serveSignedOutPage(loopbackPorts);
      const query = new URLSearchParams({ client_id: clientId, logout_uri: signedOutUrl });
      await openExternal(`${logoutUrl.origin}${logoutUrl.pathname}?${query}`);
    } catch {}
  }

  /** Revokes the token when the last writes are done, or after a timeout. */
  async #revoke({ refreshToken }: HostSession, clientId: string): Promise<void> {
    const revokeUrl = isAllowedEndpoint(this.#config?.revoke_url, this.#deps.channel);
    if (!revokeUrl) return;
    await Promise.race([this.#deps.waitForWrites(), sleep(LAST_WRITES_TIMEOUT_MS, null, { ref: false })]);
    const body = new URLSearchParams({ token: refreshToken, client_id: clientId });
    await this.#fetch(revokeUrl, { method: "POST", headers: FORM_HEADERS, body }, REVOKE_TIMEOUT_MS).catch(
      () => {},
    );
  }

  async #requestNewToken(session: HostSession): Promise<boolean> {
    const config = this.#config ?? (await this.#fetchConfig());
    const endpoint = isAllowedEndpoint(config.token_url, this.#deps.channel);
    if (!endpoint || !config.desktop_client_id) throw createEndpointError();
    let tokens: TokenResponse;
    try {
      tokens = await this.#fetchTokens(endpoint, {
        grant_type: "refresh_token",
        client_id: config.desktop_client_id,
        refresh_token: session.refreshToken,
      });
    } catch (error) {
      if (error instanceof AuthError && error.isRefusal) return false;
      throw error;
    }
    if (this.#session !== session) return false;
    const refreshToken = tokens.refresh_token ?? session.refreshToken;
    this.#session = {
      ...session,
      accessToken: tokens.access_token,
      refreshToken,
      expiresAt: this.#getExpiry(tokens),
    };
    if (refreshToken !== session.refreshToken) this.#saveSession();
    return true;
  }

  #startSession(session: HostSession) {
    this.#session = session;
    this.#endReason = null;
    this.#generation++;
    this.#pendingRefresh = null;
    this.#emit();
  }

  /** Only rejects if the stored session can't be deleted. */
  #endSession(reason: SessionEndReason): Promise<void> {
    this.#session = null;
    this.#endReason = reason;
    this.#generation++;
    this.#pendingRefresh = null;
    this.#emit();
    // Clear the store immediately, because the queue may be waiting for the user to unlock the key store.
    // Clear it again through the queue, in case a save is already running.
    const firstClear = this.#deps.store.clear().catch(() => {});
    return this.#queueStore(() => firstClear.then(() => this.#deps.store.clear()));
  }

  #emit() {
    for (const listener of this.#listeners) listener(this.state);
  }

  /** Resolves when all queued changes are stored. */
  async waitUntilStored(): Promise<void> {
    await this.#storeQueue;
  }

  /** Saves the session for the next start. If saving fails, the user has to sign in again after a restart. */
  #saveSession(): void {
    const generation = this.#generation;
    this.#queueStore(async () => {
      if (generation !== this.#generation || !this.#session) return;
      const { refreshToken, email, name, mode } = this.#session;
      await this.#deps.store.save({ refreshToken, email, name, mode });
    }).catch(() => {});
  }

  /** Runs store operations one after another. */
  #queueStore<T>(operation: () => Promise<T>): Promise<T> {
    const result = this.#storeQueue.then(operation);
    this.#storeQueue = result.catch(() => {});
    return result;
  }

  async #fetchConfig(): Promise<AuthConfig> {
    const response = await this.#fetch(`${this.#deps.apiBaseUrl}/api/v1/auth/config`, {
      headers: JSON_HEADERS,
    });
    if (!response.ok) {
      throw new AuthError(
        `Zanquill couldn't load the sign-in settings (HTTP ${response.status}). Try again.`,
        "config_unavailable",
      );
    }
    this.#config = await readResponse(AuthConfigSchema, response);
    return this.#config;
  }

  async #fetchTokens(endpoint: URL, fields: Record<string, string>): Promise<TokenResponse> {
    const response = await this.#fetch(endpoint, {
      method: "POST",
      headers: { ...FORM_HEADERS, ...JSON_HEADERS },
      body: new URLSearchParams(fields),
    });
    if (response.ok) return readResponse(TokenResponseSchema, response);
    const errorBody = await response.json().catch(() => null);
    // Without an error code, the response may come from a hotel network or a firewall instead of the sign-in
    // server.
    const hasErrorCode = typeof errorBody?.error === "string";
    throw new AuthError(
      `The sign-in server returned an error (${hasErrorCode ? errorBody.error : `HTTP ${response.status}`}). Try again.`,
      "token_error",
      hasErrorCode && REFUSAL_STATUSES.includes(response.status),
    );
  }

  /** Doesn't follow redirects, which could leak tokens and codes. */
  async #fetch(url: string | URL, init: RequestInit, timeoutMs = RESPONSE_TIMEOUT_MS): Promise<Response> {
    try {
      const signal = AbortSignal.timeout(timeoutMs);
      return await this.#deps.apiFetch(url, { ...init, redirect: "error", signal });
    } catch {
      throw new AuthError(
        "Zanquill can't reach the sign-in server. Check your connection and try again.",
        "unreachable",
      );
    }
  }

  #getExpiry({ access_token, expires_in }: TokenResponse): number | null {
    const { exp } = decodeJwtClaims(access_token);
    if (typeof exp === "number") return exp * 1000;
    return expires_in ? this.#deps.now() + expires_in * 1000 : null;
  }
}

const createEndpointError = () =>
  new AuthError("The server sent sign-in addresses that aren't valid HTTPS URLs.", "bad_endpoints");

/** Throws if the server doesn't allow this kind of sign-in. */
function readSignInSettings(config: AuthConfig, intent: SignInIntent, channel: BuildChannel) {
  const clientId = config.desktop_client_id;
  if (config.auth_mode !== "oidc") {
    throw new AuthError("This server uses developer sign-in.", "dev_mode");
  }
  if (!clientId) {
    throw new AuthError("This server doesn't support desktop sign-in yet.", "no_desktop_client");
  }
  if (intent === "signup" && !config.signup_enabled) {
    throw new AuthError("Zanquill is invite-only. Ask your administrator for an invitation.", "invite_only");
  }
  const startUrl = intent === "signup" ? config.signup_url : config.authorize_url;
  const authorizeUrl = isAllowedEndpoint(startUrl, channel);
  const tokenUrl = isAllowedEndpoint(config.token_url, channel);
  if (!authorizeUrl || !tokenUrl) throw createEndpointError();
  return { clientId, authorizeUrl, tokenUrl };
}

async function readResponse<T extends z.ZodType>(schema: T, response: Response): Promise<z.output<T>> {
  const result = schema.safeParse(await response.json().catch(() => null));
  if (result.success) return result.data;
  throw new AuthError(
    "Zanquill couldn't read the sign-in server's response. Try again.",
    "unreadable_answer",
  );
}
