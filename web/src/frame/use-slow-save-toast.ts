import { useEffect, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { getSaveStartTime, subscribeToSaves } from "#core/api/save-queue.ts";

/**
 * How long a save can take before a message appears. Most saves are faster, and their controls show that they are
 * running.
 */
const SLOW_SAVE_MS = 4000;

/**
 * Shows a message if a save takes a long time. Without it, the change would look saved, because the control already
 * shows the new choice.
 */
export function useSlowSaveToast(): void {
  const startedAt = useSyncExternalStore(subscribeToSaves, getSaveStartTime);
  useEffect(() => {
    if (startedAt === undefined) return;
    const id = "still-being-saved";
    const showToast = () => toast("Still saving…", { id, duration: Number.POSITIVE_INFINITY });
    const timer = setTimeout(showToast, startedAt + SLOW_SAVE_MS - Date.now());
    return () => {
      clearTimeout(timer);
      toast.dismiss(id);
    };
  }, [startedAt]);
}
