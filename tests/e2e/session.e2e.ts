import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { type RunningService, startService } from "#service/server.ts";
import { type Launched, launch } from "./launch.ts";

const { email, name } = PEOPLE.analyst;

let service: RunningService;
let app: Launched | undefined;

beforeEach(async () => {
  service = await startService({ port: 0 });
});
afterEach(async () => {
  await app?.close();
  app = undefined;
  await service.close();
});

/** Opens the application by a link to a page of it and signs in there. */
async function openSignedIn(path: string) {
  const link = `zanquill-dev://open?path=${encodeURIComponent(path)}`;
  app = await launch({ service: service.origin, args: [link] });
  const { page } = app;
  const isAt = (address: string) => page.waitForURL((url) => url.pathname + url.search === address);

  await isAt(`/login?next=${encodeURIComponent(path)}`);
  await page.getByText("Use a different demo name or email").click();
  await page.getByLabel("Name").fill(name);
  await page.getByLabel("Email").fill(email);
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await isAt(path);
  return { page, isAt };
}

test("a link to a page survives signing in, reloading and going back; old addresses still work", async () => {
  const { page, isAt } = await openSignedIn("/leads?stage=new");
  await page.getByRole("link", { name: "Inventory", exact: true }).click();
  await isAt("/inventory");
  await page.reload();
  await page.getByRole("main").waitFor();
  await isAt("/inventory");
  await page.goBack();
  await isAt("/leads?stage=new");

  await page.evaluate(() => location.assign("/finder"));
  await isAt("/keepa");
  await page.evaluate(() => location.assign("/auth/callback"));
  await page.getByRole("heading", { name: /^Nothing here/ }).waitFor();
});

test("who is signed out in the middle of work comes back to it", async () => {
  const { page, isAt } = await openSignedIn("/leads?stage=new");
  service.control.fault({ path: "/me", status: 401, times: 1 });
  await page.reload();
  await isAt("/login?next=%2Fleads%3Fstage%3Dnew");
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await isAt("/leads?stage=new");
  await page.getByRole("heading", { name: "Leads" }).waitFor();
});

test("who is removed from a workspace goes on in another one", async () => {
  const { page } = await openSignedIn("/leads");
  const { id } = WORKSPACES.setup;
  await page.evaluate((workspace) => localStorage.setItem("zq.desktop.org.v1", workspace), id);
  await page.reload();
  await page.getByText(WORKSPACES.setup.name).first().waitFor();

  service.control.service.workspaces.get(id)!.members.clear();
  await page.reload();
  await page.getByText(WORKSPACES.live.name).first().waitFor();
  expect(await page.evaluate(() => localStorage.getItem("zq.desktop.org.v1"))).toBeNull();
});

test("a new account gets the name typed in the application, and signing out leads back to the start", async () => {
  service.control.configure({ authMode: "oidc" });
  // The person in the browser, whom the identity provider knows by an identifier only.
  const form = JSON.stringify({ email: "ada@example.com", name: "user_2abc99xyz" });
  const submit = `fetch(process.argv[1], { method: "POST", body: new URLSearchParams(${form}) })`;
  const folder = mkdtempSync(join(tmpdir(), "zq-browser-"));
  const browser = join(folder, "browser");
  writeFileSync(browser, `#!/bin/sh\nexec "${process.execPath}" -e '${submit}' "$1"\n`, { mode: 0o755 });

  app = await launch({ service: service.origin, env: { BROWSER: browser, XDG_CURRENT_DESKTOP: "" } });
  const { page } = app;
  await page.getByRole("link", { name: "Create an account" }).click();
  await page.getByLabel("Your name").fill("Ada Lovelace");
  await page.getByLabel("Email").fill("ada@example.com");
  await page.getByRole("button", { name: "Create account" }).click();
  await page.getByText("Ada Lovelace").first().waitFor();

  await page.getByRole("button", { name: "Account and workspace menu" }).click();
  await page.getByRole("menuitem", { name: "Sign out" }).click();
  await page.getByRole("button", { name: "Continue to sign in" }).waitFor();
  expect(new URL(page.url()).search).toBe("");
  rmSync(folder, { recursive: true });
});
