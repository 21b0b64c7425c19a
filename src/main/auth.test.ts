/*
 * Runs a real `AuthManager`, with its real loopback listener, against a simulated service,
 * provider, browser and store. `createAuthStage` returns the manager together with a mutable
 * `stage`, whose fields the fakes read at the time of each call, so a test can change the server's
 * answers, the clock or the browser between steps. The manager's calls leave traces in `opened`,
 * `requests`, `states` and `stored`, which the tests compare. Several tests depend on timing:
 * promises that stay pending hold one operation open while another overtakes it.
 */
import { expect, test } from "vitest";
import type { AuthState } from "#shared/ipc.ts";
import { type AuthDependencies, AuthManager, isAllowedEndpoint } from "./auth.ts";
import type { StoredSession } from "./token-store.ts";

const API = "http://127.0.0.1:8000";
const PROVIDER = "https://id.example";

/**
 * Only the middle part holds data. The header and signature are fillers, so this works only where
 * claims are read without verifying the token.
 */
const createJwt = (claims: object) => `h.${Buffer.from(JSON.stringify(claims)).toString("base64url")}.s`;

/** Simulates the service, the identity provider, the browser and the token store. */
function createAuthStage(dependencies: Partial<AuthDependencies> = {}) {
  const stage = {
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
    load: async () => stage.stored,
    opened: [] as URL[],
    /** The form fields of each request to the token or revocation endpoint. */
    requests: [] as Record<string, string>[],
    states: [] as AuthState[],
    /** Responds to token requests. Tests can replace this function. */
    token: async (_fields: Record<string, string>): Promise<Response> =>
      Response.json({
        access_token: `access-token-${stage.requests.length}`,
        refresh_token: `refresh-${stage.requests.length}`,
        id_token: createJwt(stage.claims),
        expires_in: 3600,
      }),
    // Plays both the browser and the provider: it skips the sign-in page and calls the loopback
    // address with a code and the `state` from the query.
    async browse(url: URL) {
      const query = url.searchParams;
      if (url.pathname === "/logout") return;
      // Existing claims come last, so a test can force a wrong nonce. The first nonce also stays
      // in the claims, so a second completed sign-in on the same stage needs it removed first.
      stage.claims = { nonce: query.get("nonce"), ...stage.claims };
      const callback = query.get("redirect_uri")!.replace("localhost", "127.0.0.1");
      await fetch(`${callback}?code=c1&state=${query.get("state")}`);
    },
  };
  // Port 0 lets the system pick a free port, so tests don't collide. `dependencies` comes last and
  // can replace any of these fakes.
  const auth = new AuthManager({
    apiBaseUrl: API,
    channel: "development",
    loopbackPorts: [0],
    now: () => stage.now,
    store: {
      load: () => stage.load(),
      save: async (session) => {
        stage.stored = session;
        return true;
      },
      clear: async () => {
        stage.stored = null;
      },
    },
    openExternal: async (address) => {
      const url = new URL(address);
      stage.opened.push(url);
      await stage.browse(url);
    },
    apiFetch: async (address, init) => {
      const url = new URL(address);
      if (url.pathname === "/api/v1/auth/config") return Response.json(stage.config);
      if (url.pathname === "/api/v1/auth/dev-token") {
        return Response.json({ access_token: createJwt({ exp: 5000, ...JSON.parse(String(init?.body)) }) });
      }
      // Configuration and developer token requests return earlier, so `requests` only holds token
      // and revocation calls. Recording comes before answering: the first answer is numbered 1,
      // and a request that then fails counts too.
      const fields = Object.fromEntries(new URLSearchParams(String(init?.body)));
      stage.requests.push(fields);
      return url.pathname === "/token" ? stage.token(fields) : new Response();
    },
    ...dependencies,
  });
  auth.onChange((state) => stage.states.push(state));
  return { stage, auth };
}

async function createSignedInStage() {
  const all = createAuthStage();
  await all.auth.signIn("login");
  // Restarts the numbering of the answers too, so the first refresh after this again returns
  // `access-token-1` and `refresh-1`.
  all.stage.requests = [];
  all.stage.states = [];
  return all;
}

