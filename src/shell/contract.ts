/**
 * What the host needs from a desktop shell: a window that shows a page, a connection between the page and the
 * host, and a few services of the desktop. The host doesn't know how the shell implements them.
 */
export interface Shell {
  readonly app: ShellApp;
  readonly ipc: ShellIpc;
  readonly session: ShellSession;
  readonly dialog: ShellDialog;
  readonly notifications: ShellNotifications;
  readonly protectedStorage: ProtectedStorage;
  readonly updater: SelfUpdater;
  createWindow(options: WindowOptions): ShellWindow;
  setApplicationMenu(menu: MenuItem[]): void;
  /** Opens the URL in the user's browser or mail program. Resolves when the system has accepted it. */
  openExternal(url: string): Promise<void>;
}

// --- Application ---------------------------------------------------------------------------------------------

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  /** False when running from source. */
  readonly isPackaged: boolean;
  /** Whether the shell runs the application from source, with its path as the first argument. */
  readonly defaultApp: boolean;
  readonly execPath: string;
  /** The command-line arguments, without the program and the application's path. */
  readonly argv: readonly string[];
  getPath(name: "userData" | "temp" | "resources"): string;
  /** If the application is already running, passes this command line to it and resolves to false. */
  requestSingleInstanceLock(): Promise<boolean>;
  setAppUserModelId(id: string): void;
  setAboutPanel(about: { name: string; version: string; copyright: string; website: string }): void;
  isDefaultProtocolClient(scheme: string): boolean;
  setAsDefaultProtocolClient(scheme: string, command?: ProtocolCommand): boolean;
  removeAsDefaultProtocolClient(scheme: string): boolean;
  whenReady(): Promise<void>;
  /**
   * Closes the windows and exits. A page with unsaved work can prevent that. Signals such as SIGTERM do the
   * same.
   */
  quit(): void;
  on<E extends keyof AppEvents>(event: E, listener: AppEvents[E]): void;
}

export interface ProtocolCommand {
  executable: string;
  args: string[];
}

export interface AppEvents {
  "second-instance": (argv: string[]) => void;
  "open-url": (event: PreventableEvent, url: string) => void;
  "web-contents-created": (contents: WebContents) => void;
  "window-all-closed": () => void;
  activate: () => void;
  /**
   * All windows are closed, and the process is about to exit. It waits for the promises passed to
   * `waitUntil`.
   */
  "will-quit": (event: { waitUntil(work: Promise<unknown>): void }) => void;
}

export interface PreventableEvent {
  preventDefault(): void;
}

// --- Window and page -----------------------------------------------------------------------------------------

export interface WindowOptions {
  /** The window keeps this title, even if the page sets another one. */
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Shown until the page appears. */
  backgroundColor: string;
  boxTheme: BoxTheme;
  bridge: PageBridge;
  hasDevTools: boolean;
  autoHideMenuBar: boolean;
}

/** CSS values for menus and dialogs that the shell draws over a page. They can use the page's variables. */
export interface BoxTheme {
  font: string;
  background: string;
  text: string;
  mutedText: string;
  border: string;
  hover: string;
  accent: string;
  accentText: string;
  focusRing: string;
  dialogRadius: string;
  menuRadius: string;
  buttonRadius: string;
}

/** The object through which the page reaches the host. */
export interface PageBridge {
  /** The name of the global variable. */
  name: string;
  /**
   * Creates the object before the page's scripts run. This function runs in the page, so it can only use its
   * arguments.
   */
  create(ipc: PageIpc, data: never): object;
  /** Passed to `create`. It must be serializable. */
  data: unknown;
}

export interface PageIpc {
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  /** Returns a function that ends the subscription. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

export interface ShellWindow {
  readonly contents: WebContents;
  isDestroyed(): boolean;
  /** Brings the window to the front, even if it was minimized. */
  show(): void;
  close(): void;
  setBackgroundColor(color: string): void;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): void;
}

export interface WindowEvents {
  "ready-to-show": () => void;
  closed: () => void;
}

export interface WebContents {
  readonly id: number;
  loadURL(url: string): void;
  reload(): void;
  send(channel: string, payload: unknown): void;
  /** Calls the handler when the page wants to open a window. */
  setWindowOpenHandler(handler: (target: { url: string; openerUrl: string }) => "allow" | "deny"): void;
  on<E extends keyof ContentsEvents>(event: E, listener: ContentsEvents[E]): void;
}

export interface ContentsEvents {
  /** A new document has replaced the old one, but is still loading. */
  "did-navigate": () => void;
  "did-finish-load": () => void;
  /** The user stayed on the page because of unsaved work. */
  "unload-prevented": () => void;
  /** The page is about to load another document. */
  "will-navigate": (event: PreventableEvent, url: string) => void;
  "will-redirect": (event: PreventableEvent, url: string) => void;
  "will-attach-webview": (event: PreventableEvent) => void;
  "render-process-gone": (details: ExitDetails) => void;
}

