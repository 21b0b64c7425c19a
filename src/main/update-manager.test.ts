/*
 * Drives UpdateManager through whole update cycles with a fake updater, an in-memory preference
 * store and a fake clock. `setUp` builds a manager for version 1.4.0 whose feed offers 1.5.0, and
 * a test overrides only the options or mock results it cares about. `check()` starts a download
 * without waiting for it, so tests advance the clock by 0 ms to let that work run before they look
 * at the state. Timer tests depend on `Math.random` being fixed, because it sets the delay added
 * to each interval.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { UpdateState } from "#shared/ipc.ts";
import type { DownloadProgress, SelfUpdater, UpdateInfo } from "#shell/contract.ts";
import { UpdateManager, type UpdateManagerOptions } from "./update-manager.ts";
import { NO_POLICY } from "./update-policy.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const MB = 1024 * 1024;
const NOW = Date.UTC(2026, 4, 1);

/**
 * The default size of 90 MiB makes a download need 2 * 90 + 200 = 380 MiB of free space, far below
 * the 10,000 MiB that `setUp` reports.
 */
const createUpdateInfo = (version: string, size = 90 * MB): UpdateInfo => ({
  version,
  files: [{ url: `Zanquill-${version}-setup.exe`, sha512: "", size }],
  releaseNotes: "<b>Faster</b>",
  releaseDate: "2026-04-30",
});

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  // With 0 the random delay is 0, so background checks run exactly at the interval and tests can
  // assert to the millisecond.
  vi.spyOn(Math, "random").mockReturnValue(0);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * `options` is spread last, so a test can replace any default, including the callbacks that are
 * returned as mocks.
 */
function setUp(options: Partial<UpdateManagerOptions> = {}) {
  let progress: (progress: Partial<DownloadProgress>) => void = () => {};
  const updater = {
    checkForUpdates: vi.fn(async (): Promise<UpdateInfo | null> => createUpdateInfo("1.5.0")),
    downloadUpdate: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
    // The manager registers its listener in the constructor. A manager with a `disabledReason`
    // doesn't, and `progress` then stays a no-op.
    onProgress: (listener: typeof progress) => {
      progress = listener;
    },
  };
  const states: UpdateState[] = [];
  // `value` is missing until the manager writes or a test sets it. The manager reads it only in
  // `start()`, so a test must assign it before that call.
  const saved: { value?: unknown } = {};
  const notifyReady = vi.fn();
  const manager = new UpdateManager({
    updater: updater as Partial<SelfUpdater> as SelfUpdater,
    currentVersion: "1.4.0",
    channel: "stable",
    feedUrl: "https://updates.example/stable/win",
    disabledReason: null,
    installDisabledReason: null,
    store: {
      read: () => saved.value,
      write: (value) => {
        saved.value = value;
      },
    },
    freeBytes: async () => 10_000 * MB,
    getBusyReason: () => null,
    notifyReady,
    // `getState()` builds a new object for each call, so the collected states stay as they were
    // when published.
    onState: (state) => states.push(state),
    ...options,
  });
  return {
    manager,
    updater,
    states,
    saved,
    notifyReady,
    // A wrapper rather than the variable itself, so that it calls whichever listener is registered
    // at that moment.
    progress: (value: Partial<DownloadProgress>) => progress(value),
  };
}

test("downloads a new version, announces it once and installs it with a restart", async () => {
  const { manager, updater, states, saved, notifyReady, progress } = setUp();
  const download = Promise.withResolvers<void>();
  updater.downloadUpdate.mockReturnValue(download.promise);

  await manager.check();
  // Lets the free space check finish and the status become "downloading". Progress that arrives
  // earlier is ignored.
  await vi.advanceTimersByTimeAsync(0);
  // 33.333 is rounded to 33.3. The fields that are left out become 0, which also replaces the
  // total that the download started with.
  progress({ percent: 33.333, transferred: 30 });
  expect(manager.getState()).toMatchObject({
    status: "downloading",
    latestVersion: "1.5.0",
    releaseNotes: "Faster",
    progress: { percent: 33.3, transferred: 30, total: 0, bytesPerSecond: 0 },
    canInstall: false,
  });
  expect(manager.install()).toEqual({ ok: false, reason: "not_ready" });
  // A call during a download returns the current state and doesn't start a second one.
  await manager.download();
  expect(updater.downloadUpdate).toHaveBeenCalledOnce();

  download.resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(manager.getState()).toMatchObject({ status: "downloaded", progress: null, canInstall: true });
  expect(notifyReady.mock.calls).toEqual([["1.5.0"]]);

  expect(manager.install()).toEqual({ ok: true });
  expect(updater.quitAndInstall).toHaveBeenCalledWith({ silent: true, restart: true });
  // The pending version is saved before the restart, so that the next start can tell whether the
  // update took effect.
  expect(saved.value).toEqual({ autoDownload: true, pending: { version: "1.5.0", at: NOW } });
  // Every state change is published, even if the status stays the same, so repeated neighbours are
  // dropped before comparing.
  expect(states.map(({ status }) => status).filter((status, i, all) => status !== all[i - 1])).toEqual([
    "checking",
    "available",
    "downloading",
    "downloaded",
  ]);
});

