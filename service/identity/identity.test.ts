/*
 * Tests sign-in over HTTP against a running service in OIDC mode. Most tests get a code with
 * requestCode, trade it for tokens with exchangeCode, and then use fetchMe and renewTokens to see
 * whether the session still works. All tests share one service, but each requests its own codes,
 * so ending a session in one doesn't affect the others.
 */
import { createHash } from "node:crypto";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type RunningService, startService } from "../server.ts";

/**
 * The authorize request carries only the SHA-256 hash of this value, and the token request sends
 * the value itself, so the server can match the two.
 */
const VERIFIER = "a".repeat(64);
const REDIRECT = "http://localhost:47615/callback";

let service: RunningService;
beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is why requests are built from service.origin.
  service = await startService({ port: 0, authMode: "oidc" });
});
afterAll(() => service.close());

const createQuery = (changes: Record<string, string> = {}) =>
  new URLSearchParams({
    response_type: "code",
    client_id: "zanquill-desktop",
    redirect_uri: REDIRECT,
    state: "the state",
    nonce: "the nonce",
    code_challenge: createHash("sha256").update(VERIFIER).digest("base64url"),
    code_challenge_method: "S256",
    ...changes,
  });

/**
 * Redirects aren't followed, because the tests read the location header and nothing listens at the
 * callback URL.
 */
const postForm = (path: string, form: Record<string, string>) =>
  fetch(service.origin + path, { method: "POST", body: new URLSearchParams(form), redirect: "manual" });

async function requestCode(
  path = "authorize",
  person: Record<string, string> = { email: "admin@zanquill.example" },
) {
  const response = await postForm(`/oauth/${path}?${createQuery()}`, person);
  // Without a redirect, the placeholder URL has no state, so the next check fails clearly instead
  // of the URL parser throwing.
  const callbackUrl = new URL(response.headers.get("location") ?? "about:blank");
  expect(callbackUrl.searchParams.get("state")).toBe("the state");
  return callbackUrl.searchParams.get("code")!;
}

const exchangeCode = (code: string, changes: Record<string, string> = {}) =>
  postForm("/oauth/token", {
    grant_type: "authorization_code",
    client_id: "zanquill-desktop",
    code,
    redirect_uri: REDIRECT,
    code_verifier: VERIFIER,
    ...changes,
  });

const renewTokens = (refresh_token: string) =>
  postForm("/oauth/token", { grant_type: "refresh_token", client_id: "zanquill-desktop", refresh_token });

const fetchMe = (token: string) =>
  fetch(`${service.origin}/api/v1/me`, { headers: { authorization: `Bearer ${token}` } });

test("exchanges a code for tokens once, and puts the nonce in the ID token", async () => {
  const code = await requestCode();
  const tokens = await (await exchangeCode(code)).json();
  // The second of the token's three parts is its payload, as base64url JSON.
  const identity = JSON.parse(Buffer.from(tokens.id_token.split(".")[1], "base64url").toString());
  expect(identity).toMatchObject({
    nonce: "the nonce",
    email: "admin@zanquill.example",
    name: "Mateo Alvarez",
  });
  expect(await (await fetchMe(tokens.access_token)).json()).toMatchObject({ role: "admin" });
  // A refresh token must not work as an access token.
  expect((await fetchMe(tokens.refresh_token)).status).toBe(401);
  expect((await exchangeCode(code)).status).toBe(400);
});

// Each row changes one field of an otherwise valid exchange, so the status can only come from that
// field.
test.for([
  ["another client", { client_id: "other" }, 401],
  ["another redirect URL", { redirect_uri: "http://localhost:47616/callback" }, 400],
  ["a wrong code verifier", { code_verifier: "b".repeat(64) }, 400],
] as const)("refuses to exchange a code for %s", async ([, changes, status]) => {
  expect((await exchangeCode(await requestCode(), changes)).status).toBe(status);
});

test.for<Record<string, string>>([
  { redirect_uri: "https://elsewhere.example/callback" },
  { client_id: "other" },
])("never redirects to an unknown URL or client: %o", async (changes) => {
  const response = await postForm(`/oauth/authorize?${createQuery(changes)}`, {
    email: "admin@zanquill.example",
  });
  // The missing location matters as much as the status: an error must not be sent to an address
  // that isn't registered.
  expect([response.status, response.headers.get("location")]).toEqual([400, null]);
});

test("refresh tokens rotate, and reusing an old one ends the session", async () => {
  const first = await (await exchangeCode(await requestCode())).json();
  const second = await (await renewTokens(first.refresh_token)).json();
  // Using the first token again is still accepted here, while its successor hasn't been used. A
  // client that lost the response can therefore retry.
  const repeated = await (await renewTokens(first.refresh_token)).json();
  expect(repeated.refresh_token).toBeTruthy();
  const third = await (await renewTokens(second.refresh_token)).json();
  // By now the second token has been used, so this repeat is refused and also ends the session.
  // The two checks below depend on it running first.
  expect((await renewTokens(first.refresh_token)).status).toBe(400);
  expect((await renewTokens(third.refresh_token)).status).toBe(400);
  expect((await fetchMe(third.access_token)).status).toBe(401);
});

test("revoking a refresh token ends the whole session", async () => {
  const tokens = await (await exchangeCode(await requestCode())).json();
  await postForm("/oauth/revoke", { token: tokens.refresh_token, client_id: "zanquill-desktop" });
  expect((await renewTokens(tokens.refresh_token)).status).toBe(400);
  // The access token has to stop working at once, although only the refresh token was revoked.
  expect((await fetchMe(tokens.access_token)).status).toBe(401);
});

// Signing up takes the same query and returns the same kind of code as authorizing, so the usual
// exchange follows.
test("someone who signs up owns an empty workspace and sees no others", async () => {
  const code = await requestCode("signup", { email: "ana@shop.example", name: "Ana Sousa" });
  const { access_token } = await (await exchangeCode(code)).json();
  const record = await (await fetchMe(access_token)).json();
  expect(record).toMatchObject({ display_name: "Ana Sousa", role: "owner", data_mode: "setup" });
  expect(record.organizations).toHaveLength(1);
});