export interface ExitDetails {
  reason: string;
  exitCode: number;
}

// --- Messages between page and host --------------------------------------------------------------------------

export interface ShellIpc {
  /**
   * Handles the page's calls on a channel. Payloads and results must be serializable, but can contain byte
   * arrays. If the handler throws, the page's call rejects with an error that has the same name and message.
   */
  handle(channel: string, handler: (call: IpcCall, payload: unknown) => unknown): void;
}

export interface IpcCall {
  /** The id of the calling page's `WebContents`. */
  senderId: number;
  /** The URL of the frame that made the call. */
  senderUrl: string;
}

// --- Session: what pages may load and do ---------------------------------------------------------------------

/** `isDocument` is true if the response fills a window, rather than being a page's script or image. */
export type SchemeHandler = (url: string, isDocument: boolean) => Promise<Response>;

export interface ShellSession {
  /** Treats the scheme as secure, and allows `fetch` and code caching. Must be called before `whenReady`. */
  registerPrivilegedScheme(scheme: string): void;
  /** Responds to all requests to the scheme. */
  handleScheme(scheme: string, handler: SchemeHandler): void;
  /** Lets pages load from this origin, and replaces these headers in the server's responses. */
  overrideHeaders(origin: string, headers: Record<string, string>): void;
  /** Lets pages show images from these hosts. All other external content is blocked. */
  allowImageHosts(hosts: readonly string[]): void;
  setPermissionHandler(isGranted: (permission: string) => boolean): void;
  setDownloadHandler(handler: (download: { filename: string }) => SaveDialogOptions): void;
  /** Waits until the download from this URL has ended. Returns whether the file was saved. */
  waitForDownload(url: string): Promise<boolean>;
}

// --- Desktop -------------------------------------------------------------------------------------------------

export interface ShellDialog {
  /** Resolves to the index of the chosen button, or `cancelId` if the user closed the dialog. */
  showMessageBox(window: ShellWindow, box: MessageBox): Promise<number>;
}

export interface MessageBox {
  type: "info" | "warning" | "error" | "question";
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId: number;
  cancelId: number;
  noLink?: boolean;
}

export interface SaveDialogOptions {
  title: string;
  defaultPath: string;
}

export interface ShellNotifications {
  isSupported(): boolean;
  show(notification: { title: string; body: string; onClick?: () => void }): void;
}

/** Each method may wait for the user to unlock the system's key store. */
export interface ProtectedStorage {
  isEncryptionAvailable(): Promise<boolean>;
  /** The key store in use. On Linux, "basic_text" means that strings aren't really encrypted. */
  backend(): Promise<string>;
  encryptString(text: string): Promise<Uint8Array>;
  /** Throws if the bytes weren't encrypted by the same user on this computer. */
  decryptString(bytes: Uint8Array): Promise<string>;
}

export type MenuRole =
  | "about"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "close"
  | "reload"
  | "forceReload"
  | "toggleDevTools"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "togglefullscreen"
  | "editMenu"
  | "windowMenu"
  | "help";

export interface MenuItem {
  type?: "separator";
  /** A standard item or menu. */
  role?: MenuRole;
  /** "&" marks the access key. */
  label?: string;
  /** For example "CmdOrCtrl+Shift+C". */
  accelerator?: string;
  click?: () => void;
  submenu?: MenuItem[];
}

// --- Self-update ---------------------------------------------------------------------------------------------

export interface SelfUpdater {
  autoDownload: boolean;
  autoInstallOnAppQuit: boolean;
  allowDowngrade: boolean;
  allowPrerelease: boolean;
  setFeed(feed: UpdateFeed): void;
  /** Returns the latest version in the feed, even if it isn't newer. Null if the feed has none. */
  checkForUpdates(): Promise<UpdateInfo | null>;
  /** Downloads the version that the last check found, and verifies its SHA-512 hash. */
  downloadUpdate(): Promise<void>;
  /** Quits like `quit`, and then installs the update. Throws if none has been downloaded. */
  quitAndInstall(options: { silent: boolean; restart: boolean }): void;
  onProgress(listener: (progress: Partial<DownloadProgress>) => void): void;
}

export interface UpdateFeed {
  /** The URL of the folder with the packages. */
  url: string;
  fetchLatest(tools: FeedTools): Promise<UpdateInfo>;
}

/** What a feed can use to get its metadata. */
export interface FeedTools {
  /** The name of the channel's metadata file, in the same folder as the packages. */
  channelFile: string;
  fetchText(url: string): Promise<string | null>;
  parse(metadata: string): UpdateInfo;
}

export interface UpdateInfo {
  version: string;
  files: UpdatePackage[];
  path?: string;
  releaseNotes?: unknown;
  releaseDate?: unknown;
}

export interface UpdatePackage {
  url: string;
  /** In Base64. */
  sha512: string;
  size?: number;
}

export interface DownloadProgress {
  percent: number;
  transferred: number;
  total: number;
  bytesPerSecond: number;
}
