import { useAuth } from "#core/session/desktop-auth-context.tsx";

/** Everybody but viewers, and anybody whose role isn't known yet. */
export const useCanEdit = () => useAuth().me?.role !== "viewer";
