import { expect, test } from "vitest";
import type { AuthState } from "#shared/ipc.ts";
import { type AuthDependencies, AuthManager, isAllowedEndpoint } from "./auth.ts";
import type { StoredSession } from "./token-store.ts";

const API = "http://127.0.0.1:8000";
const PROVIDER = "https://id.example";

const jwt = (claims: object) => `h.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.s`;

/** Simulates the service, the identity provider, the browser and the token store. */
function world(dependencies: Partial<AuthDependencies> = {}) {
  const w = {
    config: {
      auth_mode: "oidc",
      demo_mode: false,
      authorize_url: `${PROVIDER}/authorize?tenant=1`,
      token_url: `${PROVIDER}/token`,
      logout_url: `${PROVIDER}/logout`,
      signup_url: `${PROVIDER}/signup`,
      signup_enabled: false,
      desktop_client_id: "desktop",
      revoke_url: `${PROVIDER}/revoke`,
      scopes: ["openid", "email"],
    } as Record<string, unknown>,
    now: 1_000_000,
    claims: { email: "ana@example.com", name: " Ana " } as Record<string, unknown>,
    stored: null as StoredSession | null,
    load: async () => w.stored,
    opened: [] as URL[],
    /** The form fields of each request to the token or revocation endpoint. */
    requests: [] as Record<string, string>[],
    states: [] as AuthState[],
    /** Responds to token requests. Tests can replace this function. */
    token: async (_fields: Record<string, string>): Promise<Response> =>
      Response.json({
        access_token: `access-token-${w.requests.length}`,
        refresh_token: `refresh-${w.requests.length}`,
        id_token: jwt(w.claims),
        expires_in: 3600,
      }),
    async browse(url: URL) {
      const query = url.searchParams;
      if (url.pathname === "/logout") return;
      w.claims = { nonce: query.get("nonce"), ...w.claims };
      const callback = query.get("redirect_uri")!.replace("localhost", "127.0.0.1");
      await fetch(`${callback}?code=c1&state=${query.get("state")}`);
    },
  };
  const auth = new AuthManager({
    apiBaseUrl: API,
    channel: "development",
    loopbackPorts: [0],
    now: () => w.now,
    store: {
      load: () => w.load(),
      save: async (session) => {
        w.stored = session;
        return true;
      },
      clear: async () => {
        w.stored = null;
      },
    },
    openExternal: async (address) => {
      const url = new URL(address);
      w.opened.push(url);
      await w.browse(url);
    },
    apiFetch: async (address, init) => {
      const url = new URL(address);
      if (url.pathname === "/api/v1/auth/config") return Response.json(w.config);
      if (url.pathname === "/api/v1/auth/dev-token") {
        return Response.json({ access_token: jwt({ exp: 5000, ...JSON.parse(String(init?.body)) }) });
      }
      const fields = Object.fromEntries(new URLSearchParams(String(init?.body)));
      w.requests.push(fields);
      return url.pathname === "/token" ? w.token(fields) : new Response();
    },
    ...dependencies,
  });
  auth.onChange((state) => w.states.push(state));
  return { w, auth };
}

async function signedIn() {
  const all = world();
  await all.auth.signIn("login");
  all.w.requests = [];
  all.w.states = [];
  return all;
}

const offline = async () => {
  throw new TypeError("fetch failed");
};

test("signs in through the browser and remembers the session", async () => {
  const { w, auth } = world();
  const state = await auth.signIn("login");
  expect(state).toEqual({
    signedIn: true,
    mode: "oidc",
    email: "ana@example.com",
    name: "Ana",
    expiresAt: w.now + 3_600_000,
    endReason: null,
    generation: 1,
  });
  expect(w.states).toEqual([state]);
  await auth.stored();
  expect(w.stored).toEqual({
    refreshToken: "refresh-1",
    email: "ana@example.com",
    name: "Ana",
    mode: "oidc",
  });
  expect(await auth.accessToken()).toBe("access-token-1");

  const [address] = w.opened;
  expect(`${address?.origin}${address?.pathname}`).toBe(`${PROVIDER}/authorize`);
  expect([...address!.searchParams.keys()]).toEqual([
    "response_type",
    "client_id",
    "redirect_uri",
    "scope",
    "state",
    "nonce",
    "code_challenge",
    "code_challenge_method",
  ]);
  expect(w.requests).toMatchObject([
    { grant_type: "authorization_code", client_id: "desktop", code: "c1", code_verifier: expect.any(String) },
  ]);
});

test("signs in even if the call that opens the browser only returns when the browser closes", async () => {
  const { w, auth } = world();
  const { browse } = w;
  w.browse = async (url) => {
    await browse(url);
    await new Promise(() => {});
  };
  expect(await auth.signIn("login")).toMatchObject({ signedIn: true });
});

