import { type QueryClient, useQuery, useQueryClient } from "@tanstack/react-query";
import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { isApiError } from "#core/api/api-error.ts";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
// Not through `endpoints`, which would bring every area's requests into the first script.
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
  /** A marker: the token itself never reaches the page. */
  accessToken: "held-by-main-process";
  organizationId: string | null;
  email: string;
  name: string | null;
  expiresAt: number | null;
  mode: "oidc" | "dev";
}

export interface AuthContextValue {
  /** Whether the host has told yet if somebody is signed in. */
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
  /** Signs in through the system's browser, then opens `next`. */
  startOidc: (intent: "login" | "signup", next?: string) => Promise<void>;
  /** Both ask first about unsaved work, and are done without a change when the person keeps it. */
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

/** Drops every answer and write of the old session or workspace before anything is drawn for the new one. */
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
    // Removed from the workspace, or it was another person's choice: the record loads again without it.
    const refused = isApiError(error) && (error.status === 403 || error.status === 404);
    if (refused && workspaceId && workspaceId === workspaceInUse()) chooseWorkspace(null, { refused });
    throw error;
  }
}

/**
 * Others change a person's rights and workspaces. Once the record is stale, it is read anew when the caller comes up,
 * and with each new `occasion`.
 */
export function useCurrentMe(occasion?: string): void {
  const cache = useQueryClient();
  const { session } = useAuth();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new session reads it by itself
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

/** Done as soon as nobody is signed in. */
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
    // No page works without it, and `useRecovery` only sees to outages.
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
        // If another page was asked for meanwhile, the sign-in page leads there.
        if (accepted && location.href === startedAt) navigate(safeRedirect(next), { replace: true });
      },
      async signOut() {
        if (!(await mayPartFrom("session", isSignedIn, hasUnsentEdits))) return;
        try {
          // The host goes on telling the service after it has ended the session.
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

/** Whether somebody is signed in. Sends everybody else to the sign-in page. */
export function useSignedInGuard(): boolean {
  const { ready, session } = useAuth();
  const navigate = useNavigate();
  const endReason = sessionStore.use().host?.endReason;
  const wasSignedIn = useRef(false);
  const { key: visit } = useLocation();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that the host asks for can overtake the way to the sign-in page, which is then taken again
  useEffect(() => {
    if (session) {
      wasSignedIn.current = true;
      return;
    }
    // A sign-out from this very page goes to the sign-in page by itself.
    if (!ready || (endReason === "signout" && wasSignedIn.current)) return;

    // Not the location last drawn: the host may just have asked for another page.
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
