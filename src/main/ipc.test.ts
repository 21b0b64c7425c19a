/*
 * Runs the real registerIpc against fakes of the shell, the network and the updater. The fake
 * shell stores each handler in a map, and call invokes one with a sender and a payload, as a page
 * would. Tests steer the host through the shared variables policy, installer and apiFetch, and
 * read its effects from opened, navigated and the mocks. The handlers are registered anew before
 * each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Channels } from "#shared/channels.ts";
import { type InstallResult, type NavigateMessage, NavigateSchema, type UpdateState } from "#shared/ipc.ts";
import type { IpcCall, ShellNotifications } from "#shell/contract.ts";
import { ActivityTracker } from "./activity.ts";
import type { InflightRequests } from "./api-proxy.ts";
import { WindowAppearance } from "./appearance.ts";
import { AuthManager } from "./auth.ts";
import { STAGING_BUILD, validateBuildConfig } from "./build-config.ts";
import { registerIpc } from "./ipc.ts";

const config = validateBuildConfig(STAGING_BUILD);
const LEADS = `${config.apiBaseUrl}/api/v1/leads`;

/**
 * Filled by the fake ipc.handle, with the channel name as the key.
 */
let handlers: Map<string, (call: IpcCall, payload: unknown) => unknown>;
let apiFetch: ReturnType<typeof vi.fn<(url: string | URL, init?: RequestInit) => Promise<Response>>>;
/**
 * The host holds this object, so a test changes its blocks field in place instead of assigning a
 * new object.
 */
let policy: { blocks: boolean; refresh(): Promise<void> };
let installer: string | null;
let clickNotification: () => void;
const activity = new ActivityTracker();
const inflight: InflightRequests = new Map();
const opened: string[] = [];
const navigated: NavigateMessage[] = [];
const install = vi.fn((_force: boolean): InstallResult => ({ ok: true }));
const showWindow = vi.fn();

/** Calls the host in the same way as the page, and rejects with the same errors. */
const call = async (channel: string, payload?: unknown, senderUrl = "app://zanquill/leads") =>
  handlers.get(channel)!({ senderId: 7, senderUrl }, payload);

// The arrays are emptied in place. activity and inflight are shared by all tests and not reset
// here, so a test has to leave no request open. apiFetch needs its new mock before registerIpc
// receives it.
beforeEach(() => {
  handlers = new Map();
  apiFetch = vi.fn(async () => new Response("{}"));
  policy = { blocks: false, refresh: async () => {} };
  installer = null;
  opened.length = 0;
  navigated.length = 0;
  showWindow.mockClear();
  const openExternal = async (url: string) => void opened.push(url);
  const notifications: ShellNotifications = {
    isSupported: () => true,
    show: ({ onClick }) => {
      clickNotification = onClick!;
    },
  };
  const updates = { status: "idle" } as UpdateState;
  registerIpc({
    shell: {
      app: { name: "Zanquill", version: "1.2.3" } as never,
      ipc: { handle: (channel, handler) => void handlers.set(channel, handler) },
      session: { waitForDownload: async () => true },
      notifications,
      openExternal,
    },
    config,
    trustedOrigins: new Set(["app://zanquill"]),
    auth: new AuthManager({
      apiBaseUrl: config.apiBaseUrl,
      channel: config.channel,
      loopbackPorts: [0],
      store: { load: async () => null, save: async () => false, clear: async () => {} },
      // Sign-in has its own fetch, which always fails with a 500. The sign-in test relies on that
      // status.
      apiFetch: async () => new Response("", { status: 500 }),
      openExternal,
    }),
    apiFetch,
    inflight,
    activity,
    policy,
    updates: {
      getState: () => updates,
      check: async () => updates,
      download: async () => updates,
      install,
      setAutoDownload: () => updates,
      // Read at the time of the call, so a test can change installer after registration.
      manualDownloadUrl: () => installer,
    },
    appearance: new WindowAppearance("/dev/null/appearance.json"),
    mainWindow: () => null,
    showWindow,
    sendNavigate: (message) => void navigated.push(message),
  });
});

test("handles every channel, but only calls from the application's own page", async () => {
  // The host sends these to the page, so they have no handler. Any other channel without one fails
  // the comparison below.
  const events: string[] = [Channels.authChanged, Channels.navigate, Channels.updatesChanged];
  const calls = Object.values(Channels).filter((channel) => !events.includes(channel));
  expect([...handlers.keys()].sort()).toEqual(calls.sort());
  // The near misses are the right host with another scheme, a longer host that begins with the
  // right name, and the right name in the user part of the URL.
  for (const sender of [
    "https://zanquill/",
    "app://zanquill.evil/",
    "app://zanquill@evil/",
    "about:blank",
    "",
  ]) {
    for (const channel of calls) {
      // The payload is undefined, yet the sender error is expected even on channels that need a
      // payload. The sender therefore has to be checked first.
      await expect(call(channel, undefined, sender)).rejects.toThrow(new Error("Untrusted IPC sender"));
    }
  }
});

