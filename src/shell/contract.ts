/**
 * What the host asks of a desktop web-view shell: a window showing a page, the road between page and
 * host, and the few services of the desktop around them. The host knows only these types.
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
  /** Opens the address in the system's browser or mail program; done once the system has taken it. */
  openExternal(url: string): Promise<void>;
}

// --- Application ---------------------------------------------------------------------------------------------

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  /** False when the program runs from its sources. */
  readonly packaged: boolean;
  /** Runs from sources through the shell's own starter, with the application's path as first argument. */
  readonly defaultApp: boolean;
  readonly execPath: string;
  /** The command line without executable and application path. */
  readonly argv: readonly string[];
  path(name: "userData" | "temp" | "resources"): string;
  /** True when this is the only instance. Otherwise the running one has been given this command line. */
  requestSingleInstanceLock(): Promise<boolean>;
  setAppUserModelId(id: string): void;
  setAboutPanel(about: { name: string; version: string; copyright: string; website: string }): void;
  isDefaultProtocolClient(scheme: string): boolean;
  setAsDefaultProtocolClient(scheme: string, command?: ProtocolCommand): boolean;
  removeAsDefaultProtocolClient(scheme: string): boolean;
  whenReady(): Promise<void>;
  /** Closes the windows, then ends the program. A page with unsaved work can hold that back. A signal to end does the same. */
  quit(): void;
  on<E extends keyof AppEvents>(event: E, listener: AppEvents[E]): void;
}

export interface ProtocolCommand {
  executable: string;
  args: string[];
}

export interface AppEvents {
  "second-instance": (argv: string[]) => void;
  "open-url": (event: Preventable, url: string) => void;
  "web-contents-created": (contents: WebContents) => void;
  "window-all-closed": () => void;
  activate: () => void;
  /** No window is left and the program is about to end. It waits for the work handed to `waitUntil`. */
  "will-quit": (event: { waitUntil(work: Promise<unknown>): void }) => void;
}

export interface Preventable {
  preventDefault(): void;
}

// --- Window and page -----------------------------------------------------------------------------------------

export interface WindowOptions {
  /** The window keeps it, whatever the page calls itself. */
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Painted before the page is. */
  backgroundColor: string;
  boxes: BoxLook;
  bridge: PageBridge;
  devTools: boolean;
  autoHideMenuBar: boolean;
}

/** CSS values for what the shell draws over a page, such as menus and questions. The page's own variables hold there. */
export interface BoxLook {
  font: string;
  ground: string;
  ink: string;
  quietInk: string;
  edge: string;
  hover: string;
  accent: string;
  onAccent: string;
  focus: string;
  corner: string;
  menuCorner: string;
  buttonCorner: string;
}

/** The one object of the host that the page sees. */
export interface PageBridge {
  /** The object's name among the page's globals. */
  name: string;
  /** Makes the object, before the page's own scripts run. It runs in the page: it can use nothing but its arguments. */
  create(ipc: PageIpc, data: never): object;
  /** Plain data for `create`. */
  data: unknown;
}

export interface PageIpc {
  invoke(channel: string, payload?: unknown): Promise<unknown>;
  /** Gives the function that ends the subscription. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

export interface ShellWindow {
  readonly contents: WebContents;
  isDestroyed(): boolean;
  /** Brings the window to the front, out of the task bar too. */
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
  /** Decides over each window the page asks for. */
  setWindowOpenHandler(handler: (target: { url: string; openerUrl: string }) => "allow" | "deny"): void;
  on<E extends keyof ContentsEvents>(event: E, listener: ContentsEvents[E]): void;
}

export interface ContentsEvents {
  /** A new document has taken the old one's place, and is still loading. */
  "did-navigate": () => void;
  "did-finish-load": () => void;
  /** The page was to go or to reload, and the user chose to stay with the unsaved work in it. */
  "unload-prevented": () => void;
  /** The page wants to go elsewhere. */
  "will-navigate": (event: Preventable, url: string) => void;
  "will-redirect": (event: Preventable, url: string) => void;
  "will-attach-webview": (event: Preventable) => void;
  "render-process-gone": (details: GoneDetails) => void;
}

export interface GoneDetails {
  reason: string;
  exitCode: number;
}

// --- Road between page and host ------------------------------------------------------------------------------

export interface ShellIpc {
  /**
   * Answers the page's calls on a channel. Payload and answer are plain data; byte arrays in them stay
   * byte arrays. A handler that fails makes the page's call fail with an error of the same name and message.
   */
  handle(channel: string, handler: (call: IpcCall, payload: unknown) => unknown): void;
}

export interface IpcCall {
  /** The id of the calling page's `WebContents`. */
  senderId: number;
  /** The address of the calling frame. */
  senderUrl: string;
}

// --- Session: what pages may load and do ---------------------------------------------------------------------

/** `isDocument`: the answer is to fill a window, it is no script or picture of a page. */
export type SchemeHandler = (url: string, isDocument: boolean) => Promise<Response>;

export interface ShellSession {
  /** Before `whenReady`: the scheme counts as standard and secure, may be fetched and its code cached. */
  registerPrivilegedScheme(scheme: string): void;
  /** Answers every request for the scheme. */
  handleScheme(scheme: string, handler: SchemeHandler): void;
  /** Lets pages load from this origin, with these headers in place of the server's. */
  overrideHeaders(origin: string, headers: Record<string, string>): void;
  /** The only hosts whose pictures pages may show. Whatever else isn't the application's own is refused. */
  allowImageHosts(hosts: readonly string[]): void;
  setPermissionHandler(granted: (permission: string) => boolean): void;
  setDownloadHandler(handler: (download: { filename: string }) => SaveDialogOptions): void;
  /** Whether the download from this address has become a file: done once that, or the user's no, is known. */
  wasSaved(url: string): Promise<boolean>;
}

// --- Desktop -------------------------------------------------------------------------------------------------

export interface ShellDialog {
  /** The index of the chosen button; `cancelId` when the box was dismissed. */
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

/** Each of these may wait for the user to unlock the system's key store. */
export interface ProtectedStorage {
  isEncryptionAvailable(): Promise<boolean>;
  /** On Linux the key store in use; "basic_text" only obscures. */
  backend(): Promise<string>;
  encryptString(text: string): Promise<Uint8Array>;
  /** Fails when the bytes weren't encrypted by this user on this computer. */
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
  /** A standard entry or menu of the system. */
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
  /** The feed's latest version, whether newer or not; null when the feed offers none. */
  checkForUpdates(): Promise<UpdateInfo | null>;
  /** Downloads the version last offered. Each package is checked against its SHA-512. */
  downloadUpdate(): Promise<void>;
  /** Ends the program as `quit` does, installs and starts again. Throws when nothing is ready. */
  quitAndInstall(options: { silent: boolean; restart: boolean }): void;
  onProgress(listener: (progress: Partial<DownloadProgress>) => void): void;
}

export interface UpdateFeed {
  /** Packages are files under this address. */
  url: string;
  latest(tools: FeedTools): Promise<UpdateInfo>;
}

/** What the updater offers to whoever reads the feed. */
export interface FeedTools {
  /** The name of the channel's metadata file, next to the packages. */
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
  /** Base64. */
  sha512: string;
  size?: number;
}

export interface DownloadProgress {
  percent: number;
  transferred: number;
  total: number;
  bytesPerSecond: number;
}
