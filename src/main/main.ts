/*
 * Starts the application: takes the single-instance lock, connects the app events, sets up the
 * session and menu, opens the window, and then imports and starts the services. The window opens
 * before the services exist, so whatever needs them awaits the shared `services` promise, which is
 * resolved near the end. Early links and menu actions therefore wait instead of getting lost. The
 * window, the appearance and the in-flight map are created here and passed to the services, so
 * both sides work with the same objects.
 */
import { join, resolve } from "node:path";
import { APP_USER_MODEL_ID, COPYRIGHT, WEBSITE } from "#shared/company.ts";
import type { NavigateMessage } from "#shared/ipc.ts";
import type { PageBridge, Shell } from "#shell/contract.ts";
import type { InflightRequests } from "./api-proxy.ts";
import { WindowAppearance } from "./appearance.ts";
import type { AuthManager } from "./auth.ts";
import { buildConfig } from "./build-config.ts";
import { protocolAction } from "./deeplink-scheme.ts";
import { menuTemplate } from "./menu.ts";
import { APP_ORIGIN, APP_SCHEME, createAppHandler, IMAGE_HOSTS, rendererCsp } from "./protocol.ts";
import { deepLinkFromArgv, hardenContents, isSafeExternalUrl, originOf, parseDeepLink } from "./security.ts";
import type { Services } from "./services.ts";
import type { HttpCall } from "./user-agent.ts";
import { MainWindow } from "./window.ts";

interface HostSetup {
  shell: Shell;
  bridge: PageBridge;
  /** The folder with the built page. */
  pageFolder: string;
  /** Sends all requests of the host. */
  fetch?: HttpCall;
}

/**
 * Starts the application. Opens the window first, and loads the services while the page starts. Returns the
 * session, or null if the application is already running.
 */
export async function startHost({
  shell,
  bridge,
  pageFolder,
  fetch = globalThis.fetch,
}: HostSetup): Promise<AuthManager | null> {
  const { app } = shell;
  const { channel, deepLinkScheme } = buildConfig;
  const isDev = channel === "development";
  // Only development builds read the variable. `|| null` also turns false and an empty value into
  // null, so that the `??` for the window's URL falls back to the built page.
  const devServerUrl = (isDev && process.env.ZQ_DEV_SERVER_URL) || null;
  const devOrigin = devServerUrl && originOf(devServerUrl);
  const trustedOrigins = new Set([APP_ORIGIN, ...(devOrigin ? [devOrigin] : [])]);
  const channelLabel = { production: "", staging: " (Staging)", development: " (Development)" }[channel];
  const title = `Zanquill${channelLabel}`;

  shell.session.registerPrivilegedScheme(APP_SCHEME);
  if (process.platform === "win32") {
    // Channels other than production get a suffix, such as ".staging", so Windows treats them as
    // separate applications in the taskbar.
    app.setAppUserModelId(APP_USER_MODEL_ID + (channel === "production" ? "" : `.${channel}`));
  }
  // Asked before any window or service is created, so a second process ends here without side
  // effects on them.
  if (!(await app.requestSingleInstanceLock())) {
    app.quit();
    return null;
  }

  const services = Promise.withResolvers<Services>();
  const inflight: InflightRequests = new Map();
  const appearance = new WindowAppearance(join(app.getPath("userData"), "appearance.json"));
  const window = new MainWindow({
    shell,
    title,
    url: devServerUrl ?? `${APP_ORIGIN}/`,
    bridge,
    isDev,
    appearance,
    inflight,
  });

  // Drops unsuitable URLs and ignores a failed open, because the callers don't wait for a result.
  const openExternalSafely = (url: string) => {
    if (isSafeExternalUrl(url)) shell.openExternal(url).catch(() => {});
  };
  const navigate = async (message: NavigateMessage) => (await services.promise).sendNavigate(message);
  const handleDeepLink = (link: string | undefined) => {
    const message = link && parseDeepLink(link, deepLinkScheme);
    if (message) navigate(message);
  };

  // `argv` belongs to the second process, so a link opened while the application runs arrives
  // here. The window is shown even without a link.
  app.on("second-instance", (argv) => {
    handleDeepLink(deepLinkFromArgv(argv, deepLinkScheme));
    window.show();
  });
  // macOS delivers links through this event and not in `argv`. It is connected before `whenReady`,
  // so a link that launches the application isn't missed.
  app.on("open-url", (event, url) => {
    event.preventDefault();
    handleDeepLink(url);
  });
  // Has to be connected before `window.open()`, so that it also covers the main window's contents.
  app.on("web-contents-created", (contents) => hardenContents(contents, devOrigin, openExternalSafely));
  // On macOS, applications usually keep running without a window, and "activate" opens a new one.
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin") app.quit();
  });
  app.on("activate", () => {
    if (!window.current) window.open();
  });

  await app.whenReady();

  const registration = protocolAction({
    isPackaged: app.isPackaged,
    defaultApp: app.defaultApp,
    execPath: app.execPath,
    appPath: process.argv[1] && resolve(process.argv[1]),
    platform: process.platform,
    env: process.env,
  });
  // Any other action removes an existing registration, but only if this application is the current
  // default.
  if (registration.action === "register")
    app.setAsDefaultProtocolClient(deepLinkScheme, registration.command);
  else if (app.isDefaultProtocolClient(deepLinkScheme)) app.removeAsDefaultProtocolClient(deepLinkScheme);

  app.setAboutPanel({ name: title, version: app.version, copyright: COPYRIGHT, website: WEBSITE });

  const csp = rendererCsp(devOrigin);
  const serve = createAppHandler(pageFolder, csp);
  shell.session.handleScheme(APP_SCHEME, async (url, isDocument) => {
    // Holds back the files of the built page until the services run. A page from the development
    // server doesn't pass through here.
    await services.promise;
    return serve(url, isDocument);
  });
  shell.session.allowImageHosts(IMAGE_HOSTS);
  // The development server sends its own headers, so the policy that `createAppHandler` receives
  // for the built page is set here for that origin.
  if (devOrigin) shell.session.overrideHeaders(devOrigin, { "Content-Security-Policy": csp });
  shell.session.setPermissionHandler((permission) => permission === "clipboard-sanitized-write");
  shell.session.setDownloadHandler(({ filename }) => ({ title: "Save export", defaultPath: filename }));

  shell.setApplicationMenu(
    menuTemplate({
      navigate,
      checkForUpdates: async () => (await services.promise).openUpdatesPage(),
      openExternal: openExternalSafely,
      reloadWindow: () => window.reload(),
      isDev,
    }),
  );

  // Comes before `open`, so the stored appearance is loaded by the time the window is created.
  appearance.load();
  window.open();

  const { startServices } = await import("./services.ts");
  const startedServices = startServices({
    shell,
    window,
    appearance,
    inflight,
    trustedOrigins,
    fetch,
  });
  services.resolve(startedServices);
  // Handles a link from this process's own command line.
  handleDeepLink(deepLinkFromArgv(app.argv, deepLinkScheme));
  return startedServices.auth;
}
