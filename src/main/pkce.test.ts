/*
 * Checks the PKCE pair and the claims reader with valid and invalid input.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { createPkcePair, decodeJwtClaims } from "./pkce.ts";

test("the challenge is the hash of the verifier", () => {
  const { verifier, challenge } = createPkcePair();
  // 48 bytes make 64 base64url characters (48 / 3 × 4), without padding.
  expect(verifier).toMatch(/^[\w-]{64}$/);
  expect(challenge).toBe(createHash("sha256").update(verifier).digest("base64url"));
});

test("reads the claims of a token, and returns none for invalid tokens", () => {
  const claims = Buffer.from('{"name":"Zoë"}').toString("base64url");
  expect(decodeJwtClaims(`x.${claims}.y`)).toEqual({ name: "Zoë" });
  // The last payload is valid JSON, but `null` holds no claims.
  for (const token of [undefined, "opaque", "a.bm90IGpzb24.c", `a.${btoa("null")}.c`]) {
    expect(decodeJwtClaims(token)).toEqual({});
  }
});
