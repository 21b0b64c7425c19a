import { createHash, randomBytes } from "node:crypto";

export const randomToken = (bytes: number) => randomBytes(bytes).toString("base64url");

export function createPkcePair() {
  const verifier = randomToken(48);
  return { verifier, challenge: createHash("sha256").update(verifier).digest("base64url") };
}

/** Reads a JSON Web Token without verifying it. Returns no claims if it is invalid. */
export function decodeJwtClaims(token: string | undefined): Record<string, unknown> {
  try {
    const claims = JSON.parse(Buffer.from(token?.split(".")[1] ?? "", "base64url").toString());
    return typeof claims === "object" && claims !== null ? claims : {};
  } catch {
    return {};
  }
}
