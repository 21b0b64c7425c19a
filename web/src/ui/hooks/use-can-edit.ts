import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

/** Whether the user's role allows changes. This is true for everyone except viewers, and until the role has loaded. */
export const useCanEdit = () => useOptionalAuth()?.me?.role !== "viewer";
