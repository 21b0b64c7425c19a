import { parseArgs } from "node:util";
import type { AuthMode } from "./kernel/service.ts";
import { startService } from "./server.ts";
import { warmUp } from "./warm-up.ts";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    auth: { type: "string", default: process.env.ZQ_SERVICE_AUTH ?? "dev" },
    seed: { type: "string" },
    clock: { type: "string" },
    state: { type: "string" },
  },
});
const port = Number(positionals[0] ?? process.env.ZQ_SERVICE_PORT ?? 8000);
const { origin, control, close } = await startService({
  port,
  size: "large",
  stateFile: values.state,
  authMode: values.auth as AuthMode,
  ...(values.seed && { seed: values.seed }),
  ...(values.clock && { clock: values.clock }),
}).catch((error) => {
  if (error.code !== "EADDRINUSE") throw error;
  console.error(`Another program uses port ${port}, which Zanquill needs.`);
  process.exit(1);
});
console.log(`Sample service on ${origin}`);
// "disconnect": whoever started it has ended.
for (const end of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"])
  process.on(end, () => close().then(() => process.exit()));
process.send?.("listening");
await warmUp(control);
