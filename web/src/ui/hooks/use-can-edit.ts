import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

/** Whether the user's role allows changes. Only viewers can't change anything. Also true until the role has loaded. */
export const useCanEdit = () => useOptionalAuth()?.me?.role !== "viewer";
