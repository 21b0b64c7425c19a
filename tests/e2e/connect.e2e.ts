/*
 * Follows the whole sign-in against a local service: the application starts with a deep link,
 * drops its connection and signs in again, all observed through the same page.
 */
import { expect, onTestFinished, test } from "vitest";
import { startService } from "#service/server.ts";
import { launch } from "./launch.ts";

test("after giving consent, a deep link leads back to the open window", async () => {
  const service = await startService({ port: 0 });
  // Registered right after the start, so the service is closed even if a later step fails.
  onTestFinished(service.close);
  const { page, close } = await launch({
    service: service.origin,
    args: ["zanquill-dev://open?path=%2Fintegrations"],
  });
  onTestFinished(close);
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await page.getByRole("button", { name: "Manage Amazon Seller Account" }).click();
  await page.getByRole("button", { name: "Disconnect" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Disconnect" }).click();

  await page.getByRole("button", { name: "Sign in with Amazon" }).click();
  await page.getByText("connected. Checking the connection now…").waitFor();
  // The query may disappear later than the message appears, so this polls.
  await expect.poll(() => new URL(page.url()).search).toBe("");
});
