import { z } from "zod";
import { isNavPath } from "./app-routes.ts";
import { APPEARANCES, type Appearance, MAX_STAGED_BYTES, MAX_UPLOAD_BYTES } from "./limits.ts";

// The page only imports types from this file. Values that it needs are in limits.ts.

// --- Requests from the page ----------------------------------------------------------------------------------

export type Bytes = Uint8Array<ArrayBuffer>;

const BytesSchema = z.custom<Bytes>((value) => value instanceof Uint8Array, "expected bytes");

export const RequestIdSchema = z.string().regex(/^[\w-]{8,64}$/);

const FormFileSchema = z.object({
  kind: z.literal("file"),
  name: z.string().min(1).max(100),
  filename: z.string().min(1).max(255),
  type: z.string().max(200),
  data: BytesSchema,
});

const FormTextSchema = z.object({
  kind: z.literal("text"),
  name: z.string().min(1).max(100),
  value: z.string().max(1_000_000),
});

const ApiRequestBodySchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("json"), text: z.string().max(MAX_UPLOAD_BYTES) }),
  z.object({
    kind: z.literal("form"),
    parts: z.array(z.discriminatedUnion("kind", [FormFileSchema, FormTextSchema])).max(50),
  }),
]);

export const ApiRequestSchema = z.object({
  method: z.enum(["GET", "POST", "PUT", "PATCH", "DELETE"]),
  requestId: RequestIdSchema.optional(),
  url: z.url().max(8192),
  headers: z.record(z.string(), z.string().max(4096)).default({}),
  body: ApiRequestBodySchema.optional(),
});

export const ApiCancelSchema = z.strictObject({ requestId: RequestIdSchema });

export const UploadStageSchema = z.object({
  filename: z.string().min(1).max(255),
  type: z.string().max(200),
  data: BytesSchema.refine((data) => data.length >= 1 && data.length <= MAX_STAGED_BYTES, "invalid size"),
  requestId: RequestIdSchema.optional(),
});

export const SignInSchema = z.object({ intent: z.enum(["login", "signup"]) });

export const DevSignInSchema = z.object({ email: z.email().max(254), name: z.string().min(1).max(120) });

export const OpenExternalSchema = z.object({ url: z.url().max(4096) });

export const WasSavedSchema = z.object({ url: z.string().startsWith("blob:").max(300) });

export const NotifySchema = z.object({
  title: z.string().min(1).max(120),
  body: z.string().max(500),
  route: z.string().max(200).optional(),
});

export const AppearanceSchema = z.strictObject({ appearance: z.enum(APPEARANCES) });

export const UpdatePrefsSchema = z.strictObject({ autoDownload: z.boolean() });

export const UpdateInstallSchema = z.strictObject({ force: z.boolean().optional() }).default({});

export const NavigateSchema = z.object({
  path: z.string().refine(isNavPath, "not a page of the app"),
  query: z.record(z.string().regex(/^[a-z_]{1,32}$/), z.string().max(256)).optional(),
});

export type ApiRequest = z.input<typeof ApiRequestSchema>;
export type ApiRequestBody = z.infer<typeof ApiRequestBodySchema>;
export type FormPart = z.infer<typeof FormFileSchema> | z.infer<typeof FormTextSchema>;
export type SignInIntent = z.infer<typeof SignInSchema>["intent"];
export type NavigateMessage = z.infer<typeof NavigateSchema>;

// --- Responses from the host ---------------------------------------------------------------------------------

export interface ApiProxyResponse {
  status: number;
  statusText: string;
  /** The names are in lowercase. */
  headers: [name: string, value: string][];
  body: Bytes;
}

export type StagedUpload = { upload_key: string };

export type SessionEndReason = "expired" | "signout" | "mfa" | "unauthorized";

export interface AuthState {
  signedIn: boolean;
  mode: "oidc" | "dev" | null;
  email: string | null;
  name: string | null;
  /** Milliseconds since the epoch. */
  expiresAt: number | null;
  /** Why the last session ended. Null while signed in. */
  endReason: SessionEndReason | null;
  /** Increases whenever a session starts or ends. */
  generation: number;
}

export type SignInResult = { ok: true; state: AuthState } | { ok: false; error: string };

