import { useEffect } from "react";
import { toast } from "sonner";
import { useAuth } from "./desktop-auth-context.tsx";
import { createSeatStore } from "./seat-store.ts";
import { wasSessionCutOff } from "./session-store.ts";

const hasLostChange = createSeatStore(false);

/** For a change that failed. If that was the session's end, nobody is there any more to be told. */
export function noteLostChange(): void {
  if (wasSessionCutOff()) hasLostChange.set(true);
}

/** Tells of it after the next sign-in. */
export function useLostChangeNotice(): void {
  const { me } = useAuth();
  useEffect(() => {
    if (!me || !hasLostChange.get()) return;
    hasLostChange.set(false);
    toast.warning("Your last change may not be saved", {
      description: "Your session ended before it was. Check it, and make it again if it's missing.",
      duration: Number.POSITIVE_INFINITY,
    });
  }, [me]);
}
