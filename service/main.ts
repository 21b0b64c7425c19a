import { parseArgs } from "node:util";
import type { AuthMode } from "./kernel/service.ts";
import { startService } from "./server.ts";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    auth: { type: "string", default: process.env.ZQ_SERVICE_AUTH ?? "dev" },
    seed: { type: "string" },
    clock: { type: "string" },
    state: { type: "string" },
  },
});
const { origin, close } = await startService({
  port: Number(positionals[0] ?? process.env.ZQ_SERVICE_PORT ?? 8000),
  size: "large",
  stateFile: values.state,
  authMode: values.auth as AuthMode,
  ...(values.seed && { seed: values.seed }),
  ...(values.clock && { clock: values.clock }),
});
console.log(`Sample service on ${origin}`);
for (const signal of ["SIGINT", "SIGTERM"] as const) process.once(signal, () => void close());
