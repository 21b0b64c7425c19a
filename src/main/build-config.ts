/*
 * Turns the raw values of a build into the checked configuration that is exported as buildConfig.
 * The values come from ZQ_BUILD if it is defined, and otherwise from getDevelopmentBuild. Both go
 * through validateBuildConfig, which throws at the first broken rule and fills in defaults. This
 * happens while the module loads, so an invalid build fails on import.
 */
import { WEBSITE } from "#shared/company.ts";
import type { BuildChannel } from "#shared/ipc.ts";

/**
 * Values before validation, so channel is still any string.
 */
export interface BuildValues {
  channel: string;
  apiBaseUrl: string;
  /** The scheme of links that open the application. */
  deepLinkScheme: string;
  /** The update feed's origin. */
  updatesUrl: string;
  /**
   * If false, the feed URL, feed channel and public key are not checked and may be empty.
   */
  updatesEnabled: boolean;
  /** Whether this build may install updates itself. */
  updatesInstall: boolean;
  /** In PEM format. */
  updatesPublicKey: string;
  /** If empty, the default of the build's channel. */
  updatesFeedChannel: string;
  /** If empty, `DEFAULT_DOWNLOAD_PAGE_URL`. */
  downloadPageUrl: string;
}

export type BuildConfig = Omit<BuildValues, "channel"> & {
  channel: BuildChannel;
  /** The ports for the sign-in callback. Both are registered with the identity provider. */
  loopbackPorts: readonly number[];
};

/**
 * The string type lets includes take an unchecked value, while satisfies still makes the compiler
 * refuse an entry that is not a BuildChannel.
 */
const CHANNELS: readonly string[] = ["development", "staging", "production"] satisfies BuildChannel[];
const LOOPBACK_PORTS = [47615, 47616];
const PRODUCTION_UPDATE_HOST = "updates.zanquill.example";
export const DEFAULT_DOWNLOAD_PAGE_URL = `${WEBSITE}/download`;

export const DEVELOPMENT_BUILD: BuildValues = {
  channel: "development",
  apiBaseUrl: "http://127.0.0.1:8000",
  deepLinkScheme: "zanquill-dev",
  updatesUrl: "",
  updatesEnabled: false,
  updatesInstall: false,
  updatesPublicKey: "",
  updatesFeedChannel: "",
  downloadPageUrl: "",
};

export const STAGING_BUILD: BuildValues = {
  channel: "staging",
  apiBaseUrl: "https://api.staging.zanquill.example",
  deepLinkScheme: "zanquill-staging",
  updatesUrl: "https://updates.staging.zanquill.example",
  updatesEnabled: true,
  updatesInstall: false,
  // Nobody has the matching private key. The first release needs a new key pair.
  updatesPublicKey: [
    "-----BEGIN PUBLIC KEY-----",
    "MFkwEwYHKoZIzj0CAQYIKoZIzj0DAQcDQgAE8YxhP0Yh7miYzfuDCljPWgCcqFZy",
    "vCHrKycAYX4FvshHa1aaV0Ke1rBU0ZceuBvDoYjQjeKLWgrO4OSYPFS/1Q==",
    "-----END PUBLIC KEY-----",
    "",
  ].join("\r\n"),
  updatesFeedChannel: "staging",
  downloadPageUrl: "",
};

/**
 * Compares whole host names, so other spellings of the loopback address, such as [::1], do not
 * count.
 */
const isLoopback = (url: URL) => url.hostname === "localhost" || url.hostname === "127.0.0.1";

/** Allows https, and http to this computer in development. */
export const isSecureAddress = (url: URL, channel: string) =>
  url.protocol === "https:" || (channel === "development" && url.protocol === "http:" && isLoopback(url));

const isPlainOrigin = (url: URL) => url.pathname === "/" && !url.search && !url.username && !url.password;

/**
 * An explicit feed channel wins over the default. Development gets an empty one.
 */
function getFeedChannel({ channel, updatesFeedChannel }: BuildValues) {
  if (updatesFeedChannel) return updatesFeedChannel;
  if (channel === "production") return "stable";
  return channel === "staging" ? "staging" : "";
}

