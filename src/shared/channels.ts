/**
 * The messages between the page and the host. The page sends all of them, except for those marked as events.
 */
export const Channels = {
  apiRequest: "zq:api:request",
  apiCancel: "zq:api:cancel",
  authState: "zq:auth:state",
  authSignIn: "zq:auth:sign-in",
  authDevSignIn: "zq:auth:dev-sign-in",
  authSignOut: "zq:auth:sign-out",
  /** event */
  authChanged: "zq:auth:changed",
  appInfo: "zq:app:info",
  appAppearance: "zq:app:appearance",
  openExternal: "zq:shell:open-external",
  wasSaved: "zq:shell:was-saved",
  notify: "zq:notify",
  /** event */
  navigate: "zq:navigate",
  updatesState: "zq:updates:state",
  updatesCheck: "zq:updates:check",
  updatesDownload: "zq:updates:download",
  updatesInstall: "zq:updates:install",
  updatesSetPrefs: "zq:updates:prefs",
  updatesOpenDownload: "zq:updates:open-download",
  updatesOpenDownloadPage: "zq:updates:open-download-page",
  /** event */
  updatesChanged: "zq:updates:changed",
  uploadsStage: "zq:uploads:stage",
} as const;

export type Channel = (typeof Channels)[keyof typeof Channels];
