/*
 * Runs the update cycle as a state machine: a check finds an offered update, a download fetches
 * it, and an install restarts into it. Checks come from a timer, the user or a newly required
 * policy, and a successful one may start the download itself. State changes go through one setter
 * that also publishes them, and the offered update is kept beside that state for download, install
 * and the manual link. The version to be installed is saved before the restart, and the next
 * `start()` compares it with the running version to detect a failed install.
 */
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
/**
 * Used only after a background check that failed.
 */
const RETRY_INTERVAL_MS = 15 * 60_000;
/**
 * Matters for intervals over 100 minutes, where a tenth of the interval would be longer.
 */
const MAX_RANDOM_DELAY_MS = 10 * 60_000;
/**
 * An older pending version is dropped without reporting a failure.
 */
const FAILED_INSTALL_WINDOW_MS = 7 * 24 * 60 * 60_000;
const DISK_HEADROOM = 200 * 1024 * 1024;

/**
 * Each field has its own `catch`, so one invalid field doesn't discard the other. A value that
 * isn't an object still fails and is handled in `#readPreferences`.
 */
const PreferencesSchema = z.object({
  autoDownload: z.boolean().catch(true),
  /** The version that the last restart was meant to install. */
  pending: z.object({ version: z.string(), at: z.number() }).nullable().catch(null),
});

export type UpdatePreferences = z.infer<typeof PreferencesSchema>;

/** The part of the published state that is stored. The rest is calculated. */
type StoredState = Omit<UpdateState, "canInstall" | "busyReason" | "policy">;

export interface UpdateManagerOptions {
  updater: SelfUpdater;
  currentVersion: string;
  channel: UpdateState["channel"];
  /**
   * Must not end with a slash, because `manualDownloadUrl` adds one before the file name.
   */
  feedUrl: string;
  /** Null if this build checks for updates. */
  disabledReason: string | null;
  /** Null if this build can install updates. */
  installDisabledReason: string | null;
  /**
   * `read` may return anything, since the result is validated. Exceptions from either method are
   * swallowed, so preferences that can't be stored don't stop updates.
   */
  store: { read(): unknown; write(preferences: UpdatePreferences): void };
  /** The free space in the download folder. */
  freeBytes(): Promise<number>;
  /** Returns a sentence that tells the user what a restart would interrupt, or null if nothing is running. */
  getBusyReason(): string | null;
  /**
   * Called after the status has become "downloaded". It isn't repeated if the same version is
   * downloaded again.
   */
  notifyReady(version: string): void;
  /**
   * Called synchronously on every change, with a newly built state object.
   */
  onState(state: UpdateState): void;
}

/** Checks the release feed, and downloads and installs new versions. */
export class UpdateManager {
  #options: UpdateManagerOptions;
  #state: StoredState;
  #policy: PolicyDecision = NO_POLICY;
  /**
   * Replaced by each successful check, and null if that found nothing newer. A failed check leaves
   * it alone, so the user can still download what was found before.
   */
  #offeredUpdate: UpdateInfo | null = null;
  /**
   * Set only by `install()`. `start()` doesn't copy the saved value here, which is why saving
   * there clears it.
   */
  #pending: UpdatePreferences["pending"] = null;
  /** Also true while the free space is checked, before the status changes to "downloading". */
  #isDownloading = false;
  #announcedVersion: string | null = null;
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
    // A disabled build never configures the updater or listens to it.
    if (disabledReason) return;
    // The manager starts downloads itself, after it has checked the free space and the
    // preferences.
    updater.autoDownload = false;
    updater.autoInstallOnAppQuit = !installDisabledReason;
    updater.allowDowngrade = false;
    updater.allowPrerelease = channel === "staging";
    updater.onProgress(({ percent = 0, transferred = 0, total = 0, bytesPerSecond = 0 }) => {
      // Without this, a late event would put progress back into a state that is already downloaded
      // or failed.
      if (this.#state.status !== "downloading") return;
      // Rounds to one decimal and limits the result to 0 to 100: 33.333 becomes 33.3, and 104
      // becomes 100.
      const clamped = Math.min(100, Math.max(0, Math.round(percent * 10) / 10));
      this.#setState({ progress: { percent: clamped, transferred, total, bytesPerSecond } });
    });
  }

  getState(): UpdateState {
    // The last three fields are calculated on each call, so the busy reason is current even if
    // nothing was published since.
    return {
      ...this.#state,
      canInstall: this.#state.status === "downloaded",
      busyReason: this.#options.getBusyReason(),
      policy: this.#getPolicyState(),
    };
  }

