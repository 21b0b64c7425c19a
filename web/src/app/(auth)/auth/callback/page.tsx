/*
 * Puts the callback panel into the shell that the login page also uses.
 */
import { AuthShell } from "#features/sign-in/auth-shell.tsx";
import { CallbackPanel } from "#features/sign-in/callback-panel.tsx";

export default function AuthCallbackPage() {
  return (
    <AuthShell title="Signing you in">
      <CallbackPanel />
    </AuthShell>
  );
}
