import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { AuthNotice } from "./auth-notice.tsx";
import { AuthLink, FailureNotice, FootLine, MainButton, MfaNote, SmallPrint } from "./parts.tsx";
import { useAttempt } from "./use-attempt.ts";

interface BrowserSignInProps {
  next: string;
  requireMfa: boolean;
  signupEnabled: boolean;
  /** Whether to say that accounts need an invitation. */
  showInvitation?: boolean;
}

export function BrowserSignIn({
  next,
  requireMfa,
  signupEnabled,
  showInvitation = true,
}: BrowserSignInProps) {
  const { startOidc } = useAuth();
  const { busy, error, attempt } = useAttempt("Couldn't start sign-in");
  return (
    <div className="grid gap-4">
      <FailureNotice error={error} />
      <MainButton busy={busy} onClick={() => attempt(() => startOidc("login", next))}>
        Continue to sign in
      </MainButton>
      <SmallPrint>
        Your browser opens our secure sign-in page. Finish there, then come back to Zanquill.
      </SmallPrint>
      {requireMfa && <MfaNote when="on first sign-in" />}
      {signupEnabled ? (
        <FootLine>
          New to Zanquill?{" "}
          <AuthLink to="/register" next={next}>
            Create an account
          </AuthLink>
        </FootLine>
      ) : (
        showInvitation && (
          <FootLine>Accounts are by invitation only. Ask your workspace owner to create yours.</FootLine>
        )
      )}
      <p aria-live="polite" className="sr-only">
        {busy && "Waiting for you to finish signing in in your browser…"}
      </p>
    </div>
  );
}

export const InvitationOnly = ({ next, requireMfa }: Pick<BrowserSignInProps, "next" | "requireMfa">) => (
  <div className="grid gap-5">
    <AuthNotice tone="info" title="Accounts are by invitation only">
      Ask your workspace owner to create your account, then sign in with the email they used.
    </AuthNotice>
    <BrowserSignIn next={next} requireMfa={requireMfa} signupEnabled={false} showInvitation={false} />
  </div>
);
