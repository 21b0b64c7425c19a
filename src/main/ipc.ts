/*
 * Connects the channels that the page can call to the host's sign-in, upload, update, window and
 * notification functions. `registerIpc` puts one sender check around each handler and gives the
 * wrapped `handle` to four register functions, which take what they need from the same
 * dependencies object. Payloads arrive as `unknown`, and handlers either parse them with a schema
 * or narrow them by hand. API requests and uploads run through `runCancellable`, which records
 * them in the `inflight` map, where a later cancel call can find them.
 */
import { type Channel, Channels } from "#shared/channels.ts";
import {
  ApiCancelSchema,
  type ApiProxyResponse,
  type ApiRequest,
  AppearanceSchema,
  type AppInfo,
  type AuthState,
  DevSignInSchema,
  type InstallResult,
  type NavigateMessage,
  NotifySchema,
  OpenExternalSchema,
  type SignInResult,
  SignInSchema,
  UpdateInstallSchema,
  UpdatePrefsSchema,
  type UpdateState,
  UploadStageSchema,
  WasSavedSchema,
} from "#shared/ipc.ts";
import type { IpcCall, Shell, ShellSession, ShellWindow } from "#shell/contract.ts";
import type { ActivityTracker } from "./activity.ts";
import { getInflightKey, type InflightRequests, proxyApiRequest, trackRequest } from "./api-proxy.ts";
import type { WindowAppearance } from "./appearance.ts";
import type { AuthManager } from "./auth.ts";
import type { BuildConfig } from "./build-config.ts";
import { readPayload } from "./payload.ts";
import { isSafeExternalUrl, originOf, parseAppRoute } from "./security.ts";
import { stageUpload } from "./uploads.ts";
import type { HttpCall } from "./user-agent.ts";

/**
 * Used for both refusals: as the `detail` of the 426 response and as the message of
 * `UpdateRequired`.
 */
const UPDATE_REQUIRED = "Install the required Zanquill update to continue.";

class UpdateRequired extends Error {
  override name = "UpdateRequired";
}

/**
 * Has the shape of a proxied response, so the page can treat the block like an HTTP error of the
 * API. Each call encodes a new body, so callers don't share the byte array.
 */
const updateRequiredResponse = (): ApiProxyResponse => ({
  status: 426,
  statusText: "Upgrade Required",
  headers: [["content-type", "application/json"]],
  body: new TextEncoder().encode(JSON.stringify({ detail: UPDATE_REQUIRED })),
});

interface IpcDependencies {
  shell: Pick<Shell, "app" | "ipc" | "notifications" | "openExternal"> & {
    session: Pick<ShellSession, "waitForDownload">;
  };
  config: BuildConfig;
  /** The origins whose pages may call the host. */
  trustedOrigins: ReadonlySet<string>;
  auth: AuthManager;
  apiFetch: HttpCall;
  inflight: InflightRequests;
  activity: ActivityTracker;
  /**
   * `blocks` is read on each call and not copied at registration, so a change applies to the next
   * request or upload.
   */
  policy: { readonly blocks: boolean; refresh(): Promise<unknown> };
  updates: {
    getState(): UpdateState;
    check(): Promise<UpdateState>;
    download(): Promise<UpdateState>;
    /**
     * May answer directly or with a promise, because the async wrapper in `registerIpc` resolves
     * either one.
     */
    install(force: boolean): InstallResult | Promise<InstallResult>;
    setAutoDownload(autoDownload: boolean): UpdateState | Promise<UpdateState>;
    manualDownloadUrl(): string | null;
  };
  appearance: WindowAppearance;
  mainWindow(): ShellWindow | null;
  showWindow(): void;
  sendNavigate(message: NavigateMessage): void;
}

/**
 * The payload comes before the call, the reverse of `shell.ipc.handle`, so handlers that don't
 * need the sender can leave it out.
 */
type Handle = (channel: Channel, handler: (payload: unknown, call: IpcCall) => unknown) => void;

