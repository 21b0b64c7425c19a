/*
 * Checks how the update manager is wired to its environment: when updates are switched off and
 * with which reason, and what the feed does with the texts it fetches. The updater is a stub that
 * captures the feed it is given, so the tests can call fetchLatest directly, without a network.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { expect, test, vi } from "vitest";
import type { SelfUpdater, UpdateFeed } from "#shell/contract.ts";
import { STAGING_BUILD, validateBuildConfig } from "./build-config.ts";
import { createUpdateManager, type UpdateEnvironment } from "./updater.ts";

const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
/**
 * Uses the staging settings but swaps in the public key generated above, so the test can sign
 * metadata with the matching private key.
 */
const staging = validateBuildConfig({
  ...STAGING_BUILD,
  updatesPublicKey: publicKey.export({ type: "spki", format: "pem" }).toString(),
});

/**
 * The feed can be returned right away because createUpdateManager calls setFeed before it returns.
 * It stays undefined when updates are disabled.
 */
function createManager(change: Partial<UpdateEnvironment> = {}, config = staging) {
  let feed: UpdateFeed | undefined;
  const updater: Partial<SelfUpdater> = {
    onProgress() {},
    setFeed: (given) => {
      feed = given;
    },
  };
  const manager = createUpdateManager(config, {
    updater: updater as SelfUpdater,
    isPackaged: true,
    version: "1.4.0",
    platform: "win32",
    userData: "/nowhere",
    temp: "/tmp",
    isConfigured: true,
    getBusyReason: () => null,
    notifyReady() {},
    onState() {},
    ...change,
  });
  return { manager, feed };
}

test.each<[string, Partial<UpdateEnvironment>, string | null]>([
  ["a packaged build", {}, null],
  [
    "a run from source",
    { isPackaged: false },
    "Zanquill doesn't check for updates when you run it from source.",
  ],
  ["Linux", { platform: "linux" }, "Zanquill updates itself on Windows and macOS only."],
  [
    "a build without its configuration",
    { isConfigured: false },
    "This build is missing its update configuration. Reinstall Zanquill to get updates.",
  ],
])("%s", (_, environment, disabledReason) => {
  const { manager, feed } = createManager(environment);
  expect(manager.getState()).toMatchObject({ disabledReason, channel: "staging" });
  // A feed must be set exactly when there is no reason against updates.
  expect(feed === undefined).toBe(disabledReason !== null);
});

test("verifies the signature of the feed's metadata before parsing it", async () => {
  const { feed } = createManager({ platform: "darwin" });
  const version = "1.5.0-beta.1";
  const info = {
    version,
    files: [{ url: `Zanquill-Staging-${version}-arm64.dmg`, sha512: `${"A".repeat(86)}==` }],
  };
  const metadata = JSON.stringify(info);
  // Also pins how the address is put together: the base address, the feed channel, then "mac" for
  // darwin.
  const folder = "https://updates.staging.zanquill.example/staging/mac";
  const texts: Record<string, string> = {
    [`${folder}/beta-mac.yml`]: metadata,
    [`${folder}/beta-mac.yml.sig`]: sign("sha256", Buffer.from(metadata), privateKey).toString("base64"),
  };
  const parse = vi.fn(JSON.parse);
  const tools = { channelFile: "beta-mac.yml", fetchText: async (url: string) => texts[url] ?? null, parse };
  expect(await feed?.fetchLatest(tools)).toEqual(info);

  // Forgets the successful call above, so the last expectation covers the changed metadata alone.
  parse.mockClear();
  // The new name would pass every metadata rule, so only the outdated signature can cause the
  // refusal.
  texts[`${folder}/beta-mac.yml`] = metadata.replace("arm64", "x64");
  await expect(feed?.fetchLatest(tools)).rejects.toMatchObject({ code: "metadata_signature" });
  expect(parse).not.toHaveBeenCalled();
});
