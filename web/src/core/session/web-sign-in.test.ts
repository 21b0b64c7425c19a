/*
 * Runs the sign-in callback against a stored transaction and a fake token endpoint, then checks
 * the error or the session that comes out. Both the callback's query and the endpoint's answer
 * vary, so that each check in the callback fails in turn.
 */
import { beforeEach, expect, test } from "vitest";
import { completeSignInCallback, sessionFromTokens } from "./web-sign-in.ts";

/**
 * The claims are turned into UTF-8 bytes first, because `readJwtClaims` decodes UTF-8 and "ë"
 * would otherwise be garbled.
 */
const createToken = (claims: object) =>
  `h.${btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(claims))))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "")}.s`;

const SOURCE = { tokenUrl: "https://id.example/token", clientId: "page", logoutUrl: null };

// Each completion removes the transaction, so every test needs a new one.
beforeEach(() => {
  const transaction = {
    ...SOURCE,
    state: "s1",
    verifier: "v1",
    nonce: "n1",
    redirectUri: "r",
    next: "//evil",
  };
  sessionStorage.setItem("zq.oidc.tx.v1", JSON.stringify(transaction));
});

const complete = (query: string, answer: object = {}, status = 200) =>
  completeSignInCallback(new URLSearchParams(query), {
    now: 1000,
    fetch: async () => Response.json(answer, { status }),
  });

// The first case also has a valid state and code, which shows that an error takes precedence.
// "toString" must not find the method that every object inherits.
test.each([
  [
    "error=access_denied&state=s1&code=c",
    {},
    "idp_error",
    "You cancelled sign-in, or the sign-in service denied access.",
  ],
  ["error=odd&error_description=Broken", {}, "idp_error", "Broken"],
  ["error=toString", {}, "idp_error", "Sign-in didn't complete."],
  ["state=other&code=c", {}, "state_mismatch", undefined],
  ["state=s1", {}, "missing_code", undefined],
  ["state=s1&code=c", { error_description: "Code used" }, "token_exchange_failed", "Code used"],
  [
    "state=s1&code=c",
    { access_token: "t", id_token: createToken({ nonce: "n2" }) },
    "nonce_mismatch",
    undefined,
  ],
])("the callback %s with the response %j fails with %s", async (query, answer, code, message) => {
  await expect(complete(query, answer)).rejects.toMatchObject({ code, ...(message && { message }) });
  // Even the right state fails now, because the failed attempt used up the transaction.
  await expect(complete("state=s1&code=c")).rejects.toMatchObject({ code: "state_mismatch" });
});

test("a completed sign-in returns the session and a safe path to continue", async () => {
  const id_token = createToken({ nonce: "n1", email: "zoë@example.com", name: "Zoë" });
  const { session, next } = await complete("state=s1&code=c", {
    access_token: "t",
    id_token,
    expires_in: 60,
  });
  expect(session).toMatchObject({ email: "zoë@example.com", name: "Zoë", expiresAt: 61_000 });
  expect(next).toBe("/");
});

test("without a lifetime, the session ends when the token expires", () => {
  // A lifetime of 0 doesn't count, so `exp` decides: 90 seconds become 90,000 ms.
  const answer = { access_token: createToken({ exp: 90, username: "ada@example.com" }), expires_in: 0 };
  expect(sessionFromTokens(answer, { ...SOURCE, now: 0 })).toMatchObject({
    expiresAt: 90_000,
    email: "ada@example.com",
  });
});