  /** Call this when the window is open. */
  start(): void {
    const { autoDownload, pending } = this.#readPreferences();
    // For example, with 1.4.0 running, a pending 1.5.0 from 2 days ago has failed. After 8 days it
    // is ignored, and a pending 1.4.0 was installed.
    const hasInstallFailed =
      pending &&
      pending.version !== this.#state.currentVersion &&
      Date.now() - pending.at < FAILED_INSTALL_WINDOW_MS;
    // Must come before saving, because `#savePreferences` writes `autoDownload` from the state and
    // would otherwise overwrite the stored choice with the default.
    this.#setState({ autoDownload, lastFailedVersion: hasInstallFailed ? pending.version : null });
    // Forget the pending version, so that its failure is only reported once.
    if (pending) this.#savePreferences();
    if (hasInstallFailed) this.#setError(null, "install_failed");
    if (!this.#state.disabledReason) this.#scheduleCheck(STARTUP_DELAY_MS);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  setPolicy(decision: PolicyDecision): void {
    // Compare before the policy is replaced. Only the change from optional to required starts
    // anything, so refreshing the same policy doesn't repeat a failed download.
    const isNewlyRequired = decision.required && !this.#policy.required;
    this.#policy = decision;
    this.#publishState();
    if (!isNewlyRequired || this.#state.disabledReason) return;
    // In other states a check comes first, and it downloads what it finds because the policy is
    // now required. If a check is already running, it reads the new policy when it ends.
    if (this.#state.status === "available") void this.download();
    else void this.check();
  }

  setAutoDownload(autoDownload: boolean): UpdateState {
    this.#setState({ autoDownload });
    this.#savePreferences();
    // Turning the setting on also fetches an update that is already waiting. Turning it off
    // doesn't stop a running download.
    if (autoDownload && this.#state.status === "available") void this.download();
    return this.getState();
  }

  async check({ background = false } = {}): Promise<UpdateState> {
    const { status, currentVersion, disabledReason } = this.#state;
    if (disabledReason) return this.getState();
    // Going back to "checking" would make a downloaded update impossible to install, or hide a
    // running download.
    if (status === "checking" || status === "downloaded" || this.#isDownloading) {
      // The timer that led here has fired, so without a new one the background checks would end.
      if (background) this.#scheduleCheck(CHECK_INTERVAL_MS);
      return this.getState();
    }
    this.#setState({ status: "checking", error: null });
    try {
      const latest = await this.#options.updater.checkForUpdates();
      // The same or an older version isn't an offer: with 1.4.0 running, 1.3.0 gives null and
      // "up-to-date".
      this.#offeredUpdate = latest && isNewer(latest.version, currentVersion) ? latest : null;
      this.#setState({
        status: this.#offeredUpdate ? "available" : "up-to-date",
        lastCheckedAt: Date.now(),
        latestVersion: latest?.version ?? currentVersion,
        releaseNotes: releaseNotesText(this.#offeredUpdate?.releaseNotes),
        releaseDate:
          typeof this.#offeredUpdate?.releaseDate === "string" ? this.#offeredUpdate.releaseDate : null,
        manualDownloadAvailable: this.manualDownloadUrl() !== null,
      });
      // Replaces the waiting timer, so a check by the user also postpones the next background
      // check.
      this.#scheduleCheck(CHECK_INTERVAL_MS);
      // Not awaited, so callers get the result of the check without waiting for the download.
      if (this.#offeredUpdate && (this.#state.autoDownload || this.#policy.required)) void this.download();
    } catch (failure) {
      this.#setState({ lastCheckedAt: Date.now() });
      this.#setError(failure, "server");
      // A failed check that the user started doesn't shorten the interval.
      this.#scheduleCheck(background ? RETRY_INTERVAL_MS : CHECK_INTERVAL_MS);
    }
    return this.getState();
  }

  async download(): Promise<UpdateState> {
    if (!this.#state.canDownload) return this.getState();
    // With no update to fall back on, look for one first. That check may start the download
    // itself, and the flag tested below then prevents a second one.
    if (!this.#offeredUpdate && this.#state.status === "error") await this.check();
    const { status } = this.#state;
    const update = this.#offeredUpdate;
    if (!update || status === "checking" || status === "downloaded" || this.#isDownloading)
      return this.getState();
    // Set before the first wait below, so that a simultaneous call can't pass the test above.
    this.#isDownloading = true;
    try {
      // The largest file counts, and one without a size counts as 0. The leading 0 keeps an empty
      // list from giving -Infinity.
      const packageBytes = Math.max(0, ...update.files.map(({ size }) => size ?? 0));
      // A package of 90 MiB needs 2 * 90 + 200 = 380 MiB.
      const requiredBytes = 2 * packageBytes + DISK_HEADROOM;
      // If the free space can't be read, the download goes ahead without this test. The same
      // applies if the package size is unknown.
      const availableBytes = await this.#options.freeBytes().catch(() => null);
      if (availableBytes !== null && packageBytes > 0 && availableBytes < requiredBytes)
        throw Object.assign(new Error("no space left for the update"), { code: "ENOSPC" });
      this.#setState({
        status: "downloading",
        error: null,
        progress: { percent: 0, transferred: 0, total: packageBytes, bytesPerSecond: 0 },
      });
      await this.#options.updater.downloadUpdate();
      this.#setState({ status: "downloaded", progress: null });
    } catch (failure) {
      this.#setError(failure, "download_interrupted");
      return this.getState();
    } finally {
      // Also runs when the `catch` block returns. If the flag stayed set, every later check and
      // download would be refused.
      this.#isDownloading = false;
    }
    // The same version can be downloaded again, for example after a failed restart, and the user
    // has already been told about it.
    if (this.#announcedVersion !== update.version) this.#options.notifyReady(update.version);
    this.#announcedVersion = update.version;
    return this.getState();
  }

  /** Restarts to install the downloaded version. With `force`, it may interrupt running work. */
  install(force = false): InstallResult {
    const { installDisabledReason, status } = this.#state;
    if (installDisabledReason)
      return { ok: false, reason: "install_disabled", detail: installDisabledReason };
    // Tested before the busy reason, so `force` can't install something that isn't downloaded.
    if (status !== "downloaded" || !this.#offeredUpdate) return { ok: false, reason: "not_ready" };
    const busyReason = this.#options.getBusyReason();
    if (busyReason && !force) return { ok: false, reason: "busy", detail: busyReason };
    this.#pending = { version: this.#offeredUpdate.version, at: Date.now() };
    // Save before the restart, because the process may not get another chance. The next `start()`
    // relies on this value.
    this.#savePreferences();
    try {
      this.#options.updater.quitAndInstall({ silent: true, restart: true });
      return { ok: true };
    } catch (failure) {
      // Take the saved version back, because this failure is reported right here.
      this.#pending = null;
      this.#savePreferences();
      this.#setError(failure, "install_failed");
      return { ok: false, reason: "not_ready" };
    }
  }

  /** The installer's URL, for users who install it themselves. */
  manualDownloadUrl(): string | null {
    const fileName = this.#offeredUpdate?.files.find(({ url }) => /\.(exe|dmg)$/.test(url))?.url;
    // Accepts a plain file name only. A slash or colon gives null, so a complete URL from the feed
    // is never joined to `feedUrl`.
    return fileName && /^[A-Za-z0-9][\w.-]+$/.test(fileName) ? `${this.#options.feedUrl}/${fileName}` : null;
  }

  #getPolicyState(): UpdatePolicyState {
    const { required, force, minimumVersion, minimumUnreadable, scope } = this.#policy;
    const updateMeetsMinimum = this.#meetsMinimum(minimumVersion);
    return { required, force, minimumVersion, minimumUnreadable, scope, updateMeetsMinimum };
  }

  /** Whether the latest version is new enough. Null if it isn't known yet, or if there is no minimum. */
  #meetsMinimum(minimumVersion: string | null): boolean | null {
    const { latestVersion, status } = this.#state;
    // `latestVersion` survives a new check or an error, but it may be outdated then and isn't
    // compared with the minimum.
    const isLatestKnown = ["up-to-date", "available", "downloading", "downloaded"].includes(status);
    if (!isLatestKnown || !latestVersion || !minimumVersion) return null;
    if (!parseSemver(latestVersion)) return null;
    return compareSemver(latestVersion, minimumVersion) >= 0;
  }

  #setState(change: Partial<StoredState>): void {
    // A shallow merge: nested values such as `progress` must be passed complete.
    Object.assign(this.#state, change);
    this.#publishState();
  }

  #publishState(): void {
    this.#options.onState(this.getState());
  }

  #setError(failure: unknown, fallback: UpdateErrorCode): void {
    const detectedCode = classifyUpdateError(failure);
    // The fallback names the step that failed, and is used only if the error itself isn't
    // recognised.
    const code = detectedCode === "unknown" ? fallback : detectedCode;
    this.#setState({
      status: "error",
      error: { code, message: UPDATE_ERROR_MESSAGES[code] },
      progress: null,
    });
  }

  /**
   * Schedules the next background check. A random delay keeps all installations from checking at the same
   * time.
   */
  #scheduleCheck(interval: number): void {
    // Keeps at most one timer, whoever schedules the check.
    clearTimeout(this.#timer);
    // Up to a tenth of the interval: 3 s for 30 s and 90 s for 15 minutes. For 4 hours it would be
    // 24 minutes, so the cap of 10 applies.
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

  #savePreferences(): void {
    try {
      // Both fields are written each time, so changing one setting also stores the current pending
      // version.
      this.#options.store.write({ autoDownload: this.#state.autoDownload, pending: this.#pending });
    } catch {}
  }
}
