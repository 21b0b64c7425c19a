/** Like `useAuth`, but returns null outside the session's provider instead of throwing. */
export { useAuthOrNull as useOptionalAuth } from "./desktop-auth-context.tsx";
