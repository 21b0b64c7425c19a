/*
 * Checks what validateBuildConfig accepts, fills in and refuses, and that getDevelopmentBuild
 * takes only loopback addresses. The cases start from a ready-made build and spread a few changed
 * values over it, so a refusal comes from the change and not from the rest of the build.
 */
import { expect, test } from "vitest";
import {
  type BuildValues,
  DEVELOPMENT_BUILD,
  getDevelopmentBuild,
  STAGING_BUILD,
  validateBuildConfig,
} from "./build-config.ts";

test("both builds are valid, and get the defaults of their channel", () => {
  // The trailing slash disappears because the validated value is the URL's origin. The feed
  // channel stays empty, as development has no default.
  expect(validateBuildConfig({ ...DEVELOPMENT_BUILD, apiBaseUrl: "http://127.0.0.1:8000/" })).toMatchObject({
    apiBaseUrl: "http://127.0.0.1:8000",
    updatesFeedChannel: "",
  });
  expect(validateBuildConfig({ ...STAGING_BUILD, updatesFeedChannel: "" })).toMatchObject({
    updatesFeedChannel: "staging",
    updatesInstall: false,
    downloadPageUrl: "https://www.zanquill.example/download",
  });
  expect(validateBuildConfig({ ...STAGING_BUILD, updatesFeedChannel: "test-eu-1" }).updatesFeedChannel).toBe(
    "test-eu-1",
  );
});

/**
 * Spread over the staging build, these values pass the production checks, so each row that uses
 * them fails only through its own change.
 */
const production = {
  channel: "production",
  updatesUrl: "https://updates.zanquill.example",
  updatesFeedChannel: "",
};

// The first failed check decides the message. The development row keeps the staging https address,
// so it gets past the address check and reaches the one on updates.
test.each<[string, Partial<BuildValues>]>([
  ["invalid channel beta", { channel: "beta" }],
  ["apiBaseUrl must use https outside local development", { apiBaseUrl: "http://127.0.0.1:8000" }],
  ["apiBaseUrl must be an origin", { apiBaseUrl: "https://api.zanquill.example/api" }],
  ["apiBaseUrl must be an origin", { apiBaseUrl: "https://user@api.zanquill.example" }],
  ["invalid deep-link scheme", { deepLinkScheme: "zq" }],
  ["update feed must use https", { updatesUrl: "" }],
  ["update feed must be an origin", { updatesUrl: "https://updates.zanquill.example/#a" }],
  ["updates cannot be enabled for development builds", { channel: "development" }],
  [
    "production builds only use updates.zanquill.example",
    { ...production, updatesUrl: "https://updates.zanquill.example.net" },
  ],
  ["invalid update channel staging for production", { ...production, updatesFeedChannel: "staging" }],
  ["invalid update channel Test-1 for staging", { updatesFeedChannel: "Test-1" }],
  ["updates need the release-metadata public key", { updatesPublicKey: " " }],
  ["update install requires updates", { updatesEnabled: false, updatesInstall: true }],
  ["the download page must be a plain https URL", { downloadPageUrl: "http://www.zanquill.example" }],
])("refuses a staging build: %s", (refusal, change) => {
  // An Error object makes toThrow compare the whole message, while a string would also match a
  // part of it.
  expect(() => validateBuildConfig({ ...STAGING_BUILD, ...change })).toThrow(new Error(refusal));
});

test("development builds only connect to this computer", () => {
  expect(validateBuildConfig(getDevelopmentBuild("http://127.0.0.1:8123")).apiBaseUrl).toBe(
    "http://127.0.0.1:8123",
  );
  expect(() => getDevelopmentBuild("https://api.zanquill.example")).toThrow("address of this computer");
  // This skips getDevelopmentBuild, so validateBuildConfig has to refuse the network address
  // itself.
  expect(() => validateBuildConfig({ ...DEVELOPMENT_BUILD, apiBaseUrl: "http://192.168.1.5:8000" })).toThrow(
    "must use https",
  );
});
