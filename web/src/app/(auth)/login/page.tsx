import { useEffect, useState } from "react";
import { safeRedirect } from "#core/api/safe-redirect.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { useAppRouter, useSearchParams } from "#core/session/router-hooks.ts";
import { Button } from "#ui/button.tsx";

export default function LoginPage() {
  const { session, authConfig, signIn, startOidc } = useAuth();
  const router = useAppRouter();
  const next = safeRedirect(useSearchParams().get("next"));
  const [error, setError] = useState("");
  useEffect(() => {
    if (session) router.replace(next);
  }, [session, next, router]);

  const start = () =>
    (authConfig?.auth_mode === "dev" ? signIn({}) : startOidc("login", next)).catch((failure) =>
      setError(failure.message),
    );
  return (
    <main className="grid min-h-dvh place-content-center gap-4">
      <h1 className="font-semibold text-page">Sign in to Zanquill</h1>
      {error && <p role="alert">{error}</p>}
      <Button variant="primary" size="lg" disabled={!authConfig} onClick={start}>
        Continue to sign in
      </Button>
    </main>
  );
}
