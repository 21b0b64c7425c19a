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
  const [, method, path, effect, body] =
    /^(?:([A-Z]+) )?(\/\S*) (slow|silent|\d{3})(?: (.+))?$/.exec(text) ?? [];
  if (!path) return undefined;
  if (effect === "slow") return { method, path, delayMs: SLOW_MS };
  if (effect === "silent") return { method, path, silent: true };
  return { method, path, status: Number(effect), body };
}

/** Whether the fault makes responses late or drops them, instead of changing them. */
export const delaysResponse = ({ status }: Fault) => status === undefined;

export function matchesRequest({ method, path }: Fault, request: Request): boolean {
  const [, requestPath] = new URL(request.url()).pathname.split(/^\/api\/v1(?=\/)/);
  if (!requestPath || (method && method !== request.method())) return false;
  return path.endsWith("*") ? requestPath.startsWith(path.slice(0, -1)) : requestPath === path;
}