test("explains what is wrong with an invalid payload", async () => {
  // The pattern wants the field name followed by plain text. Brackets and braces are excluded, so
  // a dump of the validation issues as JSON would fail.
  await expect(call(Channels.notify, { title: "", body: "" })).rejects.toMatchObject({
    name: "InvalidPayload",
    message: expect.stringMatching(/^title: [^{}[\]]+$/),
  });
  const empty = { filename: "a.csv", type: "", data: new Uint8Array() };
  await expect(call(Channels.uploadsStage, empty)).rejects.toMatchObject({ message: "invalid size" });
});

test("an update waits for writes, but not for reads", async () => {
  const fetchBusyReason = (method: string) => {
    // The fake response carries the busy reason at the moment of the fetch, which shows whether
    // the running request counts as a write. Without a reason the body is null, so it has length
    // 0.
    apiFetch.mockImplementationOnce(async () => new Response(activity.getBusyReason()));
    return call(Channels.apiRequest, { method, url: LEADS, requestId: "r1_abcdef" }) as Promise<{
      body: Uint8Array;
    }>;
  };
  expect(Buffer.from((await fetchBusyReason("POST")).body).toString()).toBe("A change is being saved.");
  expect((await fetchBusyReason("GET")).body).toHaveLength(0);
  // A write that fails must also end its activity and leave the inflight map. Otherwise an update
  // would wait forever.
  apiFetch.mockRejectedValueOnce(new TypeError("fetch failed"));
  await expect(call(Channels.apiRequest, { method: "POST", url: LEADS })).rejects.toThrow("fetch failed");
  expect(activity.getBusyReason()).toBeNull();
  expect(inflight.size).toBe(0);
});

test("the page can cancel a request", async () => {
  // This promise never settles, so only the cancellation can end the request.
  apiFetch.mockReturnValue(new Promise(() => {}));
  const request = call(Channels.apiRequest, { method: "GET", url: LEADS, requestId: "r1_abcdef" });
  expect(await call(Channels.apiCancel, { requestId: "r1_abcdef" })).toBe(true);
  await expect(request).rejects.toMatchObject({ name: "AbortError" });
  // The finished request is no longer known under its id, so a second cancel finds nothing.
  expect(await call(Channels.apiCancel, { requestId: "r1_abcdef" })).toBe(false);
});

test("a required update blocks requests with a 426, and uploads with an error", async () => {
  policy.blocks = true;
  expect(await call(Channels.apiRequest, { method: "GET", url: LEADS })).toEqual({
    status: 426,
    statusText: "Upgrade Required",
    headers: [["content-type", "application/json"]],
    body: new TextEncoder().encode('{"detail":"Install the required Zanquill update to continue."}'),
  });
  // The empty payload would be invalid for an upload, but the update error is expected, so the
  // policy comes before the payload check.
  await expect(call(Channels.uploadsStage, {})).rejects.toMatchObject({
    name: "UpdateRequired",
    message: "Install the required Zanquill update to continue.",
  });
  expect(apiFetch).not.toHaveBeenCalled();
});

test("returns the message of a failed sign-in instead of throwing", async () => {
  expect(await call(Channels.authSignIn, { intent: "login" })).toEqual({
    ok: false,
    error: "Zanquill couldn't load the sign-in settings (HTTP 500). Try again.",
  });
  expect(showWindow).not.toHaveBeenCalled();
});

test("opens only safe links outside the application", async () => {
  await call(Channels.openExternal, { url: "https://example.com/a" });
  await expect(call(Channels.openExternal, { url: "file:///etc/passwd" })).rejects.toThrow(
    new Error("Only https and mailto links can be opened"),
  );
  // installer is still null here, so there is nothing to open.
  expect(await call(Channels.updatesOpenDownload)).toBe(false);
  // The feed URL has no slash at the end, so this address begins with the same text but has a
  // different host. A plain prefix comparison would accept it.
  installer = `${config.updatesUrl}.evil.example/setup.exe`;
  expect(await call(Channels.updatesOpenDownload)).toBe(false);
  installer = `${config.updatesUrl}/staging/win/setup.exe`;
  expect(await call(Channels.updatesOpenDownload)).toBe(true);
  expect(await call(Channels.updatesOpenDownloadPage)).toBe(true);
  // The refused addresses are missing from the list, so they never reached openExternal.
  expect(opened).toEqual(["https://example.com/a", installer, config.downloadPageUrl]);
});

test("clicking a notification shows the window, and opens the page it links to", async () => {
  await call(Channels.notify, { title: "Sold", body: "", route: "/leads?stage=new" });
  clickNotification();
  // An unknown route still shows the window but sends no navigation, hence two calls of showWindow
  // and one message.
  await call(Channels.notify, { title: "Sold", body: "", route: "/nowhere" });
  clickNotification();
  expect(showWindow).toHaveBeenCalledTimes(2);
  expect(navigated).toEqual([{ path: "/leads", query: { stage: "new" } }]);
  // The message has to pass the shared schema without losing or changing a field.
  expect(NavigateSchema.parse(navigated[0])).toEqual(navigated[0]);
});

test("forces an update only if the page asks for it", async () => {
  // Without a payload, force has to become false. The install mock is not cleared between tests,
  // so the exact list below also needs the other tests not to install.
  await call(Channels.updatesInstall);
  await call(Channels.updatesInstall, { force: true });
  expect(install.mock.calls).toEqual([[false], [true]]);
});
