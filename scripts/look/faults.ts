import type { Request } from "playwright-core";

const SLOW_MS = 3000;

export interface Fault {
  method?: string;
  path: string;
  status?: number;
  body?: string;
  delayMs?: number;
  silent?: boolean;
}

/** Parses a fault, such as "/leads 500", "POST /leads 409 {…}", "/keepa/* slow" or "/leads silent". */
export function parseFault(text: string): Fault | undefined {
  const [, method, path, how, body] =
    /^(?:([A-Z]+) )?(\/\S*) (slow|silent|\d{3})(?: (.+))?$/.exec(text) ?? [];
  if (!path) return undefined;
  if (how === "slow") return { method, path, delayMs: SLOW_MS };
  if (how === "silent") return { method, path, silent: true };
  return { method, path, status: Number(how), body };
}

export function isHitBy({ method, path }: Fault, request: Request): boolean {
  const [, asked] = new URL(request.url()).pathname.split(/^\/api\/v1(?=\/)/);
  if (!asked || (method && method !== request.method())) return false;
  return path.endsWith("*") ? asked.startsWith(path.slice(0, -1)) : asked === path;
}
