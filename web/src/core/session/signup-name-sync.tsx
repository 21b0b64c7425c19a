import { useEffect } from "react";
import { useAuth } from "./desktop-auth-context.tsx";
import { hasRejectedDisplayName } from "./display-name.ts";
import { clearPendingProfile, readPendingProfile } from "./pending-profile.ts";
import { useUpdateDisplayName } from "./use-display-name.ts";

/** Users whose typed name was already handled since the page started. */
const handledUserIds = new Set<string>();

/** Saves the name that the user typed when signing up. Renders nothing. */
export function SignupNameSync() {
  const { me } = useAuth();
  const saveName = useUpdateDisplayName();

  useEffect(() => {
    if (!me?.user_id || handledUserIds.has(me.user_id)) return;
    const profile = readPendingProfile();
    if (!profile) return;
    handledUserIds.add(me.user_id);
    clearPendingProfile();
    const isOtherUser = profile.email && profile.email !== me.email.trim().toLowerCase();
    if (!isOtherUser && hasRejectedDisplayName({ me })) saveName(profile.name).catch(() => {});
  }, [me, saveName]);
  return null;
}
