/*
 * Tests the crash prompts with a clock that the test controls, and the text of the log line.
 */
import { expect, test } from "vitest";
import { goneDiagnostic, RendererRecovery } from "./renderer-recovery.ts";

const MINUTE = 60_000;
const crash = { reason: "crashed", exitCode: 139 };

test("suggests a reload after a crash, and quitting after repeated crashes", () => {
  let now = 0;
  const recovery = new RendererRecovery(() => now);
  // The third crash within ten minutes reaches the limit. By minute 13 the latest earlier crash is
  // 11 minutes old, so the count is back to 1.
  const titles = [0, 1, 2, 13].map((minute) => {
    now = minute * MINUTE;
    const prompt = recovery.onGone(crash);
    // Without this, the next `onGone` would return null.
    recovery.onPromptClosed();
    return [prompt?.title, prompt?.actions[prompt.defaultId], prompt?.actions[prompt.cancelId]];
  });
  expect(titles).toEqual([
    ["Zanquill stopped working", "reload", "quit"],
    ["Zanquill stopped working", "reload", "quit"],
    ["Zanquill keeps closing", "quit", "quit"],
    ["Zanquill stopped working", "reload", "quit"],
  ]);
});

test("shows one prompt at a time, counts further crashes, and ignores a normal exit", () => {
  const recovery = new RendererRecovery(() => 0);
  expect(recovery.onGone({ reason: "clean-exit", exitCode: 0 })).toBeNull();
  expect(recovery.onGone(crash)).not.toBeNull();
  expect(recovery.onGone(crash)).toBeNull();
  recovery.onPromptClosed();
  // The count of 3 includes the crash during the open prompt but not the clean exit. "constructor"
  // is an inherited property name, so it must get the general text.
  expect(recovery.onGone({ reason: "constructor", exitCode: 1 })).toMatchObject({
    message: "The Zanquill window stopped 3 times in the last 10 minutes.",
    detail: expect.stringMatching(/^The window's process stopped\. You lost/),
  });
});

test("logs only a valid reason and exit code", () => {
  expect(goneDiagnostic(crash)).toBe("renderer process gone: reason=crashed exitCode=139");
  // The capital letter and the line break both fail the pattern for reasons.
  expect(goneDiagnostic({ reason: "Odd\nline", exitCode: Number.NaN })).toBe(
    "renderer process gone: reason=unknown exitCode=n/a",
  );
});