export type BuildChannel = "development" | "staging" | "production";

export interface AppInfo {
  name: string;
  version: string;
  channel: BuildChannel;
  platform: string;
  apiBaseUrl: string;
  downloadPageUrl: string;
  updatesEnabled: boolean;
}

export type UpdateStatus =
  "disabled" | "idle" | "checking" | "up-to-date" | "available" | "downloading" | "downloaded" | "error";

export type UpdateErrorCode =
  | "offline"
  | "server"
  | "metadata_signature"
  | "metadata_invalid"
  | "channel_mismatch"
  | "checksum"
  | "code_signature"
  | "disk_space"
  | "download_interrupted"
  | "install_failed"
  | "unknown";

export type UpdateProgress = { percent: number; transferred: number; total: number; bytesPerSecond: number };

export type PolicyScope = "everyone" | "pilot" | "none";

export interface UpdatePolicyState {
  /** Whether the running version is older than the minimum. */
  required: boolean;
  /** Whether the application is blocked until it is updated. */
  force: boolean;
  minimumVersion: string | null;
  /** Whether the policy's minimum version can't be parsed. */
  minimumUnreadable: boolean;
  scope: PolicyScope;
  /** Whether the latest version meets the minimum. Null if that isn't known. */
  updateMeetsMinimum: boolean | null;
}

export interface UpdateState {
  status: UpdateStatus;
  channel: "stable" | "staging" | "none";
  currentVersion: string;
  latestVersion: string | null;
  releaseNotes: string | null;
  releaseDate: string | null;
  progress: UpdateProgress | null;
  error: { code: UpdateErrorCode; message: string } | null;
  lastCheckedAt: number | null;
  autoDownload: boolean;
  canDownload: boolean;
  canInstall: boolean;
  installDisabledReason: string | null;
  disabledReason: string | null;
  manualDownloadAvailable: boolean;
  /** A sentence that tells the user what a restart would interrupt. Null if nothing is running. */
  busyReason: string | null;
  /** The version that the last restart failed to install. */
  lastFailedVersion: string | null;
  policy: UpdatePolicyState;
}

export type InstallResult =
  { ok: true } | { ok: false; reason: "install_disabled" | "not_ready" | "busy"; detail?: string };

// --- The bridge ----------------------------------------------------------------------------------------------

type Unsubscribe = () => void;

/** The global object `zanquill`, through which the page reaches the host. */
export interface ZanquillBridge {
  api: {
    request(request: ApiRequest): Promise<ApiProxyResponse>;
    /** Returns whether a request with this id was running. */
    cancel(requestId: string): Promise<boolean>;
  };
  auth: {
    state(): Promise<AuthState>;
    signIn(intent: SignInIntent): Promise<SignInResult>;
    devSignIn(email: string, name: string): Promise<SignInResult>;
    signOut(): Promise<void>;
    onChange(listener: (state: AuthState) => void): Unsubscribe;
  };
  app: {
    info(): Promise<AppInfo>;
    reportAppearance(appearance: Appearance): Promise<void>;
    onNavigate(listener: (message: NavigateMessage) => void): Unsubscribe;
  };
  updates: {
    state(): Promise<UpdateState>;
    check(): Promise<UpdateState>;
    download(): Promise<UpdateState>;
    install(force?: boolean): Promise<InstallResult>;
    setAutoDownload(autoDownload: boolean): Promise<UpdateState>;
    /** Opens the installer's URL in the browser. Returns false if there isn't one. */
    openDownload(): Promise<boolean>;
    openDownloadPage(): Promise<boolean>;
    onChange(listener: (state: UpdateState) => void): Unsubscribe;
  };
  shell: {
    openExternal(url: string): Promise<void>;
    /** Waits until the download from this URL has ended. Returns whether the file was saved. */
    wasSaved(url: string): Promise<boolean>;
  };
  /** Shows a system notification. Clicking it opens the route. */
  notify(title: string, body: string, route?: string): Promise<void>;
  uploads: {
    stage(
      filename: string,
      type: string,
      data: Bytes,
      orgId: string | null,
      requestId: string,
    ): Promise<StagedUpload>;
  };
}
