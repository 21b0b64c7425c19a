/*
 * Lets the page run without a host. `api.request` turns a call into a `fetch` to the service and
 * returns the response as plain data. The sign-in state lives in the closure, where `signOut`
 * replaces it before it tells the listeners. The update methods give fixed answers, so updates
 * stay disabled.
 */
import type { ApiRequest, AuthState, ZanquillBridge } from "#shared/ipc.ts";

interface FakeBridgeOptions {
  serviceUrl: string;
  token: string;
  email: string;
  name: string;
}

/**
 * Returns the object `zanquill` for a page without a host, which calls the sample service directly. `npm run look` runs
 * this function inside the page, so the function can't use anything outside its own body.
 */
export function createFakeBridge({ serviceUrl, token, email, name }: FakeBridgeOptions) {
  const ignoreListener = () => () => {};
  const listeners = new Set<(state: AuthState) => void>();
  // Without a token, the page starts signed out, with no mode, email or name.
  let authState: AuthState = {
    signedIn: token !== "",
    mode: token ? "dev" : null,
    email: token ? email : null,
    name: token ? name : null,
    expiresAt: null,
    endReason: null,
    generation: 1,
  };
  const updateState = {
    status: "disabled",
    channel: "none",
    currentVersion: "0.1.0",
    latestVersion: null,
    releaseNotes: null,
    releaseDate: null,
    progress: null,
    error: null,
    lastCheckedAt: null,
    autoDownload: true,
    canDownload: false,
    canInstall: false,
    installDisabledReason: null,
    disabledReason: "This build doesn't receive updates (development or unconfigured build).",
    manualDownloadAvailable: false,
    busyReason: null,
    lastFailedVersion: null,
    policy: {
      required: false,
      force: false,
      minimumVersion: null,
      minimumUnreadable: false,
      scope: "none",
      updateMeetsMinimum: null,
    },
  } as const;

  function toRequestBody(body: ApiRequest["body"]): BodyInit | undefined {
    // A missing body gives undefined, and a body of another kind than "form" is sent as its text.
    if (body?.kind !== "form") return body?.text;
    const form = new FormData();
    for (const part of body.parts)
      if (part.kind === "text") form.append(part.name, part.value);
      else form.append(part.name, new File([part.data], part.filename, { type: part.type }));
    return form;
  }

  const bridge: ZanquillBridge = {
    api: {
      async request({ method, url, headers, body }) {
        // Replaces only the origin: if it has 20 characters, `slice(20)` keeps everything from the
        // first slash of the path. `serviceUrl` must therefore not end in a slash, or the path
        // would start with two.
        const response = await fetch(serviceUrl + url.slice(new URL(url).origin.length), {
          method,
          headers: { ...headers, authorization: `Bearer ${token}` },
          body: toRequestBody(body),
        });
        // An error status is returned like any other response; only a failed `fetch` rejects. The
        // body is read to its end first.
        return {
          status: response.status,
          statusText: response.statusText,
          headers: [...response.headers],
          body: new Uint8Array(await response.arrayBuffer()),
        };
      },
      cancel: async () => false,
    },
    auth: {
      state: async () => authState,
      signIn: async () => ({ ok: true, state: authState }),
      devSignIn: async () => ({ ok: true, state: authState }),
      async signOut() {
        // Makes a new object, so a state that was handed out earlier keeps its values. The first
        // sign-out raises `generation` from 1 to 2.
        authState = {
          ...authState,
          signedIn: false,
          endReason: "signout",
          generation: authState.generation + 1,
        };
        for (const listener of listeners) listener(authState);
      },
      onChange(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    app: {
      info: async () => ({
        name: "Zanquill",
        version: "0.1.0",
        channel: "development",
        platform: "linux",
        apiBaseUrl: serviceUrl,
        downloadPageUrl: "https://www.zanquill.example/download",
        updatesEnabled: false,
      }),
      reportAppearance: async () => {},
      onNavigate: ignoreListener,
    },
    updates: {
      state: async () => updateState,
      check: async () => updateState,
      download: async () => updateState,
      install: async () => ({ ok: false, reason: "not_ready" }),
      setAutoDownload: async () => updateState,
      openDownload: async () => false,
      openDownloadPage: async () => false,
      onChange: ignoreListener,
    },
    shell: { openExternal: async () => {}, wasSaved: async () => true },
    notify: async () => {},
    uploads: { stage: async () => ({ upload_key: "uploads/look" }) },
  };
  // Page code finds the bridge through this global, so the function must run before that code
  // reads it.
  Object.assign(globalThis, { zanquill: bridge });
  return bridge;
}
