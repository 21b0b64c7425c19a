/*
 * Creates the main process's services and connects them through callbacks. Requests from `auth`,
 * the policy and the page's handlers share `apiFetch`, which is built on the write tracker. State
 * changes of the session and the updates go to the page through `window.send`. Listeners and
 * handlers are registered before anything starts, so early changes aren't missed.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { Channels } from "#shared/channels.ts";
import { type NavigateMessage, NavigateSchema } from "#shared/ipc.ts";
import { openJsonFile } from "#shared/json-file.ts";
import type { Shell } from "#shell/contract.ts";
import { ActivityTracker } from "./activity.ts";
import { type InflightRequests, proxyApiRequest } from "./api-proxy.ts";
import type { WindowAppearance } from "./appearance.ts";
import { AuthManager } from "./auth.ts";
import { buildConfig } from "./build-config.ts";
import { registerIpc } from "./ipc.ts";
import { TokenStore } from "./token-store.ts";
import { PolicyManager } from "./update-policy.ts";
import { createUpdateManager } from "./updater.ts";
import { desktopUserAgent, type HttpCall, withUserAgent } from "./user-agent.ts";
import type { MainWindow } from "./window.ts";
import { trackWrites } from "./writes.ts";

const POLICY_TIMEOUT_MS = 15_000;

interface ServicesSetup {
  shell: Shell;
  window: MainWindow;
  appearance: WindowAppearance;
  inflight: InflightRequests;
  trustedOrigins: ReadonlySet<string>;
  fetch: HttpCall;
}

export interface Services {
  auth: AuthManager;
  /** Opens one of the application's pages, as soon as the window has loaded. */
  sendNavigate(message: NavigateMessage): void;
  openUpdatesPage(): void;
}

/** Starts the session, the updates and everything else that the page can call. */
export function startServices({
  shell,
  window,
  appearance,
  inflight,
  trustedOrigins,
  fetch,
}: ServicesSetup): Services {
  const { app } = shell;
  const { channel, apiBaseUrl, loopbackPorts } = buildConfig;
  const userData = app.getPath("userData");

  // The tracker wraps the network call first and the user agent goes around it, so requests
  // through `apiFetch` are tracked too.
  const writes = trackWrites(fetch);
  const apiFetch = withUserAgent(writes.fetch, desktopUserAgent(app.version, process.platform, channel));
  const activity = new ActivityTracker();
  // `waitForWrites` is a hoisted function declaration, so it can be passed here before its
  // definition.
  const auth = new AuthManager({
    apiBaseUrl,
    channel,
    loopbackPorts,
    store: new TokenStore(join(userData, "session.bin"), shell.protectedStorage),
    apiFetch,
    waitForWrites,
    openExternal: shell.openExternal,
  });
  /** Waits for the page's writes, including those that are still waiting for a token. */
  async function waitForWrites() {
    // The order matters: a call that still waits for a token hasn't reached `writes` yet, so
    // asking `writes` first could finish too early.
    await activity.waitUntilIdle();
    await writes.waitUntilSettled();
  }
  async function finishWork() {
    await waitForWrites();
    await auth.waitUntilStored();
  }
  app.on("will-quit", (event) => event.waitUntil(finishWork()));

  const sendNavigate = (message: NavigateMessage) => {
    // A message that doesn't match the schema leaves `data` undefined and is dropped without an
    // error.
    const { data } = NavigateSchema.safeParse(message);
    if (data) window.navigate(data);
  };
  const showAbout = () => {
    window.show();
    sendNavigate({ path: "/settings/about" });
  };

  // An unpackaged application counts as configured, while a packaged one needs `app-update.yml` in
  // its resources.
  const updates = createUpdateManager(buildConfig, {
    updater: shell.updater,
    isPackaged: app.isPackaged,
    version: app.version,
    platform: process.platform,
    userData,
    temp: app.getPath("temp"),
    isConfigured: !app.isPackaged || existsSync(join(app.getPath("resources"), "app-update.yml")),
    getBusyReason: () => activity.getBusyReason(),
    onState: (state) => window.send(Channels.updatesChanged, state),
    notifyReady(version) {
      if (!shell.notifications.isSupported()) return;
      shell.notifications.show({
        title: "Zanquill update ready",
        body: `Restart Zanquill to install version ${version}.`,
        onClick: showAbout,
      });
    },
  });

  const policy = new PolicyManager({
    currentVersion: app.version,
    enabled: app.isPackaged && channel !== "development",
    store: openJsonFile(join(userData, "update-policy.json")),
    // Returns null when nobody is signed in or the server answers 401. Any other status except 200
    // throws, for example "policy: HTTP 503", as does a body that isn't JSON.
    async fetchPolicy() {
      if (!auth.state.signedIn) return null;
      const { status, body } = await proxyApiRequest(
        {
          method: "GET",
          url: `${apiBaseUrl}/api/v1/desktop/policy`,
          headers: { accept: "application/json" },
        },
        { apiBaseUrl, auth, apiFetch, timeoutMs: POLICY_TIMEOUT_MS },
      );
      if (status === 401) return null;
      if (status !== 200) throw new Error(`policy: HTTP ${status}`);
      return JSON.parse(new TextDecoder().decode(body));
    },
    // The updates get the decision before the window comes to the front.
    onChange(decision) {
      updates.setPolicy(decision);
      if (decision.required) window.show();
    },
  });

  registerIpc({
    shell,
    config: buildConfig,
    trustedOrigins,
    auth,
    apiFetch,
    inflight,
    activity,
    policy,
    updates,
    appearance,
    // A function rather than a value, so that handlers get the window that is current at the time
    // of the call.
    mainWindow: () => window.current,
    showWindow: () => window.show(),
    sendNavigate,
  });

  // Remembers the previous state, so that the policy is refreshed on the change to signed in and
  // not on each further change while signed in.
  let wasSignedIn = false;
  auth.onChange((state) => {
    window.send(Channels.authChanged, state);
    if (state.signedIn && !wasSignedIn) policy.refresh();
    wasSignedIn = state.signedIn;
  });

  // Runs after `onChange` is set, so a restored session reaches the page and refreshes the policy.
  // The empty handler keeps a failure from becoming an unhandled rejection. The policy and the
  // updates start without waiting for it.
  auth.restore().catch(() => {});
  policy.start();
  updates.start();
  return {
    auth,
    sendNavigate,
    // Shows the page before the check starts, so the user can follow its progress there.
    openUpdatesPage() {
      showAbout();
      updates.check();
    },
  };
}
