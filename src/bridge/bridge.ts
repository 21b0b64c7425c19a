/*
 * Builds the object through which the page calls the host. Methods with a result send one message
 * on their channel and return the promise of the answer, while the subscriptions register a
 * listener on a channel. The function and the channel names are exported side by side, because the
 * function can't reach this module's imports once it runs in the page.
 */
import { Channels } from "#shared/channels.ts";
import type { ZanquillBridge } from "#shared/ipc.ts";
import type { PageBridge, PageIpc } from "#shell/contract.ts";

/**
 * Runs in the page, so it can only use its arguments. Each operation has its own channel, and the host checks
 * every call.
 */
function createBridge(ipc: PageIpc, channels: typeof Channels): ZanquillBridge {
  // A Promise<never> fits every return type, so ZanquillBridge alone determines the type of each
  // result. Nothing checks the answer at run time.
  const call = (channel: string, payload?: unknown) => ipc.invoke(channel, payload) as Promise<never>;
  // The never parameter accepts listeners for any payload type in the same way, which is why the
  // cast is needed.
  const createSubscriber = (channel: string) => (listener: (payload: never) => void) =>
    ipc.on(channel, listener as (payload: unknown) => void);

  return {
    api: {
      // The request is already an object and is sent as it is. Other arguments are wrapped in an
      // object with named fields.
      request: (request) => call(channels.apiRequest, request),
      cancel: (requestId) => call(channels.apiCancel, { requestId }),
    },
    auth: {
      state: () => call(channels.authState),
      signIn: (intent) => call(channels.authSignIn, { intent }),
      devSignIn: (email, name) => call(channels.authDevSignIn, { email, name }),
      signOut: () => call(channels.authSignOut),
      onChange: createSubscriber(channels.authChanged),
    },
    app: {
      info: () => call(channels.appInfo),
      reportAppearance: (appearance) => call(channels.appAppearance, { appearance }),
      onNavigate: createSubscriber(channels.navigate),
    },
    updates: {
      state: () => call(channels.updatesState),
      check: () => call(channels.updatesCheck),
      download: () => call(channels.updatesDownload),
      install: (force = false) => call(channels.updatesInstall, { force }),
      setAutoDownload: (autoDownload) => call(channels.updatesSetPrefs, { autoDownload }),
      openDownload: () => call(channels.updatesOpenDownload),
      openDownloadPage: () => call(channels.updatesOpenDownloadPage),
      onChange: createSubscriber(channels.updatesChanged),
    },
    shell: {
      openExternal: (url) => call(channels.openExternal, { url }),
      wasSaved: (url) => call(channels.wasSaved, { url }),
    },
    notify: (title, body, route) => call(channels.notify, { title, body, route }),
    uploads: {
      stage: (filename, type, data, orgId, requestId) =>
        call(channels.uploadsStage, { filename, type, data, orgId, requestId }),
    },
  };
}

export const zanquillBridge: PageBridge = { name: "zanquill", create: createBridge, data: Channels };
