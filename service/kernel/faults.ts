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

export function createFaults() {
  let faults: z.output<typeof faultSchema>[] = [];

  const takeFault = (method: string, path: string) => {
    const shortPath = path.replace(/^\/api\/v1(?=\/)/, "");
    const fault = faults.find(
      (it) =>
        (!it.method || it.method === method) &&
        [path, shortPath].some((p) =>
          it.path.endsWith("*") ? p.startsWith(it.path.slice(0, -1)) : p === it.path,
        ),
    );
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