test.each<[string, object, object?]>([
  ["dev_mode", { auth_mode: "dev" }],
  ["no_desktop_client", { desktop_client_id: null }],
  ["bad_endpoints", { token_url: "http://id.example/token" }],
  ["unreadable_answer", { scopes: null }],
  ["nonce_mismatch", {}, { nonce: "other" }],
  ["nonce_mismatch", {}, { nonce: undefined }],
])("a sign-in that fails with %s changes nothing", async (code, config, claims = {}) => {
  const { w, auth } = world();
  Object.assign(w.config, config);
  Object.assign(w.claims, claims);
  await expect(auth.signIn("login")).rejects.toMatchObject({ name: "AuthError", code });
  expect(auth.state).toMatchObject({ signedIn: false, generation: 0 });
  expect(w.stored).toBeNull();
});

test("signing up has its own page, and requires a server that allows it", async () => {
  const { w, auth } = world();
  await expect(auth.signIn("signup")).rejects.toMatchObject({ code: "invite_only" });
  w.config.signup_enabled = true;
  await auth.signIn("signup");
  expect(w.opened[0]?.pathname).toBe("/signup");
});

test("signing out cancels a sign-in that is still waiting for its token", async () => {
  const { w, auth } = world();
  const answer = w.token;
  w.token = async (fields) => {
    await auth.signOut();
    return answer(fields);
  };
  await expect(auth.signIn("login")).rejects.toMatchObject({ code: "superseded" });
  expect(auth.state).toMatchObject({ signedIn: false, endReason: "signout" });
  expect(w.stored).toBeNull();
});

test("a second sign-in replaces one that is still waiting", async () => {
  const { w, auth } = world({ signInTimeoutMs: 300 });
  const { browse } = w;
  w.browse = async () => {};
  const first = auth.signIn("login").catch((error) => error);
  await expect.poll(() => w.opened).toHaveLength(1);
  w.browse = browse;
  expect((await auth.signIn("login")).signedIn).toBe(true);
  expect(await first).toMatchObject({ code: "timeout" });
  expect(auth.state.signedIn).toBe(true);
});

test("requests that need a new token share one refresh, and the new refresh token is saved", async () => {
  const { w, auth } = await signedIn();
  w.now += 3_541_000;
  expect(await Promise.all([auth.accessToken(), auth.accessToken(), auth.refresh()])).toEqual([
    "access-token-1",
    "access-token-1",
    true,
  ]);
  expect(w.requests).toEqual([
    { grant_type: "refresh_token", client_id: "desktop", refresh_token: "refresh-1" },
  ]);
  expect(w.stored?.refreshToken).toBe("refresh-1");
  expect(auth.generation).toBe(1);
  expect(w.states).toEqual([]);
});

test.each([400, 401, 403])("ends the session if a refresh is refused with %i", async (status) => {
  const { w, auth } = await signedIn();
  w.now += 3_600_000;
  w.token = async () => Response.json({ error: "invalid_grant" }, { status });
  expect(await Promise.all([auth.accessToken(), auth.accessToken()])).toEqual([null, null]);
  expect(w.states).toMatchObject([{ signedIn: false, endReason: "expired", generation: 2 }]);
  expect(w.stored).toBeNull();
});

test.each([
  ["no network", offline],
  ["a server error", async () => new Response("", { status: 503 })],
  ["an invalid response", async () => new Response("<html>")],
  ...[400, 401, 403].map((status): [string, () => Promise<Response>] => [
    `a ${status} from another machine`,
    async () => new Response("<html>", { status }),
  ]),
])("%s during a refresh keeps the session, and the next request tries again", async (_, token) => {
  const { w, auth } = await signedIn();
  const answer = w.token;
  w.now += 3_600_000;
  w.token = token;
  await expect(auth.accessToken()).rejects.toThrow();
  await expect(auth.refresh()).rejects.toThrow();
  expect(auth.state.signedIn).toBe(true);
  expect(w.stored).not.toBeNull();
  w.token = answer;
  expect(await auth.accessToken()).toBe("access-token-3");
});

test("ignores a refreshed token that arrives after signing out", async () => {
  const { w, auth } = await signedIn();
  const answer = w.token;
  w.token = async (fields) => {
    await auth.signOut();
    return answer(fields);
  };
  expect(await auth.refresh()).toBe(false);
  expect(auth.state).toMatchObject({ signedIn: false, endReason: "signout" });
  expect(w.stored).toBeNull();
});

