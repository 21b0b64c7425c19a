import { z } from "zod";
import { faultSchema } from "./faults.ts";
import { refuse } from "./refusal.ts";
import { createService, type Service, type ServiceOptions, writeState } from "./service.ts";
import type { Written } from "./store.ts";
import { flip } from "./switches.ts";
import { setTokens } from "./tokens.ts";

const settings = z
  .object({
    authMode: z.enum(["dev", "oidc"]),
    signupEnabled: z.boolean(),
    requireMfa: z.boolean(),
    accessSeconds: z.number().int().positive(),
    policy: z.object({
      minimum_version: z.string().nullable(),
      force_security_update: z.boolean(),
      scope: z.enum(["everyone", "pilot", "none"]),
    }),
  })
  .partial()
  .strict();

/**
 * The commands for a running service, with their arguments. Tests call them directly, and other processes use POST
 * /__control/<name>.
 */
const orders = {
  /** Makes matching requests slow, makes them fail, or drops their responses. */
  fault: faultSchema,
  clearFaults: z.unknown(),
  /** Stops the clock at this time. */
  setTime: z.union([z.string(), z.number()]),
  /** Moves the clock forward by this many milliseconds. */
  advance: z.number(),
  configure: settings,
  /**
   * Sets switches to one position, or to several positions, one after another: `{ amazon: ["accepted", "throttled"] }`.
   */
  flip: z.record(z.string(), z.union([z.string(), z.array(z.string()).min(1)])),
  /** Sets the Keepa token balance of every workspace. */
  setTokens: z.number().min(0),
  /** Reloads the saved state, as a new process would. The clock keeps its time. */
  restart: z.unknown(),
  /** Returns to the original sample data. */
  reset: z.unknown(),
};
type Orders = typeof orders;

export type Control = { [Name in keyof Orders]: (argument?: z.input<Orders[Name]>) => void } & {
  readonly service: Service;
};

export function createControl(options: ServiceOptions, written?: Written): Control {
  let service = createService(options, written);
  return {
    get service() {
      return service;
    },
    fault: (fault) => service.faults.add(faultSchema.parse(fault)),
    clearFaults: () => service.faults.clear(),
    setTime: (moment) => service.clock.set(orders.setTime.parse(moment)),
    advance: (ms) => service.clock.advance(orders.advance.parse(ms)),
    configure: (changes) => void Object.assign(service, settings.parse(changes)),
    flip: (changes) => flip(service.switches, orders.flip.parse(changes)),
    setTokens: (left) => {
      for (const workspace of service.workspaces.values()) setTokens(workspace, orders.setTokens.parse(left));
    },
    restart: () => {
      writeState(service, "all");
      service = createService(options, new Map(service.store.written), service.clock);
    },
    reset: () => {
      service = createService(options);
    },
  };
}

/** Runs the command of POST /__control/<name>. The body is its argument, as JSON. */
export async function obey(control: Control, request: Request): Promise<Response> {
  const name = new URL(request.url).pathname.split("/")[2] ?? "";
  if (request.method !== "POST" || !Object.hasOwn(orders, name)) refuse(404, `No such order: ${name}`);
  // Keeps other websites out: their pages need a CORS preflight to send JSON, and the service never approves one.
  if (!request.headers.get("content-type")?.startsWith("application/json")) refuse(415, "Send JSON");
  const argument = await request.json();
  try {
    (control[name as keyof Orders] as (argument: unknown) => void)(argument);
  } catch (error) {
    refuse(422, error instanceof Error ? error.message : String(error));
  }
  return new Response(null, { status: 204 });
}