const throwNetworkError = async () => {
  throw new TypeError("fetch failed");
};

test("signs in through the browser and remembers the session", async () => {
  const { stage, auth } = createAuthStage();
  const state = await auth.signIn("login");
  expect(state).toEqual({
    signedIn: true,
    mode: "oidc",
    email: "ana@example.com",
    name: "Ana",
    expiresAt: stage.now + 3_600_000,
    endReason: null,
    generation: 1,
  });
  expect(stage.states).toEqual([state]);
  // `signIn` queues the save without waiting for it.
  await auth.waitUntilStored();
  expect(stage.stored).toEqual({
    refreshToken: "refresh-1",
    email: "ana@example.com",
    name: "Ana",
    mode: "oidc",
  });
  expect(await auth.accessToken()).toBe("access-token-1");

  const [address] = stage.opened;
  // The configured address ends in `?tenant=1`, but `signIn` keeps just its origin and path, so
  // `tenant` is absent from the keys below.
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
  expect(stage.requests).toMatchObject([
    { grant_type: "authorization_code", client_id: "desktop", code: "c1", code_verifier: expect.any(String) },
  ]);
});

test("signs in even if the call that opens the browser only returns when the browser closes", async () => {
  const { stage, auth } = createAuthStage();
  const { browse } = stage;
  stage.browse = async (url) => {
    await browse(url);
    // Never settles, like a launcher that waits for the browser to close. The code from the
    // listener has to win the race in `#requestCode`.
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
  const { stage, auth } = createAuthStage();
  Object.assign(stage.config, config);
  // An explicit `undefined` still overrides the nonce that `browse` adds, and `JSON.stringify`
  // then drops the key, so the ID token has no nonce at all.
  Object.assign(stage.claims, claims);
  await expect(auth.signIn("login")).rejects.toMatchObject({ name: "AuthError", code });
  expect(auth.state).toMatchObject({ signedIn: false, generation: 0 });
  expect(stage.stored).toBeNull();
});

test("signing up has its own page, and requires a server that allows it", async () => {
  const { stage, auth } = createAuthStage();
  await expect(auth.signIn("signup")).rejects.toMatchObject({ code: "invite_only" });
  // Each sign-in fetches the settings again, so the change takes effect without a new manager. The
  // refused attempt opened no page, which makes the signup page the first entry.
  stage.config.signup_enabled = true;
  await auth.signIn("signup");
  expect(stage.opened[0]?.pathname).toBe("/signup");
});

test("signing out cancels a sign-in that is still waiting for its token", async () => {
  const { stage, auth } = createAuthStage();
  const answer = stage.token;
  // Signs out after the code has arrived but before the tokens do. That raises the attempt and the
  // generation, so the valid answer is discarded.
  stage.token = async (fields) => {
    await auth.signOut();
    return answer(fields);
  };
  await expect(auth.signIn("login")).rejects.toMatchObject({ code: "superseded" });
  expect(auth.state).toMatchObject({ signedIn: false, endReason: "signout" });
  expect(stage.stored).toBeNull();
});

test("a second sign-in replaces one that is still waiting", async () => {
  const { stage, auth } = createAuthStage({ signInTimeoutMs: 300 });
  const { browse } = stage;
  stage.browse = async () => {};
  const first = auth.signIn("login").catch((error) => error);
  // Waits until the first sign-in holds its listener, because the second one can close it only
  // then.
  await expect.poll(() => stage.opened).toHaveLength(1);
  stage.browse = browse;
  expect((await auth.signIn("login")).signedIn).toBe(true);
  expect(await first).toMatchObject({ code: "timeout" });
  expect(auth.state.signedIn).toBe(true);
});

test("requests that need a new token share one refresh, and the new refresh token is saved", async () => {
  const { stage, auth } = await createSignedInStage();
  // Leaves 3,600,000 − 3,541,000 = 59,000 ms, just under the 60,000 ms at which `accessToken`
  // refreshes ahead of time.
  stage.now += 3_541_000;
  expect(await Promise.all([auth.accessToken(), auth.accessToken(), auth.refresh()])).toEqual([
    "access-token-1",
    "access-token-1",
    true,
  ]);
  expect(stage.requests).toEqual([
    { grant_type: "refresh_token", client_id: "desktop", refresh_token: "refresh-1" },
  ]);
  expect(stage.stored?.refreshToken).toBe("refresh-1");
  expect(auth.generation).toBe(1);
  expect(stage.states).toEqual([]);
});

test.each([400, 401, 403])("ends the session if a refresh is refused with %i", async (status) => {
  const { stage, auth } = await createSignedInStage();
  stage.now += 3_600_000;
  stage.token = async () => Response.json({ error: "invalid_grant" }, { status });
  // Both calls share the refused refresh. The first ends the session and moves the generation from
  // 1 to 2. The second sees the change and doesn't end it again, so there is one state below.
  expect(await Promise.all([auth.accessToken(), auth.accessToken()])).toEqual([null, null]);
  expect(stage.states).toMatchObject([{ signedIn: false, endReason: "expired", generation: 2 }]);
  expect(stage.stored).toBeNull();
});

// An HTML body has no `error` code, so even a 400, 401 or 403 doesn't count as a refusal by the
// sign-in server.
test.each([
  ["no network", throwNetworkError],
  ["a server error", async () => new Response("", { status: 503 })],
  ["an invalid response", async () => new Response("<html>")],
  ...[400, 401, 403].map((status): [string, () => Promise<Response>] => [
    `a ${status} from another machine`,
    async () => new Response("<html>", { status }),
  ]),
])("%s during a refresh keeps the session, and the next request tries again", async (_, token) => {
  const { stage, auth } = await createSignedInStage();
  const answer = stage.token;
  stage.now += 3_600_000;
  stage.token = token;
  await expect(auth.accessToken()).rejects.toThrow();
  await expect(auth.refresh()).rejects.toThrow();
  expect(auth.state.signedIn).toBe(true);
  expect(stage.stored).not.toBeNull();
  stage.token = answer;
  // The two failed attempts were requests 1 and 2, so this one is 3.
  expect(await auth.accessToken()).toBe("access-token-3");
});

test("ignores a refreshed token that arrives after signing out", async () => {
  const { stage, auth } = await createSignedInStage();
  const answer = stage.token;
  stage.token = async (fields) => {
    await auth.signOut();
    return answer(fields);
  };
  expect(await auth.refresh()).toBe(false);
  expect(auth.state).toMatchObject({ signedIn: false, endReason: "signout" });
  expect(stage.stored).toBeNull();
});

test("signing out skips saves that are still queued", async () => {
  const log: string[] = [];
  // Replaced when a save starts. Calling it lets that save finish.
  let endSave = () => {};
  const { stage, auth } = createAuthStage({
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
  await expect.poll(() => stage.states).toHaveLength(1);
  const renewal = auth.refresh();
  await expect.poll(() => auth.accessToken()).toBe("access-token-2");
  const signOut = auth.signOut();
  endSave();
  await Promise.all([signIn, renewal, signOut]);
  // The first `clear` bypasses the queue while the save of `refresh-1` is held. The queued save of
  // `refresh-2` sees a newer generation and writes nothing, and the last `clear` removes what the
  // first save wrote.
  expect(log).toEqual(["clear", "refresh-1", "clear"]);
});

test("signing out deletes the stored session even while the system is asking for permission to read it", async () => {
  // A pending `load` blocks the store queue, so the save and the queued clear wait behind it.
  const question = Promise.withResolvers<null>();
  const { stage, auth } = createAuthStage();
  stage.stored = stored;
  stage.load = () => question.promise;
  const restored = auth.restore();
  await auth.signIn("login");
  const signOut = auth.signOut();
  // Has to hold before the question is answered, which works because `#endSession` also clears the
  // store outside the queue.
  await expect.poll(() => stage.stored).toBeNull();
  question.resolve(null);
  await Promise.all([restored, signOut]);
  expect(stage.stored).toBeNull();
});

test("signing out revokes the token and opens the provider's logout page", async () => {
  const { stage, auth } = await createSignedInStage();
  await auth.signOut();
  expect(stage.requests).toEqual([{ token: "refresh-1", client_id: "desktop" }]);
  const logout = stage.opened.at(-1)!;
  expect(logout.pathname).toBe("/logout");
  expect(logout.searchParams.get("logout_uri")).toMatch(/^http:\/\/localhost:\d+\/signed-out$/);

  // There is no session left to revoke, but a sign-out still counts: the generation goes from 2 to
  // 3.
  await auth.signOut();
  expect(stage.requests).toHaveLength(1);
  expect(stage.states.map(({ generation }) => generation)).toEqual([2, 3]);
});

test("signing out ends the browser's session immediately, but revokes the token after the last writes", async () => {
  const writes = Promise.withResolvers<void>();
  const { stage, auth } = createAuthStage({ waitForWrites: () => writes.promise });
  await auth.signIn("login");
  const before = stage.requests.length;
  const signOut = auth.signOut();
  await expect.poll(() => stage.opened.at(-1)?.pathname).toBe("/logout");
  // The logout page and the revocation run side by side, and only the second waits for
  // `waitForWrites`.
  expect(stage.requests).toHaveLength(before);
  writes.resolve();
  await signOut;
  expect(stage.requests.at(-1)).toMatchObject({ token: "refresh-1" });
});

test.each([
  ["Multi-Factor authentication required", "mfa"],
  ["", "unauthorized"],
])("a 401 with the detail %j only ends the current session", async (detail, endReason) => {
  const { auth } = await createSignedInStage();
  // The session has generation 1, so a 401 from generation 0 is ignored.
  await auth.handleUnauthorized(detail, 0);
  expect(auth.state.signedIn).toBe(true);
  await auth.handleUnauthorized(detail);
  expect(auth.state).toMatchObject({ signedIn: false, endReason });
});

const stored = { refreshToken: "r0", email: "ana@example.com", name: "Ana", mode: "oidc" } as const;

test("restores the stored session", async () => {
  const { stage, auth } = createAuthStage();
  stage.stored = stored;
  await auth.restore();
  expect(stage.states).toMatchObject([{ signedIn: true, name: "Ana", generation: 1 }]);
  await auth.waitUntilStored();
  // The refresh during `restore` returned a new refresh token, so `r0` was replaced.
  expect(stage.stored.refreshToken).toBe("refresh-1");
});

test("keeps the stored session when starting offline, and ends it if the server refuses it", async () => {
  const { stage, auth } = createAuthStage();
  stage.stored = stored;
  stage.token = throwNetworkError;
  await auth.restore();
  expect(stage.states).toMatchObject([{ signedIn: true }]);
  // `toBe` compares identity, so this also proves that nothing was saved again.
  expect(stage.stored).toBe(stored);

  const next = createAuthStage();
  next.stage.stored = stored;
  next.stage.token = async () => Response.json({ error: "invalid_grant" }, { status: 400 });
  await next.auth.restore();
  expect(next.stage.states).toMatchObject([{ signedIn: false, endReason: "expired" }]);
  expect(next.stage.stored).toBeNull();
});

test("developer sign-in requires a development build and server, and is never stored", async () => {
  const { stage, auth } = createAuthStage();
  await expect(auth.devSignIn("dev@example.com", "Dev")).rejects.toMatchObject({ code: "oidc_required" });
  stage.config.auth_mode = "dev";
  // The token's `exp` is 5000 seconds, which becomes 5,000,000 ms.
  expect(await auth.devSignIn("dev@example.com", "Dev")).toMatchObject({ mode: "dev", expiresAt: 5_000_000 });
  expect(stage.stored).toBeNull();
  const staging = createAuthStage({ channel: "staging" });
  await expect(staging.auth.devSignIn("a@example.com", "A")).rejects.toMatchObject({ code: "dev_disabled" });
});

test("sends tokens only to https URLs, or to this computer in development", () => {
  expect(isAllowedEndpoint("https://id.example/token", "production")).not.toBeNull();
  expect(isAllowedEndpoint("http://localhost:9000/token", "development")).not.toBeNull();
  // The exception for this computer applies to development builds alone, and an address that can't
  // be parsed gives null instead of an error.
  for (const address of ["http://localhost:9000/token", "ftp://id.example", "", null]) {
    expect(isAllowedEndpoint(address, "staging")).toBeNull();
  }
});
