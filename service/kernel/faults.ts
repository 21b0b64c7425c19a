import { setTimeout as sleep } from "node:timers/promises";
import { z } from "zod";

/** A fault on demand. Without `status` and `silent` the path is only slow. */
export const faultSchema = z.object({
  /** The path below /api/v1 (or from the root); a "*" at its end stands for any rest. */
  path: z.string().startsWith("/"),
  method: z.string().optional(),
  delayMs: z.number().min(0).default(0),
  status: z.number().int().min(200).max(599).optional(),
  body: z.unknown().optional(),
  headers: z.record(z.string(), z.string()).default({}),
  /** Never answers. */
  silent: z.boolean().default(false),
  /** Carries the request out first and then loses its answer. */
  afterwards: z.boolean().default(false),
  /** How many requests it hits; all when left out. */
  times: z.number().int().positive().optional(),
});
type Fault = z.input<typeof faultSchema>;

export function createFaults() {
  let faults: z.output<typeof faultSchema>[] = [];

  const take = (method: string, path: string) => {
    const short = path.replace(/^\/api\/v1(?=\/)/, "");
    const fault = faults.find(
      (it) =>
        (!it.method || it.method === method) &&
        [path, short].some((p) =>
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
    /** Gives the answer, spoilt when a fault is set for the request; nothing when there is to be none. */
    async spoil(request: Request, answer: () => Promise<Response>): Promise<Response | undefined> {
      const fault = take(request.method, new URL(request.url).pathname);
      if (!fault) return answer();
      await sleep(fault.delayMs);
      if (fault.afterwards) await answer();
      if (fault.silent) return undefined;
      if (fault.status === undefined) return answer();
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
