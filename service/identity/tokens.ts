import { createHmac, timingSafeEqual } from "node:crypto";

/** The key that signs all tokens. It's fixed, so that sessions survive a restart. It only protects sample data. */
const KEY = "zanquill sample service";

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const signature = (text: string) => createHmac("sha256", KEY).update(text).digest();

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

export function sign(claims: Claims): string {
  const text = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(claims)}`;
  return `${text}.${signature(text).toString("base64url")}`;
}

/** Returns the claims if the signature is valid, the token is meant for this use, and it hasn't expired. */
export function verify(token: string, use: Claims["use"]): Claims | undefined {
  const [head, body, mark, ...rest] = token.split(".");
  if (!head || !body || !mark || rest.length) return undefined;
  const given = Buffer.from(mark, "base64url");
  const right = signature(`${head}.${body}`);
  if (given.length !== right.length || !timingSafeEqual(given, right)) return undefined;
  const claims = JSON.parse(Buffer.from(body, "base64url").toString()) as Claims;
  return claims.use === use && claims.exp * 1000 > Date.now() ? claims : undefined;
}
