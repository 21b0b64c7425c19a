/*
 * Checks signing in, staying signed in and signing out, with a new service and a new application
 * for each test. Most tests open the application with a deep link or with a script that stands in
 * for the user's browser, then follow the address or the visible page. Tests that restart the
 * application or the service assign the new one to the shared variables, because the cleanup
 * closes whatever these hold at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, expect, test } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import { type RunningService, startService } from "#service/server.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { type LaunchedApp, launch } from "./launch.ts";

declare const zanquill: ZanquillBridge;

const { email, name } = PEOPLE.analyst;

/**
 * Shared by all the tests in this file and removed after the last one, so files in it need
 * different names unless they may be overwritten.
 */
const folder = mkdtempSync(join(tmpdir(), "zq-browser-"));
let service: RunningService;
let app: LaunchedApp | undefined;

beforeEach(async () => {
  service = await startService({ port: 0 });
});
afterEach(async () => {
  // The application closes first, while its service still runs. Resetting `app` keeps a later test
  // that fails before its launch from closing this one again.
  await app?.close();
  app = undefined;
  await service.close();
});
afterAll(() => rmSync(folder, { recursive: true }));

/** Opens the application with a link to one of its pages, and signs in. */
async function openSignedIn(path: string) {
  // The path is encoded as a whole, so that its own query stays part of the `path` parameter:
  // `/leads?stage=new` becomes `%2Fleads%3Fstage%3Dnew`.
  const link = `zanquill-dev://open?path=${encodeURIComponent(path)}`;
  app = await launch({ service: service.origin, args: [link] });
  const { page } = app;
  const waitForAddress = (address: string) => page.waitForURL((url) => url.pathname + url.search === address);

  // Nobody is signed in yet, so the link first leads to the login page, which keeps the path in
  // `next`.
  await waitForAddress(`/login?next=${encodeURIComponent(path)}`);
  await page.getByText("Use a different demo name or email").click();
  await page.getByLabel("Name").fill(name);
  await page.getByLabel("Email").fill(email);
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await waitForAddress(path);
  return { page, waitForAddress };
}

test("signing in leads to the linked page, reloading and going back work, and old URLs redirect", async () => {
  const { page, waitForAddress } = await openSignedIn("/leads?stage=new");
  await page.getByRole("link", { name: "Inventory", exact: true }).click();
  await waitForAddress("/inventory");
  await page.reload();
  await page.getByRole("main").waitFor();
  // Checks the address again once the reloaded page is there, because a redirect could have
  // followed the reload.
  await waitForAddress("/inventory");
  await page.goBack();
  await waitForAddress("/leads?stage=new");

  // `location.assign` loads a new document, so the old address is handled by a fresh start of the
  // page.
  await page.evaluate(() => location.assign("/finder"));
  await waitForAddress("/keepa");
  await page.evaluate(() => location.assign("/auth/callback"));
  await page.getByRole("heading", { name: /^Nothing here/ }).waitFor();
});

test("a user whose session ends returns to the same page after signing in", async () => {
  const { page, waitForAddress } = await openSignedIn("/leads?stage=new");
  // Only one request for `/me` fails. The reload uses it up, and signing in again works normally.
  service.control.fault({ path: "/me", status: 401, times: 1 });
  await page.reload();
  await waitForAddress("/login?next=%2Fleads%3Fstage%3Dnew");
  await page.getByText("Your session expired").waitFor();
  await page.getByRole("button", { name: "Continue in demo mode" }).click();
  await waitForAddress("/leads?stage=new");
  await page.getByRole("heading", { name: "Leads" }).waitFor();
});

test("a user who is removed from a workspace continues in another one", async () => {
  const { page } = await openSignedIn("/leads");
  const { id } = WORKSPACES.setup;
  // The key contains the email, so the choice of workspace is stored for each user separately.
  const key = `zq.desktop.org.v1:${email}`;
  // Wait for this workspace, because it replaces the stored one when it has loaded.
  await page.getByText(WORKSPACES.live.name).first().waitFor();
  await page.evaluate(([key, workspace]) => localStorage.setItem(key, workspace), [key, id] as const);
  await page.reload();
  // The stored workspace is used after a reload while the user is still a member of it.
  await page.getByText(WORKSPACES.setup.name).first().waitFor();

  // Without members, the workspace is no longer available to this user, although its id is still
  // stored.
  service.control.service.workspaces.get(id)!.members.clear();
  await page.reload();
  await page.getByText(WORKSPACES.live.name).first().waitFor();
  // The stored id has to be replaced too, or each later start would ask for the lost workspace
  // again.
  expect(await page.evaluate((key) => localStorage.getItem(key), key)).toBe(WORKSPACES.live.id);
});