test("signing out skips saves that are still queued", async () => {
  const log: string[] = [];
  let endSave = () => {};
  const { w, auth } = world({
    store: {
      load: async () => null,
      save: async ({ refreshToken }) => {
        await new Promise<void>((resolve) => {
          endSave = resolve;
        });
        log.push(refreshToken);
        return true;
      },
      clear: async () => void log.push("clear"),
    },
  });
  const signIn = auth.signIn("login");
  await expect.poll(() => w.states).toHaveLength(1);
  const renewal = auth.refresh();
  await expect.poll(() => auth.accessToken()).toBe("access-token-2");
  const signOut = auth.signOut();
  endSave();
  await Promise.all([signIn, renewal, signOut]);
  expect(log).toEqual(["clear", "refresh-1", "clear"]);
});

test("signing out deletes the stored session even while the system is asking for permission to read it", async () => {
  const question = Promise.withResolvers<null>();
  const { w, auth } = world();
  w.stored = stored;
  w.load = () => question.promise;
  const restored = auth.restore();
  await auth.signIn("login");
  const signOut = auth.signOut();
  await expect.poll(() => w.stored).toBeNull();
  question.resolve(null);
  await Promise.all([restored, signOut]);
  expect(w.stored).toBeNull();
});

test("signing out revokes the token and opens the provider's logout page", async () => {
  const { w, auth } = await signedIn();
  await auth.signOut();
  expect(w.requests).toEqual([{ token: "refresh-1", client_id: "desktop" }]);
  const logout = w.opened.at(-1)!;
  expect(logout.pathname).toBe("/logout");
  expect(logout.searchParams.get("logout_uri")).toMatch(/^http:\/\/localhost:\d+\/signed-out$/);

  await auth.signOut();
  expect(w.requests).toHaveLength(1);
  expect(w.states.map(({ generation }) => generation)).toEqual([2, 3]);
});

test("signing out ends the browser's session immediately, but revokes the token after the last writes", async () => {
  const writes = Promise.withResolvers<void>();
  const { w, auth } = world({ writesDone: () => writes.promise });
  await auth.signIn("login");
  const before = w.requests.length;
  const signOut = auth.signOut();
  await expect.poll(() => w.opened.at(-1)?.pathname).toBe("/logout");
  expect(w.requests).toHaveLength(before);
  writes.resolve();
  await signOut;
  expect(w.requests.at(-1)).toMatchObject({ token: "refresh-1" });
});

test.each([
  ["Multi-Factor authentication required", "mfa"],
  ["", "unauthorized"],
])("a 401 with the detail %j only ends the current session", async (detail, endReason) => {
  const { auth } = await signedIn();
  await auth.handleUnauthorized(detail, 0);
  expect(auth.state.signedIn).toBe(true);
  await auth.handleUnauthorized(detail);
  expect(auth.state).toMatchObject({ signedIn: false, endReason });
});

const stored = { refreshToken: "r0", email: "ana@example.com", name: "Ana", mode: "oidc" } as const;

test("restores the stored session", async () => {
  const { w, auth } = world();
  w.stored = stored;
  await auth.restore();
  expect(w.states).toMatchObject([{ signedIn: true, name: "Ana", generation: 1 }]);
  await auth.stored();
  expect(w.stored.refreshToken).toBe("refresh-1");
});

test("keeps the stored session when starting offline, and ends it if the server refuses it", async () => {
  const { w, auth } = world();
  w.stored = stored;
  w.token = offline;
  await auth.restore();
  expect(w.states).toMatchObject([{ signedIn: true }]);
  expect(w.stored).toBe(stored);

  const next = world();
  next.w.stored = stored;
  next.w.token = async () => Response.json({ error: "invalid_grant" }, { status: 400 });
  await next.auth.restore();
  expect(next.w.states).toMatchObject([{ signedIn: false, endReason: "expired" }]);
  expect(next.w.stored).toBeNull();
});

test("developer sign-in requires a development build and server, and is never stored", async () => {
  const { w, auth } = world();
  await expect(auth.devSignIn("dev@example.com", "Dev")).rejects.toMatchObject({ code: "oidc_required" });
  w.config.auth_mode = "dev";
  expect(await auth.devSignIn("dev@example.com", "Dev")).toMatchObject({ mode: "dev", expiresAt: 5_000_000 });
  expect(w.stored).toBeNull();
  const staging = world({ channel: "staging" });
  await expect(staging.auth.devSignIn("a@example.com", "A")).rejects.toMatchObject({ code: "dev_disabled" });
});

test("sends tokens only to https URLs, or to this computer in development", () => {
  expect(isAllowedEndpoint("https://id.example/token", "production")).not.toBeNull();
  expect(isAllowedEndpoint("http://localhost:9000/token", "development")).not.toBeNull();
  for (const address of ["http://localhost:9000/token", "ftp://id.example", "", null]) {
    expect(isAllowedEndpoint(address, "staging")).toBeNull();
  }
});
