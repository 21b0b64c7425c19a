/** For components that may also render outside of the session's provider. */
export { useAuthOrNull as useOptionalAuth } from "./desktop-auth-context.tsx";
