import { useState } from "react";

/** One try at signing in: whether it runs, and why the last one failed. */
export function useAttempt(unexplained: string) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");

  async function attempt(action: () => Promise<void>) {
    setBusy(true);
    setError("");
    try {
      await action();
    } catch (failure) {
      setError((failure instanceof Error && failure.message) || unexplained);
    } finally {
      setBusy(false);
    }
  }
  return { busy, error, attempt };
}