test("doesn't restart while something is running, unless forced", async () => {
  const { manager, updater } = setUp({ getBusyReason: () => "An upload is still running." });
  await manager.check();
  await vi.advanceTimersByTimeAsync(0);
  expect(manager.install()).toEqual({ ok: false, reason: "busy", detail: "An upload is still running." });
  expect(updater.quitAndInstall).not.toHaveBeenCalled();
  // `force` skips the busy check only. The update must still be downloaded.
  expect(manager.install(true)).toEqual({ ok: true });
});

test("reports a restart that fails, and doesn't report it again at the next start", async () => {
  const { manager, updater, saved } = setUp();
  await manager.check();
  await vi.advanceTimersByTimeAsync(0);
  updater.quitAndInstall.mockImplementation(() => {
    throw new Error("no installer");
  });
  expect(manager.install()).toEqual({ ok: false, reason: "not_ready" });
  expect(manager.getState()).toMatchObject({
    status: "error",
    error: { code: "install_failed" },
    canInstall: false,
  });
  // `install()` saves the pending version before it calls the updater, and must take it back when
  // that call throws. Otherwise the next start would report the same failure.
  expect(saved.value).toMatchObject({ pending: null });
});

test("keeps checking in the background: sooner after an error, and also during a download", async () => {
  const { manager, updater } = setUp();
  updater.checkForUpdates.mockRejectedValueOnce(new Error("HttpError: 500"));
  // This download never settles, so the manager stays in the "downloading" state for the rest of
  // the test.
  updater.downloadUpdate.mockReturnValueOnce(new Promise(() => {}));
  manager.start();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(manager.getState()).toMatchObject({
    status: "error",
    error: { code: "server" },
    lastCheckedAt: NOW + 30_000,
  });
  // A failed background check is repeated after 15 minutes instead of 4 hours. One millisecond
  // earlier nothing has happened yet.
  await vi.advanceTimersByTimeAsync(15 * MINUTE - 1);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(2);
  expect(manager.getState().status).toBe("downloading");

  // The timer fires during the download. That check doesn't ask the feed, but it must schedule the
  // next one, which is the single timer left.
  await vi.advanceTimersByTimeAsync(4 * HOUR);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(2);
  expect(vi.getTimerCount()).toBe(1);
});

test("the random delay is less than a tenth of the interval, and less than ten minutes", async () => {
  // Just below 1, the upper end of what `Math.random` returns. The first delay is 2,999 ms, a
  // tenth of 30 s, so the check runs at 32,999 ms. A tenth of 4 hours would be 24 minutes, so the
  // 10 minute cap applies to the second.
  vi.mocked(Math.random).mockReturnValue(0.9999999);
  const { manager, updater } = setUp();
  updater.checkForUpdates.mockResolvedValue(null);
  manager.start();
  await vi.advanceTimersByTimeAsync(33_000);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(4 * HOUR + 10 * MINUTE);
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(2);
});

// `latestVersion` is what the feed reports, even if that is older. Only an empty answer falls back
// to the running version.
test.each([
  ["the running version", createUpdateInfo("1.4.0"), "1.4.0"],
  ["an older version", createUpdateInfo("1.3.0"), "1.3.0"],
  ["nothing", null, "1.4.0"],
])("is up to date if the feed offers %s", async (_, latest, latestVersion) => {
  const { manager, updater } = setUp();
  updater.checkForUpdates.mockResolvedValue(latest);
  expect(await manager.check()).toMatchObject({
    status: "up-to-date",
    latestVersion,
    releaseNotes: null,
    manualDownloadAvailable: false,
  });
  // Without an offered update, `download()` has nothing to do unless the status is "error".
  await manager.download();
  expect(updater.downloadUpdate).not.toHaveBeenCalled();
});

test("a download needs free space of twice its size plus 200 MiB", async () => {
  // One byte less than 2 * 90 + 200 MiB.
  let free = 380 * MB - 1;
  const { manager, updater } = setUp({ freeBytes: async () => free });
  await manager.check();
  await vi.advanceTimersByTimeAsync(0);
  expect(manager.getState().error?.code).toBe("disk_space");
  expect(updater.downloadUpdate).not.toHaveBeenCalled();
  // Exactly the required amount is enough. The offered update is kept after the error, so
  // `download()` can retry without another check.
  free++;
  expect((await manager.download()).status).toBe("downloaded");
});

test("two simultaneous requests start one download", async () => {
  const { manager, updater, saved } = setUp();
  // With automatic downloads off, `check()` leaves the update at "available" and the two calls
  // below are the only ones that could start it.
  saved.value = { autoDownload: false };
  manager.start();
  await manager.check();
  // The first call sets its flag before it first waits, so the second one already sees a download
  // in progress.
  await Promise.all([manager.download(), manager.download()]);
  expect(updater.downloadUpdate).toHaveBeenCalledOnce();
});

