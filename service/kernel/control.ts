import { z } from "zod";
import { faultSchema } from "./faults.ts";
import { rejectRequest } from "./refusal.ts";
import { createService, type Service, type ServiceOptions, serializeState } from "./service.ts";
import type { SerializedState } from "./store.ts";
import { setSwitches } from "./switches.ts";
import { setTokens } from "./tokens.ts";

const settingsSchema = z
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
const commandSchemas = {
  /** Makes matching requests slow, makes them fail, or drops their responses. */
  fault: faultSchema,
  clearFaults: z.unknown(),
  /** Stops the clock at this time. */
  setTime: z.union([z.string(), z.number()]),
  /** Moves the clock forward by this many milliseconds. */
  advance: z.number(),
  configure: settingsSchema,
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
type CommandSchemas = typeof commandSchemas;

export type Control = {
  [Name in keyof CommandSchemas]: (argument?: z.input<CommandSchemas[Name]>) => void;
} & {
  readonly service: Service;
};

export function createControl(options: ServiceOptions, savedState?: SerializedState): Control {
  let service = createService(options, savedState);
  return {
    get service() {
      return service;
    },
    fault: (fault) => service.faults.add(faultSchema.parse(fault)),
    clearFaults: () => service.faults.clear(),
    setTime: (moment) => service.clock.stopAt(commandSchemas.setTime.parse(moment)),
    advance: (ms) => service.clock.advance(commandSchemas.advance.parse(ms)),
    configure: (changes) => void Object.assign(service, settingsSchema.parse(changes)),
    flip: (changes) => setSwitches(service.switches, commandSchemas.flip.parse(changes)),
    setTokens: (left) => {
      for (const workspace of service.workspaces.values())
        setTokens(workspace, commandSchemas.setTokens.parse(left));
    },
    restart: () => {
      serializeState(service, "all");
      service = createService(options, new Map(service.store.serialized), service.clock);
    },
    reset: () => {
      service = createService(options);
    },
  };
}

/** Runs the command of POST /__control/<name>. The body is its argument, as JSON. */
export async function runCommand(control: Control, request: Request): Promise<Response> {
  const name = new URL(request.url).pathname.split("/")[2] ?? "";
  if (request.method !== "POST" || !Object.hasOwn(commandSchemas, name))
    rejectRequest(404, `No such order: ${name}`);
  // Keeps other websites out: their pages need a CORS preflight to send JSON, and the service never approves one.
  if (!request.headers.get("content-type")?.startsWith("application/json")) rejectRequest(415, "Send JSON");
  const argument = await request.json();
  try {
    (control[name as keyof CommandSchemas] as (argument: unknown) => void)(argument);
  } catch (error) {
    rejectRequest(422, error instanceof Error ? error.message : String(error));
  }
  return new Response(null, { status: 204 });
}
