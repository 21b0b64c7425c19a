import { createHmac, timingSafeEqual } from "node:crypto";

/** The key that signs all tokens. It's fixed, so that sessions survive a restart. It only protects sample data. */
const SIGNING_KEY = "zanquill sample service";

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const createSignature = (text: string) => createHmac("sha256", SIGNING_KEY).update(text).digest();

export interface Claims {
  use: "access" | "refresh" | "id";
  sub: string;
  email: string;
  name?: string | undefined;
  /** The ID of the session that this token belongs to. */
  sid: string;
  iat: number;
  exp: number;
  [claim: string]: unknown;
}

export function signToken(claims: Claims): string {
  const text = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(claims)}`;
  return `${text}.${createSignature(text).toString("base64url")}`;
}

/** Returns the claims if the signature is valid, the token is meant for this use, and it hasn't expired. */
export function verifyToken(token: string, use: Claims["use"]): Claims | undefined {
  const [header, body, signaturePart, ...rest] = token.split(".");
  if (!header || !body || !signaturePart || rest.length) return undefined;
  const actualSignature = Buffer.from(signaturePart, "base64url");
  const expectedSignature = createSignature(`${header}.${body}`);
  if (
    actualSignature.length !== expectedSignature.length ||
    !timingSafeEqual(actualSignature, expectedSignature)
  )
    return undefined;
  const claims = JSON.parse(Buffer.from(body, "base64url").toString()) as Claims;
  return claims.use === use && claims.exp * 1000 > Date.now() ? claims : undefined;
}