/**
 * The asserts return type narrows the checked value for the code after the call, for example
 * feedUrl from possibly null to a URL.
 */
function assert(condition: boolean, message: string): asserts condition {
  if (!condition) throw new Error(message);
}

export function validateBuildConfig(values: BuildValues): BuildConfig {
  const { channel } = values;
  assert(CHANNELS.includes(channel), `invalid channel ${channel}`);

  // Unlike URL.parse below, the constructor throws its own error if the text is not a URL.
  const apiUrl = new URL(values.apiBaseUrl);
  assert(isSecureAddress(apiUrl, channel), "apiBaseUrl must use https outside local development");
  assert(isPlainOrigin(apiUrl), "apiBaseUrl must be an origin");
  // Allows 3 to 41 characters in lower case, so "zq" is too short.
  assert(/^[a-z][a-z0-9+.-]{2,40}$/.test(values.deepLinkScheme), "invalid deep-link scheme");

  const updatesFeedChannel = getFeedChannel(values);
  const updatesPublicKey = values.updatesPublicKey.trim();
  if (values.updatesEnabled) {
    // URL.parse returns null for invalid text such as "". The optional chaining then yields
    // undefined, which fails the https check instead of raising a TypeError.
    const feedUrl = URL.parse(values.updatesUrl);
    assert(feedUrl?.protocol === "https:", "update feed must use https");
    assert(isPlainOrigin(feedUrl) && !feedUrl.hash, "update feed must be an origin");
    assert(channel !== "development", "updates cannot be enabled for development builds");
    // Compares the whole host, including a port other than the default, so a longer name such as
    // "updates.zanquill.example.net" is refused.
    assert(
      channel !== "production" || feedUrl.host === PRODUCTION_UPDATE_HOST,
      `production builds only use ${PRODUCTION_UPDATE_HOST}`,
    );
    // Tested against the channel after defaults: "test-eu-1" passes for staging, "Test-1" fails
    // because of the capital letter.
    const channelPattern = channel === "production" ? /^stable$/ : /^(staging|test-[a-z0-9-]{1,32})$/;
    assert(
      channelPattern.test(updatesFeedChannel),
      `invalid update channel ${updatesFeedChannel} for ${channel}`,
    );
    assert(
      updatesPublicKey.includes("-----BEGIN PUBLIC KEY-----"),
      "updates need the release-metadata public key",
    );
  }
  assert(values.updatesEnabled || !values.updatesInstall, "update install requires updates");

  const pageUrl = URL.parse(values.downloadPageUrl || DEFAULT_DOWNLOAD_PAGE_URL);
  assert(
    pageUrl?.protocol === "https:" && !pageUrl.username && !pageUrl.password && !pageUrl.hash,
    "the download page must be a plain https URL",
  );

  // The spread comes first so that the normalized values replace the raw ones. updatesUrl is kept
  // as it was given.
  return {
    ...values,
    channel: channel as BuildChannel,
    apiBaseUrl: apiUrl.origin,
    updatesPublicKey,
    updatesFeedChannel,
    downloadPageUrl: pageUrl.href,
    loopbackPorts: LOOPBACK_PORTS,
  };
}

/** Tests set `ZQ_API_ORIGIN` to run the service on another port of this computer. */
export function getDevelopmentBuild(apiOrigin = process.env.ZQ_API_ORIGIN): BuildValues {
  if (!apiOrigin) return DEVELOPMENT_BUILD;
  // Checks only the host. The scheme and path are checked when the result goes through
  // validateBuildConfig.
  assert(isLoopback(new URL(apiOrigin)), "ZQ_API_ORIGIN must be an address of this computer");
  return { ...DEVELOPMENT_BUILD, apiBaseUrl: apiOrigin };
}

/** The build values of a package. The bundler inserts them. */
declare const ZQ_BUILD: BuildValues;

/**
 * typeof does not throw for a name that was never defined, so this also works when run without the
 * bundler.
 */
export const buildConfig = validateBuildConfig(
  typeof ZQ_BUILD === "undefined" ? getDevelopmentBuild() : ZQ_BUILD,
);
