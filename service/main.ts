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
  waitUntilReady: (url) => preparation.waitUntilReady(url),
  authMode: values.auth as AuthMode,
  ...(values.seed && { seed: values.seed }),
  ...(values.clock && { clock: values.clock }),
}).catch((error) => {
  if (error.code !== "EADDRINUSE") throw error;
  console.error(`Zanquill needs port ${port}, but another program is using it.`);
  process.exit(1);
});
console.log(`Sample service on ${origin}`);
const shutDown = () => close().then(() => process.exit());
// "disconnect" means that the parent process has ended. If it ended before this line, the message below fails.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP", "disconnect"]) process.on(signal, shutDown);
process.send?.("listening", (failure: Error | null) => failure && shutDown());
if (values.watched) {
  // The watcher doesn't forward "disconnect". But it shares its stdin with this process, and stdin closes when the
  // process that started the watcher ends.
  const watcherPid = process.ppid;
  // If the watcher has already ended, the parent is now a system process, which must keep running.
  process.stdin.on("end", () => process.ppid === watcherPid && process.kill(watcherPid)).resume();
}
const preparation = warmUp(control);
