/*
 * Reuses the login panel for new accounts, where the intent "signup" sets it apart from login.
 */
import { AuthShell } from "#features/sign-in/auth-shell.tsx";
import { LoginPanel } from "#features/sign-in/login-panel.tsx";

export default function RegisterPage() {
  return (
    <AuthShell title="Create your account" description="Start with your name and email.">
      <LoginPanel intent="signup" />
    </AuthShell>
  );
}
