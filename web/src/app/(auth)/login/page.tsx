/*
 * Frames the login panel with a greeting; the build finds its "sign-in" file by this path.
 */
import { AuthShell } from "#features/sign-in/auth-shell.tsx";
import { LoginPanel } from "#features/sign-in/login-panel.tsx";

export default function LoginPage() {
  return (
    <AuthShell
      title="Sign in to Zanquill"
      description="Your leads, inventory and alerts are where you left them."
    >
      <LoginPanel />
    </AuthShell>
  );
}
