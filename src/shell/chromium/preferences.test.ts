/*
 * Seeds a throwaway profile with existing preferences, runs `writePreferences` on it, and reads
 * the same file back to see what was replaced and what survived.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { openJsonFile } from "#shared/json-file.ts";
import { writePreferences } from "./preferences.ts";

test("each start sets the application's preferences and keeps the browser's own", () => {
  const profile = mkdtempSync(join(tmpdir(), "zq-profile-"));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  const file = openJsonFile(join(profile, "Default", "Preferences"));
  // The string in `webrtc` sits where an object belongs, so this also covers replacing a value of
  // the wrong type.
  file.write({ download: { prompt_for_download: false, default_directory: "/exports" }, webrtc: "damaged" });
  writePreferences(profile, "#121113");
  expect(file.read()).toMatchObject({
    download: { prompt_for_download: true, default_directory: "/exports" },
    webrtc: { ip_handling_policy: "disable_non_proxied_udp" },
  });
});