test("signs in the last user at the next start, or the owner after a sign-out", async () => {
  // Each launch gets the same file, which carries the last user from one start to the next.
  const env = { ZQ_SIGN_IN: join(folder, "signed-in.json") };
  async function restartAndGetEmail() {
    // Close the previous application before `app` is overwritten, because the cleanup only knows
    // the latest one.
    await app?.close();
    app = await launch({ service: service.origin, env });
    return (await app.page.evaluate(() => zanquill.auth.state())).email;
  }
  // The file doesn't exist at the first start, so the owner is signed in.
  expect(await restartAndGetEmail()).toBe(PEOPLE.owner.email);
  await app!.page.evaluate(([email, name]) => zanquill.auth.devSignIn(email, name), [email, name] as const);
  expect(await restartAndGetEmail()).toBe(email);
  await app!.page.evaluate(() => zanquill.auth.signOut());
  expect(await restartAndGetEmail()).toBe(PEOPLE.owner.email);
});

/** Returns an environment whose browser signs this person in automatically. */
function createBrowserEnv(person: { email: string; name: string }): NodeJS.ProcessEnv {
  // The JSON ends up inside single quotes in a shell script, so neither value may contain a single
  // quote.
  const form = JSON.stringify(person);
  const submit = `fetch(process.argv[1], { method: "POST", body: new URLSearchParams(${form}) })`;
  const browser = join(folder, "browser");
  // The script receives the address to open as `$1`. Node is started with `-e` and has no script
  // file, so the address is `process.argv[1]` there.
  writeFileSync(browser, `#!/bin/sh\nexec "${process.execPath}" -e '${submit}' "$1"\n`, { mode: 0o755 });
  return { BROWSER: browser, XDG_CURRENT_DESKTOP: "" };
}

test("stays signed in without a network, and continues when it's back", async () => {
  // These tokens are so short-lived that every request refreshes them, as if a night had passed.
  service.control.configure({ authMode: "oidc", accessSeconds: 30 });
  const link = "zanquill-dev://open?path=%2Fresearch%3Fq%3Dbottle";
  app = await launch({ service: service.origin, args: [link], env: createBrowserEnv(PEOPLE.analyst) });
  const { page } = app;
  await page.getByRole("button", { name: "Continue to sign in" }).click();
  const search = page.getByRole("button", { name: "Search Amazon" });
  await search.waitFor();

  await service.close();
  await search.click();
  await page.getByText("Can't reach Zanquill").waitFor();
  // The new service needs the old port, because the running application keeps using the address it
  // was launched with.
  service = await startService({ port: Number(new URL(service.origin).port), authMode: "oidc" });
  await page.getByRole("button", { name: "Try again" }).click();
  await page.getByRole("heading", { name: /results? for “bottle”/ }).waitFor();
});

test("a new account gets the name that was entered, and signing out returns to the start page", async () => {
  service.control.configure({ authMode: "oidc" });
  // The identity provider has no real name for this person, only an id.
  const env = createBrowserEnv({ email: "ada@example.com", name: "user_2abc99xyz" });
  app = await launch({ service: service.origin, env });
  const { page } = app;
  await page.getByRole("link", { name: "Create an account" }).click();
  await page.getByLabel("Your name").fill("Ada Lovelace");
  await page.getByLabel("Email").fill("ada@example.com");
  await page.getByRole("button", { name: "Create account" }).click();
  // The name from the form has to win over the id that the identity provider sends.
  await page.getByText("Ada Lovelace").first().waitFor();

  await page.getByRole("button", { name: "Account and workspace menu" }).click();
  await page.getByRole("menuitem", { name: "Sign out" }).click();
  await page.getByRole("button", { name: "Continue to sign in" }).waitFor();
  // The start page is reached without a leftover query, such as a `next` path.
  expect(new URL(page.url()).search).toBe("");
});
