/*
 * Offers sign-in through the system browser: the button starts the OIDC login, and the page shows
 * its progress or its error. Below it comes either a link to register or a note about invitations,
 * depending on whether sign-up is open.
 */
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { AuthNotice } from "./auth-notice.tsx";
import { AuthLink, FailureNotice, FooterText, MainButton, MfaNote, SmallPrint } from "./parts.tsx";
import { useAttempt } from "./use-attempt.ts";

interface BrowserSignInProps {
  /**
   * Where to go after signing in. It is handed both to the login and to the register link, so the
   * target survives a detour through sign-up.
   */
  next: string;
  requireMfa: boolean;
  signupEnabled: boolean;
  /** Whether to say that accounts need an invitation. */
  showInvitationNote?: boolean;
}

export function BrowserSignIn({
  next,
  requireMfa,
  signupEnabled,
  showInvitationNote = true,
}: BrowserSignInProps) {
  const { startOidc } = useAuth();
  // isBusy also fills the live region at the end. That paragraph stays mounted while empty, so
  // screen readers notice when its text appears.
  const { isBusy, error, attempt } = useAttempt("Couldn't start sign-in");
  return (
    <div className="grid gap-4">
      <FailureNotice error={error} />
      <MainButton isBusy={isBusy} onClick={() => attempt(() => startOidc("login", next))}>
        Continue to sign in
      </MainButton>
      <SmallPrint>
        Your browser opens our secure sign-in page. Finish there, then come back to Zanquill.
      </SmallPrint>
      {requireMfa && <MfaNote when="on first sign-in" />}
      {signupEnabled ? (
        <FooterText>
          New to Zanquill?{" "}
          <AuthLink to="/register" next={next}>
            Create an account
          </AuthLink>
        </FooterText>
      ) : (
        showInvitationNote && (
          <FooterText>Accounts are by invitation only. Ask your workspace owner to create yours.</FooterText>
        )
      )}
      <p aria-live="polite" className="sr-only">
        {isBusy && "Waiting for you to finish signing in in your browser…"}
      </p>
    </div>
  );
}

/**
 * Its notice already explains the invitations, so the note below the button is switched off to
 * avoid saying it twice.
 */
export const InvitationOnlySignIn = ({
  next,
  requireMfa,
}: Pick<BrowserSignInProps, "next" | "requireMfa">) => (
  <div className="grid gap-5">
    <AuthNotice tone="info" title="Accounts are by invitation only">
      Ask your workspace owner to create your account, then sign in with the email they used.
    </AuthNotice>
    <BrowserSignIn next={next} requireMfa={requireMfa} signupEnabled={false} showInvitationNote={false} />
  </div>
);
