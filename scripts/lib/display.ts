/*
 * Detects a display from the platform and environment, and can start Xvfb as a virtual one.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { exitWithError, hasTool, installTools } from "./system.ts";

export const hasDisplay = () =>
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** Starts a virtual display. Returns its name, and a function that stops it. */
export async function startVirtualDisplay(): Promise<{ display: string; stop(): void }> {
  if (!hasTool("Xvfb") && !installTools("xvfb"))
    exitWithError("Without a display, this needs Xvfb. Install the package xvfb and try again.");
  const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1440x900x24", "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  // Xvfb picks a free number and writes it to descriptor 3 once it accepts connections, so waiting
  // for it also waits for the display. `99\n` becomes `:99`.
  const [displayNumber] = await once(server.stdio[3]!, "data");
  return { display: `:${String(displayNumber).trim()}`, stop: () => server.kill() };
}
