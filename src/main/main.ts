import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import { Channels } from "#shared/channels.ts";
import type { PageBridge, Shell } from "#shell/contract.ts";
import { ActivityTracker } from "./activity.ts";
import { type Inflight, proxyApiRequest } from "./api-proxy.ts";
import { WindowAppearance } from "./appearance.ts";
import { AuthManager } from "./auth.ts";
import { buildConfig } from "./build-config.ts";
import { desktopUserAgent, withUserAgent } from "./client-id.ts";
import { protocolAction } from "./deeplink-scheme.ts";
import { registerIpc } from "./ipc.ts";
import { jsonFile } from "./json-file.ts";
import { APP_USER_MODEL_ID, COPYRIGHT, WEBSITE } from "./maker.ts";
import { menuTemplate } from "./menu.ts";
import { APP_ORIGIN, APP_SCHEME, appHandler, IMAGE_HOSTS, rendererCsp } from "./protocol.ts";
import { deepLinkFromArgv, hardenContents, isSafeExternalUrl, originOf, parseDeepLink } from "./security.ts";
import { TokenStore } from "./token-store.ts";
import { PolicyManager } from "./update-policy.ts";
import { createUpdateManager } from "./updater.ts";
import { MainWindow } from "./window.ts";
import { watchWrites } from "./writes.ts";

export type HostSetup = {
  shell: Shell;
  bridge: PageBridge;
  /** The folder of the built page. */
  pages: string;
};

const POLICY_TIMEOUT_MS = 15_000;

/**
 * Runs the program: everything of the host is made here, and given what it needs. Gives the session; null when
 * another instance runs already.
 */
export async function startHost({ shell, bridge, pages }: HostSetup): Promise<AuthManager | null> {
  const { app } = shell;
  const { channel, apiBaseUrl, deepLinkScheme, loopbackPorts } = buildConfig;
  const isDev = channel === "development";
  const devServerUrl = (isDev && process.env.ZQ_DEV_SERVER_URL) || null;
  const devOrigin = devServerUrl && originOf(devServerUrl);
  const trustedOrigins = new Set([APP_ORIGIN, ...(devOrigin ? [devOrigin] : [])]);
  const channelLabel = { production: "", staging: " (Staging)", development: " (Development)" }[channel];
  const title = `Zanquill${channelLabel}`;
  const userData = app.path("userData");

  shell.session.registerPrivilegedScheme(APP_SCHEME);
  if (process.platform === "win32") {
    app.setAppUserModelId(APP_USER_MODEL_ID + (channel === "production" ? "" : `.${channel}`));
  }
  if (!(await app.requestSingleInstanceLock())) {
    app.quit();
    return null;
  }

  const writes = watchWrites(fetch);
  const apiFetch = withUserAgent(writes.call, desktopUserAgent(app.version, process.platform, channel));
  const inflight: Inflight = new Map();
  const activity = new ActivityTracker();
  const appearance = new WindowAppearance(join(userData, "appearance.json"));
  const auth = new AuthManager({
    apiBaseUrl,
    channel,
    loopbackPorts,
    store: new TokenStore(join(userData, "session.bin"), shell.protectedStorage),
    apiFetch,
    openExternal: shell.openExternal,
  });
  const window = new MainWindow({
    shell,
    title,
    url: devServerUrl ?? `${APP_ORIGIN}/`,
    bridge,
    isDev,
    appearance,
    inflight,
  });

  const openExternalSafely = (url: string) => {
    if (isSafeExternalUrl(url)) shell.openExternal(url).catch(() => {});
  };
  const handleDeepLink = (link: string | undefined) => {
    const message = link && parseDeepLink(link, deepLinkScheme);
    if (message) window.navigate(message);
  };
  const showAbout = () => {
    window.show();
    window.navigate({ path: "/settings/about" });
  };

  app.on("second-instance", (argv) => {
    handleDeepLink(deepLinkFromArgv(argv, deepLinkScheme));
    window.show();
  });
  app.on("open-url", (event, url) => {
    event.preventDefault();
    handleDeepLink(url);
  });
  app.on("web-contents-created", (contents) => hardenContents(contents, devOrigin, openExternalSafely));
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin") app.quit();
  });
  app.on("activate", () => {
    if (!window.current) window.open();
  });
  app.on("will-quit", (event) => event.waitUntil(writes.settled().then(() => auth.stored())));

  await app.whenReady();

  const scheme = protocolAction({
    packaged: app.packaged,
    defaultApp: app.defaultApp,
    execPath: app.execPath,
    appPath: process.argv[1] && resolve(process.argv[1]),
    platform: process.platform,
    env: process.env,
  });
  if (scheme.action === "register") app.setAsDefaultProtocolClient(deepLinkScheme, scheme.command);
  else if (app.isDefaultProtocolClient(deepLinkScheme)) app.removeAsDefaultProtocolClient(deepLinkScheme);

  app.setAboutPanel({ name: title, version: app.version, copyright: COPYRIGHT, website: WEBSITE });

  const csp = rendererCsp(devOrigin);
  shell.session.handleScheme(APP_SCHEME, appHandler(pages, csp));
  shell.session.allowImageHosts(IMAGE_HOSTS);
  if (devOrigin) shell.session.overrideHeaders(devOrigin, { "Content-Security-Policy": csp });
  shell.session.setPermissionHandler((permission) => permission === "clipboard-sanitized-write");
  shell.session.setDownloadHandler(({ filename }) => ({ title: "Save export", defaultPath: filename }));

  const updates = createUpdateManager(buildConfig, {
    updater: shell.updater,
    packaged: app.packaged,
    version: app.version,
    platform: process.platform,
    userData,
    temp: app.path("temp"),
    configured: !app.packaged || existsSync(join(app.path("resources"), "app-update.yml")),
    busy: () => activity.busy(),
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
    enabled: app.packaged && !isDev,
    store: jsonFile(join(userData, "update-policy.json")),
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
    mainWindow: () => window.current,
    showWindow: () => window.show(),
    sendNavigate: (message) => window.navigate(message),
  });

  let wasSignedIn = false;
  auth.onChange((state) => {
    window.send(Channels.authChanged, state);
    if (state.signedIn && !wasSignedIn) policy.refresh();
    wasSignedIn = state.signedIn;
  });

  shell.setApplicationMenu(
    menuTemplate({
      navigate: (message) => window.navigate(message),
      checkForUpdates() {
        showAbout();
        updates.check();
      },
      openExternal: openExternalSafely,
      reloadWindow: () => window.reload(),
      isDev,
    }),
  );

  await appearance.load();
  window.open();
  auth.restore().catch(() => {});
  policy.start();
  handleDeepLink(deepLinkFromArgv(app.argv, deepLinkScheme));
  updates.start();
  return auth;
}
