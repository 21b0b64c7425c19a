import { userDataFolder } from "#shell/chromium/app.ts";
import { handOver } from "#shell/chromium/instance-lock.ts";
import packageJson from "../../package.json" with { type: "json" };

/**
 * Ends this start where a window is open already, and waits for one that is closing. It comes before all else: a new
 * build would take that window's files away, and its service ends with it.
 */
export async function leaveToOpenWindow(): Promise<void> {
  const folder = process.env.ZQ_USER_DATA ?? userDataFolder(packageJson.productName);
  if (!(await handOver(folder, process.argv.slice(2)))) return;
  console.log("Zanquill is open already.");
  process.exit();
}
