import { userDataFolder } from "#shell/chromium/app.ts";
import { handOver } from "#shell/chromium/instance-lock.ts";
import packageJson from "../../package.json" with { type: "json" };

/**
 * Exits if the application is already open. If it is closing, this waits until it has closed. Call this
 * before anything else: a new build would delete files that the window still uses, and the window's service
 * stops when it closes.
 */
export async function leaveToOpenWindow(): Promise<void> {
  const folder = process.env.ZQ_USER_DATA ?? userDataFolder(packageJson.productName);
  if (!(await handOver(folder, process.argv.slice(2)))) return;
  console.log("Zanquill is already open.");
  process.exit();
}
