import { type QueryClient, useQuery, useQueryClient } from "@tanstack/react-query";
import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { isApiError } from "#core/api/api-error.ts";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
// Import this module instead of `endpoints`, which would add the requests of every area to the initial bundle.
import * as account from "#core/api/operations/account.ts";
import { qk } from "#core/api/query-keys.ts";
import type { AuthConfig, MeRecord } from "#core/api/records/account.ts";
import { safeRedirect } from "#core/api/safe-redirect.ts";
import { isOutage, RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import type { AuthState, SignInResult } from "#shared/ipc.ts";
import { DEMO_ACCOUNT } from "./demo-account.ts";
import { confirmExit } from "./leaving.ts";
import {
  acceptHostState,
  chooseWorkspace,
  createSessionCheck,
  getActiveWorkspaceId,
  pinWorkspace,
  sessionStore,
} from "./session-store.ts";
import { hasUnsentEdits } from "./unsent.ts";

export { desktopBridge } from "#core/api/desktop-bridge.ts";

export interface DesktopSession {
  /** A placeholder, because the page never gets the real token. */
  accessToken: "held-by-main-process";
  organizationId: string | null;
  email: string;
  name: string | null;
  expiresAt: number | null;
  mode: "oidc" | "dev";
}

export interface AuthContextValue {
  /** False until the host has reported whether a user is signed in. */
  ready: boolean;
  session: DesktopSession | null;
  me: MeRecord | null;
  meLoading: boolean;
  meError: Error | null;
  demoMode: boolean;
  authConfig: AuthConfig | null;
  authConfigLoading: boolean;
  authConfigError: Error | null;
  refetchAuthConfig: () => void;
  signIn: (person: { email?: string; name?: string }) => Promise<void>;
  /** Signs in through the system's browser, and then opens `next`. */
  startOidc: (intent: "login" | "signup", next?: string) => Promise<void>;
  /** `signOut` and `setOrganization` first ask about unsaved work, and do nothing if the user decides to stay. */
  signOut: () => Promise<void>;
  setOrganization: (organizationId: string) => Promise<void>;
}

export const AuthContext = createContext<AuthContextValue | null>(null);

export const useAuthOrNull = (): AuthContextValue | null => useContext(AuthContext);

export function useAuth(): AuthContextValue {
  const auth = useAuthOrNull();
  if (!auth) throw new Error("useAuth must be used within <AuthProvider>");
  return auth;
}

export const meQueryKey = (session: DesktopSession | null) =>
  [...qk.me, session ? session.email : "anon", session?.organizationId ?? "default"] as const;

function toDesktopSession(authState: AuthState | null, organizationId: string | null): DesktopSession | null {
  if (!authState?.signedIn) return null;
  return {
    accessToken: "held-by-main-process",
    organizationId,
    email: authState.email ?? "",
    name: authState.name,
    expiresAt: authState.expiresAt,
    mode: authState.mode === "dev" ? "dev" : "oidc",
  };
}

/** Clears the old session's or workspace's data before anything is rendered for the new one. */
function useCacheReset(queryClient: QueryClient): void {
  useEffect(() => {
    let { generation } = sessionStore.get();
    return sessionStore.subscribe(() => {
      if (sessionStore.get().generation === generation) return;
      generation = sessionStore.get().generation;
      // Keep the sign-in options, because they are the same for all users.
      queryClient.removeQueries({ predicate: ({ queryKey }) => queryKey[0] !== "auth" });
      queryClient.getMutationCache().clear();
    });
  }, [queryClient]);
}

async function fetchMe(): Promise<MeRecord> {
  const workspaceId = getActiveWorkspaceId();
  const isSameSession = createSessionCheck();
  try {
    const me = await account.me();
    if (isSameSession()) pinWorkspace(me.organization_id);
    return me;
  } catch (error) {
    // The user was removed from the workspace, or another user of this computer had chosen it. Load the record again
    // without this workspace.
    const hasLostAccess = isApiError(error) && (error.status === 403 || error.status === 404);
    if (hasLostAccess && workspaceId && workspaceId === getActiveWorkspaceId())
      chooseWorkspace(null, { hasLostAccess });
    throw error;
  }
}

/**
 * Refetches the user's record if it is stale, because colleagues can change roles and workspaces. This happens when the
 * component mounts, and whenever `trigger` changes.
 */
export function useMeRefetch(trigger?: string): void {
  const queryClient = useQueryClient();
  const { session } = useAuth();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new session loads its own record
  useEffect(() => {
    const filters = { queryKey: meQueryKey(session), exact: true, stale: true, type: "active" } as const;
    void queryClient.refetchQueries(filters, { cancelRefetch: false });
  }, [queryClient, trigger]);
}

function acceptSignIn(result: SignInResult): boolean {
  if (!result.ok) throw new Error(result.error);
  return acceptHostState(result.state);
}

const isSignedIn = () => sessionStore.get().authState?.signedIn === true;

/** Resolves once no user is signed in. */
const waitForSessionEnd = () =>
  new Promise<void>((resolve) => {
    const unsubscribe = sessionStore.subscribe(() => {
      if (isSignedIn()) return;
      unsubscribe();
      resolve();
    });
  });

export function AuthProvider({ children }: { children: ReactNode }) {
  useCacheReset(useQueryClient());
  const navigate = useNavigate();
  const { authState, workspaceId } = sessionStore.use();
  const session = useMemo(() => toDesktopSession(authState, workspaceId), [authState, workspaceId]);

  const configQuery = useQuery({
    queryKey: qk.authConfig,
    queryFn: account.authConfig,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
  });
  const meQuery = useQuery({
    queryKey: meQueryKey(session),
    queryFn: fetchMe,
    enabled: session !== null,
    staleTime: 300_000,
    // Every page needs this record, so also retry after errors that aren't outages. `useAutoRefetch` only handles
    // outages.
    refetchInterval: ({ state }) => state.status === "error" && !isOutage(state.error) && RETRY_INTERVAL_MS,
  });

  const actions = useMemo(
    () => ({
      async signIn({ email = "", name = "" }: { email?: string; name?: string }) {
        acceptSignIn(
          await desktopBridge().auth.devSignIn(
            email.trim() || DEMO_ACCOUNT.email,
            name.trim() || DEMO_ACCOUNT.name,
          ),
        );
      },
      async startOidc(intent: "login" | "signup", next?: string) {
        const startUrl = location.href;
        const isAccepted = acceptSignIn(await desktopBridge().auth.signIn(intent));
        // If another page was requested in the meantime, the sign-in page opens it instead of `next`.
        if (isAccepted && location.href === startUrl) navigate(safeRedirect(next), { replace: true });
      },
      async signOut() {
        if (!(await confirmExit("session", isSignedIn, hasUnsentEdits))) return;
        try {
          // Only wait until the session has ended, not until the host has notified the service.
          await Promise.race([waitForSessionEnd(), desktopBridge().auth.signOut()]);
        } finally {
          navigate("/login", { replace: true });
        }
      },
      async setOrganization(organizationId: string) {
        if (await confirmExit("workspace", isSignedIn)) chooseWorkspace(organizationId);
      },
    }),
    [navigate],
  );

  const value = useMemo<AuthContextValue>(
    () => ({
      ready: authState !== null,
      session,
      me: (session && meQuery.data) ?? null,
      meLoading: meQuery.isLoading,
      meError: meQuery.error,
      demoMode: meQuery.data?.demo_mode ?? configQuery.data?.demo_mode ?? false,
      authConfig: configQuery.data ?? null,
      authConfigLoading: configQuery.isLoading,
      authConfigError: configQuery.error,
      refetchAuthConfig: configQuery.refetch,
      ...actions,
    }),
    [
      authState,
      session,
      meQuery.data,
      meQuery.isLoading,
      meQuery.error,
      configQuery.data,
      configQuery.isLoading,
      configQuery.error,
      configQuery.refetch,
      actions,
    ],
  );
  return <AuthContext value={value}>{children}</AuthContext>;
}

/** Returns whether a user is signed in. If not, it opens the sign-in page. */
export function useSignedInGuard(): boolean {
  const { ready, session } = useAuth();
  const navigate = useNavigate();
  const endReason = sessionStore.use().authState?.endReason;
  const wasSignedIn = useRef(false);
  const { key: locationKey } = useLocation();

  // biome-ignore lint/correctness/useExhaustiveDependencies: redirects again if the host opens another page during the redirect
  useEffect(() => {
    if (session) {
      wasSignedIn.current = true;
      return;
    }
    // If the user signed out on this page, `signOut` opens the sign-in page.
    if (!ready || (endReason === "signout" && wasSignedIn.current)) return;

    // Use the browser's URL, because the host may have requested another page that isn't rendered yet.
    const { pathname, search } = window.location;
    if (pathname === "/login") return;
    const query = new URLSearchParams();
    if (endReason === "expired") query.set("expired", "1");
    if (endReason === "mfa") query.set("reason", "mfa");
    if (pathname + search !== "/") query.set("next", pathname + search);
    navigate(query.size ? `/login?${query}` : "/login", { replace: true });
  }, [ready, session, endReason, navigate, locationKey]);

  return session !== null;
}
