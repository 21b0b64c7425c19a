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
import { ASK_AGAIN_MS, isOutage } from "#core/page/recovery.ts";
import type { AuthState, SignInResult } from "#shared/ipc.ts";
import { DEMO_ACCOUNT } from "./demo-account.ts";
import { mayPartFrom } from "./leaving.ts";
import {
  acceptHostState,
  chooseWorkspace,
  keepToWorkspace,
  rememberSession,
  sessionStore,
  workspaceInUse,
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

function sessionOf(host: AuthState | null, organizationId: string | null): DesktopSession | null {
  if (!host?.signedIn) return null;
  return {
    accessToken: "held-by-main-process",
    organizationId,
    email: host.email ?? "",
    name: host.name,
    expiresAt: host.expiresAt,
    mode: host.mode === "dev" ? "dev" : "oidc",
  };
}

/** Clears the old session's or workspace's data before anything is rendered for the new one. */
function useFreshCache(cache: QueryClient): void {
  useEffect(() => {
    let { generation } = sessionStore.get();
    return sessionStore.subscribe(() => {
      if (sessionStore.get().generation === generation) return;
      generation = sessionStore.get().generation;
      cache.removeQueries({ predicate: ({ queryKey }) => queryKey[0] !== "auth" });
      cache.getMutationCache().clear();
    });
  }, [cache]);
}

async function loadMe(): Promise<MeRecord> {
  const workspaceId = workspaceInUse();
  const isCurrent = rememberSession();
  try {
    const me = await account.me();
    if (isCurrent()) keepToWorkspace(me.organization_id);
    return me;
  } catch (error) {
    // The user was removed from the workspace, or another user of this computer had chosen it. Load the record again
    // without this workspace.
    const refused = isApiError(error) && (error.status === 403 || error.status === 404);
    if (refused && workspaceId && workspaceId === workspaceInUse()) chooseWorkspace(null, { refused });
    throw error;
  }
}

/**
 * Refetches the user's record if it is stale, because colleagues can change roles and workspaces. This happens when the
 * component mounts, and whenever `occasion` changes.
 */
export function useCurrentMe(occasion?: string): void {
  const cache = useQueryClient();
  const { session } = useAuth();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new session loads its own record
  useEffect(() => {
    const record = { queryKey: meQueryKey(session), exact: true, stale: true, type: "active" } as const;
    void cache.refetchQueries(record, { cancelRefetch: false });
  }, [cache, occasion]);
}

function acceptSignIn(result: SignInResult): boolean {
  if (!result.ok) throw new Error(result.error);
  return acceptHostState(result.state);
}

const isSignedIn = () => sessionStore.get().host?.signedIn === true;

/** Resolves once no user is signed in. */
const sessionEnd = () =>
  new Promise<void>((resolve) => {
    const stop = sessionStore.subscribe(() => {
      if (isSignedIn()) return;
      stop();
      resolve();
    });
  });

export function AuthProvider({ children }: { children: ReactNode }) {
  useFreshCache(useQueryClient());
  const navigate = useNavigate();
  const { host, workspaceId } = sessionStore.use();
  const session = useMemo(() => sessionOf(host, workspaceId), [host, workspaceId]);

  const config = useQuery({
    queryKey: qk.authConfig,
    queryFn: account.authConfig,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
  });
  const me = useQuery({
    queryKey: meQueryKey(session),
    queryFn: loadMe,
    enabled: session !== null,
    staleTime: 300_000,
    // Every page needs this record, so also retry after errors that aren't outages. `useRecovery` only handles outages.
    refetchInterval: ({ state }) => state.status === "error" && !isOutage(state.error) && ASK_AGAIN_MS,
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
        const startedAt = location.href;
        const accepted = acceptSignIn(await desktopBridge().auth.signIn(intent));
        // If another page was requested in the meantime, the sign-in page opens it instead of `next`.
        if (accepted && location.href === startedAt) navigate(safeRedirect(next), { replace: true });
      },
      async signOut() {
        if (!(await mayPartFrom("session", isSignedIn, hasUnsentEdits))) return;
        try {
          // Only wait until the session has ended, not until the host has notified the service.
          await Promise.race([sessionEnd(), desktopBridge().auth.signOut()]);
        } finally {
          navigate("/login", { replace: true });
        }
      },
      async setOrganization(organizationId: string) {
        if (await mayPartFrom("workspace", isSignedIn)) chooseWorkspace(organizationId);
      },
    }),
    [navigate],
  );

  const value = useMemo<AuthContextValue>(
    () => ({
      ready: host !== null,
      session,
      me: (session && me.data) ?? null,
      meLoading: me.isLoading,
      meError: me.error,
      demoMode: me.data?.demo_mode ?? config.data?.demo_mode ?? false,
      authConfig: config.data ?? null,
      authConfigLoading: config.isLoading,
      authConfigError: config.error,
      refetchAuthConfig: config.refetch,
      ...actions,
    }),
    [
      host,
      session,
      me.data,
      me.isLoading,
      me.error,
      config.data,
      config.isLoading,
      config.error,
      config.refetch,
      actions,
    ],
  );
  return <AuthContext value={value}>{children}</AuthContext>;
}

/** Returns whether a user is signed in. If not, it opens the sign-in page. */
export function useSignedInGuard(): boolean {
  const { ready, session } = useAuth();
  const navigate = useNavigate();
  const endReason = sessionStore.use().host?.endReason;
  const wasSignedIn = useRef(false);
  const { key: visit } = useLocation();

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
  }, [ready, session, endReason, navigate, visit]);

  return session !== null;
}
