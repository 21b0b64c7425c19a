/*
 * Builds the UpdateManager from the build configuration and the running environment. Updates are
 * either disabled with a reason the user can read, or the updater receives a feed that checks the
 * signature before parsing and the content afterwards. The feed is set before the manager is
 * created.
 */
import { statfs } from "node:fs/promises";
import { join } from "node:path";
import type { BuildChannel, UpdateState } from "#shared/ipc.ts";
import { openJsonFile } from "#shared/json-file.ts";
import type { SelfUpdater, UpdateFeed } from "#shell/contract.ts";
import type { BuildConfig } from "./build-config.ts";
import { UpdateManager } from "./update-manager.ts";
import {
  type FeedPlatform,
  type ReleaseChannel,
  validateMetadata,
  verifyMetadataSignature,
} from "./update-security.ts";

export interface UpdateEnvironment {
  updater: SelfUpdater;
  isPackaged: boolean;
  version: string;
  platform: string;
  userData: string;
  temp: string;
  /** Whether the package includes its update configuration. */
  isConfigured: boolean;
  getBusyReason(): string | null;
  notifyReady(version: string): void;
  onState(state: UpdateState): void;
}

/**
 * A platform without an entry has no feed, and getDisabledReason reports it as unsupported.
 */
const PLATFORMS: Record<string, FeedPlatform> = { win32: "win", darwin: "mac" };
/**
 * Channels that aren't listed get no updates, and the manager shows their channel as "none".
 */
const RELEASE_CHANNELS: Partial<Record<BuildChannel, ReleaseChannel>> = {
  production: "stable",
  staging: "staging",
};

export function createUpdateManager(config: BuildConfig, environment: UpdateEnvironment): UpdateManager {
  const { updater, version, userData, temp, getBusyReason, notifyReady, onState } = environment;
  const platform = PLATFORMS[environment.platform];
  const channel = RELEASE_CHANNELS[config.channel];
  // One trailing slash is removed from the configured address, so joining the parts doesn't double
  // it. The address stays empty on an unsupported platform.
  const feedUrl = platform
    ? `${config.updatesUrl.replace(/\/$/, "")}/${config.updatesFeedChannel}/${platform}`
    : "";

  const disabledReason = getDisabledReason(config, environment);
  // getDisabledReason already returns a text when platform or channel is missing. Testing them
  // again here tells TypeScript that both are defined.
  if (!disabledReason && platform && channel)
    updater.setFeed(makeVerifiedProvider(feedUrl, config.updatesPublicKey, channel, platform));

  return new UpdateManager({
    updater,
    currentVersion: version,
    channel: channel ?? "none",
    feedUrl,
    disabledReason,
    installDisabledReason: config.updatesInstall
      ? null
      : "Zanquill can't install updates on its own until its releases are code-signed. You can download the verified installer and run it yourself.",
    store: openJsonFile(join(userData, "updates.json")),
    // Asks the file system on each call, so the answer is current. bavail counts the blocks open
    // to ordinary users, which can be fewer than all free blocks, and bsize turns them into bytes.
    freeBytes: async () => {
      const { bavail, bsize } = await statfs(temp);
      return bavail * bsize;
    },
    getBusyReason,
    notifyReady,
    onState,
  });
}

/**
 * The first reason that applies wins, so the order runs from the build itself to its surroundings.
 * An unpackaged build on Linux is told about running from source, not about its platform.
 */
function getDisabledReason(config: BuildConfig, { isPackaged, platform, isConfigured }: UpdateEnvironment) {
  if (!config.updatesEnabled || !RELEASE_CHANNELS[config.channel])
    return "This build doesn't receive updates (development or unconfigured build).";
  if (!isPackaged) return "Zanquill doesn't check for updates when you run it from source.";
  if (!PLATFORMS[platform]) return "Zanquill updates itself on Windows and macOS only.";
  if (!isConfigured)
    return "This build is missing its update configuration. Reinstall Zanquill to get updates.";
  return null;
}

/** A feed that only accepts signed metadata for this channel and platform. */
const makeVerifiedProvider = (
  url: string,
  publicKey: string,
  channel: ReleaseChannel,
  platform: FeedPlatform,
): UpdateFeed => ({
  url,
  async fetchLatest({ channelFile, fetchText, parse }) {
    // Both files are requested at once, and a failed request rejects the whole fetch.
    const [metadata, signature] = await Promise.all([
      fetchText(`${url}/${channelFile}`),
      fetchText(`${url}/${channelFile}.sig`),
    ]);
    // Must stay ahead of parse, so the parser never sees text that failed verification. A missing
    // signature becomes an empty string, which is too short to pass and ends in a
    // metadata_signature error.
    verifyMetadataSignature(metadata ?? "", signature ?? "", publicKey);
    return validateMetadata(parse(metadata ?? ""), { channel, platform });
  },
});
