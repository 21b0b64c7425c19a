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
    watched: { type: "boolean" },
  },
});
const port = Number(positionals[0] ?? process.env.ZQ_SERVICE_PORT ?? 8000);
const { origin, control, close } = await startService({
  port,
  size: "large",
  stateFile: values.state,
  turnOf: (url) => warming.turnOf(url),
  authMode: values.auth as AuthMode,
  ...(values.seed && { seed: values.seed }),
  ...(values.clock && { clock: values.clock }),
}).catch((error) => {
  if (error.code !== "EADDRINUSE") throw error;
  console.error(`Another program uses port ${port}, which Zanquill needs.`);
  process.exit(1);
});
console.log(`Sample service on ${origin}`);
const end = () => close().then(() => process.exit());
// "disconnect": whoever started it has ended. That may have happened already.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"]) process.on(signal, end);
process.send?.("listening", (failure: Error | null) => failure && end());
if (values.watched) {
  // The watcher passes no "disconnect" on, but its input, which is ours too, ends with whoever started it.
  const watcher = process.ppid;
  // Once the watcher has gone, the parent is a process of the system.
  process.stdin.on("end", () => process.ppid === watcher && process.kill(watcher)).resume();
}
const warming = warmUp(control);
