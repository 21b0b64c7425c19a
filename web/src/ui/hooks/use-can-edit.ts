import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

/** Everybody but viewers, and anybody whose role isn't known yet. */
export const useCanEdit = () => useOptionalAuth()?.me?.role !== "viewer";
