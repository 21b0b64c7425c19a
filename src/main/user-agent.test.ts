/*
 * Checks that values outside the allowed patterns, such as a capitalized channel or a version with
 * a line break, are replaced by placeholders in the user agent.
 */
import { expect, test } from "vitest";
import { desktopUserAgent } from "./user-agent.ts";

test.each([
  ["1.2.3-beta.1", "darwin", "staging", "ZanquillDesktop/1.2.3-beta.1 (mac; staging)"],
  ["1.2", "win32", "Staging", "ZanquillDesktop/0.0.0 (win; unknown)"],
  ["1.2.3\r\nX-Evil: 1", "freebsd", "production", "ZanquillDesktop/0.0.0 (other; production)"],
])("the user agent of version %j on %s, %s", (version, platform, channel, expected) => {
  expect(desktopUserAgent(version, platform, channel)).toBe(expected);
});
