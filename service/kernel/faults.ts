import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";

/** A simulated fault. Without `status` or `silent`, it only delays the response. */
export const faultSchema = z.object({
  /** The path, with or without "/api/v1". A "*" at the end matches anything. */
  path: z.string().startsWith("/"),
  method: z.string().optional(),
  delayMs: z.number().min(0).default(0),
  status: z.number().int().min(200).max(599).optional(),
  body: z.unknown().optional(),
  headers: z.record(z.string(), z.string()).default({}),
  /** Never sends a response. */
  silent: z.boolean().default(false),
  /** If true, the service carries out the request before the fault applies, as if only the response got lost. */
  afterwards: z.boolean().default(false),
  /** How many requests the fault affects. All of them by default. */
  times: z.number().int().positive().optional(),
});
type Fault = z.input<typeof faultSchema>;
type ParsedFault = z.output<typeof faultSchema>;

function matchesFault(fault: ParsedFault, method: string, path: string): boolean {
  if (fault.method && fault.method !== method) return false;
  const paths = [path, path.replace(/^\/api\/v1(?=\/)/, "")];
  if (!fault.path.endsWith("*")) return paths.includes(fault.path);
  const prefix = fault.path.slice(0, -1);
  return paths.some((it) => it.startsWith(prefix));
}

export function createFaults() {
  let faults: ParsedFault[] = [];

  const takeFault = (method: string, path: string) => {
    const fault = faults.find((it) => matchesFault(it, method, path));
    if (fault?.times && --fault.times === 0) faults = faults.filter((it) => it !== fault);
    return fault;
  };

  return {
    add: (fault: Fault) => void faults.push(faultSchema.parse(fault)),
    clear: () => {
      faults = [];
    },
    /** Answers a request, or applies the fault set for it. Returns nothing if the fault drops the response. */
    async applyTo(request: Request, respond: () => Promise<Response>): Promise<Response | undefined> {
      const fault = takeFault(request.method, new URL(request.url).pathname);
      if (!fault) return respond();
      await sleep(fault.delayMs);
      if (fault.afterwards) await respond();
      if (fault.silent) return undefined;
      if (fault.status === undefined) return respond();
      const text =
        typeof fault.body === "string" ? fault.body : JSON.stringify(fault.body ?? { detail: null });
      const headers = { "content-type": "application/json", ...fault.headers };
      return new Response([204, 205, 304].includes(fault.status) ? null : text, {
        status: fault.status,
        headers,
      });
    },
  };
}
