/** The session context for what may also be drawn outside of it. */
export { useAuthOrNull as useOptionalAuth } from "./desktop-auth-context.tsx";
