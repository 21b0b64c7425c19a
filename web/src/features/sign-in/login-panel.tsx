/*
 * Decides what visitors without a session see at the sign-in and sign-up addresses: first the
 * reasons why they are here, then the option that fits the service's auth settings. `LoginPanel`
 * reads the session and the query parameters, and passes the results to `SignInReasons` and
 * `SignInContent`. The return path goes through `safeRedirect` once, and that one value serves
 * both the redirect here and the sign-in options below.
 */
import { useEffect, useState } from "react";
import { safeRedirect } from "#core/api/safe-redirect.ts";
import { useAppRouter, useSearchParams } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { sessionStore } from "#core/session/session-store.ts";
import { clearSignOutReason, wasRecentlySignedOut } from "#core/session/web-session.ts";
import { classifyApiError } from "#ui/status/classify-error.ts";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { AuthNotice } from "./auth-notice.tsx";
import { BrowserSignIn, InvitationOnlySignIn } from "./browser-sign-in.tsx";
import { DemoSignIn } from "./demo-sign-in.tsx";
import { SignUpForm } from "./sign-up-form.tsx";

type Intent = "signin" | "signup";

/** Explains why the user has to sign in, and offers the sign-in method that the service supports. */
export function LoginPanel({ intent = "signin" }: { intent?: Intent }) {
  const { session } = useAuth();
  const router = useAppRouter();
  const searchParams = useSearchParams();
  // The address can contain anything, so use only this checked value for navigation. For example,
  // `//elsewhere.example` becomes "/".
  const next = safeRedirect(searchParams.get("next"));
  // Check this too, because the URL doesn't contain `expired=1` if the service ended the session.
  const isSessionRevoked = sessionStore.use().authState?.endReason === "unauthorized";

  // Covers a session that exists at the start and one that arrives while the panel is open. It
  // replaces the address instead of adding one, so that Back doesn't lead here again.
  useEffect(() => {
    if (session) router.replace(next);
  }, [session, next, router]);

  return (
    <div className="grid gap-5">
      <SignInReasons
        isExpired={isSessionRevoked || searchParams.get("expired") === "1"}
        isMfaRequired={searchParams.get("reason") === "mfa"}
      />
      <SignInContent intent={intent} next={next} />
    </div>
  );
}

/**
 * The two warnings can appear together, as with `?expired=1&reason=mfa`. The signed-out notice
 * only appears without them.
 */
function SignInReasons({ isExpired, isMfaRequired }: { isExpired: boolean; isMfaRequired: boolean }) {
  // Read this once, in the first render, because the effect below then clears it. A fresh read in
  // a later render would make the notice disappear.
  const [wasSignedOut] = useState(() => wasRecentlySignedOut());
  useEffect(clearSignOutReason, []);
  return (
    <>
      {isExpired && (
        <AuthNotice tone="warning" title="Your session expired">
          Sign in again to pick up where you left off.
        </AuthNotice>
      )}
      {isMfaRequired && (
        <AuthNotice tone="warning" role="alert" title="Multi-factor authentication required">
          Your organization requires an authenticator app (TOTP) for Zanquill. Sign in again and enter the
          code from your app, or set one up when the sign-in page asks.
        </AuthNotice>
      )}
      {wasSignedOut && !isExpired && !isMfaRequired && (
        <AuthNotice tone="info" title="You're signed out">
          Sign in again whenever you're ready.
        </AuthNotice>
      )}
    </>
  );
}

/**
 * The order of the checks matters: a missing `authConfig` only counts as a failure once loading
 * has ended.
 */
function SignInContent({ intent, next }: { intent: Intent; next: string }) {
  const { ready, session, authConfig, authConfigLoading, authConfigError, refetchAuthConfig } = useAuth();
  // If there is a session, the user is already being redirected.
  if (!ready || session || authConfigLoading) return <OptionsSkeleton />;
  if (!authConfig) {
    // The settings can be missing without a recorded error, and `ErrorState` still needs one to
    // show.
    const error = authConfigError ?? new Error("Sign-in settings are unavailable.");
    // The user can't continue without these settings, so every error gets a retry button. `ErrorState` always shows one
    // for a plain `Error`.
    const retryableError = classifyApiError(error).retryable ? error : new Error(error.message);
    return <ErrorState dataName="the sign-in settings" error={retryableError} onRetry={refetchAuthConfig} />;
  }

  const { auth_mode: mode, signup_enabled: signupEnabled, require_mfa: requireMfa } = authConfig;
  // `signup_enabled` only matters for OIDC. In dev mode, the form opens even if it's false.
  if (intent === "signup")
    return mode === "oidc" && !signupEnabled ? (
      <InvitationOnlySignIn next={next} requireMfa={requireMfa} />
    ) : (
      <SignUpForm next={next} requireMfa={requireMfa} mode={mode} />
    );
  return mode === "oidc" ? (
    <BrowserSignIn next={next} requireMfa={requireMfa} signupEnabled={signupEnabled} />
  ) : (
    <DemoSignIn next={next} />
  );
}

const OptionsSkeleton = () => (
  <div aria-busy="true" className="grid gap-4">
    <span className="sr-only">Loading sign-in options…</span>
    <Skeleton className="h-10 aura:h-11" />
    <Skeleton className="h-4 w-3/5" />
    <Skeleton className="h-10 aura:h-11" />
  </div>
);
