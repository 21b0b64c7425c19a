import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

/** Everybody but a viewer may change things. */
export const useCanEdit = () => useOptionalAuth()?.me?.role !== "viewer";
