/*
 * Builds the shell that the application talks to, by wiring its parts together around one `App`
 * and one `Requests` object. The session's setters store their values in `requests` or in local
 * variables, and `createWindow` passes both on to each new window. The scheme, handlers,
 * permissions and menu are therefore best set before the first window opens. Dialogs and
 * notifications have no window of their own and go through an existing one.
 */
import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import type { MenuItem, Shell, ShellSession, WindowOptions } from "../contract.ts";
import { App, type AppOptions } from "./app.ts";
import { Downloads } from "./downloads.ts";
import { HostIpc } from "./host-ipc.ts";
import { runInstaller } from "./installer.ts";
import { type ParsedMenu, parseMenu } from "./menu.ts";
import { createProtectedStorage } from "./protected-storage.ts";
import { Requests } from "./requests.ts";
import { openExternal } from "./system-links.ts";
import { Updater } from "./updater.ts";
import { BrowserWindow } from "./window.ts";

interface ChromiumShellOptions extends AppOptions {
  /** The path of the installed browser. */
  browser: string;
  headless: boolean;
  /** Opens a debugging port for tests. */
  debuggable: boolean;
}

/** The permissions that pages can get, by their names on the web. The browser denies all others. */
const PERMISSIONS: Record<string, Protocol.Browser.PermissionType> = {
  "clipboard-sanitized-write": "clipboardSanitizedWrite",
  "clipboard-read": "clipboardReadWrite",
  notifications: "notifications",
  geolocation: "geolocation",
  microphone: "audioCapture",
  camera: "videoCapture",
  midi: "midi",
  "local-fonts": "localFonts",
  "idle-detection": "idleDetection",
  "display-capture": "displayCapture",
};

/** A desktop shell that uses an installed Chromium, Chrome or Edge for its window. */
export function createChromiumShell(options: ChromiumShellOptions): Shell {
  const { browser: executable, headless, debuggable } = options;
  const app = new App(options);
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const)
    process.on(signal, () => app.handleSignal(signal));
  const requests = new Requests();
  const ipc = new HostIpc(requests);
  const downloads = new Downloads();
  // A window receives the values that these two variables have when it's created. The setters
  // below assign new values instead of changing the old ones, so windows that are already open
  // keep what they got.
  let menu: ParsedMenu = { pageMenus: [], actions: [] };
  let permissions: Protocol.Browser.PermissionType[] = [];

  const session: ShellSession = {
    registerPrivilegedScheme(scheme) {
      requests.scheme = scheme;
    },
    // There is one handler for the whole shell, so the scheme is ignored and a second call
    // replaces the first handler.
    handleScheme(_scheme, handler) {
      requests.schemeHandler = handler;
    },
    // An entry here does more than add headers: `Requests` also uses the map's keys as the list of
    // other origins that pages may load from. An origin with an empty set of headers is therefore
    // still allowed.
    overrideHeaders: (origin, headers) => requests.headersByOrigin.set(origin, headers),
    allowImageHosts(hosts) {
      requests.imageHosts = hosts;
    },
    setPermissionHandler(isGranted) {
      // Asks `isGranted` once for each known name, at the time of this call, and not when a page
      // requests the permission.
      const grantedEntries = Object.entries(PERMISSIONS).filter(([name]) => isGranted(name));
      permissions = grantedEntries.map(([, type]) => type);
    },
    // Does nothing, because the browser shows its own save dialog, and that dialog's title can't be changed.
    setDownloadHandler() {},
    waitForDownload: (url) => downloads.waitForDownload(url),
  };

  function createWindow(windowOptions: WindowOptions) {
    const window: BrowserWindow = new BrowserWindow(
      {
        browser: { executable, profile: join(app.getPath("userData"), "browser"), headless, debuggable },
        requests,
        downloads,
        ipc,
        menu,
        permissions,
        onPageCreated: (contents) => app.emit("web-contents-created", contents),
      },
      windowOptions,
    );
    app.windows.add(window);
    // `app.windows` also decides which window shows the about box and notifications, so the
    // application has to learn about closed windows.
    window.on("closed", () => app.handleWindowClosed(window));
    // A page can refuse to unload, for example to keep unsaved work. Its window then stays open,
    // so the quit in progress must be cancelled too.
    window.contents.on("unload-prevented", () => app.cancelQuit());
    return window;
  }

  function showAbout() {
    const { name, version, copyright, website } = app.about;
    const detail = [`Version ${version}`, copyright, website].join("\n");
    const box = { title: `About ${name}`, message: name, detail, buttons: ["OK"], defaultId: 0, cancelId: 0 };
    // Uses the window that was added first among those in the set. Without a window, nothing is
    // shown.
    [...app.windows][0]?.showMessageBox({ type: "info", ...box });
  }

  return {
    app,
    ipc,
    session,
    dialog: { showMessageBox: (window, box) => (window as BrowserWindow).showMessageBox(box) },
    notifications: {
      // Notifications are sent through a window, so they are supported only while one is open.
      isSupported: () => app.windows.size > 0,
      show: (notification) => [...app.windows][0]?.notify(notification),
    },
    protectedStorage: createProtectedStorage(app.name),
    updater: new Updater({
      app,
      platform: process.platform,
      fetch,
      // Adds the application's own path, which the updater doesn't know.
      runInstaller: (file, options) => runInstaller(file, app.execPath, options),
    }),
    createWindow,
    setApplicationMenu(items: MenuItem[]) {
      // These two items act on this shell, so their labels and actions are supplied here and not
      // by the caller's list.
      menu = parseMenu(items, {
        quit: { label: "Quit", shortcut: "CmdOrCtrl+Q", action: () => app.quit() },
        about: { label: `About ${app.name}`, shortcut: "", action: showAbout },
      });
    },
    openExternal,
  };
}
