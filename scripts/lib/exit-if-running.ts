import { getUserDataFolder } from "#shell/chromium/app.ts";
import { passToRunningInstance } from "#shell/chromium/instance-lock.ts";
import packageJson from "../../package.json" with { type: "json" };

/**
 * Exits if the application is already open. If the application is closing, waits until it has closed. Call
 * this before anything else. A new build would delete files that the window still uses, and a service that
 * belongs to a closing window is about to stop.
 */
export async function exitIfRunning(): Promise<void> {
  const folder = process.env.ZQ_USER_DATA ?? getUserDataFolder(packageJson.productName);
  if (!(await passToRunningInstance(folder, process.argv.slice(2)))) return;
  console.log("Zanquill is already open.");
  process.exit();
}
