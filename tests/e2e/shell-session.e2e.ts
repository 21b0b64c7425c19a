/*
 * Tests how a session is stored and ended, using a private message bus and key store instead of
 * the user's own. Before each test, the setup starts the bus, unlocks the key store on it and then
 * starts the service. The resulting environment goes to every launch, so that the application
 * finds this bus and the script that acts as the browser. Restarts share one data folder, which is
 * what lets a session survive.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { PEOPLE } from "#service/kernel/service.ts";
import { type RunningService, startService } from "#service/server.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import { type LaunchedApp, launch } from "./launch.ts";

declare const zanquill: ZanquillBridge;

/**
 * `which` only succeeds if it finds both programs.
 */
const hasKeyring = spawnSync("which", ["dbus-daemon", "gnome-keyring-daemon"]).status === 0;

let folder: string;
let service: RunningService;
let bus: ChildProcess;
let env: NodeJS.ProcessEnv;
let app: LaunchedApp | undefined;

/** Starts a desktop session with an unlocked key store, and a browser that signs in immediately. */
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "zq-session-"));
  mkdirSync(join(folder, "page"));
  writeFileSync(join(folder, "page/index.html"), "<!doctype html><h1>Page</h1>");
  // Submits the email on the authorization page, and simply fetches any other address.
  const browserScript = `fetch(process.argv[1], process.argv[1].includes("/authorize") ?
    { method: "POST", body: new URLSearchParams({ email: "${PEOPLE.owner.email}" }) } : {})`;
  const browser = join(folder, "browser");
  writeFileSync(browser, `#!/bin/sh\nexec "${process.execPath}" -e '${browserScript}' "$1"\n`, {
    mode: 0o755,
  });

  // `--nofork` keeps the daemon a child of this process, so that `bus.kill()` reaches it. Its
  // first output is the address that clients need.
  bus = spawn("dbus-daemon", ["--session", "--print-address", "--nofork"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const [address] = await once(bus.stdout!, "data");
  // The key store also keeps its files in the temporary folder, because `XDG_DATA_HOME` points
  // there.
  const sessionEnv = { XDG_DATA_HOME: folder, DBUS_SESSION_BUS_ADDRESS: String(address).trim() };
  env = { ...sessionEnv, BROWSER: browser, XDG_CURRENT_DESKTOP: "" };
  // The password is read from the standard input.
  spawnSync("gnome-keyring-daemon", ["--unlock", "--components=secrets"], {
    input: "secret",
    env: { ...process.env, ...sessionEnv },
    stdio: ["pipe", "ignore", "ignore"],
  });
  service = await startService({ port: 0, authMode: "oidc" });
});
afterEach(async () => {
  // The application closes while the service and the bus are still available.
  await app?.close();
  app = undefined;
  await service.close();
  bus.kill();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

async function start() {
  // The name is fixed, so a second start within a test finds the data of the first.
  const userData = join(folder, "user");
  app = await launch({ service: service.origin, pageFolder: join(folder, "page"), userData, env });
  return app.page;
}

const getAuthState = () => app!.page.evaluate(() => zanquill.auth.state());
/** Returns the status of a request that needs the session, or the name of its error. */
const sendRequest = () =>
  app!.page.evaluate(
    (url) =>
      zanquill.api.request({ method: "GET", url }).then(
        ({ status }) => status,
        (error: Error) => error.name,
      ),
    `${service.origin}/api/v1/me`,
  );

test.skipIf(!hasKeyring)(
  "a session survives restarts and network errors, and signing out ends it everywhere",
  async () => {
    // The token has to be refreshed immediately.
    service.control.configure({ accessSeconds: 1 });
    const page = await start();
    expect(await page.evaluate(() => zanquill.auth.signIn("login"))).toMatchObject({
      ok: true,
      state: { email: PEOPLE.owner.email },
    });
    expect(await sendRequest()).toBe(200);

    const port = Number(new URL(service.origin).port);
    // With the service gone, the token can't be refreshed, and the request fails before it has a
    // status.
    await service.close();
    expect(await sendRequest()).toBe("AuthError");
    await app!.close();
    await start();
    // A restart without a network must not sign the user out. Only requests fail until the service
    // is back.
    await expect.poll(getAuthState).toMatchObject({ signedIn: true });
    expect(await sendRequest()).toBe("AuthError");
    // The same port keeps the application's address valid, and the assignment lets the cleanup
    // close this service.
    service = await startService({ port, authMode: "oidc" });
    expect(await sendRequest()).toBe(200);

    await app!.page.evaluate(() => zanquill.auth.signOut());
    // The service is reachable again, so 401 means that the request was sent without a valid
    // session.
    expect(await sendRequest()).toBe(401);
    expect(existsSync(join(folder, "user/session.bin"))).toBe(false);
    await app!.close();
    await start();
    expect(await getAuthState()).toMatchObject({ signedIn: false });
  },
);
