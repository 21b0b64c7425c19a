import { useEffect, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { savingSince, watchSaves } from "#core/api/save-queue.ts";

/**
 * How long a save can take before a message appears. Most saves are faster, and their controls show that they are
 * running.
 */
const PATIENCE_MS = 4000;

/**
 * Shows a message if a save takes a long time. Without it, the change would look saved, because the control already
 * shows the new choice.
 */
export function useSavingNote(): void {
  const since = useSyncExternalStore(watchSaves, savingSince);
  useEffect(() => {
    if (since === undefined) return;
    const id = "still-being-saved";
    const tell = () => toast("Still saving…", { id, duration: Number.POSITIVE_INFINITY });
    const timer = setTimeout(tell, since + PATIENCE_MS - Date.now());
    return () => {
      clearTimeout(timer);
      toast.dismiss(id);
    };
  }, [since]);
}
