import { z } from "zod";
import type { InstallResult, UpdateErrorCode, UpdatePolicyState, UpdateState } from "#shared/ipc.ts";
import type { SelfUpdater, UpdateInfo } from "#shell/contract.ts";
import { NO_POLICY, type PolicyDecision } from "./update-policy.ts";
import {
  classifyUpdateError,
  compareSemver,
  isNewer,
  parseSemver,
  releaseNotesText,
  UPDATE_ERROR_MESSAGES,
} from "./update-security.ts";

const STARTUP_DELAY_MS = 30_000;
const CHECK_INTERVAL_MS = 4 * 60 * 60_000;
const RETRY_INTERVAL_MS = 15 * 60_000;
const MAX_RANDOM_DELAY_MS = 10 * 60_000;
const FAILED_INSTALL_WINDOW_MS = 7 * 24 * 60 * 60_000;
const DISK_HEADROOM = 200 * 1024 * 1024;

const PreferencesSchema = z.object({
  autoDownload: z.boolean().catch(true),
  /** The version that the last restart was meant to install. */
  pending: z.object({ version: z.string(), at: z.number() }).nullable().catch(null),
});

export type UpdatePreferences = z.infer<typeof PreferencesSchema>;

/** The part of the published state that is stored. The rest is calculated. */
type OwnState = Omit<UpdateState, "canInstall" | "busyReason" | "policy">;

export interface UpdateManagerOptions {
  updater: SelfUpdater;
  currentVersion: string;
  channel: UpdateState["channel"];
  feedUrl: string;
  /** Null if this build checks for updates. */
  disabledReason: string | null;
  /** Null if this build can install updates. */
  installDisabledReason: string | null;
  store: { read(): unknown; write(preferences: UpdatePreferences): void };
  /** The free space in the download folder. */
  freeBytes(): Promise<number>;
  /** Returns a sentence that tells the user what a restart would interrupt, or null if nothing is running. */
  busy(): string | null;
  notifyReady(version: string): void;
  onState(state: UpdateState): void;
}

/** Checks the release feed, and downloads and installs new versions. */
export class UpdateManager {
  #options: UpdateManagerOptions;
  #state: OwnState;
  #policy: PolicyDecision = NO_POLICY;
  #offered: UpdateInfo | null = null;
  #pending: UpdatePreferences["pending"] = null;
  /** Also true while the free space is checked, before the status changes to "downloading". */
  #downloading = false;
  #announced: string | null = null;
  #timer: NodeJS.Timeout | undefined;

  constructor(options: UpdateManagerOptions) {
    this.#options = options;
    const { updater, channel, currentVersion, disabledReason, installDisabledReason } = options;
    this.#state = {
      status: disabledReason ? "disabled" : "idle",
      channel,
      currentVersion,
      latestVersion: null,
      releaseNotes: null,
      releaseDate: null,
      progress: null,
      error: null,
      lastCheckedAt: null,
      autoDownload: true,
      canDownload: !disabledReason && !installDisabledReason,
      installDisabledReason,
      disabledReason,
      manualDownloadAvailable: false,
      lastFailedVersion: null,
    };
    if (disabledReason) return;
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = !installDisabledReason;
    updater.allowDowngrade = false;
    updater.allowPrerelease = channel === "staging";
    updater.onProgress(({ percent = 0, transferred = 0, total = 0, bytesPerSecond = 0 }) => {
      if (this.#state.status !== "downloading") return;
      const clamped = Math.min(100, Math.max(0, Math.round(percent * 10) / 10));
      this.#set({ progress: { percent: clamped, transferred, total, bytesPerSecond } });
    });
  }

  getState(): UpdateState {
    return {
      ...this.#state,
      canInstall: this.#state.status === "downloaded",
      busyReason: this.#options.busy(),
      policy: this.#policyState(),
    };
  }