/** Registers a handler for each channel that the page can call. */
export function registerIpc(dependencies: IpcDependencies) {
  const { shell, trustedOrigins } = dependencies;
  const handle: Handle = (channel, handler) =>
    shell.ipc.handle(channel, async (call, payload) => {
      // Must run before the handler sees the payload. The callback is async, so a throw here or in
      // the handler rejects the call.
      assertTrustedSender(call, trustedOrigins);
      return handler(payload, call);
    });
  registerRequests(handle, dependencies);
  registerSignIn(handle, dependencies);
  registerAppFunctions(handle, dependencies);
  registerUpdates(handle, dependencies);
}

function registerRequests(
  handle: Handle,
  { config, auth, apiFetch, inflight, activity, policy }: IpcDependencies,
) {
  const { apiBaseUrl } = config;

  /** Lets the page cancel the work. If the work is a write or an upload, updates wait for it. */
  async function runCancellable<T>(
    call: IpcCall,
    payload: unknown,
    kind: "request" | "upload" | null,
    work: (signal: AbortSignal | undefined) => Promise<T>,
  ): Promise<T> {
    // A null `kind` skips the tracker, and the optional call in `finally` then does nothing.
    const endActivity = kind && activity.begin(kind);
    const { signal, release } = trackRequest(inflight, call.senderId, payload);
    try {
      // Keep the `await`. Returning the bare promise would run `finally` at once, and so release
      // the request and end the activity while the work is still going on.
      return await work(signal);
    } finally {
      release();
      endActivity?.();
    }
  }

  handle(Channels.apiRequest, (payload, call) => {
    if (policy.blocks) return updateRequiredResponse();
    const request = payload as ApiRequest;
    // No schema is applied here, so a missing payload or method has to be handled: both count as
    // GET, and "post" becomes "POST".
    const method = String(request?.method ?? "GET").toUpperCase();
    // Any method but GET counts as a write, even HEAD.
    const kind = method === "GET" ? null : "request";
    return runCancellable(call, payload, kind, async (signal) => {
      const response = await proxyApiRequest(request, { apiBaseUrl, auth, apiFetch, signal });
      // Skipped if the proxy call rejects. GETs are observed too, although no activity was begun
      // for them.
      activity.observe(method, request.url, response.status, response.body);
      return response;
    });
  });

  handle(Channels.apiCancel, (payload, call) => {
    const { requestId } = readPayload(ApiCancelSchema, payload);
    // The key contains the sender's id, so the same `requestId` from another sender doesn't match
    // this entry.
    const request = inflight.get(getInflightKey(call.senderId, requestId));
    request?.abort();
    // True means that an entry was found, not that the abort came in time to stop the request.
    return request !== undefined;
  });

  handle(Channels.uploadsStage, (payload, call) => {
    if (policy.blocks) throw new UpdateRequired(UPDATE_REQUIRED);
    const file = readPayload(UploadStageSchema, payload);
    // Taken from the raw payload, so its type is checked below: a string is cut to 64 characters,
    // and anything else becomes null.
    const { orgId } = payload as { orgId?: unknown };
    return runCancellable(call, payload, "upload", (signal) =>
      stageUpload(file, {
        apiBaseUrl,
        auth,
        apiFetch,
        signal,
        orgId: typeof orgId === "string" ? orgId.slice(0, 64) : null,
      }),
    );
  });
}

function registerSignIn(handle: Handle, { auth, showWindow }: IpcDependencies) {
  handle(Channels.authState, () => auth.state);

  // A rejected sign-in resolves to `ok: false`. `readPayload` runs outside `toSignInResult`, so an
  // error thrown there rejects the call instead.
  handle(Channels.authSignIn, async (payload) => {
    const { intent } = readPayload(SignInSchema, payload);
    const result = await toSignInResult(auth.signIn(intent));
    if (result.ok) showWindow();
    return result;
  });

  handle(Channels.authDevSignIn, (payload) => {
    const { email, name } = readPayload(DevSignInSchema, payload);
    return toSignInResult(auth.devSignIn(email, name));
  });

  handle(Channels.authSignOut, () => auth.signOut());
}

