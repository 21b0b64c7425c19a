import { useEffect, useSyncExternalStore } from "react";
import { toast } from "sonner";
import { savingSince, watchSaves } from "#core/api/save-queue.ts";

/** Most saves are done sooner, and their control says so itself. */
const PATIENCE_MS = 4000;

/** A control shows its new choice before the service has it. Where that takes long, one quiet word says so. */
export function useSavingNote(): void {
  const since = useSyncExternalStore(watchSaves, savingSince);
  useEffect(() => {
    if (since === undefined) return;
    const id = "still-being-saved";
    const tell = () => toast("Still being saved", { id, duration: Number.POSITIVE_INFINITY });
    const timer = setTimeout(tell, since + PATIENCE_MS - Date.now());
    return () => {
      clearTimeout(timer);
      toast.dismiss(id);
    };
  }, [since]);
}