  /** Call this when the window is open. */
  start(): void {
    const { autoDownload, pending } = this.#readPreferences();
    const failed =
      pending &&
      pending.version !== this.#state.currentVersion &&
      Date.now() - pending.at < FAILED_INSTALL_WINDOW_MS;
    this.#set({ autoDownload, lastFailedVersion: failed ? pending.version : null });
    if (pending) this.#persist();
    if (failed) this.#fail(null, "install_failed");
    if (!this.#state.disabledReason) this.#schedule(STARTUP_DELAY_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  setPolicy(decision: PolicyDecision): void {
    const newlyRequired = decision.required && !this.#policy.required;
    this.#policy = decision;
    this.#set({});
    if (!newlyRequired || this.#state.disabledReason) return;
    if (this.#state.status === "available") void this.download();
    else void this.check();
  }

  setAutoDownload(autoDownload: boolean): UpdateState {
    this.#set({ autoDownload });
    this.#persist();
    if (autoDownload && this.#state.status === "available") void this.download();
    return this.getState();
  }

  async check({ background = false } = {}): Promise<UpdateState> {
    const { status, currentVersion, disabledReason } = this.#state;
    if (disabledReason) return this.getState();
    if (status === "checking" || status === "downloaded" || this.#downloading) {
      if (background) this.#schedule(CHECK_INTERVAL_MS);
      return this.getState();
    }
    this.#set({ status: "checking", error: null });
    try {
      const latest = await this.#options.updater.checkForUpdates();
      this.#offered = latest && isNewer(latest.version, currentVersion) ? latest : null;
      this.#set({
        status: this.#offered ? "available" : "up-to-date",
        lastCheckedAt: Date.now(),
        latestVersion: latest?.version ?? currentVersion,
        releaseNotes: releaseNotesText(this.#offered?.releaseNotes),
        releaseDate: typeof this.#offered?.releaseDate === "string" ? this.#offered.releaseDate : null,
        manualDownloadAvailable: this.manualDownloadUrl() !== null,
      });
      this.#schedule(CHECK_INTERVAL_MS);
      if (this.#offered && (this.#state.autoDownload || this.#policy.required)) void this.download();
    } catch (failure) {
      this.#set({ lastCheckedAt: Date.now() });
      this.#fail(failure, "server");
      this.#schedule(background ? RETRY_INTERVAL_MS : CHECK_INTERVAL_MS);
    }
    return this.getState();
  }

  async download(): Promise<UpdateState> {
    if (!this.#state.canDownload) return this.getState();
    if (!this.#offered && this.#state.status === "error") await this.check();
    const { status } = this.#state;
    const offered = this.#offered;
    if (!offered || status === "checking" || status === "downloaded" || this.#downloading)
      return this.getState();
    this.#downloading = true;
    try {
      const total = Math.max(0, ...offered.files.map(({ size }) => size ?? 0));
      const free = await this.#options.freeBytes().catch(() => null);
      if (free !== null && total > 0 && free < 2 * total + DISK_HEADROOM)
        throw Object.assign(new Error("no space left for the update"), { code: "ENOSPC" });
      this.#set({
        status: "downloading",
        error: null,
        progress: { percent: 0, transferred: 0, total, bytesPerSecond: 0 },
      });
      await this.#options.updater.downloadUpdate();
      this.#set({ status: "downloaded", progress: null });
    } catch (failure) {
      this.#fail(failure, "download_interrupted");
      return this.getState();
    } finally {
      this.#downloading = false;
    }
    if (this.#announced !== offered.version) this.#options.notifyReady(offered.version);
    this.#announced = offered.version;
    return this.getState();
  }

  /** Restarts to install the downloaded version. With `force`, it may interrupt running work. */
  install(force = false): InstallResult {
    const { installDisabledReason, status } = this.#state;
    if (installDisabledReason)
      return { ok: false, reason: "install_disabled", detail: installDisabledReason };
    if (status !== "downloaded" || !this.#offered) return { ok: false, reason: "not_ready" };
    const busy = this.#options.busy();
    if (busy && !force) return { ok: false, reason: "busy", detail: busy };
    this.#pending = { version: this.#offered.version, at: Date.now() };
    this.#persist();
    try {
      this.#options.updater.quitAndInstall({ silent: true, restart: true });
      return { ok: true };
    } catch (failure) {
      this.#pending = null;
      this.#persist();
      this.#fail(failure, "install_failed");
      return { ok: false, reason: "not_ready" };
    }
  }

  /** The installer's URL, for users who install it themselves. */
  manualDownloadUrl(): string | null {
    const name = this.#offered?.files.find(({ url }) => /\.(exe|dmg)$/.test(url))?.url;
    return name && /^[A-Za-z0-9][\w.-]+$/.test(name) ? `${this.#options.feedUrl}/${name}` : null;
  }

  #policyState(): UpdatePolicyState {
    const { required, force, minimumVersion, minimumUnreadable, scope } = this.#policy;
    const { latestVersion: latest, status } = this.#state;
    const known = ["up-to-date", "available", "downloading", "downloaded"].includes(status);
    const comparable = known && minimumVersion && latest && parseSemver(latest);
    const updateMeetsMinimum = comparable ? compareSemver(latest, minimumVersion) >= 0 : null;
    return { required, force, minimumVersion, minimumUnreadable, scope, updateMeetsMinimum };
  }

  #set(change: Partial<OwnState>): void {
    Object.assign(this.#state, change);
    this.#options.onState(this.getState());
  }

  #fail(failure: unknown, fallback: UpdateErrorCode): void {
    const found = classifyUpdateError(failure);
    const code = found === "unknown" ? fallback : found;
    this.#set({ status: "error", error: { code, message: UPDATE_ERROR_MESSAGES[code] }, progress: null });
  }

  /**
   * Schedules the next background check. A random delay keeps all installations from checking at the same
   * time.
   */
  #schedule(interval: number): void {
    clearTimeout(this.#timer);
    const delay = Math.floor(Math.random() * Math.min(interval / 10, MAX_RANDOM_DELAY_MS));
    this.#timer = setTimeout(() => this.check({ background: true }), interval + delay);
  }

  #readPreferences(): UpdatePreferences {
    try {
      return PreferencesSchema.parse(this.#options.store.read());
    } catch {
      return { autoDownload: true, pending: null };
    }
  }

  #persist(): void {
    try {
      this.#options.store.write({ autoDownload: this.#state.autoDownload, pending: this.#pending });
    } catch {}
  }
}
