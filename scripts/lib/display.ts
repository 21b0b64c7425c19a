import { spawn } from "node:child_process";
import { once } from "node:events";
import { giveUp, hasTool, installTools } from "./system.ts";

export const hasDisplay = () =>
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** Starts a display that nobody sees, and gives its name and how to end it. */
export async function virtualDisplay(...options: string[]): Promise<{ display: string; end(): void }> {
  if (!hasTool("Xvfb") && !installTools("xvfb"))
    giveUp("A computer without a display needs Xvfb: install the package xvfb and start again.");
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", "1440x900x24", "-nolisten", "tcp", ...options],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe"],
    },
  );
  const [number] = await once(server.stdio[3]!, "data");
  return { display: `:${String(number).trim()}`, end: () => server.kill() };
}