test("after a failed check, only the user can start the download that an earlier check found", async () => {
  const { manager, updater } = setUp();
  updater.downloadUpdate.mockRejectedValueOnce(new Error("socket hang up"));
  await manager.check();
  await vi.advanceTimersByTimeAsync(0);
  // A failed check keeps the update that the earlier check found, but doesn't start its download.
  updater.checkForUpdates.mockRejectedValueOnce(new Error("net::ERR_INTERNET_DISCONNECTED"));
  expect(await manager.check()).toMatchObject({ status: "error", error: { code: "offline" } });
  await vi.advanceTimersByTimeAsync(0);
  expect(updater.downloadUpdate).toHaveBeenCalledOnce();
  expect((await manager.download()).status).toBe("downloaded");
});

test("a build that can't install updates offers the installer", async () => {
  const installDisabledReason = "not signed";
  const { manager, updater } = setUp({ installDisabledReason });
  expect(await manager.check()).toMatchObject({
    status: "available",
    canDownload: false,
    manualDownloadAvailable: true,
  });
  // The file name from the feed is appended to `feedUrl`.
  expect(manager.manualDownloadUrl()).toBe("https://updates.example/stable/win/Zanquill-1.5.0-setup.exe");
  await manager.download();
  expect(updater.downloadUpdate).not.toHaveBeenCalled();
  // Even `force` can't get past a disabled install, because that is tested first.
  expect(manager.install(true)).toEqual({
    ok: false,
    reason: "install_disabled",
    detail: installDisabledReason,
  });
});

test("a build without updates never checks for any", async () => {
  const { manager, updater } = setUp({ disabledReason: "from source" });
  manager.start();
  // A newly required update normally triggers a check or download at once. Here it must not.
  manager.setPolicy({ ...NO_POLICY, required: true });
  expect(await manager.check()).toMatchObject({ status: "disabled", disabledReason: "from source" });
  expect(vi.getTimerCount()).toBe(0);
  expect(updater.checkForUpdates).not.toHaveBeenCalled();
});

// The running version is 1.4.0. A different pending version counts as failed only within 7 days,
// so 2 days is reported and 8 days isn't. A pending version equal to the running one means that
// the update worked.
test.each([
  ["still the old version after 2 days", "1.5.0", 2 * DAY, "1.5.0"],
  ["still the old version after 8 days", "1.5.0", 8 * DAY, null],
  ["the new version", "1.4.0", MINUTE, null],
])("a start after an update finds %s", (_, version, age, lastFailedVersion) => {
  const { manager, saved } = setUp();
  saved.value = { autoDownload: false, pending: { version, at: NOW - age } };
  manager.start();
  expect(manager.getState()).toMatchObject({
    lastFailedVersion,
    autoDownload: false,
    status: lastFailedVersion ? "error" : "idle",
    error: lastFailedVersion ? { code: "install_failed" } : null,
  });
  // The pending version is cleared in all three cases, so a later start doesn't evaluate it again.
  expect(saved.value).toEqual({ autoDownload: false, pending: null });
});

// The first two values fail as a whole. The third is an object whose fields fall back one by one:
// "no" isn't a boolean, and `pending` lacks its time.
test.each([undefined, "x", { autoDownload: "no", pending: { version: "1.5.0" } }])(
  "uses the defaults if the preferences are invalid (%j)",
  (value) => {
    const { manager, saved } = setUp();
    saved.value = value;
    manager.start();
    expect(manager.getState()).toMatchObject({ autoDownload: true, lastFailedVersion: null, status: "idle" });
  },
);

test("downloads an update once when it becomes required", async () => {
  const { manager, updater } = setUp();
  // Keeps the check from downloading, so that only the policy can start it.
  manager.setAutoDownload(false);
  await manager.check();
  const decision = { ...NO_POLICY, required: true, minimumVersion: "1.5.0" };
  updater.downloadUpdate.mockRejectedValue(new Error("socket hang up"));
  manager.setPolicy(decision);
  // The download is still waiting for the free space, so the status is "available" and 1.5.0 can
  // be compared with the minimum.
  expect(manager.getState().policy.updateMeetsMinimum).toBe(true);
  await vi.advanceTimersByTimeAsync(0);
  // The policy was already required, so the same decision again doesn't retry the failed download.
  manager.setPolicy(decision);
  await vi.advanceTimersByTimeAsync(0);
  expect(updater.downloadUpdate).toHaveBeenCalledOnce();
  // After an error the latest version no longer counts as known, so `updateMeetsMinimum` goes back
  // to null.
  expect(manager.getState()).toMatchObject({
    error: { code: "download_interrupted" },
    policy: { required: true, updateMeetsMinimum: null },
  });
});