function registerAppFunctions(
  handle: Handle,
  { shell, config, updates, appearance, mainWindow, showWindow, sendNavigate }: IpcDependencies,
) {
  handle(
    Channels.appInfo,
    (): AppInfo => ({
      name: shell.app.name,
      version: shell.app.version,
      channel: config.channel,
      platform: process.platform,
      apiBaseUrl: config.apiBaseUrl,
      downloadPageUrl: config.downloadPageUrl,
      updatesEnabled: updates.getState().status !== "disabled",
    }),
  );

  handle(Channels.appAppearance, (payload) => {
    // Set first, because the next line reads the background from `appearance`. Without a window
    // only the repaint is skipped.
    appearance.set(readPayload(AppearanceSchema, payload).appearance);
    mainWindow()?.setBackgroundColor(appearance.windowBackground);
  });

  handle(Channels.openExternal, async (payload) => {
    const { url } = readPayload(OpenExternalSchema, payload);
    if (!isSafeExternalUrl(url)) throw new Error("Only https and mailto links can be opened");
    await shell.openExternal(url);
  });

  handle(Channels.wasSaved, (payload) =>
    shell.session.waitForDownload(readPayload(WasSavedSchema, payload).url),
  );

  handle(Channels.notify, (payload) => {
    const { title, body, route } = readPayload(NotifySchema, payload);
    if (!shell.notifications.isSupported()) return;
    // Parsed when the notification is shown, not when it is clicked. Without a usable route, a
    // click only shows the window.
    const target = route === undefined ? null : parseAppRoute(route);
    shell.notifications.show({
      title,
      body,
      onClick() {
        showWindow();
        if (target) sendNavigate(target);
      },
    });
  });
}

function registerUpdates(handle: Handle, { shell, config, policy, updates }: IpcDependencies) {
  handle(Channels.updatesState, () => updates.getState());

  handle(Channels.updatesCheck, async () => {
    // The check waits for the refresh, and doesn't run if the refresh rejects.
    await policy.refresh();
    return updates.check();
  });

  handle(Channels.updatesDownload, () => updates.download());

  // `?? undefined` turns a null payload into undefined before the schema sees it. Only a literal
  // `true` forces the install, so a missing `force` gives false.
  handle(Channels.updatesInstall, (payload) =>
    updates.install(readPayload(UpdateInstallSchema, payload ?? undefined).force === true),
  );

  handle(Channels.updatesSetPrefs, (payload) =>
    updates.setAutoDownload(readPayload(UpdatePrefsSchema, payload).autoDownload),
  );

  // Unlike the `openExternal` channel, this reports a refused link as false instead of throwing.
  // An error while opening still rejects.
  const openIfSafe = async (url: string) => {
    if (!isSafeExternalUrl(url)) return false;
    await shell.openExternal(url);
    return true;
  };

  handle(Channels.updatesOpenDownload, () => {
    const url = updates.manualDownloadUrl();
    // Ends the prefix with exactly one slash where the setting has one or none: "/updates" and
    // "/updates/" both give "/updates/". Without it, a download under "/updates-old/" would match
    // as well.
    const feedUrl = `${config.updatesUrl.replace(/\/$/, "")}/`;
    return url?.startsWith(feedUrl) ? openIfSafe(url) : false;
  });

  handle(Channels.updatesOpenDownloadPage, () => openIfSafe(config.downloadPageUrl));
}

/**
 * A sender URL without a usable origin is refused like an unknown one.
 */
function assertTrustedSender({ senderUrl }: IpcCall, trustedOrigins: ReadonlySet<string>) {
  const origin = originOf(senderUrl);
  if (!origin || !trustedOrigins.has(origin)) throw new Error("Untrusted IPC sender");
}

/**
 * Turns a rejection into a value, so the page gets a message to show. Rejections that aren't an
 * `Error` get the fixed text.
 */
async function toSignInResult(signIn: Promise<AuthState>): Promise<SignInResult> {
  try {
    return { ok: true, state: await signIn };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : "Sign-in failed" };
  }
}
