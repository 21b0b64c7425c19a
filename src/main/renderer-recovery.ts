/*
 * Decides what to offer the user when the window's process has gone, and formats a log line about
 * it. `onGone` records the crash and returns a prompt, or null if there is nothing to show. After
 * each prompt the caller must call `onPromptClosed`, or later crashes are counted without a
 * prompt. Crash times live in memory, so the count starts at zero with each new instance.
 */
import { SUPPORT_EMAIL } from "#shared/company.ts";
import type { ExitDetails, MessageBox } from "#shell/contract.ts";

const LOOP_WINDOW_MS = 10 * 60_000;
const LOOP_THRESHOLD = 3;

/**
 * Reasons without an entry get a general sentence in `onGone`.
 */
const REASON_TEXT: Record<string, string> = {
  crashed: "The window's process crashed.",
  oom: "The window ran out of memory.",
  killed: "Your system or another program ended the window's process.",
  "abnormal-exit": "The window's process quit with an error.",
  "launch-failed": "The window's process couldn't start.",
  "integrity-failure": "The window's code failed an integrity check.",
  "memory-eviction": "Your system closed the window to free memory.",
};

const UNSAVED_NOTE =
  "You lost anything you typed but hadn't saved. Your saved work is safe on the Zanquill servers, and reloading doesn't repeat any of your actions.";

type RecoveryAction = "reload" | "quit";
/** `actions` contains the action for each of the `buttons`. */
export type RecoveryPrompt = MessageBox & { actions: RecoveryAction[] };

/**
 * The pattern keeps the entry on one line and short, whatever the reason contains.
 */
export function goneDiagnostic({ reason, exitCode }: ExitDetails): string {
  const safeReason = /^[a-z-]{1,32}$/.test(reason) ? reason : "unknown";
  return `renderer process gone: reason=${safeReason} exitCode=${Number.isInteger(exitCode) ? exitCode : "n/a"}`;
}

/** Creates the prompt that the user sees after the page's process has crashed. */
export class RendererRecovery {
  #crashTimes: number[] = [];
  #isPrompting = false;
  #now: () => number;

  constructor(now: () => number = Date.now) {
    this.#now = now;
  }

  /**
   * Old times are dropped in `onGone`, not here, so this can include expired crashes until the
   * next one.
   */
  get recentCount(): number {
    return this.#crashTimes.length;
  }

  onGone({ reason }: ExitDetails): RecoveryPrompt | null {
    if (reason === "clean-exit") return null;
    const now = this.#now();
    // Runs before the check for an open prompt, so crashes behind a prompt count too. A crash
    // exactly ten minutes old is still included.
    this.#crashTimes = [...this.#crashTimes, now].filter((time) => now - time <= LOOP_WINDOW_MS);
    if (this.#isPrompting) return null;
    this.#isPrompting = true;

    const reasonText = Object.hasOwn(REASON_TEXT, reason)
      ? REASON_TEXT[reason]
      : "The window's process stopped.";
    const detail = `${reasonText} ${UNSAVED_NOTE}`;
    // The count includes the current crash: the first and second suggest a reload, the third
    // suggests quitting.
    if (this.recentCount < LOOP_THRESHOLD)
      return {
        type: "warning",
        title: "Zanquill stopped working",
        message: "Reload the window to keep working.",
        detail,
        buttons: ["Reload window", "Quit Zanquill"],
        defaultId: 0,
        cancelId: 1,
        noLink: true,
        actions: ["reload", "quit"],
      };
    // Buttons and actions swap places together, because `defaultId` and `cancelId` are indexes
    // into both. Here both are 0, so dismissing the prompt means quitting.
    return {
      type: "error",
      title: "Zanquill keeps closing",
      message: `The Zanquill window stopped ${this.recentCount} times in the last 10 minutes.`,
      detail: `${detail} Quit and open Zanquill again. If the window keeps closing, restart your computer or email ${SUPPORT_EMAIL}.`,
      buttons: ["Quit Zanquill", "Reload anyway"],
      defaultId: 0,
      cancelId: 0,
      noLink: true,
      actions: ["quit", "reload"],
    };
  }

  /** Call this when the prompt has closed. Until then, `onGone` returns no other prompt. */
  onPromptClosed() {
    this.#isPrompting = false;
  }
}
