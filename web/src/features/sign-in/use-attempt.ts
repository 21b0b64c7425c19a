import { useState } from "react";
import { OIDC_ERROR_MESSAGES } from "#core/session/web-sign-in.ts";

/** Runs a sign-in attempt, and keeps its progress and error. */
export function useAttempt(fallbackMessage: string) {
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState("");

  async function attempt(action: () => Promise<void>) {
    setBusy(true);
    setError("");
    try {
      await action();
    } catch (failure) {
      const message = (failure instanceof Error && failure.message) || fallbackMessage;
      // Some identity providers only return an error code, so replace it with a message.
      setError(Object.hasOwn(OIDC_ERROR_MESSAGES, message) ? OIDC_ERROR_MESSAGES[message]! : message);
    } finally {
      setBusy(false);
    }
  }
  return { isBusy, error, attempt };
}
