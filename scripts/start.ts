/** Opens the application and signs in to the sample service. */
import { ensureBrowser } from "./lib/browser.ts";
import { hasDisplay, startVirtualDisplay } from "./lib/display.ts";
import { exitIfRunning } from "./lib/exit-if-running.ts";
import { buildPage, hasPage } from "./lib/page-build.ts";
import { ensureService, LAST_USER_FILE, SERVICE, waitForService } from "./lib/sample-service.ts";

const SCREENSHOT = "dist/zanquill.png";

ensureBrowser();
if (hasDisplay()) await exitIfRunning();
process.env.ZQ_SIGN_IN = LAST_USER_FILE;
await ensureService();
// If the page has been built before, open the window immediately, and check at the same time whether the page
// is up to date.
if (hasDisplay() && hasPage() && !process.env.ZQ_API_ORIGIN) process.env.ZQ_CHECK_PAGE = "1";
else await buildPage();

if (hasDisplay()) {
  await import("./run-host.ts");
} else {
  console.log("There is no display, so Zanquill opens on a virtual one.");
  const { launch } = await import("../tests/e2e/launch.ts");
  await waitForService();
  const { display, stop } = await startVirtualDisplay();
  try {
    const { page, close } = await launch({
      service: process.env.ZQ_API_ORIGIN ?? SERVICE.origin,
      headed: true,
      env: { DISPLAY: display },
    });
    await page.getByRole("main").waitFor();
    await page.waitForTimeout(2000);
    await page.screenshot({ path: SCREENSHOT });
    await close();
  } finally {
    stop();
  }
  console.log(`It works. There is a screenshot of the window in ${SCREENSHOT}.`);
  process.exit();
}
